#include "tests/pages.h"

namespace tests {

void register_pages(bool) {}

}  // namespace tests

#include "platform/x11/libraries.h"

namespace x11 {

const libraries& x() {
    static const libraries bound;
    return bound;
}

}  // namespace x11

#include "dom/fragment.h"

namespace html {

tool::array<tool::handle<node>> document_fragment::take_children() {
    tool::array<tool::handle<node>> all(children());
    remove_children(0, child_count());
    return all;
}

}  // namespace html

// The part of a markup text that is to be inserted.
#pragma once

#include "dom/element.h"

namespace html::behavior {

// What programs have marked by the comments StartFragment and EndFragment, or else the whole body. The nodes are taken
// out of their tree, but for copies of the lists and tables around them, without which they would make no sense. Items
// stay on their own for a place in a list.
tool::array<tool::handle<node>> take_fragment(element& page, bool for_list);

bool is_inline_node(const node&);  // by its kind, as nodes without a view know it

}  // namespace html::behavior

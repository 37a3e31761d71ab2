// "::first-letter" and "::first-line": how a block's first text looks. That may lie in blocks and elements within it.
#pragma once

#include "foundation/byte_set.h"

namespace html {

class element;
class style;
class view;

// Changes the style of an element's text under these marks. False where nobody asks for it.
bool apply_first_text_rules(view&, element&, tool::byte_set8 marks, style&);

}  // namespace html

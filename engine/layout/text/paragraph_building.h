// Turns the inline content of a text block into one paragraph.
#pragma once

#include "layout/text/text_block.h"

namespace html {

void build_paragraph(view&, element& block, text_flow&);
// With another end of its first line.
void build_paragraph_again(view&, element& block, text_flow&);

}  // namespace html

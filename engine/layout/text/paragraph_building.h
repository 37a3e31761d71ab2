// Turns the inline content of a text block into one paragraph.
#pragma once

#include "layout/text/text_block.h"

namespace html {

void build_paragraph(view&, element& block, text_flow&);

}  // namespace html

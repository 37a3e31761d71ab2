// Computed styles in the words of the paragraph library.
#pragma once

#include "layout/text/shaped_text.h"
#include "layout/text/text_inks.h"

#include "modules/skparagraph/include/ParagraphStyle.h"
#include "modules/skparagraph/include/TextStyle.h"

namespace html {

class view;

// Of an element's text inside a block. Marked text has a style of its own, which isn't the element's.
skia::textlayout::TextStyle make_text_style(view&, const element& block, element&, const tool::handle<const style>&,
                                            text_inks&);
skia::textlayout::ParagraphStyle make_paragraph_style(view&, element& block, text_inks&);

line_rules make_line_rules(view&, element& block);

}  // namespace html

// Gives plain text its glyphs, from words that have been shaped before.
#pragma once

#include "layout/text/text_block.h"
#include "layout/text/text_words.h"

namespace skia::textlayout {
class ParagraphImpl;
}

namespace html {

// The paragraph must have the text from start to end, with its objects.
void shape_plain_text(view&, const text_flow&, element& block, int start, int end, const text_words&,
                      skia::textlayout::ParagraphImpl&);

}  // namespace html

// The text of a PDF file, for those who search it, copy from it or have it read.
#pragma once

#include "modules/skparagraph/src/ParagraphImpl.h"

namespace html {

// The letters of the line know what they stand for from now on. A font doesn't tell: "tt" may be one sign in it, and
// one sign may stand for several letters.
void add_searchable_text(skia::textlayout::ParagraphImpl&, skia::textlayout::TextLine&);
// For shadows and outlines: nobody should find their text a second time.
SkPath shape_of(const SkTextBlob& letters);

}  // namespace html

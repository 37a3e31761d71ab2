// Text made of words that have been shaped before isn't shaped again. Most of what a page says is written with a few
// thousand words in a handful of fonts.
#pragma once

namespace skia::textlayout {
class ParagraphImpl;
}

namespace html {

// Gives a paragraph its glyphs when its text is plain: from left to right, in scripts whose letters don't join, without
// boxes in it, and with a first font that has all of them. The library shapes what this leaves alone.
void shape_from_known_words(skia::textlayout::ParagraphImpl&);

}  // namespace html

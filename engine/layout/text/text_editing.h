// Keeps a text laid out while somebody writes in it.
#pragma once

#include "dom/element.h"

namespace html {

// Some characters of a text node have become others: only the lines between the forced breaks around them are measured
// anew, and repainted with what has moved. False where that isn't enough, as when the size of the block depends on its
// text: the block has to be laid out as a whole then.
bool update_text(view&, element& block, const text& source, int from, int removed, int inserted);

// For paragraphs among others. Their whole text is measured anew, and nothing else as long as they stay as high as they
// are. False when their page has to be laid out.
bool update_paragraph(view&, element& block);

}  // namespace html

// White space in edited paragraphs: of what the markup has, only a part shows.
#pragma once

#include "dom/node.h"

#include <string>

namespace html::behavior {

// A part of a text that takes another one, with the white space beside it where that needs to change, too.
struct text_change {
    int from, to;
    std::u16string with;
    int place;  // where what was written begins
};

// All that is written shows, and nothing that didn't show before. White space that has to become no-break spaces for
// that, at an edge or beside other white space, is ordinary again as soon as it can be.
text_change write_visibly(view&, const text&, int from, int to, std::u16string_view with);

// The text or the picture beside a text, wherever it stands in the tree; null where its line begins or ends.
const node* find_beside_in_line(view&, const node&, bool behind);

}  // namespace html::behavior

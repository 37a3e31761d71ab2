// Marks on stretches of text: names that style rules select with ::mark(), such as "selection" and "misspell".
#pragma once

#include "dom/bookmark.h"
#include "foundation/byte_set.h"
#include "foundation/text.h"

namespace html {

class view;
using mark_set = tool::byte_set8;

// On every character between the two positions, in whichever order they come. Each answers how many these are; texts
// whose marks change are laid out anew.
int add_marks(view&, const bookmark& a, const bookmark& b, tool::slice<tool::string> names);
int replace_marks(view&, const bookmark& a, const bookmark& b, tool::slice<tool::string> names);
int remove_marks(view&, const bookmark& a, const bookmark& b, tool::slice<tool::string> names);

// All that characters of the range have; of an empty one, those of the character at it.
mark_set get_marks(const bookmark& a, const bookmark& b);

// The characters around a position, in its text node, that have the mark. False when the one at it hasn't.
struct marked_text {
    bookmark start, end;
    tool::ustring text;
};
bool find_marked_text(const bookmark&, tool::chars name, marked_text&);

}  // namespace html

// The part of a markup text that is to be inserted.
#pragma once

#include "dom/element.h"

namespace html::behavior {

// Where it is to stand. Items stay on their own in a list. Elsewhere than in a PRE, the lines of one end with a BR.
struct fragment_place {
    bool in_list = false, in_pre = false;
    bool in_cell = false;        // which takes cells without the table around them
    bool in_empty_text = false;  // which takes the paragraph, too
};

struct fragment {
    tool::array<tool::handle<node>> nodes;
    // Of the first paragraph, or the last one, only a part was copied: that goes on in the line where it comes.
    bool begins_in_line = false, ends_in_line = false;
};

// What programs have marked by the comments StartFragment and EndFragment, or else the whole body. The nodes are taken
// out of their tree, but for copies of the lists and tables around them, without which they would make no sense.
fragment take_fragment(element& page, fragment_place);

bool is_inline_node(const node&);  // by its kind, as nodes without a view know it
bool is_format(const node&);       // as bold, which says how the text in it looks; a link isn't one

}  // namespace html::behavior

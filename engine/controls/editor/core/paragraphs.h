// Where in an edited text a command may put something, and in which paragraph.
#pragma once

#include "controls/editor/core/transaction.h"

namespace html::behavior {

// Cuts so that all between the two places, of any order, stands among the children of one element. One level higher,
// an element that holds both places is cut, too.
struct cut_range {
    tool::handle<element> around;
    int from, to;
};
cut_range cut_out(view&, editing_ctx&, range_action&, const bookmark&, const bookmark&, bool one_level_up = false);

// The element around the place that can hold text. The place moves out of what can't, such as the rows of a table. Null
// between the items of a list.
element* find_text_container(view&, bookmark&, element& root);
// From the edge of an element to beside it, where blocks and text may stand side by side.
bool step_out_of_inline_edge(bookmark&);
// Beside an element that can't hold the text; invalid between the rows of a table.
bookmark find_insertion_point(const element& root, const bookmark&);

bool needs_new_paragraph(view&, const bookmark&);
tool::handle<element> create_next_paragraph(const element&);  // of the kind that follows it when a line ends
element* find_empty_paragraph(view&, const bookmark&);        // around the place: it holds a line break or a space
bool is_in_pre(view&, const bookmark&);
bool is_edge_block(const element&, bool last);  // nothing but white space is beside it

void delete_empty_ancestors(view&, range_action&, element& lowest, const element& root);  // itself included
// A new paragraph of all that stands behind the place, up to the next block. The place moves to its start.
tool::handle<element> wrap_inline_run_after(view&, range_action&, element& container, bookmark&);

}  // namespace html::behavior

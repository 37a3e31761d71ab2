// Places in an edited text where it is cut, and joined again.
#pragma once

#include "controls/editor/core/transaction.h"

namespace html::behavior {

// Cuts through everything between the position and an element around it. Answers the place among its children. Of two
// halves, the one that is to stay remains the same node.
enum class kept_half { first, second };
int split_up_to(view&, range_action&, const bookmark&, element& top, kept_half = kept_half::first);

// The same kind of element with the same attributes. An id that only the first one has is no difference: it was cut off
// from the second.
bool can_merge_nodes(const node& first, const node& second);
// Joins the text on both sides of a place among the children, as deep as it is alike; blocks stay apart. Answers where
// the caret goes: to the seam, or else to its one side or the other.
bookmark merge_at_boundary(view&, range_action&, element& parent, int index, bool caret_forward);

bool is_blank(tool::slice<tool::handle<node>>);  // white space and comments
bool is_blank_element(const element&);  // nothing but white space, comments and line breaks
// What stands first or last in it, as deep as it goes: a text, a picture, or an element that holds nothing.
const node& innermost(const node&, bool last);
// Inside it, as near to its edge as text stands; beside it, where it holds none.
bookmark first_place(const node&);
bookmark last_place(const node&);
// The nearest cell that a node stands in, up to the root.
element* find_cell_within(const node&, const element& root);

}  // namespace html::behavior

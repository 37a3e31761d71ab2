// Undoable changes of the tree: nodes come, go, and are cut in two, joined and wrapped.
#pragma once

#include "controls/editor/core/transaction.h"

#include <optional>

namespace html::behavior {

void insert_nodes(view&, range_action&, element& parent, int index, tool::slice<tool::handle<node>>);
void insert_node(view&, range_action&, element& parent, int index, tool::handle<node>);
void delete_nodes_range(view&, range_action&, element& parent, int from, int to);
void delete_node(view&, range_action&, node&);
// From one parent to another.
void move_nodes(view&, range_action&, element& from, int first, int last, element& to, int index);

// The second part stands behind the first. Without `force`, nothing is cut off at an edge, and the answer is null.
tool::handle<node> split_node(view&, range_action&, node&, int position, bool force = false);
// The other way round: what stands before the position moves out, in front of the node.
void cut_off_start(view&, range_action&, node&, int position);
// The content of the second becomes that of the first, which it stands behind. Answers where it begins there.
int merge_nodes(view&, range_action&, node& first, node& second);

void wrap_nodes(view&, range_action&, element& parent, int from, int to, tool::handle<element> wrapper);
void unwrap_element(view&, range_action&, element&);
// It stays the same element, with another tag. Blocks can't stay in what becomes a paragraph: they come to stand
// behind it.
void morph_element(view&, range_action&, element&, int tag);
void change_attr(view&, range_action&, element&, int attribute, std::optional<tool::ustring> value);  // none removes it

}  // namespace html::behavior

// Where in an edited text a command may put something, and in which paragraph.
#pragma once

#include "controls/editor/core/positions.h"

namespace html::behavior {

// Cuts so that all between the two places, the first one first, stands among the children of an element around them.
// When it is to be deleted, what stands behind it keeps its nodes.
struct cut_range {
    int from, to;
};
cut_range cut_out(view&, range_action&, const bookmark& start, const bookmark& end, element& around,
                  kept_half at_end = kept_half::first);

tool::handle<element> make_paragraph(int tag = tag::p);  // with an empty text, which has a line for the caret
int next_paragraph_tag(const element&);                  // what follows it when somebody presses Enter at its end

// Its text isn't loose: the block ends with it, and another of its kind can follow. Others hold paragraphs, but aren't
// parted by them.
bool can_be_parted(const element& block, const element& root);
// What stands behind the place goes on in a second half of the block, or in a new paragraph within it. Answers the
// start of that.
bookmark part_block(view&, range_action&, element& block, const bookmark&);
bookmark part_text_within(view&, range_action&, element& block, const bookmark&);

bool is_list(const element&);           // of items that are LI
bool holds_only_parts(const element&);  // text stands in its items, cells or caption
// Becomes a block of another kind, or is replaced by one where it was only made around loose text.
tool::handle<element> retag_block(view&, range_action&, element&, int tag);

bool stands_in_line(view&, const node&);  // beside text, rather than between blocks
bool is_empty_paragraph(const element&);  // it holds a line break or a space at most
bool is_in_pre(view&, const bookmark&);
bool is_edge_block(const element&, bool last);  // nothing but white space is beside it
void delete_empty_ancestors(view&, range_action&, element& lowest, const element& root);  // itself included

}  // namespace html::behavior

// What a place in an edited text means for whoever writes there or deletes.
#pragma once

#include "controls/selection/editing_ctx.h"

namespace html::behavior {

// A caret in front of a list, a table or a picture, or behind it, has a place in that element itself, where no text can
// stand. Names it from outside, by the element around that. Places between items or rows stay, and so do those beside
// cells, where a new row can come.
bookmark name_from_outside(const bookmark&, const element& root);

// All commands ask this, rather than the tree.
struct caret_place {
    caret_place(view&, const bookmark&, const element& root);

    bookmark at;            // by its name from outside
    bool has_line = false;  // or else it lies between blocks: text that comes there needs a line of its own
    const element* cell;    // around it, if any

    // What stands behind the other place can go on in the line of this one. Text doesn't pass into cells or out of
    // them.
    bool can_take(const caret_place& behind) const { return has_line && cell == behind.cell; }
};

// True as well when neither place is in a cell.
bool are_in_one_cell(view&, const bookmark&, const bookmark&, const element& root);

// The nearest place with a text or a picture, which Backspace and Delete reach. Carets also stop between blocks, where
// there is nothing to delete. Invalid at the end of it all.
bookmark find_neighbour(view&, editing_ctx&, const bookmark&, bool forwards);

}  // namespace html::behavior

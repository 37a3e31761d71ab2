// What undoable changes see of the editor that they belong to.
#pragma once

#include "dom/element.h"

namespace html::behavior {

// Of an editor, which outlives the changes that it keeps.
class editing_ctx {
public:
    virtual element* root() const = 0;                   // of what is edited
    virtual element* control() const { return root(); }  // who tells the page of changes
    // The nearest element around it whose text is edited as one; the root where there is none.
    virtual element* block_of_node(view&, node&) = 0;
    virtual element* block_of_position(view&, const bookmark&) = 0;

    virtual bool select(view&, const bookmark& caret, const bookmark& anchor) = 0;
    virtual bool move_position(view&, bookmark&, caret_move, gool::point goal) = 0;  // within the root
    virtual bookmark get_caret() const = 0;
    virtual bookmark get_anchor() const = 0;

protected:
    ~editing_ctx() = default;
};

}  // namespace html::behavior

// The selection of a control that shows a caret, as the painters of its text know it.
#pragma once

#include "dom/bookmark.h"

namespace gool {
class graphics;
}

namespace html {

class view;
struct caret_info;

// Owned by the control, which makes it the view's current one while it draws its content.
class selection_ctx {
public:
    bookmark anchor, caret;  // where the selection began, and its moving end

    bool has_position() const { return anchor.is_valid() || caret.is_valid(); }
    // Over the text that the caret stands in, in the coordinates of the drawing.
    virtual void draw_caret(view&, gool::graphics&, const caret_info&) = 0;

protected:
    ~selection_ctx() = default;
};

}  // namespace html

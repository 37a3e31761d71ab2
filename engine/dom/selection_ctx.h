// The selection of a control that shows a caret, as the painters of its text know it.
#pragma once

#include "dom/bookmark.h"

namespace gool {
class graphics;
}

namespace html {

class element;
class view;
struct caret_info;

// Owned by the control, which makes it the view's current one while it draws its content.
class selection_ctx {
public:
    bookmark anchor, caret;  // where the selection began, and its moving end

    bool has_position() const { return anchor.is_valid() || caret.is_valid(); }

    // The element holds less than before, from this child on: an end that has stood there finds another place. The page
    // is changing, and nobody may be asked for boxes.
    virtual void content_removed(element&, int /*from*/) {}

    // How strongly the text between the two ends is shown as selected, out of 255; 0 leaves it as it is.
    virtual int highlight() const { return 0; }
    // Where the caret is drawn: while something is dragged over the control, where it would be dropped.
    virtual const bookmark& shown_caret() const { return caret; }
    // Over the text that the caret stands in, in the coordinates of the drawing.
    virtual void draw_caret(view&, gool::graphics&, const caret_info&) = 0;

protected:
    ~selection_ctx() = default;
};

}  // namespace html

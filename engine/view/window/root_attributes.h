// What a page says of its window: by attributes of its root element, or by properties of the same names.
#pragma once

#include "style/length.h"
#include "view/window_base.h"

namespace html {

class element;
class view;

struct root_attributes {
    root_attributes() = default;
    // A stranger's page says nothing: it could cover the screen, and leave people no button to close it.
    explicit root_attributes(const element& root);
    // Of the page itself, in pixels; 800 by 600 where it doesn't say.
    gool::size size_in(view&, gool::size screen) const;

    std::optional<int> frame_type, backdrop, corner, alignment;
    std::optional<bool> resizable, minimizable, maximizable, closable;
    std::optional<iwindow::state> state;
    size_v width, height, min_width, min_height, max_width, max_height;
};

// To the window of the view: all but its place and state, which are the business of whoever shows it.
void apply_root_attributes(view&);

}  // namespace html

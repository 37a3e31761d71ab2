// The frame that a page draws itself: which of its places size and move the window, and what its buttons do.
#pragma once

#include "graphics/geometry.h"
#include "view/events/behavior.h"

namespace xwing {

// By the numbers of frame_area. Edges size a resizable window; what else belongs to the frame tells it by its role.
int find_frame_area(html::view&, gool::point);
// The same for an element that flies in a window of its own.
int find_frame_area(html::view&, html::element& flying, gool::point);

// While the user drags an edge or corner: keeps the ratio of width to height that the window has, or else the sizes
// that the page allows. Both rectangles have the window's frame around them.
bool adjust_sizing(html::view&, gool::anchor dragged, gool::insets frame, gool::rect&);

// Belongs to the root element of a page that draws the frame of its window.
class window_frame final : public tool::resource_x<window_frame, html::ctl> {
public:
    window_frame() : resource_x(html::event_group::mouse | html::event_group::behavior) {}
    tool::string name() const override { return "window-frame"; }
    bool is_sticky() const override { return true; }
    bool handle_mouse(html::view&, html::element&, html::event_mouse&) override;
    bool handle_behavior_event(html::view&, html::element&, html::event_behavior&) override;

    static void attach_to(html::view&, bool draws_frame);
};

}  // namespace xwing

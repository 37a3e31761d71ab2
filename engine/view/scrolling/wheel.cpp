/*
 * Turns a movement of the wheel into a new scroll position for an element, and tells whether the
 * element has taken it. An axis counts only if it has a bar, and its step comes from "wheel-step"
 * or else from the size of the page. Behaviors may scroll in the element's place; otherwise it
 * scrolls itself, unless it is at its end.
 */
#include "view/scrolling/wheel.h"

#include "layout/layout_record.h"
#include "style/computed_style.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/popups/popups.h"
#include "view/scrolling/scroll_animator.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/scrolling/scroll_settings.h"
#include "view/view.h"

namespace html {

namespace {

constexpr int notch = 120;

int wheel_step(view& v, element& e, bool vertical, int page) {
    constexpr int percent_of_page = 18;
    const int distance = read_scroll_distance(v, e, vertical, "wheel-step", page);
    // Rounded: a page of 500 pixels gives a step of 90.
    return gool::is_set(distance) ? distance : (page * percent_of_page + 50) / 100;
}

bool has_bar(const element& e, bool vertical) {
    const scroll_ctx* scroll = e.has_box() ? e.layout().scroll.get() : nullptr;
    if (!scroll) return false;
    return vertical ? scroll->vertical || scroll->external_vertical : scroll->horizontal || scroll->external_horizontal;
}

}  // namespace

// Who can't go any further leaves the wheel to those around it. But a popup keeps the page below it still.
bool scroll_by_wheel(view& v, element& e, event_mouse& m) {
    const bool down = has_bar(e, true), across = has_bar(e, false);
    if ((!down && !across) || m.key_modifiers & key_modifier::ctrl) return false;
    // Deltas run against positions: -120 with a step of 90 moves the position by +90.
    gool::point by = m.wheel_deltas();
    const style& s = e.used_style(v);
    // So a plain wheel also turns what scrolls only sideways.
    if (!by.x && s.is_scrollable_x() && !s.is_scrollable_y()) std::swap(by.x, by.y);
    const gool::size page = get_scroll_info(v, e).page;
    by.x = across ? -by.x * wheel_step(v, e, false, page.width) / notch : 0;
    by.y = down ? -by.y * wheel_step(v, e, true, page.height) / notch : 0;

    const gool::point from = get_scroll_target(e), to = fit_scroll_position(v, e, from + by, false);
    // Behaviors are asked before the positions are compared, so even where the element itself
    // can't go further.
    if (any_behavior(e.behaviors(), [&](ctl& c) { return c.scroll_by(v, e, by); })) return true;
    if (to == from) return e.is_shown_as_popup();
    v.popups().close_in(e);
    return v.scroll_to(e, to, glides(e, true, "wheel-animation"));
}

bool has_wheel(view& v, const element& e) {
    const element* focus = v.focus_element();
    return focus && v.focus().is_asked_for() && is_inside_in_view(*focus, e);
}

}  // namespace html

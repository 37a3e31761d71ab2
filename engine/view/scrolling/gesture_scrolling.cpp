// Fingers move the content with them, and let it glide.
#include "dom/event_demand.h"
#include "layout/layout_record.h"
#include "style/computed_style.h"
#include "view/events/delivery.h"
#include "view/input/gestures.h"
#include "view/scrolling/kept_places.h"
#include "view/scrolling/scroll_animator.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/scrolling/wheel.h"
#include "view/view.h"

#include <cmath>

namespace html {

namespace {

enum axes : int { across = 1, down = 2 };

int scrolling_axes(view& v, element& e) {
    if (!e.has_box() || !e.layout().scroll) return 0;
    const auto [content, page] = get_scroll_info(v, e);
    const style& s = e.used_style();
    return (s.is_scrollable_x() && content.width() > page.width ? across : 0) |
           (s.is_scrollable_y() && content.height() > page.height ? down : 0);
}

void stop_gliding(view& v, element& e) {
    v.stop_animations_if(e, [](const animation& a) { return a.is_type(tool::type_of<scroll_animator>()); });
}

bool may_go_beyond(const element& e, bool vertical) {
    const style& s = e.used_style();
    return (vertical ? s.overscroll_behavior_y : s.overscroll_behavior_x).or_default() != overscroll_behavior::none;
}

// The fingers have gone as far as the content would be without an end: what is seen beyond it comes less and less.
bool pan(view& v, element& e, event_gesture& g, int axes) {
    const gool::pointf by = v.dips_to_pixels_f(g.sample.pan.x, g.sample.pan.y);
    stop_gliding(v, e);
    const gool::point whole{int(std::lround(axes & across ? by.x : 0)), int(std::lround(axes & down ? by.y : 0))};
    if (any_behavior(e.behaviors(), [&](ctl& c) { return c.scroll_by(v, e, gool::point() - whole); })) return true;
    const gool::point before = get_scroll_position(e);
    const gool::point wanted = v.gestures().panned_position(e, before, whole);
    const gool::point inside = fit_scroll_position(v, e, wanted, false),
                      beyond = fit_scroll_position(v, e, wanted, true);
    show_scroll_position(v, e,
                         {may_go_beyond(e, false) ? beyond.x : inside.x, may_go_beyond(e, true) ? beyond.y : inside.y});
    keep_from_here(v, e, get_scroll_position(e).y - before.y);
    tell_scrolled(v, e, before);
    return true;
}

bool swipe(view& v, element& e, event_gesture& g, int axes) {
    const gool::pointf speed = v.dips_to_pixels_f(g.sample.velocity.x, g.sample.velocity.y);
    constexpr float ms = 1000, least = 0.01f;
    const float x = axes & across && e.used_style().scroll_animation(0) ? speed.x / ms : 0;
    const float y = axes & down && e.used_style().scroll_animation(1) ? speed.y / ms : 0;
    return std::hypot(x, y) >= least && e.scroll_by_velocity(v, x, y, g.device);
}

}  // namespace

bool handle_gesture(view& v, element& e, event_gesture& g) {
    const bool is_handled = offer_to_behaviors(v, e, g);
    if (g.is_sinking()) return is_handled;
    const int axes = scrolling_axes(v, e);
    for (size_t i = 0; i < std::size(wants_gesture); ++i) {
        if (g.code() == gesture_code::start && e.has_flag(wants_gesture[i])) g.axes |= 1 << i;
        if (g.code() == gesture_code::end) e.set_flag(wants_gesture[i], false);
    }
    if (is_handled || !axes) return is_handled;
    switch (g.code()) {
        case gesture_code::start: g.axes |= axes; [[fallthrough]];
        case gesture_code::press: stop_gliding(v, e); return false;
        case gesture_code::pan: return pan(v, e, g, axes);
        case gesture_code::swipe: return swipe(v, e, g, axes);
        case gesture_code::end: scroll_animator::snap_back(v, e); return false;
        default: return false;
    }
}

}  // namespace html

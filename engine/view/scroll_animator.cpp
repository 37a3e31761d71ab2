#include "view/scroll_animator.h"

#include "layout/layout_record.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/scroll_context.h"
#include "view/view.h"

#include <numbers>

namespace html {

namespace {

constexpr int frame = 16;
constexpr float speeds_per_turn = 24;  // of what a wheel tells

int& along(gool::point& p, bool vertical) { return vertical ? p.y : p.x; }

bool can_scroll(const element& e, bool vertical) {
    return vertical ? e.used_style().is_scrollable_y() : e.used_style().is_scrollable_x();
}

// Content that a finger moves goes a little beyond its end, unless the style says otherwise.
bool may_overshoot(const element& e, bool vertical, bool is_direct) {
    const style& s = e.used_style();
    switch (vertical ? s.overscroll_behavior_y.or_default() : s.overscroll_behavior_x.or_default()) {
        case overscroll_behavior::contain: return can_scroll(e, vertical);
        case overscroll_behavior::none: return false;
        default: return is_direct && can_scroll(e, vertical);
    }
}

void send(view& v, element& e, int code, bool vertical, int position) {
    constexpr int from_animation = 3;
    event_scroll notice(&e, code, vertical, position, from_animation, 0);
    v.send_event(notice);
}

}  // namespace

// ---- Who starts it

tool::handle<scroll_animator> scroll_animator::find(view& v, element& e, bool& is_new) {
    auto* running = tool::as<scroll_animator>(e.find_animator(tool::type_of<scroll_animator>()));
    is_new = !running;
    if (running) return running;
    for (ctl* b = e.behaviors(); b; b = b->next.get()) {
        if (tool::handle<scroll_animator> own = b->get_scroll_animator(v, e)) return own;
    }
    return new scroll_animator;
}

template <class Change>
void scroll_animator::change_axis(view& v, element& e, bool vertical, Change&& change) {
    bool is_new;
    tool::handle<scroll_animator> a = find(v, e, is_new);
    if (is_new) a->x_ = a->y_ = {};
    change(*a, vertical ? a->y_ : a->x_);
    if (is_new) v.start_animation(e, a);
}

void scroll_animator::scroll_to_x(view& v, element& e, int x) {
    change_axis(v, e, false, [&](scroll_animator&, axis& a) { a = {mode::target, x}; });
}
void scroll_animator::scroll_to_y(view& v, element& e, int y) {
    change_axis(v, e, true, [&](scroll_animator&, axis& a) { a = {mode::target, y}; });
}
void scroll_animator::fling_x(view& v, element& e, float velocity, int input_kind) {
    change_axis(v, e, false, [&](scroll_animator& s, axis& a) { s.set_velocity(a, velocity, input_kind); });
}
void scroll_animator::fling_y(view& v, element& e, float velocity, int input_kind) {
    change_axis(v, e, true, [&](scroll_animator& s, axis& a) { s.set_velocity(a, velocity, input_kind); });
}

void scroll_animator::set_velocity(axis& a, float velocity, int input_kind) {
    is_direct_ = input_kind == 2 || input_kind == 3 || input_kind == 5;
    friction_ = is_direct_ ? 0.94f : 0.86f;
    a = {mode::fling, 0, is_direct_ ? velocity : velocity / speeds_per_turn};
}

void scroll_animator::accelerate(view&, element&, float x, float y) {
    x_.velocity += x / speeds_per_turn;
    y_.velocity += y / speeds_per_turn;
}

bool element::scroll_by_velocity(html::view& v, float x, float y, int input_kind) {
    if (any_behavior(behaviors(), [&](ctl& c) { return c.scroll_by(v, *this, {int(x), int(y)}); })) return true;
    if (x != 0) scroll_animator::fling_x(v, *this, x, input_kind);
    if (y != 0) scroll_animator::fling_y(v, *this, y, input_kind);
    return x != 0 || y != 0;
}

// ---- On its way

int scroll_animator::start(view& v, element& e, const style&, const style&) {
    v.flush_updates();
    send(v, e, scroll_code::animation_start, true, get_scroll_position(e).y);
    return frame;
}

int scroll_animator::step(view& v, element& e, int64_t) {
    if (!e.is_visible_up_to(v)) return 0;
    v.flush_updates();
    bool moves = false;
    for (bool vertical : {false, true}) {
        const mode m = vertical ? y_.mode : x_.mode;
        moves |= m == mode::fling ? fling(v, e, vertical) : m == mode::target && approach(v, e, vertical);
    }
    return moves ? frame : 0;
}

// Content that was flung beyond its end comes back.
void scroll_animator::notify_finished(view& v, element& e) {
    animation::notify_finished(v, e);
    const gool::point at = get_scroll_position(e);
    send(v, e, scroll_code::animation_end, true, at.y);
    if (!e.is_connected() || !e.has_box()) return;
    const auto [content, page] = get_scroll_info(v, e);
    const int x = std::max(content.left, std::min(at.x, content.right - page.width));
    const int y = std::max(content.top, std::min(at.y, content.bottom - page.height));
    if (x != at.x) scroll_to_x(v, e, x);
    if (y != at.y) scroll_to_y(v, e, y);
}

bool scroll_animator::fling(view& v, element& e, bool vertical) {
    axis& a = vertical ? y_ : x_;
    float distance = -float(frame) * a.velocity;
    a.velocity *= friction_;
    // However fast the wheel turns, no step goes further than twice the element's size.
    if (const float size = float(vertical ? e.layout().height : e.layout().width); !is_direct_ && size > 0)
        distance = 4 * size / std::numbers::pi_v<float> * std::atan(distance / (4 * size));
    gool::point step;
    along(step, vertical) = int(distance);
    return scroll_by(v, e, step);
}

bool scroll_animator::approach(view& v, element& e, bool vertical) {
    axis& a = vertical ? y_ : x_;
    const gool::point before = get_scroll_position(e);
    gool::point at = before;
    int& now = along(at, vertical);
    const int rest = a.target - now, size = vertical ? e.layout().height : e.layout().width;
    const gool::size ppi = v.pixels_per_inch();
    const double three_dips = 3.0 * (vertical ? ppi.height : ppi.width) / 96;
    const int step = std::max(1, std::min(size, int(std::abs(rest) / three_dips)));
    now += rest < 0 ? -step : step;
    // At the end of the content there is no way on to a target beyond it.
    if (!rest || !set_scroll_position(v, e, at)) return a.mode = mode::idle, false;
    notify_scrolled(v, e, get_scroll_position(e) - before);
    return true;
}

// Where the content may go on one axis; sets `extended` when there is more of it now.
int scroll_animator::fit(view& v, element& e, bool vertical, int wanted, bool& extended) {
    const auto [content, page] = get_scroll_info(v, e);
    const int first = vertical ? content.top : content.left;
    const int last = std::max(first, vertical ? content.bottom - page.height : content.right - page.width);
    if (wanted >= first && wanted <= last) return wanted;
    if (!extended) {
        if (vertical)
            extended = wanted < first ? at_top_edge(v, e) : at_bottom_edge(v, e);
        else
            extended = wanted < first ? at_left_edge(v, e) : at_right_edge(v, e);
        if (extended) return wanted;
    }
    if (!may_overshoot(e, vertical, is_direct_)) return std::clamp(wanted, first, last);
    (vertical ? y_ : x_).velocity *= 0.7f;
    return wanted;
}

bool scroll_animator::scroll_by(view& v, element& e, gool::point distance) {
    if (!e.has_box() || !e.layout().scroll) return false;
    const gool::point before = get_scroll_position(e);
    gool::point at = before + distance;
    for (bool vertical : {false, true}) {
        if (!along(distance, vertical)) continue;
        if (!can_scroll(e, vertical)) {
            along(at, vertical) = vertical ? before.y : before.x;
            continue;
        }
        bool extended = false;
        int fitting = fit(v, e, vertical, along(at, vertical), extended);
        if (extended) {
            v.flush_updates();
            fitting = fit(v, e, vertical, fitting, extended);
        }
        along(at, vertical) = fitting;
    }
    if (!set_scroll_position(v, e, at, true)) return false;
    notify_scrolled(v, e, get_scroll_position(e) - before);
    return true;
}

void scroll_animator::notify_scrolled(view& v, element& e, gool::point distance) {
    const gool::point at = get_scroll_position(e);
    if (distance.x) send(v, e, scroll_code::scroll, false, at.x);
    if (distance.y) send(v, e, scroll_code::scroll, true, at.y);
}

}  // namespace html

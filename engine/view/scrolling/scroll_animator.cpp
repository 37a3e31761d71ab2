/*
 * Moves the content of an element over time, towards a target or with a speed that friction wears
 * down. Callers change one axis of the running animation or start a new one. Time is cut into
 * steps of 16 ms: the end of each is planned when it begins, and frames show places between its
 * two ends. The position shown last is kept, so that content which others have moved meanwhile can
 * be told from the animation's own way. Plans are fitted to the content, which may be extended on
 * the way, and listeners hear of each frame's whole distance.
 */
#include "view/scrolling/scroll_animator.h"

#include "layout/layout_record.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/input/gestures.h"
#include "view/scrolling/kept_places.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

#include <numbers>

namespace html {

namespace {

constexpr int frame = 16;
constexpr float speeds_per_turn = 24;  // of what a wheel tells

int& along(gool::point& p, bool vertical) { return vertical ? p.y : p.x; }
int along(const gool::point& p, bool vertical) { return vertical ? p.y : p.x; }

bool can_scroll(const element& e, bool vertical) {
    return vertical ? e.used_style().is_scrollable_y() : e.used_style().is_scrollable_x();
}

// Content that a finger moves goes a little beyond its end, unless the style says otherwise.
bool may_overshoot(const element& e, bool vertical, bool is_direct) {
    const style& s = e.used_style();
    switch (vertical ? s.overscroll_behavior_y.or_default() : s.overscroll_behavior_x.or_default()) {
        // Here a wheel may go beyond the end, too; by default that is left to direct input.
        case overscroll_behavior::contain: return can_scroll(e, vertical);
        case overscroll_behavior::none: return false;
        default: return is_direct && can_scroll(e, vertical);
    }
}

void send(view& v, element& e, int code) {
    event_scroll notice(&e, code, true, get_scroll_position(e).y, int(scrolled_by::animation), 0);
    v.send_event(notice);
}

}  // namespace

// ---- Who starts it

tool::handle<scroll_animator> scroll_animator::find(view& v, element& e, bool& is_new) {
    // A running animation is shared, so that a change on one axis leaves the other on its way.
    // Otherwise the first behavior that has an animator of its own provides it.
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
    // An animator that comes from a behavior need not be a fresh one, so both axes begin idle.
    if (is_new) a->x_ = a->y_ = {};
    axis& changed = vertical ? a->y_ : a->x_;
    change(*a, changed);
    if (is_new)
        v.start_animation(e, a);
    else
        changed.to = a->plan(v, e, vertical, changed.from);  // for the rest of the step that it is in
}

void scroll_animator::scroll_to_x(view& v, element& e, int x) {
    change_axis(v, e, false, [&](scroll_animator&, axis& a) { a.mode = mode::target, a.target = x; });
}
void scroll_animator::scroll_to_y(view& v, element& e, int y) {
    change_axis(v, e, true, [&](scroll_animator&, axis& a) { a.mode = mode::target, a.target = y; });
}
void scroll_animator::fling_x(view& v, element& e, float velocity, int input_kind) {
    change_axis(v, e, false, [&](scroll_animator& s, axis& a) { s.set_velocity(a, velocity, input_kind); });
}
void scroll_animator::fling_y(view& v, element& e, float velocity, int input_kind) {
    change_axis(v, e, true, [&](scroll_animator& s, axis& a) { s.set_velocity(a, velocity, input_kind); });
}

void scroll_animator::set_velocity(axis& a, float velocity, int input_kind) {
    // Friction and directness belong to both axes: the latest fling decides for the two. Input of
    // other kinds is scaled down, so that 240 becomes a speed of 10 pixels per ms.
    is_direct_ = input_kind == 2 || input_kind == 3 || input_kind == 5;
    friction_ = is_direct_ ? 0.94f : 0.86f;
    a.mode = mode::fling;
    a.velocity = is_direct_ ? velocity : velocity / speeds_per_turn;
}

void scroll_animator::snap_back(view& v, element& e) {
    if (!e.is_connected() || !e.has_box() || !e.layout().scroll) return;
    // The place is compared with the nearest one inside the content. One bit stands for each end
    // that was passed: beyond the top and the right, ends is 1 | 8 = 9. Behaviors hear of it
    // first, then just the axes that are outside glide back.
    const gool::point at = get_scroll_position(e), inside = fit_scroll_position(v, e, at, false);
    constexpr int top = 1, bottom = 2, left = 4, right = 8;
    int ends = (at.y < inside.y   ? top
                : at.y > inside.y ? bottom
                                  : 0) |
               (at.x < inside.x   ? left
                : at.x > inside.x ? right
                                  : 0);
    if (!ends) return;
    any_behavior(e.behaviors(), [&](ctl& c) { return c.on_scroll_range(v, e, ends); });
    if (ends & (left | right)) scroll_to_x(v, e, inside.x);
    if (ends & (top | bottom)) scroll_to_y(v, e, inside.y);
}

gool::point scroll_animator::target(const element& e) const {
    const gool::point now = get_scroll_position(e);
    // Where a fling will end isn't known, so such an axis answers with its present place.
    return {x_.mode == mode::target ? x_.target : now.x, y_.mode == mode::target ? y_.target : now.y};
}

bool element::scroll_by_velocity(html::view& v, float x, float y, int input_kind) {
    if (x != 0) scroll_animator::fling_x(v, *this, x, input_kind);
    if (y != 0) scroll_animator::fling_y(v, *this, y, input_kind);
    return x != 0 || y != 0;
}

// ---- On its way

int scroll_animator::start(view& v, element& e, const style&, const style&) {
    v.flush_updates();
    step_began_ = start_time;
    send(v, e, scroll_code::animation_start);
    // This has to come before begin_step(), which plans from the place that is shown.
    shown_ = get_scroll_position(e);
    begin_step(v, e);
    return frame;
}

int scroll_animator::step(view& v, element& e, int64_t now) {
    if (!e.is_visible_up_to(v)) return 0;
    v.flush_updates();
    // Content may have come or gone above what is seen.
    const gool::point before = get_scroll_position(e), moved = before - shown_;
    // The step is shifted along with the content, or the next frame would jump back. What
    // content_moved() has told is in shown_ already and doesn't count twice.
    x_.from += moved.x, x_.to += moved.x, y_.from += moved.y, y_.to += moved.y;

    bool goes_on = true;
    // Whole steps that have passed are finished one by one, since each is planned from the end of
    // the one before. After 40 ms two are done and 8 ms are left: an axis going from 100 to 120
    // then shows 110.
    for (; goes_on && now - step_began_ >= frame; step_began_ += frame) {
        show(v, e, {x_.to, y_.to});
        goes_on = begin_step(v, e);
    }
    if (goes_on) {
        const int64_t part = now - step_began_;
        auto between = [part](const axis& a) { return a.from + int((a.to - a.from) * part / frame); };
        show(v, e, {between(x_), between(y_)});
    }
    if (shown_ != before) notify_scrolled(v, e, shown_ - before);
    return goes_on ? frame : 0;
}

void scroll_animator::show(view& v, element& e, gool::point at) {
    show_scroll_position(v, e, at);
    // It is read back, since the element may stand elsewhere than was asked.
    shown_ = get_scroll_position(e);
}

// Where an axis stands at the end of a step that begins here.
int scroll_animator::plan(view& v, element& e, bool vertical, int from) {
    // Planning isn't free of effects: a fling loses speed with each plan, and fitting may bring
    // more content.
    const axis& a = vertical ? y_ : x_;
    return a.mode == mode::fling    ? fling(v, e, vertical, from)
           : a.mode == mode::target ? approach(v, e, vertical, from)
                                    : from;
}

// Answers whether anything is going to move.
bool scroll_animator::begin_step(view& v, element& e) {
    bool moves = false;
    for (bool vertical : {false, true}) {
        axis& a = vertical ? y_ : x_;
        const int to = plan(v, e, vertical, along(shown_, vertical));
        a.from = along(shown_, vertical);  // more content may have moved it
        a.to = to;
        // This also ends a fling that has become slower than one pixel per step, or one that is
        // held at the end of the content. Once both axes are idle, the animation is over.
        if (a.to == a.from)
            a.mode = mode::idle;
        else
            moves = true;
    }
    return moves;
}

// Content that was flung beyond its end comes back.
void scroll_animator::notify_finished(view& v, element& e) {
    animation::notify_finished(v, e);
    send(v, e, scroll_code::animation_end);
    // While a gesture goes on, the content is left where it is.
    if (!v.gestures().is_active()) snap_back(v, e);
}

int scroll_animator::fling(view& v, element& e, bool vertical, int from) {
    axis& a = vertical ? y_ : x_;
    // A positive velocity leads back towards the beginning. With the friction of direct input, a
    // speed of 1 gives steps of 16, 15 and 14 pixels, and so on.
    float distance = -float(frame) * a.velocity;
    a.velocity *= friction_;
    // However fast the wheel turns, no step goes further than twice the element's size.
    if (const float size = float(vertical ? e.layout().height : e.layout().width); !is_direct_ && size > 0)
        distance = 4 * size / std::numbers::pi_v<float> * std::atan(distance / (4 * size));
    const int by = int(distance);
    return by ? fit(v, e, vertical, from + by) : from;
}

int scroll_animator::approach(view& v, element& e, bool vertical, int now) {
    const axis& a = vertical ? y_ : x_;
    const int rest = a.target - now;
    if (!rest) return now;
    const gool::size ppi = v.pixels_per_inch();
    const double three_dips = 3.0 * (vertical ? ppi.height : ppi.width) / 96;
    // Each step takes a part of what is left, so the way ends softly. At 96 pixels per inch that
    // is a third: of 300 pixels, 100 are taken, then 66 of the remaining 200. The last ones go
    // singly, as a step of 0 would end the way too early.
    const int step = std::max(1, int(std::abs(rest) / three_dips));
    // At the end of the content there is no way on to a target beyond it.
    gool::point at = shown_;
    along(at, vertical) = now + (rest < 0 ? -step : step);
    const gool::point fitting = fit_scroll_position(v, e, at, false);
    const int to = vertical ? fitting.y : fitting.x;
    // If fitting would turn the direction round, the axis stays where it is, and begin_step() lets
    // it rest.
    return (to < now) == (rest < 0) ? to : now;
}

// Where the content may go on one axis. Who has more of it is asked once.
int scroll_animator::fit(view& v, element& e, bool vertical, int wanted) {
    if (!can_scroll(e, vertical)) return along(shown_, vertical);
    for (bool may_extend : {true, false}) {
        const auto [content, page] = get_scroll_info(v, e);
        const int first = vertical ? content.top : content.left;
        // Content smaller than the page has one place, its beginning.
        const int last = std::max(first, vertical ? content.bottom - page.height : content.right - page.width);
        if (wanted >= first && wanted <= last) return wanted;
        const gool::point before = get_scroll_position(e);
        const bool is_extended = may_extend && (vertical ? wanted < first ? at_top_edge(v, e) : at_bottom_edge(v, e)
                                                : wanted < first ? at_left_edge(v, e)
                                                                 : at_right_edge(v, e));
        if (is_extended) {
            v.flush_updates();
            const gool::point now = get_scroll_position(e);
            // New content above shifts the wanted place, too: if -50 was wanted at 0 and the
            // element now stands at 500, it becomes 450. The second round checks that against the
            // new range and asks for no more.
            wanted += along(now, vertical) - along(before, vertical);
            shown_ = now;
            continue;
        }
        if (!may_overshoot(e, vertical, is_direct_)) return std::clamp(wanted, first, last);
        (vertical ? y_ : x_).velocity *= 0.7f;
        gool::point beyond = shown_;
        along(beyond, vertical) = wanted;
        const gool::point elastic = fit_scroll_position(v, e, beyond, true);
        return vertical ? elastic.y : elastic.x;
    }
    return wanted;
}

void scroll_animator::notify_scrolled(view& v, element& e, gool::point distance) {
    // The places are noted before listeners run, so that content they add is measured from here.
    // The position is read again afterwards, because this call may have moved it; listeners are
    // told of the scrolled distance alone.
    keep_from_here(v, e, distance.y);
    tell_sizes_and_scrolled(v, e, get_scroll_position(e) - distance, scrolled_by::animation);
}

}  // namespace html

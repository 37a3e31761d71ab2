/*
 * Lets the mouse drag scrollable content and recognizes quick strokes where nothing scrolls. A
 * press takes the focus and the capture and starts a new series of samples; each move adds one,
 * which find_stroke and drag then read. Letting go adds a last sample and, if the content has
 * moved, hands the recent speed on as a glide. The steps share these samples, so add_sample has to
 * run before the others.
 */
#include "controls/basic/drag_scrolling.h"

#include "layout/layout_record.h"
#include "view/input/mouse_buttons.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

#include <algorithm>

namespace html::behavior {

namespace {

constexpr int swipe_event = 176;

bool is_along(gool::point by, bool across) {
    const int main = std::abs(across ? by.x : by.y), other = std::abs(across ? by.y : by.x);
    // More than three times as far: 10 by 3 passes, 9 by 3 does not, and neither does a sample
    // without movement.
    return main > 3 * other;
}

bool can_scroll(const element& e, bool across) {
    const scroll_ctx* scroll = e.has_box() ? e.layout().scroll.get() : nullptr;
    return scroll && (across ? scroll->horizontal : scroll->vertical);
}

}  // namespace

void swipe_ctl::add_sample(view& v, gool::point at) {
    const int64_t now = v.frame_time();
    std::move_backward(samples_.begin(), samples_.end() - 1, samples_.end());
    // The difference is taken backwards: a mouse that goes from 50 to 40 gives +10, which drag()
    // adds to the scroll position, so the content follows the mouse.
    samples_[0] = {last_ - at, int(now - last_time_)};
    count_ = std::min(count_ + 1, most_samples);
    last_ = at;
    last_time_ = now;
}

// Every sample kept has to run along the axis and be short enough, so one long pause or turn among
// them rules a stroke out. Subtracting them gives back the way of the mouse: four moves of 10 to
// the right are -10 each, so way.x is 40 and the answer 6.
int swipe_ctl::find_stroke(const element& e) const {
    constexpr int least_samples = 4, left = 4, right = 6, up = 8, down = 2;
    if (count_ < least_samples) return 0;
    auto goes = [&](bool across, int longest_ms) {
        return !can_scroll(e, across) && std::all_of(samples_.begin(), samples_.begin() + count_, [&](const sample& s) {
            return s.duration <= longest_ms && is_along(s.by, across);
        });
    };
    gool::point way;
    for (int i = 0; i < count_; ++i) way = way - samples_[size_t(i)].by;
    constexpr int slow = 800, quick = 200;
    if (goes(true, slow)) return way.x < 1 ? left : right;
    return !goes(false, quick) ? 0 : way.y < 1 ? up : down;
}

void swipe_ctl::drag(view& v, element& e) {
    const gool::point by = samples_[0].by, from = get_scroll_position(e);
    gool::point to = from;
    if (can_scroll(e, true) && is_along(by, true)) to.x += by.x;
    if (can_scroll(e, false) && is_along(by, false)) to.y += by.y;
    if (to == from) return;
    v.scroll_to(e, to, false);
    has_scrolled_ = true;
}

// With the speed of the last moves.
void swipe_ctl::let_go(view& v, element& e) {
    constexpr int counted = 3, by_finger = 2;
    constexpr float fastest = 3;  // pixels in a millisecond
    const int count = std::min(count_, counted);
    float x = 0, y = 0;
    for (int i = 0; i < count; ++i) {
        const auto& [by, duration] = samples_[size_t(i)];
        // Two samples may fall on the same frame time; at least 1 ms keeps the division valid.
        const float ms = float(std::max(1, duration));
        x -= std::clamp(float(by.x) / ms, -fastest, fastest) / float(count);
        y -= std::clamp(float(by.y) / ms, -fastest, fastest) / float(count);
    }
    e.scroll_by_velocity(v, can_scroll(e, true) ? x : 0, can_scroll(e, false) ? y : 0, by_finger);
}

bool swipe_ctl::handle_mouse(view& v, element& e, event_mouse& m) {
    if (!(m.buttons & main_button)) return false;
    switch (m.code_word) {
        case mouse_code::down:
            v.set_focus(&e, focus_cause::mouse);
            v.set_capture(&e);
            may_be_stroke_ = true;
            has_scrolled_ = false;
            source_ = m.target;
            count_ = 0;
            last_ = m.local;
            last_time_ = v.frame_time();
            return false;
        case mouse_code::move: {
            if (!e.stored_state().has(element_state::pressed)) return false;
            add_sample(v, m.local);
            // One press gives at most one stroke.
            if (const int direction = may_be_stroke_ ? find_stroke(e) : 0) {
                v.post_event(event_behavior(source_, &e, swipe_event, direction), true);
                may_be_stroke_ = false;
            }
            drag(v, e);
            return false;
        }
        case mouse_code::up:
            if (!e.stored_state().has(element_state::pressed)) return false;
            v.release_capture(e);
            add_sample(v, m.local);
            source_ = nullptr;
            if (std::exchange(has_scrolled_, false)) let_go(v, e);
            return false;
        default: return false;
    }
}

}  // namespace html::behavior

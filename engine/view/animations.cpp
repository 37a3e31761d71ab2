// Animations start, move on with the frames of the view, and end.
#include "dom/element_extras.h"
#include "foundation/patience.h"
#include "layout/layout_record.h"
#include "style/animation/style_animation.h"
#include "style/restyle_scope.h"
#include "view/strangers_work.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

namespace {

// Leeway in milliseconds: a step due at 105 already runs at 100, as it would otherwise wait for
// the next frame.
constexpr int frame_length = 8;

}  // namespace

void tell_of_animation(view& v, element& e, const animation& a, bool starts) {
    // An animation without an event code starts and ends without an event.
    if (!a.event_code()) return;
    event_behavior notice(&e, &e, a.event_code(), starts);
    notice.data = tool::value::make_map();
    notice.data.set_item("name", tool::value::make_utf8(tool::chars(a.name())));
    notice.data.set_item("properties", tool::value::make_utf8(a.properties()));
    v.post_event(notice, !starts);
}

// A step due at 150 gives 42 when it is 100 now, as the leeway is taken off. Overdue steps give 0,
// and -1 means that nothing is animated.
int view_animations::next_due_ms(int64_t now) const {
    int64_t soonest = INT64_MAX;
    for (const tool::handle<element>& e : animated) {
        for (const animation* a = e->animations().get(); a; a = a->next.get())
            soonest = std::min(soonest, std::max<int64_t>(0, a->due_time - frame_length - now));
    }
    return soonest == INT64_MAX ? -1 : int(std::min<int64_t>(soonest, INT32_MAX));
}

void view_animations::sweep() {
    animated.remove_if([](const tool::handle<element>& e) {
        if (e->animations()) return false;
        // The flag must go together with the entry: start_animation lists an element only while
        // the flag is off.
        e->extras().is_listed_as_animated = false;
        return true;
    });
}

int64_t view::frame_time() const {
    // Frames ask their window, so that all views in it share one time. A clock that was set is
    // used in place of the running one.
    return window().parts_->animations.standing_clock.value_or(tool::async::clock_ms());
}
void view::set_frame_time(int64_t now) { parts_->animations.standing_clock = now; }
bool view::animations_enabled() const { return parts_->animations.enabled && !is_closing(); }
void view::set_animations_enabled(bool enabled) { parts_->animations.enabled = enabled; }

bool view::start_animation(element& e, tool::handle<animation> a, const style& now, const style& before) {
    if (is_closing()) return false;
    tool::handle<element> keep(&e);
    a->start_time = frame_time();
    element_extras& extras = e.extras();
    if (!std::exchange(extras.is_listed_as_animated, true)) parts_->animations.animated.push(&e);
    // Linked in before start is called, so that stop_animation can find it in the chain if the
    // first step is 0.
    a->next = extras.animations;
    extras.animations = a;
    int first_step = a->start(*this, e, now, before);
    a->due_time = a->start_time + first_step;
    // A first step of 0 means that there is nothing to run. The animation leaves by the usual way,
    // with notify_finished, and the caller gets false.
    if (!first_step) {
        stop_animation(e, a.get());
        return false;
    }
    if (a->changes_style()) e.update_animated_style(*this);
    restyle_scope::states_changed(*this, e, element_state::animating);
    tell_of_animation(*this, e, *a, true);
    wake();
    return true;
}

bool view::start_animation(element& e, tool::handle<animation> a) {
    // The style is brought up to date first, and the handle then keeps it alive during the start.
    // It serves as old and new style alike, as nothing has changed between them.
    const tool::handle<const style> now = (e.used_style(*this), e.used_style_handle());
    return start_animation(e, std::move(a), *now, *now);
}

void view::stop_animation(element& e, animation* which) {
    // Null matches each animation of the element.
    stop_animations_if(e, [which](animation& a) { return !which || &a == which; });
}

// Works in two passes: all that match are unlinked first, and only then told. What a notice starts
// or stops therefore meets a chain that is already in order.
void view::stop_animations_if(element& e, const std::function<bool(animation&)>& test) {
    tool::handle<element> keep(&e);
    tool::array<tool::handle<animation>> stopped;
    // The link is the handle that holds the current animation, in the element or in the one
    // before. Taking B out of A, B, C writes C into A's link, and the link stays where it is to
    // test C next.
    for (tool::handle<animation>* link = &e.extras().animations; *link;) {
        tool::handle<animation> a = *link;
        if (test(*a)) {
            *link = std::exchange(a->next, nullptr);
            stopped.push(a);
        } else {
            link = &a->next;
        }
    }
    if (stopped.is_empty()) return;
    // The state belongs to the element, not to one animation, so it is told only when the last one
    // has gone, and before a notice can start another.
    if (!e.animations()) {
        restyle_scope::states_changed(*this, e, element_state::animating);
        recheck_mouse();  // what it has moved may lie below it now
    }
    bool wrote_style = false;
    while (!stopped.is_empty()) {
        tool::handle<animation> a = stopped.pop();
        wrote_style |= a->changes_style();
        if (a->fading_background()) refresh_element(e);
        a->notify_finished(*this, e);
        tell_of_animation(*this, e, *a, false);
    }
    // Written once for all that were stopped, after each has had its notice.
    if (wrote_style) e.update_animated_style(*this);
}

void view::cancel_cancellable_animations() {
    for (const tool::handle<view>& inner : framed_views()) inner->cancel_cancellable_animations();
    // Goes through a copy, since notices of the end may start animations and so add to the list.
    for (const tool::handle<element>& e : tool::array<tool::handle<element>>(parts_->animations.animated))
        stop_animations_if(*e, [](animation& a) { return a.is_cancellable(); });
}

void view::heartbeat() {
    // Opens the way for the next step: while a requested frame is outstanding, advance_animations
    // returns early.
    parts_->animations.is_frame_requested = false;
    for (const tool::handle<view>& inner : framed_views()) inner->heartbeat();
}

// One step of whatever is due within this frame. What nobody sees stands still.
void view::advance_animations() {
    tool::handle<view> keep(this);
    for (const tool::handle<view>& inner : framed_views()) inner->advance_animations();
    // An open popup keeps the animations going even when the window itself is out of sight.
    const bool is_unseen = window().is_out_of_sight() && popups().shown().is_empty();
    if (is_unseen || parts_->animations.is_frame_requested) return;
    // One time for the whole round, so that all elements are stepped to the same moment.
    int64_t now = frame_time();
    parts_->animations.sweep();
    const bool is_resized =
        std::exchange(parts_->animations.is_view_resized, false) && !parts_->animations.animated.is_empty();
    if (is_resized) flush_updates();  // the boxes around them have their new sizes then
    document* const moved = parts_->animations.animated.is_empty() ? nullptr : root();
    const work_on_page work(moved);
    const bool is_at_end = moved && is_at_its_end(*moved);
    for (const tool::handle<element>& e : tool::array<tool::handle<element>>(parts_->animations.animated)) {
        // Elements not reached keep their due times, so they are still due in the next round.
        if (tool::patience::is_over()) break;
        // Told before the step below, which can then reckon with the new sizes.
        for (animation* a = e->animations().get(); is_resized && a; a = a->next.get()) a->view_resized();
        if (!e->is_connected())
            stop_animation(*e, nullptr);
        else if (is_at_end)
            stop_animations_if(*e, [](const animation& a) { return a.changes_style(); });
        else
            step_animations(*e, now);
    }
    parts_->animations.sweep();
    constexpr int soon = 100;
    const int due = parts_->animations.next_due_ms(now);
    // Asks for a frame only if something is due in less than 100 ms: 42 does, 250 does not. If the
    // request fails the flag stays off, and the next round is not held back.
    parts_->animations.is_frame_requested = due >= 0 && due < soon && application().request_animation_frame(window());
}

// Several animations of one element write on its style together, and once.
void view::step_animations(element& e, int64_t now) {
    // Collected before the first step, as a step may change the chain that is walked here.
    tool::array<tool::handle<animation>> running, ended;
    for (animation* a = e.animations().get(); a; a = a->next.get()) {
        if (a->due_time <= now + frame_length) running.push(a);
    }
    if (running.is_empty()) return;
    e.ensure_layout(*this);
    bool wrote_style = false;
    for (const tool::handle<animation>& a : running) {
        // The step of another one may have stopped it.
        if (!e.animations() || !e.animations()->is_followed_by(*a)) continue;
        int next_step = a->step(*this, e, now);
        // Counted from now and not from the old due time, so a late step is not made up for by
        // several quick ones. 0 means that the animation has ended.
        a->due_time = now + next_step;
        if (!next_step) ended.push(a);
        wrote_style |= a->changes_style();
    }
    if (wrote_style) e.update_animated_style(*this);
    // Stopped only after the last values are written, and all in one go.
    if (!ended.is_empty()) stop_animations_if(e, [&](animation& a) { return ended.contains(&a); });
}

void view::measure_transition(element& e) { parts_->updates.transitions.push(&e); }

// Two layouts for all of them together.
void view::measure_waiting_transitions() {
    tool::array<std::pair<tool::handle<element>, tool::handle<style_animation>>> waiting;
    // Takes the queue away first; what is queued during the measuring waits for the next call.
    for (const tool::handle<element>& e : std::exchange(parts_->updates.transitions, {})) {
        for (animation* a = e->animations().get(); a; a = a->next.get()) {
            auto* t = tool::as<style_animation>(a);
            if (t && t->waits_for_sizes()) waiting.push({e, t});
        }
    }
    if (waiting.is_empty()) return;
    // First the start of all transitions is shown, laid out and measured, then the end. Showing
    // and measuring must stay separate loops: ten transitions then need two layouts here, not
    // twenty.
    for (int end : {0, 1}) {
        for (auto& [e, t] : waiting) t->show_end(*this, *e, end);
        mend_changes();
        for (auto& [e, t] : waiting) t->take_sizes(*e, end);
    }
    for (auto& [e, t] : waiting) t->end_measuring(*this, *e);
    // Takes the page from the measured ends back to what end_measuring has left.
    mend_changes();
}

void view::finish_all_animations() {
    // A copy again, for the notices sent while stopping; the sweep afterwards drops the elements
    // left without animations.
    for (const tool::handle<element>& e : tool::array<tool::handle<element>>(parts_->animations.animated))
        stop_animation(*e, nullptr);
    parts_->animations.sweep();
}

// ---- As animations ask for it

int64_t frame_time(const view& v) { return v.frame_time(); }
void start_animation(view& v, element& e, tool::handle<animation> a, const style& now, const style& before) {
    // Whether it has started is not passed on to the caller.
    v.start_animation(e, std::move(a), now, before);
}
void start_animation(view& v, element& e, tool::handle<animation> a) { v.start_animation(e, std::move(a)); }
void stop_animation(view& v, element& e, animation* which) { v.stop_animation(e, which); }
void measure_transition(view& v, element& e) { v.measure_transition(e); }
void go_on_with_animations(view& v) { v.wake(); }
bool are_animations_enabled(const view& v) { return v.animations_enabled(); }
void start_effect(view& v, element& e, const style& now, const style& before) { v.start_effect(e, now, before); }

}  // namespace html

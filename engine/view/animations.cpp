// Animations start, move on with the frames of the view, and end.
#include "dom/element_extras.h"
#include "style/restyle_scope.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

namespace {

constexpr int frame_length = 8;

void tell(view& v, element& e, animation& a, bool starts) {
    event_behavior notice(&e, &e, a.event_code(), starts);
    notice.data = tool::value::make_map();
    notice.data.set_item("name", tool::value::make_utf8(tool::chars(a.name())));
    notice.data.set_item("properties", tool::value::make_utf8(a.properties()));
    v.post_event(notice, !starts);
}

}  // namespace

int view_animations::next_due_ms(int64_t now) const {
    int64_t soonest = INT32_MAX;
    for (const tool::handle<element>& e : animated) {
        for (const animation* a = e->animations().get(); a; a = a->next.get())
            soonest = std::min(soonest, std::max<int64_t>(0, a->due_time - frame_length - now));
    }
    return animated.is_empty() ? -1 : int(soonest);
}

int64_t view::frame_time() const { return parts_->animations.standing_clock.value_or(tool::async::clock_ms()); }
void view::set_frame_time(int64_t now) { parts_->animations.standing_clock = now; }
bool view::animations_enabled() const { return !is_closing(); }

bool view::start_animation(element& e, tool::handle<animation> a, const style& now, const style& before) {
    tool::handle<element> keep(&e);
    a->start_time = frame_time();
    if (!parts_->animations.animated.contains(&e)) parts_->animations.animated.push(&e);
    element_extras& extras = e.extras();
    a->next = extras.animations;
    extras.animations = a;
    int first_step = a->start(*this, e, now, before);
    a->due_time = a->start_time + first_step;
    if (!first_step) {
        stop_animation(e, a.get());
        return false;
    }
    restyle_scope::states_changed(*this, e, element_state::animating);
    tell(*this, e, *a, true);
    wake();
    return true;
}

void view::stop_animation(element& e, animation* which) {
    stop_animations_if(e, [which](animation& a) { return !which || &a == which; });
}

void view::stop_animations_if(element& e, const std::function<bool(animation&)>& test) {
    tool::handle<element> keep(&e);
    tool::array<tool::handle<animation>> stopped;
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
    if (!e.animations()) {
        parts_->animations.animated.remove_if([&](const auto& other) { return other == &e; });
        restyle_scope::states_changed(*this, e, element_state::animating);
    }
    bool wrote_style = false;
    while (!stopped.is_empty()) {
        tool::handle<animation> a = stopped.pop();
        wrote_style |= a->changes_style();
        a->notify_finished(*this, e);
        tell(*this, e, *a, false);
    }
    if (wrote_style) request_restyle(e);
}

// One step of whatever is due within this frame.
void view::advance_animations() {
    tool::handle<view> keep(this);
    int64_t now = frame_time();
    for (const tool::handle<element>& e : tool::array<tool::handle<element>>(parts_->animations.animated)) {
        if (!e->is_connected()) {
            stop_animation(*e, nullptr);
            continue;
        }
        tool::array<tool::handle<animation>> running;
        for (animation* a = e->animations().get(); a; a = a->next.get()) running.push(a);
        for (const tool::handle<animation>& a : running) {
            if (a->due_time > now + frame_length) continue;
            int next_step = a->step(*this, *e, now);
            if (next_step)
                a->due_time = now + next_step;
            else
                stop_animation(*e, a.get());
        }
    }
}

void view::finish_all_animations() {
    while (!parts_->animations.animated.is_empty()) {
        tool::handle<element> e = parts_->animations.animated.back();
        stop_animation(*e, nullptr);
        parts_->animations.animated.remove_if([&](const auto& other) { return other == e; });
    }
}

}  // namespace html

// Content that the mouse drags along, and quick strokes across what can't be scrolled.
#pragma once

#include "view/events/behavior.h"

#include <array>

namespace html::behavior {

// Only the name: fingers scroll by themselves.
class swipe_touch_ctl : public ctl {
public:
    explicit swipe_touch_ctl(unsigned groups = 0) : ctl(groups) {}
    tool::string name() const override { return "swipe-touch"; }
    int control_type() const override { return 19; }
};

// Let go in motion, the content glides on. A stroke to a side where nothing scrolls is told as a "swipe", by the
// numbers of a keypad.
class swipe_ctl final : public swipe_touch_ctl {
public:
    swipe_ctl() : swipe_touch_ctl(event_group::mouse) {}
    tool::string name() const override { return "swipe"; }
    bool handle_mouse(view&, element&, event_mouse&) override;  // leaves each event to others, too

private:
    struct sample {
        gool::point by;  // as the scroll position follows
        int duration;
    };
    void add_sample(view&, gool::point);
    int find_stroke(const element&) const;  // 0 for none
    void drag(view&, element&);
    void let_go(view&, element&);

    static constexpr int most_samples = 16;
    std::array<sample, most_samples> samples_;  // the latest first
    int count_ = 0;
    gool::point last_;
    int64_t last_time_ = 0;
    bool may_be_stroke_ = false, has_scrolled_ = false;
    tool::handle<element> source_;
};

}  // namespace html::behavior

// Scroll bars that stand anywhere in a page: for another element, or with a position of their own.
#pragma once

#include "view/events/behavior.h"
#include "view/scrolling/scrollbar.h"

namespace html::behavior {

// Holds one scrollbar and what scripts can ask of it. The numbers for range and step live here and
// bar_ gets a copy of the range, while the position lives only in bar_. All that touches bar_
// needs attached() to have run.
class scrollbar_ctl final : public ctl {
public:
    scrollbar_ctl() : ctl(event_group::mouse | event_group::scroll | draw | size | attribute_change) {}
    tool::string name() const override { return "scroll-bar"; }
    int control_type() const override { return 18; }

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    void on_size(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool intrinsic_width(view&, element&, int&) override;
    bool intrinsic_height(view&, element&, int&) override;
    bool draw_content(view&, element&, gool::graphics&, gool::point) override;
    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_scroll(view&, element&, event_scroll&) override;

    const script_members* members() const override;
    tool::value set_values(view&, element&, tool::slice<tool::value> arguments);
    tool::value get_position(view&, element&) { return bar_->position(); }
    void set_position(view&, element&, const tool::value&);
    tool::value get_overscroll(view&, element&) { return may_exceed_; }
    // Holds for later moves by scripts; the present position stays until one of them comes.
    void set_overscroll(view&, element&, const tool::value& on) { may_exceed_ = on.get_bool(); }
    tool::value get_min(view&, element&) { return min_; }
    tool::value get_max(view&, element&) { return max_; }
    tool::value get_page(view&, element&) { return page_; }
    tool::value get_step(view&, element&) { return step_; }

private:
    // With may_exceed the position may go beyond the range. set_value() and the user's scrolling
    // pass false, the script members pass may_exceed_.
    void move_to(view&, element&, int64_t position, bool may_exceed);
    void lay_out(view&, element&);

    tool::handle<scrollbar> bar_;
    tool::weak_handle<element> target_;  // that it scrolls
    bool is_vertical_ = false, may_exceed_ = false;
    bool is_asking_ = false;  // its target, which may be a bar for this one
    // What a bar has until a script calls set_values(). attached() hands the first three to bar_;
    // step_ is used only in handle_scroll().
    int min_ = 0, max_ = 100, page_ = 25, step_ = 10;
    // No position yet, so the first scroll event is reported even if it leads to 0.
    int64_t last_reported_ = gool::unset_int;
};

}  // namespace html::behavior

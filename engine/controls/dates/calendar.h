// A calendar to choose a day from.
#pragma once

#include "controls/dates/calendar_views.h"
#include "view/events/behavior.h"

namespace html::behavior {

// Its caption leads to coarser views, each choice there back to finer ones. What is chosen among the days is a
// "change": by the mouse with reason 0, by keys with 1, by its buttons and by scripts with 2.
class calendar_ctl final : public ctl {
public:
    calendar_ctl() : ctl(event_group::mouse | event_group::key | attribute_change) {}
    tool::string name() const override { return "calendar"; }
    int control_type() const override { return 22; }
    bool is_focusable(element&) override;

    bool attached(view&, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;
    void on_language_changed(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool set_text(view&, element&, tool::wchars) override;
    bool is_empty(element&, bool&) override;

    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;

    const script_members* members() const override;
    tool::value step_up(view&, element&, tool::slice<tool::value> arguments);
    tool::value step_down(view&, element&, tool::slice<tool::value> arguments);
    tool::value get_mode(view&, element&);
    void set_mode(view&, element&, const tool::value&);

    // Why it tells of a change. Its buttons turn the pages.
    enum reason : int { silently = -1, by_mouse, by_keyboard, by_button };

private:
    void show(view&, element&);
    void set_date(view&, element&, const date_parts&, int reason);
    void step(view&, element&, calendar_step, int count, int reason);
    void zoom(view&, element&, int levels);
    bool press_at(view&, element&, const element& target);
    bool turn_wheel(view&, element&, const event_mouse&);

    calendar_mode mode_ = calendar_mode::days;
    control_clock clock_;
    date_parts date_;
    std::optional<date_parts> date_at_press_;
};

}  // namespace html::behavior

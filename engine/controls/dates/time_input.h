// A field for a time of the day, with buttons to step it.
#pragma once

#include "controls/dates/grouped_field.h"
#include "foundation/locale_format.h"

namespace html::behavior {

// It asks for seconds where its "step" or its value has them, and never with the attribute "no-seconds".
// "default-group" names the group where the keyboard begins.
class time_ctl final : public grouped_field {
public:
    tool::string name() const override { return "time"; }
    int control_type() const override { return 23; }
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool is_empty(element&, bool&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool on_method_call(view&, element&, method_call&) override;

private:
    void read_language(const element&) override;
    tool::value make_mask(const element&) const override;
    void make_buttons(view&, element&) override;
    void show(view&, element&) override;
    void read(view&, element&) override;
    bool has_news() override { return std::exchange(told_, time_) != time_; }
    bool take_text(view&, element&, tool::wchars) override;
    bool step(const element&, int group, int steps, tool::value& groups) override;

    bool is_short() const { return cycle_ != tool::locale::clock::of_24_hours; }
    bool is_half_first() const { return cycle_ == tool::locale::clock::of_12_hours_marker_first; }
    std::optional<int> read_groups(const tool::value&) const;
    tool::value write_groups(int second_of_day) const;
    void take(view&, element&, std::optional<int> time, bool has_seconds);

    tool::locale::clock cycle_ = tool::locale::clock::of_24_hours;
    tool::ustring halves_[2];         // of the day, as "AM" and "PM"
    std::optional<int> time_, told_;  // seconds since midnight
    std::optional<date_parts> day_;   // of the date that it was given; today without one
    bool with_seconds_ = false;
};

}  // namespace html::behavior

// A field for a date, with a calendar below it.
#pragma once

#include "controls/dates/grouped_field.h"
#include "foundation/locale_format.h"

namespace html::behavior {

class date_ctl final : public grouped_field {
public:
    tool::string name() const override { return "date"; }
    int control_type() const override { return 22; }
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool is_empty(element&, bool&) override;

    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool on_method_call(view&, element&, method_call&) override;
    bool a11y_focus_item(view&, element&, tool::handle<element>& item) override;  // in the calendar, while it is open

private:
    void read_language(const element&) override;
    tool::value make_mask(const element&) const override;
    void make_buttons(view&, element&) override;
    void show(view&, element&) override;
    void read(view&, element&) override;
    bool has_news() override;
    bool take_text(view&, element&, tool::wchars) override;
    bool step(const element&, int group, int steps, tool::value& groups) override;

    date_parts read_groups(const tool::value&) const;
    tool::value write_groups(const date_parts&) const;
    void take(view&, element&, const date_parts&, int reason);  // and tells the page of it
    void take_from_calendar(view&, element&, int reason);

    element* calendar() const;
    bool is_open() const;
    bool take_whole_date(view&, element&);
    void open_calendar(view&, element&);
    void close_calendar(view&);
    void take_back(view&, element&);  // what was chosen since it opened

    tool::locale::order order_ = tool::locale::order::day_month_year;
    tool::ustring separator_;
    date_parts date_, told_;      // told: that the page knows
    tool::value before_opening_;  // the groups, also if they are no date
    tool::handle<element> popup_;
    std::optional<int64_t> closed_at_;
    bool has_chosen_ = false;  // by Enter; the next Enter goes to the page
    int reason_ = 0;           // of what was last done in the calendar
};

}  // namespace html::behavior

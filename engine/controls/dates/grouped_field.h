// What date and time fields share: a caption of groups, which are typed or stepped one by one.
#pragma once

#include "controls/dates/date_parts.h"
#include "view/events/behavior.h"

#include <functional>

namespace html::behavior {

class masked_edit_ctl;

// The caption has the behavior of a masked input. It never has the focus: the field takes keys and commands for it.
class grouped_field : public ctl {
public:
    grouped_field()
        : ctl(event_group::mouse | event_group::key | event_group::focus | event_group::behavior |
              event_group::command | method_calls | attribute_change) {}
    bool is_focusable(element&) override { return true; }
    bool accepts_text_input(view&, element& e) override { return !e.is_disabled() && !e.is_read_only(); }

    bool attached(view&, element&) override;
    bool get_value_text(view&, element&, tool::ustring&) override;
    tool::ustring text_before_caret(view&, element&, int most) override;
    tool::ustring text_after_caret(view&, element&, int most) override;
    tool::ustring selected_text(view&, element&) override;
    bool a11y_focus_item(view&, element&, tool::handle<element>& item) override;  // the group that takes the keys
    bool set_text(view& v, element& e, tool::wchars text) override { return set_value(v, e, tool::ustring(text)); }
    void on_attribute_change(view&, element&, int attribute) override;
    void on_language_changed(view&, element&) override;
    void finish_typing(view&, element&) override;

    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool handle_command(view&, element&, event_command&) override;

protected:
    virtual void read_language(const element&) = 0;
    virtual tool::value make_mask(const element&) const = 0;    // for the caption
    virtual void make_buttons(view&, element&) = 0;             // those that the page doesn't bring
    virtual void show(view&, element&) = 0;                     // the value, in the caption
    virtual void read(view&, element&) = 0;                     // it from there
    virtual bool has_news() = 0;                                // since this was asked: the page is told then
    virtual bool take_text(view&, element&, tool::wchars) = 0;  // that is pasted, if it says a value
    // Of a group, to the groups beside it: 1 and −1, or 2 and −2 to the ends.
    virtual bool step(const element&, int group, int steps, tool::value& groups) = 0;

    void tell_news(view&, element&, int reason);

    element* find_child(const element&, int tag, tool::wchars class_name = {}) const;
    element& add_part(view&, element&, int tag, const char16_t* class_name = nullptr) const;
    masked_edit_ctl* groups() const;  // of the caption
    void make_groups(view&, element&);
    void follow_groups(view&, element&, bool is_invalid);  // gives the field the states that its groups call for
    tool::value get_groups(view&) const;
    void set_groups(view&, const tool::value&);
    void select_group(view&, tool::wchars class_name);  // the first one whose class begins so
    void press_in_caption(view&, int key_code);
    static tool::value make_group(const char16_t* class_name, int least, int most, bool has_zeros);

    control_clock clock_;
    tool::handle<element> caption_;

private:
    void build(view&, element&);
    void follow_caption(view&, element&);
    template <class Step>
    bool change_by(view&, element&, Step&&);
    void take_from_outside(view&, element&, tool::wchars);
    void paste(view&, element&);
    void undo(view&, element&);
    void tell_what_is_no_value(view&, element&);
    tool::ustring read_caption(const std::function<tool::ustring(ctl&)>&) const;
    template <class Event>
    bool offer(view&, bool (event_handler::*)(view&, element&, Event&), Event&) const;

    bool was_empty_ = true;
    tool::value before_;       // the groups, before the last of these steps
    tool::ustring told_text_;  // that is no value
};

}  // namespace html::behavior

// Elements that open a menu when they are clicked, and show what was chosen there.
#pragma once

#include "controls/menus/command_target.h"
#include "view/events/behavior.h"

namespace html::behavior {

// The menu lies in the element, or its "menu" attribute names it, or whoever answers "popuprequest" brings it.
class popup_menu_ctl : public ctl {
public:
    popup_menu_ctl() : ctl(event_group::behavior | event_group::key | event_group::focus | method_calls | timer) {}
    tool::string name() const override { return "popup-menu"; }
    int control_type() const override { return 30; }

    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool on_method_call(view&, element&, method_call&) override;
    bool on_timer(view&, element&, int id) override;

protected:
    tool::handle<element> find_known_popup(element&) const;
    tool::handle<element> find_popup(view&, element&);  // or ask the program for one
    virtual void prepare_popup(view&, element&, element& popup);

private:
    void show_popup(view&, element&);

    tool::handle<element> popup_element_;     // that somebody has brought
    tool::weak_handle<element> popup_shown_;  // until shortly after it has closed
    command_target came_from_;
};

// Its value is that of the item chosen last, whose content its caption shows.
class popup_selector_ctl final : public popup_menu_ctl {
public:
    tool::string name() const override { return "popup-selector"; }
    bool is_focusable(element&) override { return true; }

    bool attached(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool intrinsic_width(view&, element&, int&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;

protected:
    void prepare_popup(view&, element&, element& popup) override;

private:
    bool show_item(view&, element&, const tool::ustring& value);
};

}  // namespace html::behavior

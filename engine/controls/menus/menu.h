// Menus, shown in a page or as popups, with others in them.
#pragma once

#include "controls/shared/typed_letters.h"
#include "view/events/behavior.h"

namespace html::behavior {

class menu_ctl final : public ctl {
public:
    menu_ctl() : ctl(event_group::mouse | event_group::key | event_group::focus | event_group::behavior | timer) {}
    tool::string name() const override { return "menu"; }
    int control_type() const override { return 29; }
    bool is_focusable(element&) override { return true; }

    bool hears_popups() const override { return true; }
    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool on_timer(view&, element&, int id) override;

    static menu_ctl* of(const element* menu);
    // From the menu or the bar around it, the keyboard has gone on in this one.
    bool is_entered = false;

private:
    bool set_current(view&, element& menu, element* item, bool delayed);
    void activate_item(view&, element& menu, element& item, int reason);
    bool open_by_key(view&, element& menu, const event_key&);
    bool go_to(view&, element& menu, element* item);

    typed_letters typed_;
};

// The open submenu of an item that the keyboard is in, or else the item itself, gets a key before the menu does.
bool offer_key_to_item(view&, element& item, event_key&);
// Into an open submenu, at its first item.
bool enter_submenu(view&, element& submenu, const event_key&);

}  // namespace html::behavior

// A row of items whose menus drop down.
#pragma once

#include "controls/menus/command_target.h"
#include "view/events/behavior.h"

namespace html::behavior {

// Idle until an item is pressed, or called by its access key. From then on the mouse and the arrows go from menu to
// menu, and at the end the focus returns to where it was before.
class menu_bar_ctl final : public ctl {
public:
    menu_bar_ctl() : ctl(event_group::mouse | event_group::key | event_group::focus | event_group::behavior) {}
    tool::string name() const override { return "menu-bar"; }
    int control_type() const override { return 28; }
    bool is_focusable(element&) override { return true; }

    bool hears_popups() const override { return true; }
    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;

private:
    void set_current(view&, element& bar, element* item, int reason, bool opens);
    void show_submenu(view&, element& item, bool by_mouse);
    void leave(view&, element& bar);
    void choose(view&, element& bar, element& item, int reason);
    void give_focus_back(view&);

    tool::weak_handle<element> keyboard_anchor_;  // the mouse at rest over it has no say
    tool::weak_handle<element> closed_by_press_;  // the item whose own press has closed its menu: it stays closed
    int64_t opened_at_ = 0;                       // the latest menu
    command_target came_from_;
};

}  // namespace html::behavior

// What is pressed: by the mouse, by Space and Enter, or by a script.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

// Why a control has changed or was clicked; events tell it as their reason.
enum click_reason : int { by_mouse = 0, by_keyboard = 1, by_code = 2 };

// A press, a change or a click. Scripts that click hear of it before they go on; of what the user does, the page hears
// with its next update.
void tell(view&, element&, int behavior_code, int reason);

// The parts of larger controls: it never takes the focus, and goes on pressing while it is held.
class clickable final : public ctl {
public:
    clickable() : ctl(event_group::mouse | event_group::focus | event_group::behavior | method_calls) {}
    tool::string name() const override { return "clickable"; }
    int control_type() const override { return 4; }

    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool on_method_call(view&, element&, method_call&) override;
};

// The base of all that is pressed and released.
class abutton : public ctl {
public:
    // No more than that: pages have many buttons, and those that look alike share their styles.
    explicit abutton(unsigned others = 0)
        : ctl(event_group::mouse | event_group::key | event_group::focus | event_group::behavior | method_calls |
              others) {}
    bool is_focusable(element&) override { return true; }
    bool get_value(view&, element&, tool::value&) override;  // whether it is held down

    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool on_method_call(view&, element&, method_call&) override;

protected:
    virtual void do_click(view& v, element& e, int reason) { tell(v, e, behavior_code::click, reason); }
    virtual bool accepts_enter() const { return true; }
    virtual bool press_arrow(view&, element&, int key);

private:
    bool press_key(view&, element&, int key);
    bool release_key(view&, element&, int key);

    int held_key_ = 0;  // that has pressed it
};

class button final : public abutton {
public:
    tool::string name() const override { return "button"; }
    int control_type() const override { return 5; }
    bool attached(view&, element&) override;
    bool intrinsic_width(view&, element&, int&) override;
};

}  // namespace html::behavior

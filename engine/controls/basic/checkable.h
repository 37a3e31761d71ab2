// Controls that are on or off: check boxes, switches, toggles and radio buttons.
#pragma once

#include "controls/basic/buttons.h"

namespace html::behavior {

void set_checked(view&, element&, bool on);

// With the attribute "mixed" it has a third state; its value is null then. An element with a "value" has that value
// while it is checked, and none otherwise.
class checkbox : public abutton {
public:
    using abutton::abutton;
    tool::string name() const override { return "check"; }
    int control_type() const override { return 6; }

    bool attached(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;

protected:
    void do_click(view&, element&, int reason) override;
};

class switch_ctl final : public checkbox {
public:
    tool::string name() const override { return "switch"; }
    int control_type() const override { return 42; }
};

// Shows two options, and has the value of one of them.
class toggle final : public checkbox {
public:
    toggle() : checkbox(attribute_change) {}
    tool::string name() const override { return "toggle"; }

    bool attached(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
};

// One of a group: of a form, where they have a name, or else of their parent.
class radio final : public abutton {
public:
    tool::string name() const override { return "radio"; }
    int control_type() const override { return 7; }

    bool attached(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool on_state_changing(view&, element&, element& changing, uint64_t) override;  // by a script: one at a time, too
    element* tab_group(element&, tool::ustring& name) override;

protected:
    bool press_arrow(view&, element&, int key) override;
    void do_click(view&, element&, int reason) override;
};

}  // namespace html::behavior

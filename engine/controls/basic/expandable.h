// What opens and closes: disclosures, and lists of which one item is open at a time.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

// Opens and closes by a click on its summary, which is a control of its own.
class details_ctl final : public ctl {
public:
    details_ctl() : ctl(unsigned(event_group::behavior) | attribute_change) {}
    tool::string name() const override { return "details"; }
    int control_type() const override { return 19; }

    bool attached(view&, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
};

// The captions of its items open them, and the arrow keys go from item to item.
class expandable_ctl : public ctl {
public:
    expandable_ctl() : ctl(event_group::mouse | event_group::key) {}
    tool::string name() const override { return "expandable-list"; }
    int control_type() const override { return 19; }
    bool is_focusable(element&) override { return true; }

    bool attached(view&, element&) override;
    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;

protected:
    virtual void choose(view&, element& list, element& item);
};

// The caption of the open item closes it.
class collapsible_ctl final : public expandable_ctl {
public:
    tool::string name() const override { return "collapsible-list"; }

protected:
    void choose(view&, element& list, element& item) override;
};

}  // namespace html::behavior

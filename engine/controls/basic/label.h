// Texts that belong to a control: who points at them or clicks them means the control.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

class label final : public ctl {
public:
    label() : ctl(event_group::mouse) {}
    tool::string name() const override { return "label"; }
    int control_type() const override { return 38; }
    bool handle_mouse(view&, element&, event_mouse&) override;
};

}  // namespace html::behavior

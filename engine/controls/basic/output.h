// Shows a value as text, written as people of the page's language do.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

// The "type" of the element says how; it keeps the value itself. What can't be shown so is invalid.
class output_ctl final : public ctl {
public:
    output_ctl() : ctl(attribute_change) {}
    tool::string name() const override { return "output"; }
    int control_type() const override { return 38; }

    bool attached(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;

private:
    tool::value value_;
};

}  // namespace html::behavior

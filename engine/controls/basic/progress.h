// A bar that shows how far something has come, or only that it goes on.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

// The marker in it is as wide as the variable "progress-percent" says.
class progress_ctl final : public ctl {
public:
    progress_ctl() : ctl(attribute_change) {}
    tool::string name() const override { return "progress"; }
    int control_type() const override { return 14; }

    bool attached(view&, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;  // undefined and null: nobody knows

private:
    void show(view&, element&, double value);

    double value_ = -1;  // none yet
};

}  // namespace html::behavior

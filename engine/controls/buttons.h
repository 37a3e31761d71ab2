// What is pressed.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

// Focusable; for an input without children, attached() turns a non-empty value attribute into a
// text child.
class button final : public ctl {
public:
    tool::string name() const override { return "button"; }
    int control_type() const override { return 5; }
    bool attached(view&, element&) override;
    bool is_focusable(element&) override { return true; }
};

}  // namespace html::behavior

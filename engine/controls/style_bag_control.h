// Elements whose text is a style sheet of their page, for as long as they are enabled.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

class style_bag_ctl final : public ctl {
public:
    style_bag_ctl() : ctl(event_group::behavior | method_calls) {}
    tool::string name() const override { return "style-bag"; }

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    bool set_text(view&, element&, tool::wchars) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool on_method_call(view&, element&, method_call&) override;  // "activate" and "deactivate"
};

}  // namespace html::behavior

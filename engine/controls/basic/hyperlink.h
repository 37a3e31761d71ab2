// Links: whoever follows one, by mouse, keys or a script, is told to the page, which goes there.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

class hyperlink_ctl final : public ctl {
public:
    // Nothing else: pages have thousands of them, and those that look alike share their style.
    hyperlink_ctl() : ctl(event_group::mouse | event_group::key | event_group::behavior | method_calls) {}
    tool::string name() const override { return "hyperlink"; }
    int control_type() const override { return 26; }
    bool is_atomic() const override { return false; }  // in a text that is edited, it is a part of the text
    bool is_focusable(element&) override;

    // The whole address; undefined takes it away.
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;

    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool on_method_call(view&, element&, method_call&) override;

private:
    int held_key_ = 0;  // that has pressed it
};

}  // namespace html::behavior

// Forms: what people fill in belongs together. It is given back, taken back, and sent.
#pragma once

#include "controls/forms/form_values.h"
#include "view/events/behavior.h"

#include <optional>

namespace html::behavior {

class form_ctl final : public ctl {
public:
    form_ctl() : ctl(event_group::behavior | event_group::key | method_calls) {}
    tool::string name() const override { return "form"; }
    int control_type() const override { return 27; }
    const script_members* members() const override;

    bool attached(view&, element&) override;
    // A map by the names of the controls. What is set is also what a reset goes back to.
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;

    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool on_method_call(view&, element&, method_call&) override;  // "submit" and "reset"

private:
    void ask_to_submit(view&, element& form, element& submitter);
    const tool::value& initial_values(view&, element&);
    void check_groups(const tool::value& values);
    tool::value submit(view&, element&, tool::slice<tool::value>);
    tool::value reset(view&, element&, tool::slice<tool::value>);

    std::optional<tool::value> initial_;
    shown_record shown_;
    bool has_warned_ = false;
    const event* asked_ = nullptr;  // its own question whether to send it, until all have heard that
};

}  // namespace html::behavior

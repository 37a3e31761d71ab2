// Back and forward for the frames in an element. It keeps the pages themselves, as people have left them.
#pragma once

#include "controls/frames/frame.h"

namespace html::behavior {

class history_ctl final : public ctl {
public:
    history_ctl() : ctl(event_group::behavior | event_group::key) {}
    tool::string name() const override { return "history"; }
    const script_members* members() const override;

    void detached(view*, element&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool handle_key(view&, element&, event_key&) override;

private:
    struct visit {
        tool::weak_handle<element> frame;
        shown_page page;  // none of a frame that was empty
    };

    // False at either end, and when the frame is gone.
    bool step(view&, element&, bool forwards);
    bool keep(view&, const event_behavior& leaving);
    void drop_from(view*, int first);

    tool::value back(view&, element&, tool::slice<tool::value>);
    tool::value forward(view&, element&, tool::slice<tool::value>);
    tool::value go(view&, element&, tool::slice<tool::value>);  // that many steps, or to the page whose address ends so
    tool::value get_length(view&, element&) { return position_; }
    tool::value get_forward_length(view&, element&) { return visits_.size() - position_; }

    tool::array<visit> visits_;
    int position_ = 0;  // those before it lie behind, the others ahead
};

}  // namespace html::behavior

// Repaints the films below its element together, so many times a second: <div style="behavior: video-coordinator">
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

class coordinated_repainting;

class video_coordinator_ctl final : public ctl {
public:
    video_coordinator_ctl();
    ~video_coordinator_ctl() override;
    tool::string name() const override { return "video-coordinator"; }
    const script_members* members() const override;

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;

    int step(view&, element&);  // the milliseconds until the next one; 0 when no film shows anything new

    tool::value get_rate(view&, element&) { return 1000.0 / period_; }
    void set_rate(view&, element&, const tool::value&);

private:
    int period_ = 33, idle_steps_ = 0;
    bool has_frame_ = false;
    tool::handle<coordinated_repainting> running_;
};

}  // namespace html::behavior

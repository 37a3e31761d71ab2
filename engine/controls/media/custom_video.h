// <div style="behavior: custom-video">: scripts pass its `video.renderingSite` on to native code, which sends the
// frames.
#pragma once

#include "controls/media/host_video.h"
#include "controls/media/video_control.h"

namespace html::behavior {

class custom_video_ctl final : public video_ctl {
public:
    tool::string name() const override { return "custom-video"; }
    const script_members* members() const override;
    bool attached(view&, element&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;

    tool::value get_rendering_site(view&, element&) { return tool::value::make_asset(video_.get()); }

private:
    tool::handle<host_video> video_;
};

}  // namespace html::behavior

// The page frame of a template: it shows the document that is printed.
#pragma once

#include "controls/frames/frame.h"

namespace html::behavior {

class page_content_box_ctl final : public frame_ctl {
public:
    tool::string name() const override { return "page-content-box"; }
    bool attached(view&, element&) override;  // only on the paper of a pager
    bool handle_behavior_event(view&, element&, event_behavior&) override;
};

}  // namespace html::behavior

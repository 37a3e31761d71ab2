// Frames side by side or one upon the other, with splitters between them that people can drag.
#pragma once

#include "view/events/behavior.h"

namespace html::behavior {

// The flow of the element arranges the frames; this gives them their sizes along it.
class frame_set_ctl final : public ctl {
public:
    frame_set_ctl() : ctl(event_group::mouse | event_group::behavior | size | method_calls | attribute_change) {}
    tool::string name() const override { return "frame-set"; }
    int control_type() const override { return 32; }
    const script_members* members() const override;

    bool attached(view&, element&) override;
    void on_attribute_change(view&, element&, int attribute) override;
    void on_size(view&, element&) override;
    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;
    bool on_method_call(view&, element&, method_call&) override;

private:
    void begin_drag(view&, element&, element& pressed, gool::point);
    bool drag_to(view&, element&, gool::point);

    tool::value get_state(view&, element&);  // a size for each frame
    void set_state(view&, element&, const tool::value&);

    int before_splitter_ = -1;  // the frame before the splitter that is dragged
    int dragged_from_ = 0;
    int last_room_ = 0;
    bool was_arranged_ = false;  // by somebody: what the attributes say is over
};

}  // namespace html::behavior

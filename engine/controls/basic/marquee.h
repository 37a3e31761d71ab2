// Content that runs through its element by itself. The mouse steers it.
#pragma once

#include "view/events/behavior.h"

#include <optional>

namespace html::behavior {

class marquee_animation;

class marquee_ctl final : public ctl {
public:
    marquee_ctl();
    ~marquee_ctl() override;
    tool::string name() const override { return "marquee"; }

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    bool draw_content(view&, element&, gool::graphics&, gool::point) override;  // when it is first seen, it starts
    bool handle_mouse(view&, element&, event_mouse&) override;

    int step(view&, element&);  // the milliseconds until the next one; 0 at the end

private:
    enum class manner { scroll, slide, alternate };

    void read_settings(element&);

    bool is_horizontal_ = true, is_forward_ = true;
    int speed_ = 2;  // 1 to 3
    manner manner_ = manner::scroll;
    std::optional<int> play_count_;
    int loops_ = 0;
    std::optional<int> steered_;  // the speed that the mouse wants, backwards below 0
    tool::handle<marquee_animation> running_;
};

}  // namespace html::behavior

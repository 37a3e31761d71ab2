// What is called on every frame: a function with the progress of its time, or the behaviors of an element.
#pragma once

#include "style/animation/animation.h"
#include "style/easing.h"

#include <optional>

namespace html {

class script_animator final : public tool::resource_x<script_animator, animation> {
public:
    // With progress from 0 to 1, or always 0 without a duration. Answers whether it is to be called again.
    using function = std::function<bool(view&, element&, double progress)>;

    explicit script_animator(function f) : call_(std::move(f)) {}

    std::optional<int> duration_ms;
    int interval_ms = 16;
    html::easing pace;  // none: even

    std::string_view class_name() const override { return "html.script_animator"; }
    std::string_view name() const override { return "scriptAnimation"; }
    bool is_cancellable() const override { return duration_ms.has_value(); }
    int start(view&, element&, const style&, const style&) override;
    int step(view&, element&, int64_t now) override;

private:
    const function call_;
};

// The element's behaviors get the event once for each frame, until none of them takes it. From any thread.
bool request_animation_frame_event(view&, tool::handle<element>, int event_code, int reason);

}  // namespace html

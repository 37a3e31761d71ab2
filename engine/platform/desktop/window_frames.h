// What a native window shows. It is drawn where something has changed, and shown again where it was only covered.
#pragma once

#include "graphics/skia/drawing_device.h"
#include "platform/wing/window.h"
#include "view/late_photos.h"

namespace xwing {

class window_frames final : xskia::device_view {
public:
    using paint_function = xskia::drawing_device::paint_function;

    explicit window_frames(wing::window&);

    // A refresh event follows. An empty area means all of the window.
    void invalidate(gool::rect area = {});
    // Answers that event, with the paint function for what is to be drawn anew. False when nothing could be.
    bool paint(gool::rect uncovered, const paint_function&);
    bool is_painting() const { return is_painting_; }
    xskia::backend_kind back_end() const { return device_->actual_backend(); }

    gool::color background{255, 255, 255};

private:
    gool::size client_size() const override { return window_.size(); }
    gool::color background_color() const override { return background; }

    wing::window& window_;
    tool::handle<xskia::drawing_device> device_;
    const tool::handle<html::late_photos> photos_ = new html::late_photos;
    gool::damage stale_;  // since the last frame
    bool is_painting_ = false;
};

}  // namespace xwing

// Frames that are drawn in memory, and shown in a native window.
#pragma once

#include "graphics/skia/window_context.h"
#include "platform/wing/window.h"

namespace x11 {
class frame_buffer;
}

namespace xwing {

class raster_presenter final : public xskia::window_context {
public:
    explicit raster_presenter(wing::window&);
    ~raster_presenter() override;
    xskia::backend_kind kind() const override { return xskia::backend_kind::raster; }
    void resize(gool::size) override;
    void present() override;

    // What the next frame changes; all of it after a change of size.
    void set_damage(gool::rect area) { damage_ = area; }
    // Shows it again as it was: nothing is painted for a window that was covered.
    void show_again(gool::rect area);
    bool has_frame() const { return has_frame_; }

private:
    wing::window& window_;
    std::unique_ptr<x11::frame_buffer> pixels_;  // none where nothing shows the window
    gool::rect damage_;
    bool has_frame_ = false;
};

}  // namespace xwing

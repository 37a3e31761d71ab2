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
    void present(const gool::damage& changed) override;

private:
    wing::window& window_;
    std::unique_ptr<x11::frame_buffer> pixels_;  // none where nothing shows the window
};

// Through the GPU, where there is one and nobody has decided against it.
std::unique_ptr<xskia::window_context> create_presenter(wing::window&);

}  // namespace xwing

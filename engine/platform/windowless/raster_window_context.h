// Frames that are drawn straight into the memory of a host.
#pragma once

#include "graphics/skia/window_context.h"

namespace lite {

// Rows of 32-bit pixels from the top: blue, green, red and alpha, with colours multiplied by alpha. The host keeps them
// for as long as they are in use.
struct host_pixels {
    void* data = nullptr;
    gool::size size;
    int stride = 0;  // bytes from row to row
};

class raster_window_context final : public xskia::window_context {
public:
    explicit raster_window_context(const host_pixels&);
    xskia::backend_kind kind() const override { return xskia::backend_kind::raster; }
    void resize(gool::size) override {}  // only the host can
};

}  // namespace lite

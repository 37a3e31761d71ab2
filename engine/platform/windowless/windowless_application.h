// The application of the views that have no window: their hosts show them.
#pragma once

#include "graphics/skia/skia_application.h"
#include "platform/windowless/raster_window_context.h"

namespace lite {

enum class surface_kind { pixels = 0, open_gl = 1 };  // others have no drawing

// Stands beside that of the process, which may have windows of its own. Made on the first call; never destroyed.
class application final : public tool::resource_x<application, xskia::application> {
public:
    static application& instance();

    // Null for kinds that can't be drawn on.
    std::unique_ptr<xskia::window_context> create_window_context(surface_kind, const host_pixels&, void* host_device);
    gool::size pixels_per_inch(const html::view&) const override { return {96, 96}; }

private:
    application() = default;
};

int system_metric(int length_keyword);

}  // namespace lite

/*
 * Wraps a host's pixels in a Skia surface, so that frames are drawn without a copy.
 */
#include "platform/windowless/raster_window_context.h"

#include "graphics/skia/skia_access.h"

namespace lite {

raster_window_context::raster_window_context(const host_pixels& host) {
    // Without memory or a positive stride, surface_ stays unset.
    if (!host.data || host.stride <= 0) return;
    const SkSurfaceProps props = xskia::surface_props();
    surface_ = SkSurfaces::WrapPixels(SkImageInfo::MakeN32Premul(host.size.width, host.size.height), host.data,
                                      size_t(host.stride), &props);
}

}  // namespace lite

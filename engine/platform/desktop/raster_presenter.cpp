/*
 * Shows frames in a native window, either through EGL or from memory. create_presenter tries the
 * first on X11 and falls back to raster_presenter. That one needs a resize to have a surface, and
 * present then sends the changed parts to the X server; on other platforms it draws in memory and
 * present does nothing.
 */
#include "platform/desktop/raster_presenter.h"

#include "graphics/skia/egl_context.h"
#include "graphics/skia/skia_access.h"
#include "platform/wing/wing.h"
#include "platform/x11/frame_buffer.h"

namespace xwing {

raster_presenter::raster_presenter(wing::window& w) : window_(w) {}
raster_presenter::~raster_presenter() = default;

void raster_presenter::resize(gool::size size) {
    // The surface may draw straight into the memory of pixels_, so it goes first.
    surface_ = nullptr;
    pixels_ = nullptr;
    const SkImageInfo info = SkImageInfo::MakeN32Premul(size.width, size.height);
    const SkSurfaceProps props = xskia::surface_props();
    if (wing::platform() != wing::platform_id::x11) {
        surface_ = SkSurfaces::Raster(info, &props);
        return;
    }
    pixels_ =
        std::make_unique<x11::frame_buffer>(*x11::connection::current(), static_cast<x11::window&>(window_), size);
    // Without memory to wrap, surface_ stays null.
    if (pixels_->pixels())
        surface_ = SkSurfaces::WrapPixels(info, pixels_->pixels(), size_t(pixels_->stride()), &props);
}

void raster_presenter::present(const gool::damage& changed) {
    if (pixels_) pixels_->put(changed);
}

std::unique_ptr<xskia::window_context> create_presenter(wing::window& w) {
    if (wing::platform() == wing::platform_id::x11 && xskia::egl_draws_windows()) {
        const auto sync = [server = x11::connection::current()] {
            x11::x().XFlush(server->display);
            server->touch();
        };
        // The cast holds because the platform was found to be X11 above.
        const x11::pixel_format& format = static_cast<x11::window&>(w).format();
        const xskia::x11_drawable shown{x11::connection::current()->display,
                                        w.drawable(),
                                        format.visual->visualid,
                                        format.depth == 32,
                                        [server = x11::connection::current()] { return !server->has_gone(); },
                                        sync};
        // No context is no error: the raster presenter takes over.
        if (auto gpu = xskia::create_egl_context(w.size(), &shown)) return gpu;
    }
    return std::make_unique<raster_presenter>(w);
}

}  // namespace xwing

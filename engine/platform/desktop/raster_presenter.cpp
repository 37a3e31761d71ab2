#include "platform/desktop/raster_presenter.h"

#include "graphics/skia/skia_access.h"
#include "platform/wing/wing.h"
#include "platform/x11/frame_buffer.h"

namespace xwing {

raster_presenter::raster_presenter(wing::window& w) : window_(w) {}
raster_presenter::~raster_presenter() = default;

void raster_presenter::resize(gool::size size) {
    surface_ = nullptr;
    pixels_ = nullptr;
    has_frame_ = false;
    damage_ = gool::rect::at({}, size);
    const SkImageInfo info = SkImageInfo::MakeN32Premul(size.width, size.height);
    const SkSurfaceProps props = xskia::surface_props();
    if (wing::platform() != wing::platform_id::x11) {
        surface_ = SkSurfaces::Raster(info, &props);
        return;
    }
    pixels_ =
        std::make_unique<x11::frame_buffer>(*x11::connection::current(), static_cast<x11::window&>(window_), size);
    if (pixels_->pixels())
        surface_ = SkSurfaces::WrapPixels(info, pixels_->pixels(), size_t(pixels_->stride()), &props);
}

void raster_presenter::present() {
    has_frame_ = true;
    show_again(damage_);
}

void raster_presenter::show_again(gool::rect area) {
    if (pixels_) pixels_->put(area);
}

}  // namespace xwing

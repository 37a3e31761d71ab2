#include "graphics/skia/drawing_device.h"

#include "graphics/skia/skia_access.h"

namespace xskia {

static gool::size pixels_of(const device_view& view) {
    gool::size size = view.client_size();
    return {int(float(size.width) * view.device_scale()), int(float(size.height) * view.device_scale())};
}

drawing_device::drawing_device(device_view& view, backend_kind kind, void* native_window)
    : view_(view),
      context_(create_window_context(kind == backend_kind::software ? backend_kind::raster : kind, pixels_of(view),
                                     native_window)) {}

bool drawing_device::render(gool::rect dirty, const paint_function& paint) {
    if (dirty.is_empty() || !context_ || !context_->activate()) return false;
    bool drawn = draw(dirty, true, paint);
    if (drawn) context_->present();
    context_->deactivate();
    return drawn;
}

bool drawing_device::render_over(gool::rect area, const paint_function& paint) {
    if (area.is_empty() || !context_ || !context_->activate()) return false;
    bool drawn = draw(area, false, paint);
    context_->deactivate();
    return drawn;
}

bool drawing_device::draw(gool::rect area, bool clear, const paint_function& paint) {
    gool::size size = pixels_of(view_);
    if (size.width > 0 && size.height > 0 && size != context_->get_size()) {
        context_->resize(size);
        area = gool::rect::at({}, size);
        clear = true;
    }
    if (!context_->surface()) return false;
    SkCanvas& canvas = *context_->surface()->getCanvas();
    SkAutoCanvasRestore restore(&canvas, true);
    canvas.clipRect(to_sk(area));
    if (clear) canvas.clear(to_sk(view_.background_color()));

    tool::handle<graphics> g = new graphics(canvas, true);
    g->scale(view_.device_scale(), view_.device_scale());
    g->clip_box = area;
    g->begin_drawing();
    paint(*g);
    g->end_drawing();
    return true;
}

}  // namespace xskia

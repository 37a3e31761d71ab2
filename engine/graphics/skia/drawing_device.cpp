/*
 * Turns dirty areas into frames. A render activates the window's context, fits its surface to the
 * view, paints each part through a graphics of its own and presents them; show_again presents the
 * kept surface without painting. Between calls, has_frame_ tells whether there is a surface to
 * show.
 */
#include "graphics/skia/drawing_device.h"

#include "graphics/skia/skia_access.h"

namespace xskia {

namespace {

// Cuts fractions off: a width of 101 at a scale of 1.25 gives 126. Sizes are compared with this
// same result, so an unchanged view keeps its surface.
gool::size pixels_of(const device_view& view) {
    gool::size size = view.client_size();
    return {int(float(size.width) * view.device_scale()), int(float(size.height) * view.device_scale())};
}

class frame_graphics final : public tool::resource_x<frame_graphics, graphics> {
public:
    explicit frame_graphics(SkCanvas& canvas) : resource_x(canvas, true) {
        waiting_ = std::make_unique<waiting_fills>(canvas);
    }
    bool is_bitmap_graphics() const override { return true; }
    void show_ground(gool::color color, const gool::rect& area) {
        ground = color.to_argb();
        // What isn't taken to wait is filled at once; the canvas is clipped already, so clear
        // stays within the area.
        if (!waiting_->add(ground, to_sk(area))) canvas().clear(to_sk(color));
    }
    void end_drawing() override {
        resource_x::end_drawing();
        waiting_->fill();
    }
};

}  // namespace

drawing_device::drawing_device(device_view& view, backend_kind kind)
    : view_(view),
      context_(create_window_context(kind == backend_kind::software ? backend_kind::raster : kind, pixels_of(view))) {}

bool drawing_device::render(const gool::damage& dirty, const paint_function& paint) {
    if (dirty.is_empty() || !context_ || !context_->activate()) return false;
    gool::damage parts = dirty;
    // A new surface holds nothing of the last frame, so all of it becomes dirty.
    if (follow_size()) parts.add(gool::rect::at({}, context_->get_size()));
    has_frame_ = context_->surface();
    if (has_frame_) {
        for (const gool::rect& part : parts) draw(part, true, paint);
        context_->present(parts);
    }
    context_->deactivate();
    return has_frame_ && !context_->is_lost();
}

bool drawing_device::show_again(gool::rect area) {
    if (!has_frame_ || pixels_of(view_) != context_->get_size() || !context_->activate()) return false;
    gool::damage uncovered;
    uncovered.add(area);
    context_->present(uncovered);
    context_->deactivate();
    return !context_->is_lost();
}

// Answers whether there is a new surface.
bool drawing_device::follow_size() {
    const gool::size size = pixels_of(view_);
    if (size.width <= 0 || size.height <= 0 || size == context_->get_size()) return false;
    context_->resize(size);
    return true;
}

void drawing_device::draw(gool::rect area, bool clear, const paint_function& paint) {
    SkCanvas& canvas = *context_->surface()->getCanvas();
    SkAutoCanvasRestore restore(&canvas, true);
    // Clipped before scaling, as the area is in device pixels. The clip must be undone at the end,
    // since the next part uses the same canvas.
    canvas.clipRect(to_sk(area));

    tool::handle<frame_graphics> g = new frame_graphics(canvas);
    if (clear) g->show_ground(view_.background_color(), area);
    g->scale(view_.device_scale(), view_.device_scale());
    g->clip_box = area;
    g->begin_drawing();
    paint(*g);
    g->end_drawing();
}

}  // namespace xskia

/*
 * Lets a canvas draw straight into a bitmap's own memory, without a copy in between, and calls
 * mutable_pixels once the last drawing has ended.
 */
#include "graphics/skia/bitmap_drawing.h"

#include "graphics/skia/skia_access.h"
#include "platform/application.h"

namespace xskia {

static std::unique_ptr<SkCanvas> canvas_on(gool::bitmap& b) {
    SkPixmap pixels = writable_pixels(b);
    const SkSurfaceProps props = surface_props();
    std::unique_ptr<SkCanvas> canvas =
        SkCanvas::MakeRasterDirect(pixels.info(), pixels.writable_addr(), pixels.rowBytes(), &props);
    return canvas ? std::move(canvas) : std::make_unique<SkCanvas>();  // a bitmap of no size takes no drawing
}

bitmap_graphics::bitmap_graphics(tool::handle<gool::bitmap> bitmap, gool::color background)
    : bitmap_graphics(bitmap, background, canvas_on(*bitmap)) {}

// The base needs the canvas before the members exist, so it comes in as an argument. It stays at
// its place on the heap when the pointer moves into canvas_.
bitmap_graphics::bitmap_graphics(tool::handle<gool::bitmap> bitmap, gool::color background,
                                 std::unique_ptr<SkCanvas> canvas)
    : resource_x(*canvas, background.alpha() != 255), bitmap_(std::move(bitmap)), canvas_(std::move(canvas)) {
    clip_box = gool::rect::at({}, bitmap_->get_size());
    if (background != gool::application::keep_pixels) canvas_->clear(to_sk(background.to_argb()));
}

bitmap_graphics::~bitmap_graphics() {
    // Has to happen here: the canvas goes with the members, after this body.
    end_drawing();
    bitmap_->mutable_pixels();  // what was derived from them meanwhile is out of date
}

}  // namespace xskia

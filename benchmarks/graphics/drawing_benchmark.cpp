// What the drawing interface costs over the same calls made on Skia directly. Both draw the same pixels.
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "graphics/skia/skia_access.h"
#include "graphics/skia/skia_path.h"
#include "platform/application.h"

#include "include/core/SkCanvas.h"
#include "include/core/SkPaint.h"

#include <benchmark/benchmark.h>

namespace {

using namespace gool;

constexpr int columns = 40, rows = 30, cell = 20;

// A page full of small boxes: backgrounds, smooth frames, clips, and a picture in each.
void through_interface(gool::graphics& g, const path& shape, bitmap& picture) {
    for (int y = 0; y < rows; ++y) {
        for (int x = 0; x < columns; ++x) {
            rect box = rect::at({x * cell, y * cell}, {cell - 2, cell - 2});
            g.fill_rect(argb(0xFFE0E8F0), box);
            g.save_state();
            g.translate(float(box.left), float(box.top));
            g.set_fill_color(argb(0xFF4080C0));
            g.draw_path(shape, paint_mode::fill);
            g.restore_state();
            g.push_clip_rect(box);
            g.draw_image(picture, pointf{float(box.left + 4), float(box.top + 4)});
            g.pop_clip();
        }
    }
}

void through_skia(SkCanvas& canvas, const SkPath& shape, const sk_sp<SkImage>& picture) {
    for (int y = 0; y < rows; ++y) {
        for (int x = 0; x < columns; ++x) {
            SkRect box = SkRect::MakeXYWH(float(x * cell), float(y * cell), cell - 2, cell - 2);
            SkPaint background;
            background.setColor(0xFFE0E8F0);
            canvas.drawRect(box, background);
            canvas.save();
            canvas.translate(box.left(), box.top());
            SkPaint smooth;
            smooth.setAntiAlias(true);
            smooth.setColor(0xFF4080C0);
            canvas.drawPath(shape, smooth);
            canvas.restore();
            canvas.save();
            canvas.clipRect(box);
            SkPaint image;
            image.setAntiAlias(true);
            canvas.drawImageRect(picture, SkRect::MakeWH(8, 8), SkRect::MakeXYWH(box.left() + 4, box.top() + 4, 8, 8),
                                 SkSamplingOptions(), &image, SkCanvas::kFast_SrcRectConstraint);
            canvas.restore();
        }
    }
}

struct scene {
    tool::handle<bitmap> target = new bitmap({columns * cell, rows* cell}, true);
    tool::handle<gool::graphics> g = application::instance().create_graphics_for_image(*target, color(255, 255, 255));
    tool::handle<path> shape = application::instance().create_path();
    tool::handle<bitmap> picture = new bitmap({8, 8}, true, argb(0xFFC04040));

    scene() { shape->add_rounded_rect({0, 0, 18, 18}, {{4, 4}, {4, 4}, {4, 4}, {4, 4}}); }
};

void DrawThroughInterface(benchmark::State& state) {
    scene s;
    for (auto _ : state) through_interface(*s.g, *s.shape, *s.picture);
}
BENCHMARK(DrawThroughInterface);

void DrawThroughSkia(benchmark::State& state) {
    scene s;
    for (auto _ : state) through_skia(*xskia::canvas_of(*s.g), xskia::sk_path(*s.shape), xskia::image_of(*s.picture));
}
BENCHMARK(DrawThroughSkia);

}  // namespace

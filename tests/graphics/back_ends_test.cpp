// One scene, through everything that can be drawn on.
#include "graphics/filter_graph_builder.h"
#include "graphics/rounded_box.h"
#include "graphics/skia/bitmap_drawing.h"
#include "graphics/skia/drawing_device.h"
#include "graphics/skia/recorded_drawing.h"
#include "graphics/skia/skia_access.h"
#include "tests/graphics/canvas.h"

#include <gtest/gtest.h>

#include <optional>
#include <random>

namespace {

using namespace gool;
using namespace tests;

constexpr size scene_size{200, 120};

// Mixes solid fills, a translucent outline, a gradient, a filtered layer and a stretched image, so
// that one comparison of pixels touches them all. Other tests sample it at fixed places, so moving
// a shape means checking those: (30, 30) is in the rectangle, (40, 85) in the gradient, (140, 20)
// in the red stripe.
void draw_scene(gool::graphics& g) {
    g.set_fill_color(argb(0xFF4080C0));
    g.rectangle({10, 10, 60, 50}, paint_mode::fill);
    g.set_opacity(0.5f);
    g.set_stroke_color(argb(red));
    g.set_stroke_width(4);
    g.ellipse(90, 30, 20, 15, paint_mode::both);
    // Opacity stays as it was set, so without this line the gradient and all that follows would
    // come out at half strength.
    g.set_opacity(1);
    tool::handle<linear_brush> gradient = new linear_brush({0, 60}, {0, 110});
    gradient->add_stop(0, argb(green));
    gradient->add_stop(1, argb(0x800000FF));
    g.set_fill_brush(gradient);
    g.rounded_rectangle({10, 60, 80, 110}, {{10, 10}, {10, 10}, {10, 10}, {10, 10}}, paint_mode::fill);
    auto blur = g.create_filter_graph();
    blur->blur(3);
    {
        // The layer ends with this scope; only then is the blurred box laid on the scene, at 200
        // of 255, and the image below is drawn outside of it.
        layer blurred(g, rectf{90, 55, 190, 115}, 200, blur.get());
        g.fill_rect(argb::black, {110, 70, 170, 100});
    }
    g.draw_image(*stripes({red, green, blue}, 3), rectf{130, 10, 190, 50});
}

tool::handle<bitmap> draw_on_bitmap() {
    canvas c(scene_size);
    draw_scene(*c.graphics);
    return c.pixels;
}

// How far apart the channels of two pictures are, at the most.
int difference(const bitmap& a, const bitmap& b) {
    // Both pictures must have the same size, as b is read at the indices of a.
    int most = 0;
    for (size_t i = 0; i < a.pixels().size(); ++i) {
        for (int shift : {0, 8, 16, 24}) {
            // Each channel becomes an int before the subtraction; unsigned numbers would wrap
            // round wherever b has the larger one.
            int apart = int(a.pixels()[i] >> shift & 0xFF) - int(b.pixels()[i] >> shift & 0xFF);
            most = std::max(most, std::abs(apart));
        }
    }
    return most;
}

TEST(BackEnds, RecordingsShowTheSame) {
    auto recording = application::instance().create_drawing_image(scene_size);
    // The handle to the graphics goes away at the end of this statement, so the drawing is over
    // before the recording is shown.
    draw_scene(*application::instance().create_graphics_for_image(*recording, {}));
    canvas c(scene_size);
    c->draw_image(*recording, pointf{});
    EXPECT_EQ(difference(*c.pixels, *draw_on_bitmap()), 0);

    // Twice as wide as the part that is shown, and only there.
    canvas wide({200, 40});
    // The source is just the rectangle of the scene, 50 by 40, spread over 100 by 40. So the last
    // pixel at 199 still has its colour, while 99, one left of the target, keeps the white of the
    // canvas.
    wide->draw_image(*recording, {100, 0, 200, 40}, {10, 10, 60, 50});
    EXPECT_EQ(wide.at(199, 39), 0xFF4080C0);
    EXPECT_EQ(wide.at(99, 20), white);
}

TEST(BackEnds, RecordingsAreReplacedByMoreThanNothing) {
    tool::handle<xskia::command_list> list = new xskia::command_list({10, 10});
    // g lives only as long as the call, so each recording has ended before shown() looks at the
    // list.
    auto record = [&](argb color, int count) {
        xskia::recording_graphics g(list);
        for (int i = 0; i < count; ++i) g.fill_rect(color, {0, 0, 10, 10});
    };
    auto shown = [&] { return *list->get_bitmap(nullptr, {})->row(5); };
    record(argb(red), 2);
    EXPECT_EQ(shown(), red);
    // As many boxes as before do not take the place of the red ones, but the four of the next
    // round do.
    record(argb(green), 2);
    EXPECT_EQ(shown(), red);
    record(argb(green), 4);
    EXPECT_EQ(shown(), green);
    {
        xskia::recording_graphics g(list);
        // A recording that is kept and then discarded without any drawing must leave the last
        // picture in place.
        g.keep_recording();
        g.discard_recording();
    }
    EXPECT_EQ(shown(), green);
}

// Plays the window. Its fields can be changed between two frames while a device refers to it, so a
// test has to declare the view before the device, to have it outlive the device.
struct test_view final : xskia::device_view {
    size client = scene_size;
    float scale = 1;
    size client_size() const override { return client; }
    float device_scale() const override { return scale; }
};

// Reads the whole frame of a context, in memory or on the GPU. The context is active only during
// the reading, so whoever wants to draw on it afterwards has to activate it again.
tool::handle<bitmap> pixels_of(xskia::window_context& context) {
    tool::handle<bitmap> b = new bitmap(context.get_size(), true);
    context.activate();
    context.surface()->readPixels(xskia::writable_pixels(*b), 0, 0);
    context.deactivate();
    return b;
}

TEST(BackEnds, WindowsKeepWhatIsNotDirty) {
    test_view view;
    view.scale = 1.5f;
    xskia::drawing_device device(view, xskia::backend_kind::software);
    EXPECT_EQ(device.actual_backend(), xskia::backend_kind::raster);
    // The inner lambda keeps its own copy of the colour, because the parameter is gone by the time
    // the device calls it.
    auto fill = [&](argb color) { return [color](gool::graphics& g) { g.fill_rect(color, {0, 0, 500, 500}); }; };
    EXPECT_TRUE(device.render({0, 0, 300, 180}, fill(argb(red))));
    // The box would cover 500 by 500, but only the dirty 10 by 10 may change: (9, 9) turns green
    // and (10, 10) stays red.
    EXPECT_TRUE(device.render({0, 0, 10, 10}, fill(argb(green))));
    // With nothing dirty there is no frame to render, which the result tells.
    EXPECT_FALSE(device.render(rect{}, fill(argb(blue))));
    tool::handle<bitmap> frame = pixels_of(*device.context());
    EXPECT_EQ(frame->get_size(), (size{300, 180}));
    EXPECT_EQ(frame->row(9)[9], green);
    EXPECT_EQ(frame->row(10)[10], red);

    view.client = {100, 100};  // all is dirty now
    rect painted;
    // Only one pixel is passed as dirty, yet the clip must span the whole new frame, 100 × 1.5 =
    // 150 on each side.
    device.render({0, 0, 1, 1}, [&](gool::graphics& g) { painted = g.clip_box; });
    EXPECT_EQ(painted, (rect{0, 0, 150, 150}));
}

// There, boxes wait until something else is drawn, and what the next one covers is never filled.
TEST(BackEnds, WindowsShowBoxesThatCoverOthers) {
    const auto draw = [](gool::graphics& g, unsigned seed) {
        const corner_radii nine{{9, 9}, {9, 9}, {9, 9}, {9, 9}};
        // The generator starts anew from the seed in each call, so the window and the bitmap get
        // the very same boxes.
        std::minstd_rand random(seed);
        const auto up_to = [&](int most) { return int(random() % unsigned(most)); };
        const auto some_box = [&] {
            // Left edges run from -20 to 179 and widths from 1 to 180: no box is empty, and many
            // stick out of the frame.
            return rect::at({up_to(200) - 20, up_to(120) - 20}, {1 + up_to(180), 1 + up_to(100)});
        };
        for (int i = 0; i < 30; ++i) {
            const rect box = some_box();
            const argb color{0xFF000000 | uint32_t(random())};
            // Takes back the clip or the turn at the end of each round, also when the round ends
            // with continue.
            const state_guard state(g);
            // Declared after the guard and thus destroyed before it, so the layer is closed while
            // the state it was opened in still holds.
            std::optional<layer> faded;
            // Numbers from 5 to 19 fall to the default, so three of four boxes are plain and often
            // cover each other directly. The rest put a clip, a turn, a layer or another kind of
            // shape in between.
            switch (up_to(20)) {
                case 0: g.clip_rect(some_box().to_rectf()); break;
                case 1: g.rotate(0.1f); break;
                case 2: faded.emplace(g, some_box().to_rectf(), 128); break;
                case 3: fill_ring(g, color, {box, nine}, {}); continue;
                // Cuts the alpha from 0xFF to 0x80, so what lies below shines through and has to
                // be filled after all.
                case 4: g.fill_rect(argb{uint32_t(color) & 0x80FFFFFF}, box); continue;
                default: break;
            }
            g.fill_rect(color, box);
        }
    };
    for (unsigned seed = 1; seed <= 100; ++seed) {
        test_view view;
        view.scale = seed % 2 ? 1 : 1.5f;
        xskia::drawing_device device(view, xskia::backend_kind::software);
        const size frame = device.context()->get_size();
        device.render(rect::at({}, frame), [&](gool::graphics& g) { draw(g, seed); });
        canvas expected(frame);
        // The device scales its drawing by itself, while the bitmap has to be told to.
        expected->scale(view.scale, view.scale);
        draw(*expected.graphics, seed);
        // Not even one step of one channel may differ, since leaving out covered boxes must not
        // show. The seed in the message is enough to repeat a failure.
        ASSERT_EQ(difference(*pixels_of(*device.context()), *expected.pixels), 0) << seed;
    }
}

// Frames in memory get copies of corners that are drawn once. Neither way is exact along the bows.
TEST(BackEnds, RoundCornersLookAsInAPath) {
    // 12.5 is half of 25, the height of the pill and both sides of the disc, so their bows meet
    // without a straight piece. In a box of 120 by 100 two opposite corners of 60 by 50 touch in
    // the middle.
    const corner_radii round{{8, 8}, {8, 8}, {8, 8}, {8, 8}}, mixed{{0, 0}, {12.5f, 6}, {3, 9}, {20, 20}},
        half{{12.5f, 12.5f}, {12.5f, 12.5f}, {12.5f, 12.5f}, {12.5f, 12.5f}}, wide{{60, 50}, {}, {60, 50}, {}};
    // An empty inner box means that there is no hole.
    const struct {
        const char* name;
        rounded_box outer, inner;
    } rows[] = {
        {"a box", {{10, 10, 110, 90}, round}, {}},
        {"another one at the edge", {{-10, -5, 90, 75}, round}, {}},
        {"corners of all kinds", {{10, 10, 110, 90}, mixed}, {}},
        {"a pill of odd height", {{10, 10, 111, 35}, half}, {}},
        {"a disc", {{10, 10, 35, 35}, half}, {}},
        {"large corners", {{10, 10, 130, 110}, wide}, {}},
        {"a thin border", {{10, 10, 110, 90}, round}, {{11, 11, 109, 89}, {{7, 7}, {7, 7}, {7, 7}, {7, 7}}}},
        {"sides of other widths", {{10, 10, 110, 90}, mixed}, {{30, 11, 110, 80}, {{}, {12.5f, 5}, {3, 0}, {0, 10}}}},
        {"a border of no width", {{10, 10, 110, 90}, round}, {{10, 10, 110, 90}, round}},
    };
    for (const auto& row : rows) {
        // With 1.5 and 1.1 many edges fall between pixels, so corners can't rely on whole
        // positions.
        for (float scale : {1.0f, 1.5f, 1.1f}) {
            for (argb color : {argb(0xFF204060), argb(0x80FF0000)}) {
                canvas quick({200, 180}), drawn({200, 180});
                // Translating first keeps the offset at 3 and 4 whole pixels, whatever the scale.
                for (canvas* c : {&quick, &drawn}) (*c)->translate(3, 4), (*c)->scale(scale, scale);
                fill_ring(*quick.graphics, color, row.outer, row.inner);
                const tool::handle<path> shape = drawn.graphics->create_path();
                // By this rule the second outline cuts a hole into the first. Where both are
                // equal, nothing is left to fill.
                shape->set_fill_rule(true);
                shape->add_rounded_rect(row.outer.box.to_rectf(), row.outer.radii);
                if (!row.inner.box.is_empty()) shape->add_rounded_rect(row.inner.box.to_rectf(), row.inner.radii);
                drawn->fill_path(color, *shape);
                EXPECT_LE(difference(*quick.pixels, *drawn.pixels), 40) << row.name << ", " << scale;
            }
        }
    }
}

TEST(BackEnds, TheGpuShowsNearlyTheSame) {
    std::unique_ptr<xskia::window_context> context = xskia::create_egl_context(scene_size);
    if (!context) GTEST_SKIP() << "there is no EGL driver";
    ASSERT_TRUE(context->activate());
    // The canvas it is compared with starts out white as well.
    context->surface()->getCanvas()->clear(SK_ColorWHITE);
    {
        xskia::graphics g(*context->surface()->getCanvas(), true);
        draw_scene(g);
        // Drawing has to reach the surface before the frame is presented and read.
        g.flush();
    }
    context->present({});
    tool::handle<bitmap> through_gpu = pixels_of(*context), on_cpu = draw_on_bitmap();
    EXPECT_LE(difference(*through_gpu, *on_cpu), 70);  // along curved edges
    // These points lie well inside their shapes, away from the soft edges, so a much smaller
    // tolerance will do. Only the lowest channel, blue, is compared.
    for (point p : {point{30, 30}, point{40, 85}, point{140, 20}})
        EXPECT_NEAR(through_gpu->row(p.y)[p.x] & 0xFF, on_cpu->row(p.y)[p.x] & 0xFF, 2);
}

TEST(BackEnds, AreKnownByName) {
    using enum xskia::backend_kind;
    EXPECT_EQ(xskia::backend_by_name("software"), software);
    const xskia::backend_kind before = xskia::default_backend();
    // A name that is refused must leave the default as it was, which also keeps this test from
    // changing the back end of those that run after it.
    EXPECT_FALSE(xskia::set_default_backend("Raster"));
    EXPECT_EQ(xskia::default_backend(), before);
    EXPECT_FALSE(xskia::create_window_context(metal, scene_size));
    EXPECT_TRUE(xskia::create_window_context(gpu, scene_size));  // in memory where the processor plays the GPU
}

}  // namespace

/*
 * Draws small figures on a canvas and reads single pixels back, so each expected colour follows
 * from the geometry and blending set up just before. Settings stay on a canvas from call to call,
 * and guards put them back when their scope ends, so the order of steps within a test matters. The
 * path tests need no canvas: they build figures piece by piece and ask for bounds, for points
 * within fill or stroke, and for combined shapes.
 */
#include "foundation/patience.h"
#include "foundation/scope.h"
#include "tests/graphics/canvas.h"

#include <gtest/gtest.h>

namespace {

using namespace gool;
using namespace tests;

TEST(Drawing, PaintsFillThenStroke) {
    canvas c({40, 20});
    c->rectangle({0, 0, 40, 20}, paint_mode::both);  // without brushes
    EXPECT_EQ(c.at(5, 5), white);

    c->set_fill_color(argb(red));
    c->set_stroke_color(argb(blue));
    c->set_stroke_width(4);
    // From 30 to 10 counts as 20 wide starting at 30, so the box leaves the canvas on the right.
    // Its stroke of 4 covers 28 to 32, and 20 stays white.
    c->rectangle({30, 4, 10, 16}, paint_mode::both);  // a negative extent counts as positive
    EXPECT_EQ(c.at(40 - 1, 10), red);
    EXPECT_EQ(c.at(30, 10), blue);
    EXPECT_EQ(c.at(20, 10), white);

    c->set_opacity(0.5f);
    c->rectangle({0, 0, 10, 10}, paint_mode::fill);
    EXPECT_EQ(c.at(5, 5), 0xFFFF7F7F);
    // More than 1 counts as 1. Green multiplied with 0xFF7F7F then leaves only the green channel,
    // 0x7F.
    c->set_opacity(1.5f);
    c->set_composite(composite::multiply);
    c->set_fill_color(argb(green));
    c->rectangle({0, 0, 10, 10}, paint_mode::fill);
    EXPECT_EQ(c.at(5, 5), 0xFF007F00);
}

// As a whole, it would take a time that grows with the square of the lines.
TEST(Drawing, LinesOverEachOtherLookLikeOne) {
    using draw_figure = void (*)(path&, int times);
    const struct {
        const char* name;
        draw_figure draw;
        bool is_dashed;
    } rows[] = {
        {"to and fro in one line",
         [](path& p, int times) {
             p.move_to(10, 10);
             // Even rounds go to the far end and odd ones return.
             for (int i = 0; i < times; ++i) p.line_to(i % 2 ? 10 : 50, i % 2 ? 10 : 80);
         },
         false},
        {"round and round",
         [](path& p, int times) {
             p.move_to(10, 10);
             for (int i = 0; i < times; ++i) {
                 p.bezier_to(50, 80, 20, 10, 50, 50);
                 p.quadratic_to(10, 80, 30, 50);
                 p.line_to(10, 10);
             }
             p.close();
         },
         false},
        {"many dashed ones",
         [](path& p, int times) {
             for (int i = 0; i < times; ++i) p.move_to(10, 10), p.line_to(50, 80);
         },
         true},
    };
    for (const auto& row : rows) {
        const auto shown = [&](int times) {
            const canvas c({60, 90});
            // Half transparent, so that a place painted twice would show as darker.
            c->set_stroke_color(argb(0x80FF0000));
            c->set_stroke_width(8);
            c->set_line_join(line_join::round, 4);
            c->set_line_cap(line_cap::round);
            const float dashes[] = {10, 15};
            if (row.is_dashed) c->set_dash_pattern({dashes, 2}, 0);
            const tool::handle<path> figure = c.graphics->create_path();
            row.draw(*figure, times);
            c->draw_path(*figure, paint_mode::stroke);
            return c.pixels;
        };
        // 2001 is odd, so the line to and fro ends at the far end, just as the single one does.
        const tool::handle<bitmap> once = shown(1), often = shown(2001);
        int different = 0;
        // Compares only where the single drawing left plain white or the colour found at (30, 45),
        // which is the middle of the line in the first figure.
        for (size_t i = 0; i < once->pixels().size(); ++i) {
            // Soft edges add up, even one that can't be seen yet.
            const bool is_edge = once->pixels()[i] != white && once->pixels()[i] != once->row(45)[30];
            different += !is_edge && once->pixels()[i] != often->pixels()[i];
        }
        EXPECT_LE(different, 1) << row.name;
    }
}

TEST(Drawing, StatesAndLayersNest) {
    canvas c({20, 20});
    c->set_fill_color(argb(red));
    {
        state_guard guard(*c.graphics);
        c->translate(10, 0);
        c->set_fill_color(argb(blue));
        // After the translation this layer covers 10 to 15, which is why 17 stays white although
        // the rectangle reaches to 20.
        c->push_layer(rectf{0, 0, 5, 20}, 128);
        c->push_layer(rectf{0, 0, 5, 20});
        c->rectangle({0, 0, 10, 10}, paint_mode::fill);
        EXPECT_EQ(c->layer_count(), 2);
    }
    // Nobody popped the two layers; the guard closed them along with its state.
    EXPECT_EQ(c->layer_count(), 0);
    // Blue has no green in it, so at 128 of 255 the white below keeps 127 of that channel.
    EXPECT_NEAR(c.at(12, 5) >> 8 & 0xFF, 127, 1);
    EXPECT_EQ(c.at(17, 5), white);
    // Red at the left edge shows that both the colour and the translation are back.
    c->rectangle({0, 0, 5, 5}, paint_mode::fill);
    EXPECT_EQ(c.at(2, 2), red);
    EXPECT_FALSE(c->restore_state());

    // A scaled length is that of both axes together.
    c->scale(2, 2);
    EXPECT_FLOAT_EQ(c->world_to_screen_length(10), 20);
    EXPECT_EQ(c->screen_to_world({4, 6}), (pointf{2, 3}));
}

TEST(Drawing, GuardsClipAndMarkOpaqueAreas) {
    canvas c({20, 20}, {});
    EXPECT_FALSE(c->is_opaque_area());
    {
        // The last flag marks the area as opaque. The inner guard can only narrow the clip, to 5
        // to 10, so all of it still lies on opaque ground.
        clip_guard outer(*c.graphics, {5, 5, 15, 15}, true, true);
        clip_guard inner(*c.graphics, {0, 0, 10, 10});
        EXPECT_TRUE(c->is_opaque_area());
        EXPECT_EQ(c->clip_box, (rect{5, 5, 10, 10}));
        c->fill_rect(argb(red), {0, 0, 20, 20});
    }
    EXPECT_FALSE(c->is_opaque_area());
    EXPECT_EQ(c->clip_box, (rect{0, 0, 20, 20}));
    EXPECT_EQ(c.at(9, 9), red);
    EXPECT_EQ(c.at(10, 10), 0u);
    EXPECT_EQ(c.at(4, 4), 0u);
}

TEST(Drawing, MasksRemoveOrKeep) {
    tool::handle<bitmap> mask = stripes({black, 0}, 2);
    const struct {
        graphics::mask_mode mode;
        uint32_t under_mask, beside;
    } rows[] = {{graphics::mask_mode::remove_masked, white, red}, {graphics::mask_mode::keep_masked, red, white}};
    for (const auto& row : rows) {
        canvas c({2, 2});
        c->push_mask_layer(*mask, row.mode);
        // The red goes into the layer, and the mask takes effect when the layer is popped. The
        // left column is the masked one.
        c->fill_rect(argb(red), {0, 0, 2, 2});
        c->pop_layer();
        EXPECT_EQ(c.at(0, 0), row.under_mask);
        EXPECT_EQ(c.at(1, 0), row.beside);
    }
}

TEST(Drawing, ImagesTileFromTheirOffset) {
    uint32_t first = 0xFF102030;
    tool::handle<bitmap> tile =
        stripes({first, white, white, white, white, white, white, white, white, white}, 10);  // 10 × 10
    canvas c({40, 40});
    // With tiles of 10 and an offset of 25, tiles start at 5, 15, 25 and 35. The one at 5 is cut
    // at 10, so its coloured column is not seen.
    c->tile_image(*tile, {10, 0, 40, 40}, {0, 0, 10, 10}, {25, 0}, {});
    EXPECT_EQ(c.at(15, 3), first);  // a tile starts at left − 5
    EXPECT_EQ(c.at(25, 3), first);
    EXPECT_EQ(c.at(5, 3), white);  // outside the area
    EXPECT_EQ(c.at(10, 3), white);

    // A recording or another image without pixels of its own takes the same way, tile by tile.
    c->graphics::tile_image(*tile, {10, 20, 40, 40}, {0, 0, 10, 10}, {25, 0}, {});
    for (int x = 0; x < 40; ++x) EXPECT_EQ(c.at(x, 3), c.at(x, 25)) << x;
}

TEST(Drawing, DotsCoverWholePixels) {
    // Even and odd lengths, as dots must neither blur nor vanish when they don't come out evenly.
    for (int length = 10; length < 14; ++length) {
        canvas c({2, 14});
        c->draw_dashed_vline(argb(red), {0, 0, 1, length}, 1, 2, 0);
        int dots = 0;
        for (int y = 0; y < length; ++y) {
            EXPECT_TRUE(c.at(0, y) == red || c.at(0, y) == white) << length;
            dots += c.at(0, y) == red;
        }
        EXPECT_NEAR(dots, length / 2, 1);
    }
}

TEST(Drawing, NinePartImagesKeepTheirMargins) {
    tool::handle<bitmap> frame = stripes({red, green, blue}, 3);
    canvas c({30, 30});
    // Margins of one pixel keep their size, and the middle column grows from 1 to 28 pixels, from
    // 1 up to 28.
    c->draw_image_expanded(*frame, {0, 0, 30, 30}, {{1, 1, 1, 1}, image_expansion::mode::stretch}, {});
    EXPECT_EQ(c.at(0, 15), red);
    EXPECT_EQ(c.at(1, 15), green);
    EXPECT_EQ(c.at(28, 0), green);
    EXPECT_EQ(c.at(29, 0), blue);
}

TEST(Path, FollowsItsFigures) {
    tool::handle<path> p = application::instance().create_path();
    p->move_to(10, 10);
    p->line_to(10, 0, true);
    p->vertical_line_to(20);
    p->close();
    EXPECT_EQ(p->current_point(), (pointf{10, 10}));  // relative segments go on where the figure began
    p->line_to(-10, 0, true);
    // The figure is the triangle (10, 10), (20, 10), (20, 20), with a line on to (0, 10) that
    // widens the bounds to the left.
    EXPECT_EQ(p->bounds(), (rectf{0, 10, 20, 20}));
    EXPECT_TRUE(p->fill_contains(18, 12));
    EXPECT_FALSE(p->fill_contains(12, 18));
    // A width of 4 reaches 2 to each side of the line at 10: 8.5 is within, 5 is not.
    EXPECT_TRUE(p->stroke_contains(15, 8.5f, 4));
    EXPECT_FALSE(p->stroke_contains(15, 5, 4));

    using kind = path::segment_kind;
    tool::array<kind> kinds;
    for (const path::segment& s : p->segments()) kinds.push(s.kind);
    // Drawing on after a close starts a new figure, for which a move is put in that nobody called
    // for.
    EXPECT_EQ(kinds, (tool::array<kind>{kind::move, kind::line, kind::line, kind::close, kind::move, kind::line}));

    // Half of the square, cut away from it.
    tool::handle<path> square = application::instance().create_path(), half = application::instance().create_path();
    square->add_rect({0, 0, 10, 10});
    half->add_rect({5, 0, 20, 10});
    EXPECT_EQ(square->combine(path::boolean_operation::subtract, *half)->bounds(), (rectf{0, 0, 5, 10}));
    EXPECT_EQ(square->combine(path::boolean_operation::unite, *half)->scaled(2, 1)->bounds(), (rectf{0, 0, 40, 10}));
}

TEST(Path, KnowsWhatItsStrokeCovers) {
    // The tips are at 10, 30 and so on up to 990, so x + 10 meets each of them.
    constexpr int peaks = 50, last = (peaks - 1) * 20;
    tool::handle<path> p = application::instance().create_path();
    p->move_to(0, 10);
    for (int i = 0; i < peaks; ++i) p->line_to(float(i * 20 + 10), 0), p->line_to(float(i * 20 + 20), 10);
    for (int x = 0; x <= last; x += 20) {
        const float tip = float(x + 10);
        // 2.5 above the tip is more than half the width, so only a pointed corner covers it: at a
        // right angle it reaches 2 × √2, about 2.83. Two to the side it is already lower.
        EXPECT_TRUE(p->stroke_contains(tip, -2.5f, 4)) << x;
        EXPECT_FALSE(p->stroke_contains(tip + 2, -2.5f, 4)) << x;
    }
    EXPECT_FALSE(p->stroke_contains(0, 12.5f, 4));
    p->line_to(0, 20);
    p->close();
    EXPECT_TRUE(p->stroke_contains(-1.5f, 9, 4)) << "the corner where it closes";
    EXPECT_FALSE(p->stroke_contains(30, 8, 0));

    // While this lives, the question whether to give up is answered with yes at once.
    const tool::auto_state nobody_waits(tool::patience::ask, [](int) { return true; });
    // The point asked for lies on this line, so false means that the search was ended early on so
    // long a path.
    for (int i = 0; i < 1000; ++i) p->line_to(-50, float(i));
    EXPECT_FALSE(p->stroke_contains(-50, 950, 4));
}

TEST(Path, RoundsCorners) {
    // Two radii of 80 need 160 on a side of 100, so the radii shrink by 100 / 160 = 0.625, heights
    // included.
    EXPECT_EQ((corner_radii{{80, 8}, {80, 8}, {}, {}}.fitted(100, 100).top_left), (pointf{50, 5}));

    tool::handle<path> p = application::instance().create_path();
    p->move_to(0, 0);
    p->arc_to_tangent(10, 0, 10, 10, 4);
    // A radius of 4 at a right angle leaves the corner 4 further down, at (10, 4).
    EXPECT_NEAR(p->current_point().x, 10, 1e-4);
    EXPECT_NEAR(p->current_point().y, 4, 1e-4);
    // Without a turn there is no arc to fit, so a plain line goes to the corner itself.
    p->arc_to_tangent(10, 20, 10, 30, 4);  // straight on
    EXPECT_EQ(p->current_point(), (pointf{10, 20}));
}

}  // namespace

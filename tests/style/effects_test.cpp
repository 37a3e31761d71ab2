/*
 * Checks what effects make of their style values: gradient stops are placed, shadow chains
 * compared, cells cut from an image map, transform lists turned into a matrix and filter lists
 * into calls on a builder. The platform services are set before a view is made and taken back at
 * the end, because they live no longer than the test that owns them.
 */
#include "css/values/value_evaluation.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "graphics/bitmap.h"
#include "graphics/filter_graph_builder.h"
#include "layout/layout_record.h"
#include "platform/system_services.h"
#include "style/effects/filter_list.h"
#include "style/effects/gradient.h"
#include "style/effects/image_map.h"
#include "style/effects/shadow.h"
#include "style/effects/transform.h"
#include "view/view.h"

#include <gtest/gtest.h>

namespace html {
namespace {

using tool::value;

TEST(Gradient, PlacesItsStops) {
    constexpr float none = gool::unset_float;
    const struct {
        std::vector<float> given, placed;
    } rows[] = {
        {{none, none, none}, {0, 0.5f, 1}},
        {{0.2f, none, none}, {0.2f, 0.6f, 1}},
        {{0.5f, 0.3f}, {0.5f, 0.5f}},
        {{none, 0.5f, none, 1}, {0, 0.5f, 0.75f, 1}},
        {{0.5f, none, 0.2f, none}, {0.5f, 0.5f, 0.5f, 1}},
    };
    // An open first stop goes to 0 and an open last one to 1, a stop before its predecessor moves
    // up to it, and open ones between are spread evenly. In 0.5, none, 0.2, none the last becomes
    // 1, 0.2 rises to 0.5, and the hole between them gets 0.5 too.
    for (const auto& row : rows) {
        linear_gradient g;
        for (float position : row.given) g.add_stop(position, gool::color(1, 2, 3));
        g.resolve_stop_positions();
        for (size_t i = 0; i < row.placed.size(); ++i)
            EXPECT_FLOAT_EQ(g.stops[int(i)].position, row.placed[i]) << &row - rows << " " << i;
        EXPECT_TRUE(g.is_opaque());
    }
}

TEST(Shadow, MovesOnlyToOneOfItsShape) {
    tool::handle<shadow_def> first = new shadow_def, second = new shadow_def, other = new shadow_def;
    first->next = second;
    EXPECT_FALSE(first->is_compatible(*other));
    other->next = new shadow_def;
    EXPECT_TRUE(first->is_compatible(*other));
    // second is also first->next, so the chains are still equally long but now differ in one inset
    // flag.
    second->inset = true;
    EXPECT_FALSE(first->is_compatible(*other));
}

TEST(ImageMap, CutsCells) {
    auto source = [](int resolution, gool::size size) {
        tool::handle<image_rec> record = new image_rec;
        record->image = new gool::bitmap(size, true);
        return image_map::source{resolution, gool::image_ref(record)};
    };
    platform::fixed_services services;
    platform::set_system(&services);
    tool::handle<image_map> map = new image_map;
    map->columns = 4, map->rows = 2;
    map->cells.set(u"last", {3, 1, 4, 2});
    // A source serves up to its resolution, so INT32_MAX makes the last one fit whatever lies
    // above 192.
    map->sources = {source(96, {400, 100}), source(192, {800, 200}), source(INT32_MAX, {1600, 400})};

    // Columns and rows count from 1. A cell is 400 / 4 by 100 / 2 pixels, so column 2 starts at x
    // = 100. Mirrored it starts at 400 - 200 = 200, and transposed its x and y change places.
    tool::handle<image_map_fragment> second = new image_map_fragment(map, 2, 1);
    EXPECT_EQ(second->cell_rect(), (gool::rect{100, 0, 200, 50}));
    EXPECT_EQ(tool::as<image_map_fragment>(second->mirrored().get())->cell_rect(), (gool::rect{200, 0, 300, 50}));
    EXPECT_EQ(tool::as<image_map_fragment>(second->transposed().get())->cell_rect(), (gool::rect{0, 100, 50, 200}));
    EXPECT_FALSE(image_map_fragment(map, 5, 1).is_valid());
    EXPECT_FALSE(image_map_fragment(map, u"none").is_valid());
    EXPECT_EQ(image_map_fragment(map, u"last").get_size(), (gool::size{100, 50}));

    // This pixel is the upper left corner of the second cell, so the cut bitmap must have it at 0,
    // 0.
    static_cast<gool::bitmap*>(map->current_source())->fill_rect({100, 0, 101, 1}, 0xFF123456);
    EXPECT_EQ(second->get_bitmap(nullptr, {})->get_pixel(0, 0), gool::color(0x12, 0x34, 0x56));

    tool::handle<view> v = new view;
    // get_size() takes no view, so the scope tells the map whose resolution counts. At 144 the 96
    // source is too coarse and the 192 one is taken.
    current_view_scope scope(*v);
    for (auto [ppi, width] : {std::pair{144, 800}, {192, 800}, {240, 1600}}) {
        v->set_pixels_per_inch({ppi, ppi});
        EXPECT_EQ(map->get_size().width, width) << ppi;
    }
    platform::set_system(nullptr);
}

class Effects : public testing::Test {
protected:
    Effects() {
        platform::set_system(&services);
        v = new view;
        e = new element(tag::div);
    }
    // The body runs before the members are destroyed, so v and e are released when no system is
    // set any more.
    ~Effects() override { platform::set_system(nullptr); }
    platform::fixed_services services;
    tool::handle<view> v;
    tool::handle<element> e;
};

TEST_F(Effects, TransformsActInTheOrderOfTheList) {
    transforms list;
    tool::handle<x_translation> move = new x_translation;
    move->x = size_v::ppx(10);
    move->y = size_v::ppx(0);
    tool::handle<x_rotation> turn = new x_rotation;
    turn->angle = tool::angle::of(90, tool::angle_unit::deg);
    // The last item acts on the point first: 1, 0 turns to 0, 1 and then moves to 10, 1. The other
    // order would give 0, 11.
    list.items = {move, turn};
    gool::affine_t m;
    list.apply(*v, *e, m);
    gool::pointf p = m.map({1, 0});
    EXPECT_NEAR(p.x, 10, 1e-5);
    EXPECT_NEAR(p.y, 1, 1e-5);

    tool::handle<transforms> rest = list.make_identity(), half = list.clone();
    EXPECT_TRUE(rest->equals(nullptr));
    EXPECT_FALSE(list.equals(nullptr));
    ASSERT_TRUE(list.is_compatible(*rest));
    // The identity list has an item to match each of the list's own, so they meet in pairs: 0 and
    // 10 at 5, 0 and 90 degrees at 45.
    half->interpolate(*v, *e, *rest, list, 0.5f);
    EXPECT_EQ(half->items[0]->to_string(), u"translate(5ppx,0ppx)");
    EXPECT_EQ(half->items[1]->to_string(), u"rotate(45deg)");
}

// Writes down what it is asked for.
struct filter_log final : gool::filter_graph_builder {
    void note(const char* name, double n) { text += tool::format("%s %g; ", name, n).view(); }
    void blur(float n) override { note("blur", n); }
    void brightness(float n) override { note("brightness", n); }
    void contrast(float n) override { note("contrast", n); }
    void grayscale(float n) override { note("grayscale", n); }
    void hue_rotate(float n) override { note("hue", n); }
    void invert() override { text += "invert; "; }
    void opacity(float n) override { note("opacity", n); }
    void saturate(float n) override { note("saturate", n); }
    void sepia(float n) override { note("sepia", n); }
    void drop_shadow(float x, float y, float blur, float spread, gool::color c) override {
        text += tool::format("shadow %g %g %g %g %x; ", x, y, blur, spread, uint32_t(c.to_argb())).view();
    }
    std::string text;
};

TEST_F(Effects, FiltersReachTheirBuilder) {
    auto px = [](double n) { return value::make_length(int(length_unit::px), n); };
    value red = color_v(gool::color(255, 0, 0)).to_value();
    filter_list list;
    // 50% arrives as the share 0.5, and the bare 90 is taken as degrees and arrives in radians.
    // The shadow gets 0 for the blur and spread it lacks. The unknown sparkle is passed over
    // without failing the list.
    list.items = {value::make_function(u"brightness", {value::make_length(int(length_unit::percent), 50)}),
                  value::make_function(u"hue-rotate", {90}),
                  value::make_function(u"drop-shadow", {value::make_array(tool::array<value>{red, px(2), px(3)})}),
                  value::make_function(u"sparkle", {1}), value::make_function(u"blur", {px(2)})};
    v->set_pixels_per_inch({192, 192});
    filter_log log;
    EXPECT_TRUE(apply_css_filters(log, *v, *e, false, list));
    EXPECT_EQ(log.text, "brightness 0.5; hue 1.570796; shadow 2 3 0 0 ffff0000; blur 2; ");
    // A shadow takes four lengths at most, two offsets, blur and spread, so the fifth makes the
    // call fail.
    list.items = {value::make_function(u"drop-shadow", {px(1), px(2), px(3), px(4), px(5)})};
    EXPECT_FALSE(apply_css_filters(log, *v, *e, true, list));
}

}  // namespace
}  // namespace html

// Filters of layers, and filters that change an image.
#include "graphics/filter_graph_builder.h"
#include "graphics/filter_work.h"
#include "graphics/image_filters.h"
#include "tests/graphics/canvas.h"

#include <gtest/gtest.h>

namespace {

using namespace gool;
using namespace tests;

TEST(LayerFilter, ChangesColors) {
    using builder = filter_graph_builder;
    // The numbers can be worked out: grayscale counts red as 0.299, which makes 76 or 0x4C, while
    // no saturation counts it as 0.2126, which makes 54 or 0x36. A brightness of 1.2 adds 0.2 ×
    // 255 = 51, from 0x40 to 0x73.
    const struct {
        const char* name;
        void (*add)(builder&);
        uint32_t source, expected;
    } rows[] = {
        {"grayscale", [](builder& b) { b.grayscale(1); }, red, 0xFF4C4C4C},
        {"invert", [](builder& b) { b.invert(); }, red, 0xFF00FFFF},
        {"brightness adds", [](builder& b) { b.brightness(1.2f); }, 0xFF404040, 0xFF737373},
        {"contrast", [](builder& b) { b.contrast(0); }, red, 0xFF808080},
        {"no turn", [](builder& b) { b.hue_rotate(0); }, red, red},
        {"a third of a turn", [](builder& b) { b.hue_rotate(2.0943951f); }, red, green},
        {"no colour left", [](builder& b) { b.saturate(0); }, red, 0xFF363636},
        {"as much as there was", [](builder& b) { b.saturate(1); }, red, red},
        {"sepia", [](builder& b) { b.sepia(0.2f); }, red, 0xFF645945},
        {"in order",
         [](builder& b) {
             b.grayscale(1);
             b.invert();
         },
         red, 0xFFB3B3B3},
        {"a blur between",
         [](builder& b) {
             b.invert();
             // Too small to be seen, but it stands between two changes of colour, which must still
             // cancel each other out.
             b.blur(0.01f);
             b.invert();
         },
         red, red},
    };
    for (const auto& row : rows) {
        canvas c({10, 10});
        auto filter = c->create_filter_graph();
        row.add(*filter);
        c->push_layer(rectf{0, 0, 10, 10}, 255, filter.get());
        c->fill_rect(argb(row.source), {0, 0, 10, 10});
        c->pop_layer();
        // The alpha is left out, since the canvas is opaque.
        for (int shift : {0, 8, 16})
            EXPECT_NEAR(c.at(5, 5) >> shift & 0xFF, row.expected >> shift & 0xFF, 1) << row.name;
    }
}

// Each takes what is before it twice. Were that made twice, nobody would live to see the last one.
TEST(LayerFilter, ShadowsOfShadowsAreMadeOnce) {
    canvas c({60, 10});
    auto filter = c->create_filter_graph();
    // Each shadow is one pixel to the right of all before it, so fifty of them stretch the box
    // from 5 to 55. Making the input twice at each step would mean 2 to the power of 50 drawings.
    for (int i = 0; i < 50; ++i) filter->drop_shadow(1, 0, 0, 0, color(argb(blue)));
    c->push_layer(rectf{0, 0, 60, 10}, 255, filter.get());
    c->fill_rect(argb(red), {0, 0, 5, 10});
    c->pop_layer();
    EXPECT_EQ(c.at(4, 5), red);
    EXPECT_EQ(c.at(54, 5), blue);
    // Both lie beyond the last shadow, so they must look alike.
    EXPECT_EQ(c.at(55, 5), c.at(59, 5));
}

// Otherwise a few lines of a page, with a hundred panes of blurred glass, would hold the program for minutes.
TEST(FilterWork, EndsWhereAPlaceHasHadEnough) {
    constexpr size picture{2000, 1000};
    filtered_places places;
    const auto blurs = [&](const rect& area) {
        // Counts how many blurs an area is granted. The limit of 100 ends the loop where none is
        // refused.
        int count = 0;
        while (count < 100 && places.take(area, 5, picture)) ++count;
        return count;
    };
    EXPECT_EQ(blurs({0, 0, 2000, 1000}), 100) << "no page is painted";
    // From here on, for as long as this object lives, the work is limited.
    const filter_work of_page;
    EXPECT_EQ(blurs({0, 0, 1000, 1000}), 10);
    EXPECT_EQ(blurs({1000, 0, 2000, 1000}), 9) << "another place";
    // A small area gets nothing either, because it lies in the place that has used up its share.
    EXPECT_EQ(blurs({100, 100, 110, 110}), 0);
    // Nothing was taken from these places yet, so the refusal comes from the area alone: 200
    // million pixels, a hundred times the picture.
    EXPECT_FALSE(filtered_places().take({-20'000, 0, -10'000, 20'000}, 10, picture)) << "drawn though nobody sees it";
}

TEST(Layers, ShowNothingWhenTheyWouldFillTheMemory) {
    canvas c({500, 500});
    // Counts the pushes that were granted. At four bytes a pixel each layer needs a megabyte, so
    // 5000 would take about five gigabytes.
    int open = 0;
    while (open < 5000 && c->push_layer(rectf{0, 0, 500, 500}, 254)) ++open;
    c->fill_rect(argb(red), {0, 0, 500, 500});
    while (c->pop_layer()) --open;
    // Pops have to match the granted pushes exactly, or later drawing would end up in a layer left
    // over.
    EXPECT_EQ(open, 0);
    EXPECT_NE(c.at(5, 5), red);
    // Once all are closed, an ordinary layer must work again.
    c->push_layer(rectf{0, 0, 500, 500});
    c->fill_rect(argb(red), {0, 0, 500, 500});
    c->pop_layer();
    EXPECT_EQ(c.at(5, 5), red);
}

TEST(LayerFilter, KeepsTheOpacityOfItsLayer) {
    canvas c({10, 10});
    auto filter = c->create_filter_graph();
    filter->invert();
    c->push_layer(rectf{0, 0, 10, 10}, 51, filter.get());
    c->fill_rect(argb::white, {0, 0, 10, 10});
    c->pop_layer();
    // Inverted white is black, and at 51 of 255, a fifth, it leaves 255 × 0.8 = 204 of the white
    // below.
    EXPECT_NEAR(c.at(5, 5) & 0xFF, 204, 1);
}

TEST(LayerFilter, CastsShadowsAndFiltersWhatLiesBelow) {
    canvas c({40, 20});
    auto shadow = c->create_filter_graph();
    // The box covers 0 to 10 and its shadow, without any blur, 10 to 20.
    shadow->drop_shadow(10, 0, 0, 0, color(255, 0, 0));
    c->push_layer(rectf{0, 0, 40, 20}, 255, shadow.get());
    c->fill_rect(argb::black, {0, 0, 10, 20});
    c->pop_layer();
    EXPECT_EQ(c.at(5, 10), black);
    EXPECT_EQ(c.at(15, 10), red);

    auto inverted = c->create_filter_graph();
    inverted->invert();
    tool::handle<path> right = c->create_path();
    right->add_rect({10, 0, 40, 20});
    // Nothing is drawn into this layer; it shows what lies below, filtered within the path. Red
    // turns to cyan and white to black, while the black at 5 lies outside the path and stays.
    c->push_backdrop_layer(*right, *inverted);
    c->pop_layer();
    EXPECT_EQ(c.at(5, 10), black);
    EXPECT_EQ(c.at(15, 10), 0xFF00FFFF);
    EXPECT_EQ(c.at(30, 10), black);
}

TEST(ImageFilter, ChangesPixels) {
    // A contrast and brightness of 0.5 change nothing, while a brightness of 1 adds 128 and stops
    // at 255. The text is not exact: hue drops the fraction of 120.7, and an alpha of 51 is
    // written as 20%.
    const struct {
        tool::handle<image_filter> filter;
        uint32_t source, expected;
        const char* text;
    } rows[] = {
        {make_no_filter(), 0x80402010, 0x80402010, "none"},
        {make_colorize({255, 255, 255}), black, 0xFFFEFEFE, "colorize(rgb(255,255,255))"},
        {make_colorize({0, 0, 0, 51}), red, 0xFF4C4C4C, "colorize(rgba(0,0,0,20%))"},
        {make_opacity(0.5f), red, 0x7E7E0000, "opacity(0.500000)"},
        {make_contrast_brightness_gamma(0.5f, 0.5f, 1), 0xFF123456, 0xFF123456,
         "contrast-brightness-gamma(0.5,0.5,1.0)"},
        {make_contrast_brightness_gamma(0.5f, 1, 1), 0xFF008010, 0xFF80FF90, "contrast-brightness-gamma(0.5,1.0,1.0)"},
        {make_hue(120.7f), red, 0xFF00FF03, "hue(120)"},
        {make_saturation(0), red, 0xFF808080, "saturation(0.000000)"},
        {make_color_schema({{{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 255}}}), white, blue,
         "color-schema(rgb(0,0,0),rgb(0,0,0),rgb(0,0,0),rgb(0,0,0),rgb(0,0,255))"},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(row.filter->to_text(), row.text);
        tool::handle<image> filtered = stripes({row.source})->filtered(row.filter);
        // Here the alpha counts too, as opacity changes it and the others must keep it.
        for (int shift : {0, 8, 16, 24})
            EXPECT_NEAR(*filtered->get_bitmap(nullptr, {})->row(0) >> shift & 0xFF, row.expected >> shift & 0xFF, 1)
                << row.text;
    }
    tool::handle<image> flipped = stripes({red, green})->filtered(make_flip(true));
    EXPECT_EQ(*flipped->get_bitmap(nullptr, {})->row(0), green);
}

TEST(ImageFilter, ChainsCompareByTheirFilters) {
    auto chain = [](float hue, float opacity) {
        tool::handle<image_filter> first = make_hue(hue);
        // The second filter hangs on the first, so a handle to the first holds the whole chain.
        first->next = make_opacity(opacity);
        return first;
    };
    EXPECT_TRUE(chain(30, 0.5f)->equals(*chain(30, 0.5f)));
    // Half a degree is enough to differ, though the text of a hue has no fraction.
    EXPECT_FALSE(chain(30, 0.5f)->equals(*chain(30.5f, 0.5f)));
    // The same first filter isn't enough when one chain goes on and the other ends.
    EXPECT_FALSE(chain(30, 0.5f)->equals(*make_hue(30)));
}

}  // namespace

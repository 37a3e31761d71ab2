// Drawings in pages, and SVG files as pictures.
#include "foundation/scope.h"
#include "graphics/decoded_image.h"
#include "graphics/fit_transform.h"
#include "layout/svg/svg_copies.h"
#include "layout/svg/svg_tiles.h"
#include "tests/layout/picture.h"

#include <gtest/gtest.h>

namespace {

using tests::black, tests::blue, tests::green, tests::picture, tests::red, tests::white;

TEST(Svg, FitsItsViewBoxIntoItsRoom) {
    using gool::fit, gool::geom::fit_transform;
    // The scales are 200 / 100 = 2 and 200 / 50 = 4. Centred takes the smaller, and half of the
    // 100 left over in height shifts it by 50. With none, each axis keeps its own. Slice takes the
    // larger, so 400 stand in a width of 200 and x_max moves the overhang of 200 out on the left.
    const gool::rectf box{0, 0, 100, 50}, room{0, 0, 200, 200};
    EXPECT_EQ(fit_transform(fit::centered, box, room), (gool::affine_t{2, 0, 0, 2, 0, 50}));
    EXPECT_EQ(fit_transform(fit::none, box, room), (gool::affine_t{2, 0, 0, 4, 0, 0}));
    EXPECT_EQ(fit_transform(fit::slice | fit::x_max | fit::y_min, box, room), (gool::affine_t{4, 0, 0, 4, -200, 0}));

    tests::laid_out_page page(
        "<svg id=plain></svg><svg id=box viewbox='0 0 24,12'></svg>"
        "<svg id=wide viewbox='0 0 24 12' style='width:48px'></svg><svg id=share width='50%' viewbox='0 0 8 8'></svg>");
    // Without a viewBox the size is a fixed one. With it, its proportions count: 48 wide at 24 to
    // 12 makes 24 high, and a square one is as high as wide.
    EXPECT_EQ(page.find(u"#plain")->layout().border_box().size(), (gool::size{100, 100}));
    EXPECT_EQ(page.find(u"#box")->layout().border_box().size(), (gool::size{24, 12}));
    EXPECT_EQ(page.find(u"#wide")->layout().border_box().size(), (gool::size{48, 24}));
    EXPECT_EQ(page.find(u"#share")->layout().border_box().size(), (gool::size{200, 200}));
}

TEST(Svg, PaintsShapesAndGroups) {
    // Ten pixels stand for one unit, so the pixel 25,10 is the point 2.5,1 in the left half of the
    // gradient's rectangle, which goes from 2 to 6, and 55,10 is in its right half.
    picture page(
        "<svg width=100 height=100 viewBox='0 0 10 10' style='display:block;color:#00f'>"
        "<defs><linearGradient id=g><stop offset=0 stop-color='#f00'/><stop offset=.5 stop-color='#f00'/>"
        "<stop offset=.5 stop-color='#0f0'/></linearGradient></defs>"
        "<clipPath><rect width=10 height=10 /></clipPath>"
        "<rect id=r width=2 height=2 />"               // in the text's colour
        "<rect x=2 width=4 height=2 fill='url(#g)'/>"  // half red, half green
        "<g transform='translate(0 4)' fill=red><circle cx=1 cy=1 r=1 /></g>"
        "<switch><path d='M4 4h2v2h-2z' fill=red /><g><rect x=4 y=4 width=2 height=2 fill=lime /></g></switch>"
        "<line x1=0 x2=10 y1=9 y2=9 stroke=lime stroke-width=2 />"
        "<g fill=red fill-opacity=0><rect x=7 y=5 width=2 height=2 /></g>"
        "<use xlink:href='#r' fill=red transform='translate(8)'/></svg>");
    // The rectangle has no fill of its own, which is why it is blue here while its copy at 90,10
    // takes red from the use.
    EXPECT_EQ(page.at(10, 10), blue);
    EXPECT_EQ(page.at(25, 10), red);
    EXPECT_EQ(page.at(55, 10), green);
    EXPECT_EQ(page.at(10, 50), red);
    EXPECT_EQ(page.at(50, 50), green);
    EXPECT_EQ(page.at(50, 90), green);
    EXPECT_EQ(page.at(90, 10), red);
    EXPECT_EQ(page.at(80, 60), white);
}

TEST(Svg, CopiesOnlySoMuch) {
    const tool::auto_state few(html::svg::most_copied_elements, 3);
    picture page(
        "<svg width=100 height=100 fill=red><g id=a><rect width=20 height=20 /></g><g id=b><use href='#a' x=20 /></g>"
        "<use href='#b' y=50 /></svg>");
    // The first use needs a group and a rectangle, two elements. The second needs the group b, the
    // use in it and these two again, more than three, so nothing shows at 30,60.
    EXPECT_EQ(page.at(30, 10), red);
    EXPECT_EQ(page.at(30, 60), white);
    // Nor what is no drawing.
    const picture text("<svg width=50 height=20><use href='#a'/></svg><p id=a style='background: red'>x</p>");
    EXPECT_EQ(text.at(2, 10), white);
}

// Two shapes share a tile, a third has one of another size. What is beyond the limit isn't shown.
TEST(Svg, FillsTilesWithTiles) {
    // The outer tile is 50 wide and repeats, so x 55 is x 5 in the second one. The inner pattern
    // is as large as the shape it fills and red in its left half: in a shape 20 wide, 5 is red and
    // 15 is not; in one 50 wide, 20 is red and 30 is not.
    const char* const drawing =
        "<svg width=100 height=100><pattern id=a patternUnits=userSpaceOnUse width=50 height=100>"
        "<rect width=20 height=20 fill='url(#b)' /><rect x=20 y=20 width=20 height=20 fill='url(#b)' />"
        "<rect y=60 width=50 height=40 fill='url(#b)' /></pattern>"
        "<pattern id=b width=1 height=1 patternContentUnits=objectBoundingBox><rect width=.5 height=1 fill=red />"
        "</pattern><rect width=100 height=100 fill='url(#a)' /></svg>";
    const picture all(drawing);
    EXPECT_EQ(all.at(55, 10), red);
    EXPECT_EQ(all.at(65, 10), white);
    EXPECT_EQ(all.at(75, 30), red);
    EXPECT_EQ(all.at(70, 80), red);
    EXPECT_EQ(all.at(80, 80), white);
    // An inner tile of 20 by 20 has 400 pixels and keeps within the limit; the one of 50 by 40 has
    // 2000 and is left out.
    const tool::auto_state few(html::svg::most_inner_pixels, 1000);
    const picture part(drawing);
    EXPECT_EQ(part.at(75, 30), red);
    EXPECT_EQ(part.at(70, 80), white);
}

TEST(Svg, PaintsWhatHasChanged) {
    tests::laid_out_page page(
        "<svg width=100 height=100><linearGradient><stop id=s stop-color=red /></linearGradient>"
        "<rect width=50 height=50 fill=red /></svg>",
        {100, 100});
    tests::canvas before({100, 100}), after({100, 100});
    page.view->render(*before.graphics, {});
    EXPECT_TRUE(page.view->dirty_area().is_empty());
    page.find(u"rect")->set_attribute(html::attr::x, u"50", page.view.get());
    EXPECT_FALSE(page.view->dirty_area().is_empty());
    page.view->render(*after.graphics, {});
    EXPECT_EQ(before.at(25, 25), red);
    EXPECT_EQ(after.at(25, 25), white);
    EXPECT_EQ(after.at(75, 25), red);
}

TEST(Svg, PaintsWhatHasChangedInAPattern) {
    tests::laid_out_page page(
        "<svg width=100 height=100><pattern id=p width=1 height=1><circle r=100 fill=red /></pattern>"
        "<rect width=100 height=100 fill='url(#p)' /></svg>",
        {100, 100});
    tests::canvas before({100, 100}), after({100, 100});
    page.view->render(*before.graphics, {});
    // Only the pattern's content changes, not the rectangle that it fills. A tile kept from the
    // first rendering would still show red.
    page.find(u"circle")->set_attribute(html::attr::id_of_name("fill"), u"lime", page.view.get());
    page.view->update();
    page.view->render(*after.graphics, {});
    EXPECT_EQ(before.at(25, 25), red);
    EXPECT_EQ(after.at(25, 25), green);
}

TEST(Svg, TellsWhatLiesUnderAPoint) {
    tests::laid_out_page page(
        "<svg width=100 height=100 viewBox='0 0 10 10'><rect width=10 height=5 /><g transform='translate(5 5)'>"
        "<circle r=2 /></g><g transform='scale(0)'><rect width=10 height=10 /></g></svg>");
    auto hit = [&](int x, int y) { return page.view->root()->element_at_point(*page.view, {x, y}); };
    EXPECT_EQ(hit(10, 10), page.find(u"rect"));
    // In units this is 5,4.5, where both the rectangle and the circle lie; the circle is painted
    // later and wins. At 5,9 there is only the group scaled to nothing, so the drawing itself is
    // hit.
    EXPECT_EQ(hit(50, 45), page.find(u"circle"));
    EXPECT_EQ(hit(50, 90), page.find(u"svg"));
}

tool::handle<gool::image> decode(std::string_view file) {
    return gool::decode_image({reinterpret_cast<const tool::byte*>(file.data()), file.size()}, "icon.svg");
}

TEST(Svg, ShowsPartsOfPictures) {
    tool::handle<gool::image> sheet = decode(
        "<svg width=96 height=96 viewBox='0 0 48 48'><rect width=12 height=48 fill='#f00'/>"
        "<g id=star viewBox='12 0 12 12'><rect x=12 width=12 height=12 fill='#0f0'/></g></svg>");
    ASSERT_TRUE(sheet);
    tool::handle<gool::image> star = sheet->get_fragment(u"star");
    EXPECT_EQ(star->get_size(), (gool::size{24, 24}));
    // The fragment has 12 units in 24 pixels, the sheet 48, so column 1 lies in the green of the
    // one and in the red of the other, which ends at 12 / 2 = 6 pixels.
    EXPECT_EQ(star->get_bitmap(nullptr, {24, 24})->row(12)[1], green);
    EXPECT_EQ(sheet->get_bitmap(nullptr, {24, 24})->row(12)[1], red);
}

// Each step takes the one before it twice.
// Each with each would take minutes.
TEST(Svg, CutsByThousandsOfShapes) {
    // Strips 9 wide that lean from the upper left to the lower right, each starting .003 further
    // right and ending .003 further left than the one before. They all cross around 45,50;
    // together they span about 0 to 18 at the top and 72 to 90 at the bottom.
    std::string shapes;
    for (int i = 0; i < 3000; ++i)
        shapes += "<path transform='scale(.001)' d='M" + std::to_string(i * 3) + " 0h9000L" +
                  std::to_string(90'000 - i * 3) + " 100000h-9000z'/>";
    const picture page("<body style='margin:0'><svg width=100 height=100><clipPath id=c>" + shapes +
                       "</clipPath><rect width=100 height=100 fill=red clip-path='url(#c)' /></svg>");
    EXPECT_EQ(page.at(5, 3), red);
    EXPECT_EQ(page.at(45, 50), red);
    EXPECT_EQ(page.at(67, 80), red);
    EXPECT_EQ(page.at(80, 3), white);
    EXPECT_EQ(page.at(5, 80), white);
}

TEST(Svg, DoesWithoutFiltersThatNeverEnd) {
    std::string steps = "<feOffset result=r />";
    for (int i = 0; i < 60; ++i) steps += "<feBlend in=r in2=r result=r />";
    picture page("<svg width=0 height=0><filter id=f>" + steps +
                 "</filter></svg><div "
                 "style='position:absolute;left:0;top:0;width:50px;height:50px;background:red;filter:url(#f)'></div>");
    EXPECT_EQ(page.at(20, 20), red);
}

TEST(Svg, TintsPicturesForEachElement) {
    tool::handle<gool::image> icon = decode("<svg viewBox='0 0 10 10'><rect width=10 height=10 /></svg>");
    ASSERT_TRUE(icon);
    EXPECT_EQ(icon->get_size(), (gool::size{10, 10}));

    tests::laid_out_page page("<p style='fill:#f00'></p><div style='fill:#00f'></div><div style='fill:#f00'></div>");
    tests::canvas canvas({32, 32});
    auto shown_by = [&](const char16_t* selector, gool::size size) {
        // The picture takes its fill from the element that the canvas is drawing, so this has to
        // be set before the drawable is asked for.
        canvas->current_element = page.find(selector);
        return icon->get_drawable(canvas.graphics.get(), size);
    };
    const gool::size size{32, 32};
    tool::handle<gool::image> first = shown_by(u"p", size), second = shown_by(u"div", size);
    EXPECT_EQ(first->get_bitmap(nullptr, size)->row(16)[16], red);
    EXPECT_EQ(second->get_bitmap(nullptr, size)->row(16)[16], blue);
    // The same handle, not just the same colour: what was made for p is still kept after div has
    // asked.
    EXPECT_EQ(shown_by(u"p", size), first);
    EXPECT_EQ(shown_by(u"div", size), second);

    // Less than a pixel for a pixel keeps the size, twice as many double it.
    canvas->scale(.5f, .5f);
    EXPECT_EQ(shown_by(u"p", size), first);
    // The scales multiply: .5 * 4 = 2, so 16 by 16 is 32 by 32 in pixels, the size that the first
    // was made for.
    canvas->scale(4, 4);
    EXPECT_EQ(shown_by(u"p", {16, 16}), first);
}

}  // namespace

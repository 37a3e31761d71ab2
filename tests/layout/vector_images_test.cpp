// Signs, outlines and icons, in the colours of the element that shows them.
#include "graphics/path_image.h"
#include "graphics/stock_image.h"
#include "tests/layout/picture.h"

#include <gtest/gtest.h>

namespace {

using tests::blue, tests::green, tests::picture, tests::red, tests::white;

// The text given lands inside the style attribute, so it may go on after a semicolon with further
// declarations, such as a size or a fill. It must not contain a single quote, which would end the
// attribute.
std::string box_with(const char* background) {
    return std::string("<div style='width:100px;height:50px;color:#00f;background:") + background + "'></div>";
}

TEST(VectorImages, FillTheirBoxInTheTextColor) {
    // The 10 by 10 triangle is stretched to 100 by 50, and its long side runs from (100,0) to
    // (0,50). A point is inside where x/100 + y/50 is below 1: 0.85 for (5,40), 0.94 for (90,2),
    // but 1.8 for (90,45).
    picture triangle(box_with("path(M0 0 L10 0 L0 10 Z) no-repeat; background-size:100% 100%").c_str());
    EXPECT_EQ(triangle.at(5, 40), blue);
    EXPECT_EQ(triangle.at(90, 2), blue);
    EXPECT_EQ(triangle.at(90, 45), white);
    // Its own measures hold when it names them by the box.
    picture half(
        box_with("path(M 50% 0 H 100% V 100% H 50% Z) no-repeat; background-size:100% 100%; fill:#f00").c_str());
    // The shape begins at half of the width, 50, so 48 is outside and 52 inside. The fill given
    // wins over the text color.
    EXPECT_EQ(half.at(48, 25), white);
    EXPECT_EQ(half.at(52, 25), red);
    // Uniform, and in the middle.
    picture icon(box_with("icon(0 0 10 10;M0 0H10V10H0Z) no-repeat; background-size:100% 100%").c_str());
    // An icon keeps its proportions: 10 by 10 grows five times to 50 by 50, and stands in the
    // middle from 25 to 75.
    EXPECT_EQ(icon.at(23, 25), white);
    EXPECT_EQ(icon.at(27, 2), blue);
    EXPECT_EQ(icon.at(77, 25), white);
}

TEST(VectorImages, ShowStockSigns) {
    picture hollow(
        box_with("url(stock:frame) no-repeat; background-size:40px 40px; stroke-width:2px; stroke:#0f0").c_str());
    // The stroke covers the edge of the 40 pixel sign, while its middle stays empty.
    EXPECT_EQ(hollow.at(1, 20), green);
    EXPECT_EQ(hollow.at(20, 20), white);
    picture arrow(box_with("url(stock:arrow-right) no-repeat; background-size:40px 40px").c_str());
    EXPECT_EQ(arrow.at(2, 20), blue);
    EXPECT_EQ(arrow.at(38, 4), white);

    using gool::stock_image;
    // Left and right change places in the name. A sign without a direction is its own mirror
    // image, the same object.
    EXPECT_EQ(stock_image::by_name("arrow-left-hollow")->mirrored()->url, "stock:arrow-right-hollow");
    EXPECT_EQ(stock_image::by_name("checkmark")->mirrored(), stock_image::by_name("checkmark"));
    EXPECT_FALSE(stock_image::by_name("Disk"));
}

TEST(VectorImages, ShapeBoxesAndTheirBorders) {
    // With its borders the box measures 88 pixels, so the tip of the triangle is at x 44. At y 10
    // the shape reaches only from 39 to 49, which leaves (10,10) white, and y 87 is still in the
    // bottom border.
    picture page(
        "<div style='width:80px;height:80px;border:4px solid #f00;background:#0f0;"
        "border-shape:path(M 50% 0 L 100% 100% 0 100% Z)'></div>");
    EXPECT_EQ(page.at(44, 60), green);
    EXPECT_EQ(page.at(44, 87), red);
    EXPECT_EQ(page.at(10, 10), white);
}

TEST(VectorImages, AreFoundByTheirText) {
    using gool::boxed_path_image;
    EXPECT_EQ(boxed_path_image::from_text(u"1 2 24 25;M2 2 L22 22")->source(), u"1 2 24 25;M2 2 L22 22");
    // The part before the semicolon needs four numbers. A text without a semicolon is looked up as
    // the name of a sign, as the next two checks show.
    EXPECT_EQ(boxed_path_image::from_text(u"0 0 24;M2 2 L22 22"), nullptr);
    EXPECT_TRUE(boxed_path_image::from_text(u"arrow-left"));
    EXPECT_FALSE(boxed_path_image::from_text(u"no-such-icon"));
}

}  // namespace

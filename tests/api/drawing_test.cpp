// Hosts draw through the drawing table.
#include "api/fenlow.h"
#include "graphics/bitmap.h"
#include "graphics/decoded_image.h"
#include "tests/api/host_view.h"

#include <gtest/gtest.h>

namespace {

TEST(HostDrawing, PaintsAnImageAndSavesIt) {
    const graphics_api_table& g = *FenlowGraphicsAPIImp();
    fenlow_image* image = nullptr;
    // 4 * 10^18 pixels can't be had. The call has to say so instead of working with a size that
    // has overflowed.
    EXPECT_EQ(g.ImageCreate(&image, 2'000'000'000, 2'000'000'000, true), FENLOW_VALUE_NOT_MADE);
    ASSERT_EQ(g.ImageCreate(&image, 40, 20, true), FENLOW_VALUE_OK);
    // Static, so that the callback can set it without a capture. It keeps the graphics beyond the
    // callback to see what happens then.
    static fenlow_graphics* kept;
    auto paint = [](void* table, fenlow_graphics* on, uint32_t width, uint32_t height) {
        const auto& g = *static_cast<const graphics_api_table*>(table);
        kept = on;
        g.GraphicsFillColor(on, g.RGBA(255, 0, 0, 255));
        // Red fills the left half, x from 0 to 20.
        g.GraphicsRectangle(on, 0, 0, float(width) / 2, float(height));
        EXPECT_EQ(g.GraphicsStateRestore(on), FENLOW_VALUE_INCOMPATIBLE) << "nothing was saved";
        EXPECT_EQ(g.GraphicsPopClip(on), FENLOW_VALUE_INCOMPATIBLE);
        // Leaves x from 30 to 40 for what follows. It isn't popped before the callback returns.
        g.GraphicsPushClipBox(on, 30, 0, 40, 20, 1);
        // Both stops are the same blue, so the colour doesn't depend on how the gradient is
        // interpolated.
        const fenlow_color_stop stops[] = {{g.RGBA(0, 0, 255, 255), 0}, {g.RGBA(0, 0, 255, 255), 1}};
        g.GraphicsFillGradientLinear(on, 0, 0, 40, 0, stops, 2);
        fenlow_path* path = nullptr;
        g.PathCreate(&path);
        // The start is absolute and the lines are relative: from 20, 0 to 40, 0, then 40, 20, then
        // 20, 20, and closing leads back. That is the right half of the image, of which the clip
        // lets the last 10 columns through.
        g.PathMoveTo(path, 20, 0, false);
        g.PathLineTo(path, 20, 0, true);
        g.PathLineTo(path, 0, 20, true);
        g.PathLineTo(path, -20, 0, true);
        g.PathClosePath(path);
        g.GraphicsDrawPath(on, path, 1);
        g.PathRelease(path);
    };
    // The table goes along as the callback's data, which isn't const, hence the cast; the callback
    // makes it const again.
    EXPECT_EQ(g.ImagePaint(image, paint, const_cast<graphics_api_table*>(&g)), FENLOW_VALUE_OK);
    EXPECT_EQ(g.GraphicsLine(kept, 0, 0, 40, 20), FENLOW_VALUE_INCOMPATIBLE) << "after the callback";

    tool::handle<gool::image> read;
    // Decodes while the bytes are at hand, so the picture can be looked at after the image has
    // been released.
    auto receive = [](void* read, const uint8_t* bytes, uint32_t size) {
        *static_cast<tool::handle<gool::image>*>(read) = gool::decode_image({bytes, size}, {});
    };
    // 4 names no encoding and is refused before anything is received, while 1 is accepted below.
    EXPECT_EQ(g.ImageSave(image, receive, &read, 4, 0), FENLOW_VALUE_BAD_PARAMETER);
    ASSERT_EQ(g.ImageSave(image, receive, &read, 1, 0), FENLOW_VALUE_OK);
    g.ImageRelease(image);
    ASSERT_TRUE(read);
    const tool::handle<gool::bitmap> pixels = read->get_bitmap(nullptr, {40, 20});
    const gool::color red(255, 0, 0), blue(0, 0, 255);
    EXPECT_EQ(pixels->get_pixel(10, 10), red);
    // x = 25 lies in the path but left of the clip at 30, and right of the red that ends at 20, so
    // nothing has been painted there.
    EXPECT_EQ(pixels->get_pixel(25, 10).alpha(), 0) << "outside of the clip";
    EXPECT_EQ(pixels->get_pixel(35, 10), blue);
}

// They are painted part by part.
TEST(HostDrawing, KeepsPicturesOfLargeElements) {
    const graphics_api_table& g = *FenlowGraphicsAPIImp();
    tests::host_view view;
    ASSERT_TRUE(view.load("<body style='margin: 0; width: 200px'><p style='margin: 0; height: 1500px; background: red'></p>"
                          "<p style='margin: 0; height: 1500px; background: blue'></p>"));
    fenlow_element* body = nullptr;
    // True ends the search with the first element found.
    auto take = [](fenlow_element* e, void* body) -> fenlow_bool {
        *static_cast<fenlow_element**>(body) = e;
        return true;
    };
    fenlow_element* root = nullptr;
    ASSERT_EQ(FenlowGetRootElementImp(view, &root), FENLOW_OK);
    ASSERT_EQ(FenlowSelectElementsImp(root, "body", take, &body), FENLOW_OK);
    fenlow_image* image = nullptr;
    ASSERT_EQ(g.ImageCreateFromElement(&image, body), FENLOW_VALUE_OK);

    const gool::color red(255, 0, 0), green(0, 255, 0), blue(0, 0, 255);
    // Saves the image again each time and looks just above and below the border of the two
    // paragraphs, at 1499 and 1500, and at the very last pixel. A part drawn at a wrong offset
    // would show there.
    auto expect = [&](gool::color at_top) {
        tool::handle<gool::image> read;
        auto receive = [](void* read, const uint8_t* bytes, uint32_t size) {
            *static_cast<tool::handle<gool::image>*>(read) = gool::decode_image({bytes, size}, {});
        };
        ASSERT_EQ(g.ImageSave(image, receive, &read, 1, 0), FENLOW_VALUE_OK);
        ASSERT_EQ(read->get_size(), (gool::size{200, 3000}));
        const tool::handle<gool::bitmap> pixels = read->get_bitmap(nullptr, {});
        EXPECT_EQ(pixels->get_pixel(5, 0), at_top);
        EXPECT_EQ(pixels->get_pixel(199, 1499), red);
        EXPECT_EQ(pixels->get_pixel(0, 1500), blue);
        EXPECT_EQ(pixels->get_pixel(199, 2999), blue);
    };
    expect(red);
    auto paint = [](void* table, fenlow_graphics* on, uint32_t, uint32_t) {
        const auto& g = *static_cast<const graphics_api_table*>(table);
        g.GraphicsFillColor(on, g.RGBA(0, 255, 0, 255));
        g.GraphicsRectangle(on, 0, 0, 10, 10);
    };
    // Painting goes on top of the picture that is already there: the top left corner turns green,
    // and the other points checked keep their colours.
    ASSERT_EQ(g.ImagePaint(image, paint, const_cast<graphics_api_table*>(&g)), FENLOW_VALUE_OK);
    expect(green);
    g.ImageRelease(image);
}

}  // namespace

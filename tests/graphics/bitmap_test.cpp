/*
 * Follows the pixels of small bitmaps: when they are shared with copies or lie in the memory of
 * others, and how a write parts them. Derived images and encoded bytes must last until the pixels
 * change, areas are cut to what exists, and premultiplied colours turn into straight ones and
 * back. The list at the end makes images on demand and remembers them.
 */
#include "graphics/bitmap_list.h"
#include "graphics/image_filters.h"
#include "tests/graphics/canvas.h"

#include <gtest/gtest.h>

namespace {

using namespace gool;
using namespace tests;

TEST(Bitmap, CopiesKeepTheirPixels) {
    tool::handle<bitmap> original = stripes({red, green, blue});
    tool::handle<bitmap> copy = new bitmap(*original);
    EXPECT_EQ(copy->row(0), original->row(0));  // shared
    // Creating graphics with a background already fills the bitmap, so no further drawing is
    // needed to part it from its copy.
    application::instance().create_graphics_for_image(*original, color(0, 0, 0));
    EXPECT_EQ(original->row(0)[0], black);
    EXPECT_EQ(copy->row(0)[0], red);
}

TEST(Bitmap, LeavesThePixelsOfOthersAlone) {
    uint32_t theirs[] = {red, green};
    int released = 0;
    bitmap b({2, 1}, true);
    tool::bytes data(reinterpret_cast<tool::byte*>(theirs), sizeof theirs);
    // Without its first four bytes the data holds one pixel, too few for a bitmap of two.
    EXPECT_FALSE(b.set_pixel_store(new tool::ext_blob(data.skip(4))));
    EXPECT_TRUE(b.set_pixel_store(new tool::ext_blob(data, [&] { ++released; })));
    EXPECT_EQ(b.row(0), theirs);
    // Writing moves b to pixels of its own: the array stays red, and the store, no longer needed,
    // is released just once.
    b.fill_rect({0, 0, 1, 1}, blue);
    EXPECT_EQ(theirs[0], red);
    EXPECT_TRUE((b.pixels() == tool::array<uint32_t>{blue, green}));
    EXPECT_EQ(released, 1);
}

TEST(Bitmap, DerivedCopiesEndWithThePixels) {
    tool::handle<bitmap> b = stripes({red, green, blue});
    tool::handle<image> mirrored = b->mirrored(), hued = b->filtered(make_hue(30));
    EXPECT_EQ(b->mirrored(), mirrored);
    EXPECT_EQ(b->filtered(make_hue(30)), hued);
    EXPECT_EQ(b->transposed()->get_size(), (size{1, 3}));
    // A copy of the bytes, as they are needed for comparison after the bitmap has changed.
    tool::array<tool::byte> file(b->get_bytes());

    b->fill(color(0, 0, 255));
    EXPECT_EQ(*b->mirrored()->get_bitmap(nullptr, {})->row(0), blue);
    EXPECT_NE(b->filtered(make_hue(30)), hued);
    EXPECT_FALSE(b->get_bytes() == file.to_slice());
    EXPECT_TRUE(b->get_data_url().to_slice().starts_with("data:image/png;base64,iVBORw0KGgo"));
}

TEST(Bitmap, CutsWhatIsCopiedIntoIt) {
    tool::handle<bitmap> b = stripes({black, black, black, black});
    // Starting at -1, red falls off the left side, and the 9 by 9 area shrinks to the three pixels
    // there are.
    b->copy_from({-1, 0}, *stripes({red, green, blue}), {0, 0, 9, 9});
    EXPECT_TRUE((b->pixels() == tool::array<uint32_t>{green, blue, black, black}));
    b->blend_from({3, 0}, *stripes({0x80800000}), {0, 0, 1, 1});
    // Source and target overlap: pixels 1 and 2, blue and black, move to 0 and 1.
    b->blend_from({0, 0}, *b, {1, 0, 3, 1});
    EXPECT_TRUE((b->pixels() == tool::array<uint32_t>{blue, black, black, 0xFF800000}));
    EXPECT_FALSE(b->set_pixels({}));
}

TEST(Bitmap, ScriptsSeeStraightPixels) {
    tool::handle<bitmap> b = stripes({0x80800000, green});
    tool::handle<image_data> data = b->get_image_data({0, 0, 10, 10});
    EXPECT_EQ(data->width, 2);
    // 0x80 red at alpha 0x80 is full red once the alpha is divided out, hence 255 and 128.
    EXPECT_EQ(data->pixels, (tool::array<tool::byte>{255, 0, 0, 128, 0, 255, 0, 255}));
    EXPECT_TRUE(bitmap(*data).pixels() == b->pixels());
}

TEST(Bitmap, MultipliesLikeColors) {
    bitmap b({256, 256}, true);
    // Each row has one alpha and runs through all values of a channel, so no pair is left out.
    for (int alpha = 0; alpha < 256; ++alpha) {
        for (int c = 0; c < 256; ++c)
            b.mutable_pixels()[alpha * 256 + c] = uint32_t(color(c, 255 - c, c, alpha).to_argb());
    }
    bitmap multiplied(b);
    multiplied.premultiply_or_opaque();
    for (size_t i = 0; i < b.pixels().size(); ++i)
        ASSERT_EQ(multiplied.pixels()[i], uint32_t(color(argb(b.pixels()[i])).premultiplied().to_argb())) << i;
}

TEST(BitmapList, MakesEachImageOnce) {
    struct icons final : bitmap_list {
        int made = 0;
        tool::handle<image> create(const tool::string& name, size size) override {
            ++made;
            return name == "none" ? nullptr : new bitmap(size, true);
        }
    } list;
    EXPECT_EQ(list.get("a", {2, 2}), list.get("a", {2, 2}));
    // A null result is remembered too, so the four calls make only two images.
    EXPECT_FALSE(list.get("none", {2, 2}) || list.get("none", {2, 2}));
    EXPECT_EQ(list.made, 2);
}

}  // namespace

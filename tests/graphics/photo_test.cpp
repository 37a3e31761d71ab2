/*
 * Checks that large pictures are decoded at about the size they are shown, and that their pixels
 * can be dropped and made again from the file. The tests encode a picture, read it back as a photo
 * and draw it on a canvas, then look at colours and at the memory it holds. Photos share the room
 * for pixels, so painting some can cost others theirs.
 */
#include "graphics/photo.h"
#include "graphics/image_codec.h"
#include "tests/graphics/canvas.h"

#include <gtest/gtest.h>

namespace {

using namespace gool;
using namespace tests;

// Blue, with a red left half.
tool::array<tool::byte> file_of(gool::size size, image::file_format format = image::file_format::png) {
    const tool::handle<bitmap> picture = new bitmap(size, false, color(0, 0, 255).to_argb());
    picture->fill_rect({0, 0, size.width / 2, size.height}, red);
    return encode_image(*picture, format, 95);
}

TEST(Photo, HasAsManyPixelsAsItShows) {
    for (auto format : {image::file_format::png, image::file_format::jpeg, image::file_format::webp}) {
        const tool::handle<photo> p = photo::read(file_of({801, 400}, format), "photo");
        ASSERT_TRUE(p);
        EXPECT_EQ(p->get_size(), gool::size(801, 400));
        EXPECT_EQ(p->format, format);
        // Sizes are rounded up: 801 / 4 gives 201, so the last column is not lost.
        EXPECT_EQ(p->decode(4)->get_size(), gool::size(201, 100));

        const canvas c({100, 50});
        c->set_image_rendering(2);
        c->draw_image(*p, {0, 0, 100, 50});
        EXPECT_GT(c.at(10, 25) >> 16 & 0xFF, 0xF0u);
        EXPECT_GT(c.at(90, 25) & 0xFF, 0xF0u);
        // All pixels would take 801 * 400 * 4 = 1,281,600 bytes. The check stands before
        // get_bitmap, which asks for the full size.
        EXPECT_LT(p->memory_size(), 100'000);
        EXPECT_EQ(p->get_bitmap(nullptr, {})->get_size(), p->get_size());
    }
    EXPECT_FALSE(photo::read(file_of({16, 16}), "icon"));
}

// Their pixels tell at once whether there is anything to see.
TEST(Photo, IsNoFileThatEndsTooEarly) {
    for (auto format : {image::file_format::png, image::file_format::webp}) {
        const tool::array<tool::byte> file = file_of({801, 400}, format);
        EXPECT_FALSE(photo::read(tool::array<tool::byte>(file.to_slice().sub_range(0, file.size() - 20)), "cut"));
    }
}

TEST(Photo, ShowsWhatADamagedFileHasOfIt) {
    // Noise hardly compresses, so the file is long and the 2000 bytes spoiled in its middle belong
    // to pixels far below row 10, which must come out as before.
    const tool::handle<bitmap> noise = new bitmap({400, 400}, false);
    uint32_t* pixels = noise->mutable_pixels();
    // The product wraps around in 32 bits, as unsigned numbers may. The shift drops the low 8 bits
    // and leaves room for the opaque alpha.
    for (uint32_t i = 0, n = 1; i < 400 * 400; ++i) pixels[i] = 0xFF000000 | (n = n * 1103515245 + 12345) >> 8;
    for (auto format : {image::file_format::png, image::file_format::webp}) {
        tool::array<tool::byte> file = encode_image(*noise, format, 100);
        const uint32_t whole = photo::read(tool::array<tool::byte>(file), "whole")->decode(1)->row(10)[10];
        std::fill_n(file.begin() + file.size() / 2, 2000, 0xFF);
        const tool::handle<bitmap> damaged = photo::read(tool::array<tool::byte>(file), "damaged")->decode(1);
        ASSERT_TRUE(damaged);
        EXPECT_EQ(damaged->row(10)[10], whole);
    }
}

TEST(Photo, GivesPixelsBackWhenOthersNeedTheRoom) {
    const tool::array<tool::byte> file = file_of({2000, 2000});
    const canvas c({2000, 2000});
    auto paint = [&](photo& p) { c->draw_image(p, {0, 0, 2000, 2000}); };
    const tool::handle<photo> first = photo::read(tool::array<tool::byte>(file), "1"),
                              changed = photo::read(tool::array<tool::byte>(file), "2");
    changed->fill({0, 255, 0});
    paint(*first);
    const int64_t with_pixels = first->memory_size();
    // The handles keep the ten photos alive, so the first one gives way to pictures in use. Each
    // has 2000 * 2000 * 4 bytes, 16 million, at full size.
    std::vector<tool::handle<photo>> others;
    for (int i = 0; i < 10; ++i) paint(*others.emplace_back(photo::read(tool::array<tool::byte>(file), "other")));
    EXPECT_LT(first->memory_size(), with_pixels / 10);
    paint(*first);
    EXPECT_EQ(c.at(10, 10), red);
    // The file still says red on the left, so the green of fill could not be made again from it:
    // changed pixels have to stay.
    paint(*changed);
    EXPECT_EQ(c.at(10, 10), green);
}

}  // namespace

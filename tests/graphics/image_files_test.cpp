// Files that are made here byte by byte, and what they give.
#include "graphics/animated_image.h"
#include "graphics/decoded_image.h"
#include "graphics/icon_image.h"
#include "graphics/image_codec.h"
#include "graphics/images/flat_png.h"
#include "graphics/packed_picture.h"
#include "tests/graphics/canvas.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <random>
#include <string>
#include <vector>

namespace {

using namespace gool;
using namespace tests;
using namespace std::string_literals;

// The result borrows the characters, so the text has to outlive it.
tool::bytes as_bytes(std::string_view s) { return {reinterpret_cast<const tool::byte*>(s.data()), s.size()}; }
// The characters are copied, so the argument may be a temporary, as in as_text(encode_png(...)).
std::string as_text(tool::bytes b) { return {reinterpret_cast<const char*>(b.data()), b.size()}; }
tool::handle<image> decode(std::string_view file) { return decode_image(as_bytes(file), "picture"); }

std::string big_endian(uint32_t n) { return {char(n >> 24), char(n >> 16), char(n >> 8), char(n)}; }
// The lowest byte comes first: 300 is 0x012C and gives 2C 01.
std::string little_endian(int n, int size = 2) {
    std::string s;
    for (int i = 0; i < size; ++i) s += char(n >> 8 * i);
    return s;
}

// ---- GIF

constexpr uint32_t colors[] = {black, red, green, blue};

// The codes are bytes, and a clear code before each row keeps them so.
std::string gif_frame(rect area, std::string_view pixels, int delay, int disposal, int transparent = -1) {
    // A smallest code size of 7 makes 0x80 the clear code and 0x81 the end code. Codes are then
    // eight bits wide until the table outgrows 256 entries, which a short row does not reach.
    std::string data;
    for (size_t i = 0; i < pixels.size(); i += size_t(area.width()))
        data += '\x80' + std::string(pixels.substr(i, size_t(area.width())));
    // Digits become colour indexes, while clear codes stay as they are. The end code is added
    // after this loop, which would otherwise change it.
    for (char& c : data) c = c == '\x80' ? c : char(c - '0');
    data += '\x81';
    // Disposal starts at the third bit and the lowest bit says that a transparent index follows:
    // disposal 2 with index 0 gives 2 << 2 | 1 = 9. The data goes into a single block with a
    // length of one byte, so it must not exceed 255 bytes.
    return "!\xF9\x04"s + char(disposal << 2 | (transparent >= 0)) + little_endian(delay) + char(transparent) + "\0,"s +
           little_endian(area.left) + little_endian(area.top) + little_endian(area.width()) +
           little_endian(area.height()) + "\0\x07"s + char(data.size()) + data + '\0';
}

std::string gif_file(int width, int height, std::initializer_list<std::string> frames, int loops = -1) {
    // The flags 0x81 announce a global table of 2 << 1 = 4 entries, as many as colors has; the two
    // have to change together.
    std::string file = "GIF89a" + little_endian(width) + little_endian(height) + "\x81\0\0"s;
    for (uint32_t c : colors) file += {char(c >> 16), char(c >> 8), char(c)};
    if (loops >= 0) file += "!\xFF\x0BNETSCAPE2.0\x03\x01"s + little_endian(loops) + '\0';
    for (const std::string& frame : frames) file += frame;
    return file + ';';
}

// Gives one character per pixel, row after row without breaks: the index in colors, a dot for a
// fully transparent pixel and a question mark for any other value. The width of the picture does
// not show in the text.
std::string show(const bitmap& b) {
    std::string text;
    for (uint32_t p : b.pixels()) {
        const uint32_t* found = std::find(std::begin(colors), std::end(colors), p);
        text += p == 0 ? '.' : found == std::end(colors) ? '?' : char('0' + (found - colors));
    }
    return text;
}

TEST(Gif, PlaysFrameByFrame) {
    std::string file = gif_file(4, 1,
                                {gif_frame({0, 0, 4, 1}, "1111", 0, 1), gif_frame({1, 0, 2, 1}, "2", 7, 3),
                                 gif_frame({2, 0, 4, 1}, "30", 50000, 2, 0), gif_frame({3, 0, 4, 1}, "2", 5, 0)},
                                2);
    tool::handle<image> decoded = decode(file);
    auto* movie = tool::as<animated_image>(decoded.get());
    ASSERT_TRUE(movie);
    auto* one = reinterpret_cast<html::element*>(8);  // only compared
    auto* other = reinterpret_cast<html::element*>(16);
    // The delays are in milliseconds, from hundredths in the file: 7 gives 70, none gives 100, and
    // 50000 is held to 100000. The second frame is undone before the third, so 1211 goes back to
    // 1111, where 3 is drawn and the transparent 0 leaves the last pixel: 1131. The third then
    // clears its two pixels, and the fourth fills one of them: 11.2.
    const struct {
        int delay;
        const char* shown;
    } round[] = {{100, "1111"}, {70, "1211"}, {100000, "1131"}, {50, "11.2"}};
    // Eight steps are the two rounds of four frames that the loop count asks for. The first step
    // shows the first frame and does not skip it.
    for (int i = 0; i < 8; ++i) {
        EXPECT_TRUE(movie->is_animating(one));
        EXPECT_EQ(movie->step(one), round[i % 4].delay) << i;
        EXPECT_EQ(show(*movie->current_frame(one)), round[i % 4].shown) << i;
    }
    // Each element has its own place in the film: this one has not stepped yet and still sees the
    // first frame.
    EXPECT_EQ(show(*movie->current_frame(other)), "1111");

    // Both rounds are over: the last frame stays.
    EXPECT_EQ(movie->step(one), 0);
    EXPECT_FALSE(movie->is_animating(one));
    EXPECT_EQ(show(*movie->current_frame(one)), "11.2");
    EXPECT_TRUE(movie->set_frame(1, one));
    EXPECT_EQ(show(*movie->current_frame(one)), "1211");
    EXPECT_TRUE(movie->set_frame(9, one));  // no such frame: once around
    EXPECT_EQ(movie->current_frame_index(one), 1);
}

TEST(Gif, ReadsOrRefusesTheWholeFile) {
    std::string good = gif_frame({0, 0, 2, 2}, "1230", 0, 0);
    // In the frame that is cut, rows 123 and 321 start at column 1 of a screen two wide, so their
    // first pixels remain, and the picture is just these two: 13. A fault in the second frame
    // refuses the first one too. A missing trailer does no harm: 25 is the header of 13 bytes and
    // four colours of 3, so that cut takes off the final semicolon alone.
    const struct {
        const char* name;
        std::string file;
        const char* shown;  // null: refused
    } rows[] = {
        {"one frame is a plain picture", gif_file(2, 2, {good}), "1230"},
        {"cut to the screen", gif_file(2, 2, {gif_frame({1, 0, 4, 2}, "123321", 0, 0)}), "13"},
        {"beside the screen", gif_file(2, 2, {gif_frame({2, 0, 3, 1}, "1", 0, 0)}), nullptr},
        {"no such colour", gif_file(2, 2, {good, gif_frame({0, 0, 1, 1}, "4", 0, 0)}), nullptr},
        {"too few pixels", gif_file(2, 2, {good, gif_frame({0, 0, 2, 2}, "12", 0, 0)}), nullptr},
        {"no trailer", gif_file(2, 2, {good}).substr(0, 25 + good.size()), "1230"},
        {"four bytes", "GIF8", nullptr},
    };
    for (const auto& row : rows) {
        tool::handle<image> result = decode(row.file);
        ASSERT_EQ(bool(result), row.shown != nullptr) << row.name;
        if (result) EXPECT_EQ(show(*result->get_bitmap(nullptr, {})), row.shown) << row.name;
    }
}

// ---- The others

TEST(ImageFiles, AreReadAsTheyWereWritten) {
    tool::handle<bitmap> picture = new bitmap({16, 8}, true, argb(red));
    // The colour is premultiplied: green of 0x80 at an alpha of 0x80 is full green, half opaque.
    // That is why the JPEG, without alpha, is expected to show plain green.
    picture->fill_rect({8, 0, 16, 8}, 0x80008000);
    const struct {
        image::file_format format;
        int quality;
        uint32_t right;
        int tolerance;
    } rows[] = {{image::file_format::png, 0, 0x80008000, 1},
                {image::file_format::webp, 0, 0x80008000, 1},
                {image::file_format::webp, 150, 0x80008000, 4},
                {image::file_format::jpeg, 95, green, 4}};  // has no alpha
    for (const auto& row : rows) {
        tool::array<tool::byte> file = encode_image(*picture, row.format, row.quality);
        tool::handle<image> read = decode_image_with_file(file, "a.b");
        ASSERT_TRUE(read) << int(row.format);
        EXPECT_EQ(read->format, row.format);
        EXPECT_EQ(read->url, "a.b");
        EXPECT_TRUE(read->get_bytes() == file.to_slice());
        EXPECT_EQ(read->get_size(), picture->get_size());
        // Channels are compared one by one, since a tolerance on the whole number would let a
        // small change in blue pass but not one in red. Columns 2 and 13 lie well inside the two
        // halves, away from the edge at 8 where lossy formats blur.
        for (int shift : {0, 8, 16, 24}) {
            EXPECT_NEAR(read->get_bitmap(nullptr, {})->row(4)[2] >> shift & 0xFF, red >> shift & 0xFF, row.tolerance);
            EXPECT_NEAR(read->get_bitmap(nullptr, {})->row(4)[13] >> shift & 0xFF, row.right >> shift & 0xFF,
                        row.tolerance)
                << int(row.format);
        }
    }
    EXPECT_TRUE(encode_image(*picture, image::file_format::gif).is_empty());
}

// What repeats, and how far from where, decides how a piece is written.
TEST(ImageFiles, FlatPicturesKeepEachPixel) {
    // Deflate reaches back 32,768 bytes at most. At three bytes a pixel, a row of 11,000 pixels
    // takes 33,000, so there even the row above is out of reach.
    for (size size : {gool::size{1, 1}, {2, 3}, {87, 5}, {700, 400}, {11'000, 12}}) {
        // The default seed gives the same numbers in every run, so a failure can be repeated.
        std::mt19937 random;
        auto below = [&](uint32_t most) { return random() % most; };
        std::vector<uint32_t> pixels(size_t(size.width) * size_t(size.height));
        for (size_t at = 0; at < pixels.size();) {
            // About half of the runs have 1 to 4 pixels, the others up to 600; the last one is cut
            // to what is left.
            const size_t length = std::min<size_t>(1 + below(below(2) ? 4 : 600), pixels.size() - at);
            const size_t distance = 1 + below(12'000);
            // One time in three the colour is one of four, so that equal runs turn up again;
            // otherwise it is any opaque colour.
            const uint32_t color = 0xFF000000 | below(below(3) ? 0x1000000 : 4);
            const bool is_copy = distance <= at && below(2);
            // Copying goes pixel by pixel, as a distance shorter than the length has to repeat
            // what was just written: distance 2 and length 6 turn ab into abababab.
            for (size_t i = 0; i < length; ++i, ++at) pixels[at] = is_copy ? pixels[at - distance] : color;
        }
        const tool::handle<image> read = decode(as_text(encode_flat_png(pixels.data(), size)));
        ASSERT_TRUE(read) << size.width;
        EXPECT_TRUE(std::ranges::equal(read->get_bitmap(nullptr, {})->pixels(), pixels)) << size.width;

        // Pictures of pages come row by row.
        const tool::handle<packed_picture> packed = new packed_picture(size);
        for (int y = 0; y < size.height; ++y) {
            const tool::handle<bitmap> row = new bitmap({size.width, 1}, true);
            std::copy_n(pixels.data() + y * size.width, size.width, row->mutable_pixels());
            packed->add_rows(*row);
        }
        EXPECT_TRUE(packed->is_opaque());
        // A picture that calls itself flat has to take the same way as the direct call, down to
        // the byte. For others nothing is asked of the encoding, but the pixels below must still
        // come back.
        if (packed->is_flat())
            EXPECT_TRUE(encode_image(*packed, image::file_format::png) == encode_flat_png(pixels.data(), size));
        EXPECT_TRUE(std::ranges::equal(packed->pixels()->pixels(), pixels)) << size.width;
    }
}

// The host's stands before that of zlib, as this one does.
TEST(ImageFiles, AreReadInProgramsWithAFunctionCrc32) {
#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
    GTEST_SKIP() << "it wants to be loaded first";
#endif
    const std::filesystem::path self = std::filesystem::read_symlink("/proc/self/exe");
    // The shell sets the variable for this one program. The filter is needed for more than speed:
    // without it the child would reach this test too and start a child of its own, without end.
    const std::string command = "LD_PRELOAD=" + (self.parent_path() / "widgets.so").string() + " " + self.string() +
                                " --gtest_filter=ImageFiles.FlatPicturesKeepEachPixel >/dev/null 2>&1";
    EXPECT_EQ(std::system(command.c_str()), 0);
}

TEST(ImageFiles, PhotographsStandUpright) {
    tool::handle<bitmap> picture = new bitmap({16, 8}, false, argb(red));
    std::string jpeg = as_text(encode_image(*picture, image::file_format::jpeg, 90));
    // Puts an Exif segment right behind the two bytes that open a JPEG. The length counts its own
    // two bytes, and its high byte is fixed at zero, so the notes may take 253 bytes at most.
    auto with_notes = [&](std::initializer_list<std::string> entries) {
        std::string notes = "Exif\0\0MM\0*\0\0\0\x08"s + char(0) + char(entries.size());
        for (const std::string& entry : entries) notes += entry;
        return jpeg.substr(0, 2) + "\xFF\xE1" + char(0) + char(notes.size() + 2) + notes + jpeg.substr(2);
    };
    // One directory entry of twelve bytes: tag 0x0112, type 3 for a short number, a count of 1,
    // then the value in the first two bytes of its four.
    auto orientation = [](char n) { return "\x01\x12\0\x03\0\0\0\x01"s + '\0' + n + "\0\0"s; };
    const std::string rational = "\x01\x12\0\x05\0\0\0\x01\0\0\0\x08"s;  // 0x4D4D002A / 8: none of the eight
    // Orientation 6 is a quarter turn, which swaps width and height; 3 is a half turn and keeps
    // them. 9 lies outside 1 to 8 and changes nothing.
    const struct {
        std::string file;
        size expected;
    } rows[] = {{jpeg, {16, 8}},
                {with_notes({orientation(6)}), {8, 16}},
                {with_notes({orientation(3)}), {16, 8}},
                {with_notes({orientation(9)}), {16, 8}},
                {with_notes({orientation(1), orientation(6)}), {16, 8}},  // the first counts
                {with_notes({rational}), {16, 8}}};
    for (const auto& row : rows) EXPECT_EQ(decode(row.file)->get_size(), row.expected);

    // Nine kilobytes that would be read a trillion times: each of the entries leads back to all of them.
    std::string circles = "Exif\0\0MM\0*\0\0\0\x08\x03\0"s;
    // Tag 0x8769 points to a further directory, here at offset 8, which is the very one that holds
    // the entry. The 0x300 entries match the count 03 00 above.
    for (int i = 0; i < 0x300; ++i) circles += "\x87\x69\0\x04\0\0\0\x01\0\0\0\x08"s;
    // 16 + 768 * 12 + 2 = 9234, or 0x2412, so this length needs both of its bytes, unlike the one
    // in with_notes.
    const size_t length = circles.size() + 2;
    const std::string endless =
        jpeg.substr(0, 2) + "\xFF\xE1" + char(length >> 8) + char(length) + circles + jpeg.substr(2);
    EXPECT_EQ(decode(endless)->get_size(), (size{16, 8}));
}

TEST(ImageFiles, PngsMove) {
    // Cuts a whole chunk out of a file, from the length before its type to the checksum behind its
    // data, which makes 12 bytes more than the data. Just the low two bytes of the length are
    // read, which is enough for pictures this small.
    auto part = [](const bitmap& b, std::string_view type) {
        std::string file = as_text(encode_png(b));
        size_t at = file.find(type) - 4;
        uint32_t length = uint32_t(tool::byte(file[at + 2]) << 8 | tool::byte(file[at + 3]));
        return file.substr(at, length + 12);
    };
    // The word at the end fills the four bytes of the checksum. It does not match the data, and
    // the film is expected to play all the same.
    auto chunk = [](const std::string& type, const std::string& data) {
        return big_endian(uint32_t(data.size())) + type + data + "sums";
    };
    auto control = [&](int number, int width, int x, std::string delay, char disposal, char blend) {
        return chunk("fcTL", big_endian(uint32_t(number)) + big_endian(uint32_t(width)) + big_endian(1) +
                                 big_endian(uint32_t(x)) + big_endian(0) + delay + disposal + blend);
    };
    tool::handle<bitmap> whole = stripes({red, green}), half = stripes({blue});
    // The second frame reuses the data of an ordinary picture. Taking 8 bytes off the front and 4
    // off the end leaves the bare data, which goes behind a sequence number. These numbers run on
    // through both kinds of chunk: 0 and 1 for the controls, 2 for the data.
    std::string second = part(*half, "IDAT");
    std::string file = "\x89PNG\r\n\x1A\n" + part(*whole, "IHDR") + chunk("acTL", big_endian(2) + big_endian(0)) +
                       control(0, 2, 0, "\0\0\0\0"s, 0, 0) + part(*whole, "IDAT") +
                       control(1, 1, 1, "\0\x01\0\0"s, 0, 1) +
                       chunk("fdAT", big_endian(2) + second.substr(8, second.size() - 12)) + chunk("IEND", "");
    tool::handle<image> decoded = decode(file);
    auto* movie = tool::as<animated_image>(decoded.get());
    ASSERT_TRUE(movie);
    // A delay of 0/0 becomes one millisecond. In the second frame, 1/0 counts as 1/100 of a
    // second, since a denominator of zero stands for 100.
    EXPECT_EQ(movie->step(nullptr), 1);
    EXPECT_EQ(show(*movie->current_frame(nullptr)), "12");
    EXPECT_EQ(movie->step(nullptr), 10);
    EXPECT_EQ(show(*movie->current_frame(nullptr)), "13");
}

TEST(ImageFiles, IconsShowTheSizeThatFits) {
    const int sizes[] = {16, 32, 48};
    std::string directory = "\0\0\x01\0\x03\0"s, pictures;
    for (int i = 0; i < 3; ++i) {
        std::string png = as_text(encode_png(bitmap({sizes[i], sizes[i]}, true, argb(colors[i + 1]))));
        directory += {char(sizes[i]), char(sizes[i]), 0, 0, 1, 0, 32, 0};
        // The offset has to be taken before the picture is appended. The first is 6 + 3 * 16 = 54,
        // right behind the header and three entries of 16 bytes.
        directory += little_endian(int(png.size()), 4) + little_endian(int(6 + 3 * 16 + pictures.size()), 4);
        pictures += png;
    }
    tool::handle<image> icon = decode(directory + pictures);
    ASSERT_TRUE(icon && icon->is_icon());
    EXPECT_EQ(icon->get_size(), (size{48, 48}));
    EXPECT_EQ(icon->get_sub_images().size(), 3);
    canvas c({60, 40});
    // Neither 48 nor 16 is taken for a box of 36, but 32 at its own size: (36 - 32) / 2 = 2 leaves
    // columns 2 to 33 green.
    c->draw_image(*icon, rectf{0, 0, 36, 36});
    EXPECT_EQ(c.at(1, 18), white);  // 32 pixels, centred
    EXPECT_EQ(c.at(2, 18), green);
    EXPECT_EQ(c.at(33, 18), green);
    EXPECT_EQ(c.at(34, 18), white);
    c->draw_image(*icon, rectf{40, 0, 60, 20});  // 16 comes closest
    EXPECT_EQ(c.at(50, 10), red);
}

TEST(ImageFiles, AskForNoMoreThanTheyMay) {
    std::string png = as_text(encode_png(*stripes({red})));
    // Width and height start at byte 16, behind the signature of 8 bytes and the length and type
    // of the first chunk.
    auto with_size = [&](uint32_t width, uint32_t height) {
        std::string file = png;
        return file.replace(16, 8, big_endian(width) + big_endian(height));
    };
    // 0x40000000 pixels of four bytes make 2 to the power of 32, which is zero in 32 bits and
    // would then seem to fit an empty file. The 1 by 2 picture needs 8 bytes and has 4; the same 4
    // are enough for 1 by 1 below.
    for (const std::string& file :
         {with_size(24001, 1), with_size(20000, 20000), "BGRA" + big_endian(0x40000000) + big_endian(1),
          "BGRA" + big_endian(1) + big_endian(2) + "1234",
          "GIF89a\xFF\xFF\xFF\xFF"s + "\0\0\0,\0\0\0\0\xFF\xFF\xFF\xFF"s + "\0\x07"s})
        EXPECT_FALSE(decode(file)) << file;
    EXPECT_TRUE(decode("BGRA" + big_endian(1) + big_endian(1) + "1234"));
}

}  // namespace

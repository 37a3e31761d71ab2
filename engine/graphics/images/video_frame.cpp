/*
 * Turns one raw video frame into the 32-bit pixels of a bitmap, with alpha in the top byte and
 * red, green and blue below it. convert_video_frame checks the frame's length against the bitmap's
 * size, then picks a conversion by format. The YUV formats go through to_word and tables built at
 * compile time, the planar ones after a chroma has told where their colour samples lie; the RGB
 * formats only have their bits moved. Rows are taken as lying end to end, with no extra bytes for
 * alignment.
 */
#include "graphics/video_frame.h"

#include <array>
#include <cstring>

namespace gool {

namespace {

using tool::byte;

constexpr uint32_t opaque = 0xFF000000;

// Video colours by BT.601, in 16.16 fixed point.
struct yuv_tables {
    std::array<int, 256> y, v_to_red, u_to_blue, u_to_green, v_to_green;
};
constexpr yuv_tables tables = [] {
    yuv_tables t{};
    for (int i = 0; i < 256; ++i) {
        size_t at = size_t(i);
        t.y[at] = 76309 * (i - 16) + 32768;  // rounded: 235 is white
        t.v_to_red[at] = 104597 * (i - 128);
        t.u_to_blue[at] = 132201 * (i - 128);
        t.u_to_green[at] = 25675 * (i - 128);
        t.v_to_green[at] = 53279 * (i - 128);
    }
    return t;
}();

uint32_t to_word(byte y, byte u, byte v) {
    // The sum may leave 0 to 255 on either side, so it is clamped after the shift: luma 255
    // without colour gives 278, and luma 16 with V below 128 gives a negative red.
    auto channel = [level = tables.y[y]](int color) { return uint32_t(std::clamp((level + color) >> 16, 0, 255)); };
    return opaque | channel(tables.v_to_red[v]) << 16 | channel(-tables.v_to_green[v] - tables.u_to_green[u]) << 8 |
           channel(tables.u_to_blue[u]);
}

// Colour samples: where they begin, how far it is from one to the next, and how many bytes a row of them has.
struct chroma {
    const byte *u, *v;
    size_t step, row;
};

void convert_planes(const byte* y, const chroma& c, gool::size size, uint32_t* out) {
    for (size_t row = 0; row < size_t(size.height); ++row) {
        // Two rows share one row of colour samples, and two pixels one sample: rows 0 and 1 both
        // read row 0, and in a row five pixels wide x / 2 gives 0, 0, 1, 1, 2.
        const byte *u = c.u + row / 2 * c.row, *v = c.v + row / 2 * c.row;
        for (size_t x = 0; x < size_t(size.width); ++x) *out++ = to_word(*y++, u[x / 2 * c.step], v[x / 2 * c.step]);
    }
}

template <class Convert>
void convert_words(const byte* p, size_t count, uint32_t* out, Convert&& convert) {
    for (; count--; p += 2) *out++ = opaque | convert(uint32_t(p[0] | p[1] << 8));
}

void convert_bgr32(tool::bytes frame, size_t count, uint32_t* out) {
    // The length hasn't been checked for this format, as frame_size gives 0 for it. A short frame
    // fills the pixels it reaches, a last one cut short is padded with zero bytes, and the others
    // keep what they had.
    for (; count-- && !frame.is_empty(); frame = frame.skip(4)) {
        byte p[4] = {};
        std::copy_n(frame.data(), std::min(frame.size(), size_t(4)), p);
        *out++ = uint32_t(p[3]) << 24 | uint32_t(p[0] << 16 | p[1] << 8 | p[2]);
    }
}

size_t frame_size(video_format format, size_t width, size_t height) {
    // Halves round up, so an odd last column or row still has its colour samples: 5 by 3 in i420
    // takes 15 + 2 * 3 * 2 = 27 bytes.
    size_t half_width = (width + 1) / 2, half_height = (height + 1) / 2;
    switch (format) {
        case video_format::yv12:
        case video_format::i420:
        case video_format::nv12: return width * height + 2 * half_width * half_height;
        case video_format::yuy2: return 4 * half_width * height;
        case video_format::rgb24: return 3 * width * height;
        case video_format::rgb555:
        case video_format::rgb565: return 2 * width * height;
        default: return 0;
    }
}

}  // namespace

bool convert_video_frame(video_format format, tool::bytes frame, bitmap& target) {
    gool::size size = target.get_size();
    size_t width = size_t(size.width), height = size_t(size.height), count = width * height;
    // Comes before mutable_pixels, so a refused frame leaves the bitmap as it was.
    if (!count || frame.size() < frame_size(format, width, height)) return false;
    size_t half_width = (width + 1) / 2, half_plane = half_width * ((height + 1) / 2);
    const byte *p = frame.data(), *colors = p + count;
    uint32_t* out = target.mutable_pixels();
    switch (format) {
        // The V samples come first here, which is all that sets it apart from i420.
        case video_format::yv12: convert_planes(p, {colors + half_plane, colors, 1, half_width}, size, out); break;
        case video_format::i420: convert_planes(p, {colors, colors + half_plane, 1, half_width}, size, out); break;
        case video_format::nv12: convert_planes(p, {colors, colors + 1, 2, 2 * half_width}, size, out); break;
        case video_format::yuy2:
            for (size_t y = 0; y < height; ++y, p += 4 * half_width) {
                // Four bytes hold two pixels, luma at 0 and 2, colours at 1 and 3: pixel 3 reads
                // bytes 6, 5 and 7.
                for (size_t x = 0; x < width; ++x) *out++ = to_word(p[2 * x], p[x / 2 * 4 + 1], p[x / 2 * 4 + 3]);
            }
            break;
        case video_format::rgb24:
            for (; count--; p += 3) *out++ = opaque | uint32_t(p[0] << 16 | p[1] << 8 | p[2]);
            break;
        case video_format::rgb555:
            // Each five-bit field moves to the top of its byte and the low three bits stay zero:
            // 0x7FFF becomes 0xFFF8F8F8.
            convert_words(p, count, out,
                          [](uint32_t w) { return (w & 0x7C00) << 9 | (w & 0x3E0) << 6 | (w & 0x1F) << 3; });
            break;
        case video_format::rgb565:
            convert_words(p, count, out,
                          [](uint32_t w) { return (w & 0xF800) << 8 | (w & 0x7E0) << 5 | (w & 0x1F) << 3; });
            break;
        case video_format::bgr32: convert_bgr32(frame, count, out); break;
        default: std::memcpy(out, p, std::min(frame.size(), count * 4));
    }
    return true;
}

}  // namespace gool

/*
 * Measures how many bytes GL reads for a texture, and turns bitmaps into bytes of the format and
 * type that a texture takes. The two follow different rules: bytes_needed counts with the unpack
 * settings now in GL, as data from scripts is laid out by them, while convert_picture writes rows
 * without gaps. Its result must therefore go to GL while a plain_unpacking lives, which replaces
 * those settings and puts them back at its end. Forms that aren't known give −1 from the first and
 * an empty list from the second.
 */
#include "script/webgl/texture_pixels.h"

#include <cstring>

namespace qjs {

namespace {

// WebGL 1 has half floats from an extension, whose number for them is not GL_HALF_FLOAT;
// pixel_size takes both.
constexpr GLenum half_float_of_webgl_1 = 0x8D61;
// The order counts: bytes_needed unpacks the values by position. The length must stay that of
// plain_unpacking::count, whose loops run over this list.
constexpr GLenum unpacking[] = {GL_UNPACK_ALIGNMENT,   GL_UNPACK_ROW_LENGTH,   GL_UNPACK_SKIP_ROWS,
                                GL_UNPACK_SKIP_PIXELS, GL_UNPACK_IMAGE_HEIGHT, GL_UNPACK_SKIP_IMAGES};

// 0 stands for an unknown format, and pixel_size hands it on. Depth with stencil counts as 1.
int channel_count(GLenum format) {
    switch (format) {
        case GL_RED:
        case GL_RED_INTEGER:
        case GL_ALPHA:
        case GL_LUMINANCE:
        case GL_DEPTH_COMPONENT:
        case GL_DEPTH_STENCIL: return 1;
        case GL_RG:
        case GL_RG_INTEGER:
        case GL_LUMINANCE_ALPHA: return 2;
        case GL_RGB:
        case GL_RGB_INTEGER: return 3;
        case GL_RGBA:
        case GL_RGBA_INTEGER: return 4;
        default: return 0;
    }
}

int pixel_size(GLenum format, GLenum type) {
    const int channels = channel_count(format);
    // Simple types have one number for each channel: RGB as floats takes 3 × 4 = 12 bytes. Packed
    // ones hold the whole pixel in one number, or in 8 bytes for the last, so there the channels
    // only tell whether the format is known.
    switch (type) {
        case GL_BYTE:
        case GL_UNSIGNED_BYTE: return channels;
        case GL_SHORT:
        case GL_UNSIGNED_SHORT:
        case GL_HALF_FLOAT:
        case half_float_of_webgl_1: return 2 * channels;
        case GL_INT:
        case GL_UNSIGNED_INT:
        case GL_FLOAT: return 4 * channels;
        case GL_UNSIGNED_SHORT_5_6_5:
        case GL_UNSIGNED_SHORT_4_4_4_4:
        case GL_UNSIGNED_SHORT_5_5_5_1: return channels ? 2 : 0;
        case GL_UNSIGNED_INT_24_8:
        case GL_UNSIGNED_INT_2_10_10_10_REV:
        case GL_UNSIGNED_INT_10F_11F_11F_REV:
        case GL_UNSIGNED_INT_5_9_9_9_REV: return channels ? 4 : 0;
        case GL_FLOAT_32_UNSIGNED_INT_24_8_REV: return channels ? 8 : 0;
        default: return 0;
    }
}

template <class Number>
void append(std::vector<uint8_t>& to, Number n) {
    const size_t at = to.size();
    to.resize(at + sizeof n);
    // Copied bytewise, since the place in the list need not be aligned for a Number.
    std::memcpy(to.data() + at, &n, sizeof n);
}

// The channels of a format, in its order.
int choose_channels(GLenum format, gool::color c, uint8_t (&out)[4]) {
    switch (format) {
        case GL_RED:
        // Grey is taken from red alone, not mixed from the three colours.
        case GL_LUMINANCE: return out[0] = c.red(), 1;
        case GL_ALPHA: return out[0] = c.alpha(), 1;
        case GL_LUMINANCE_ALPHA: return out[0] = c.red(), out[1] = c.alpha(), 2;
        case GL_RG: return out[0] = c.red(), out[1] = c.green(), 2;
        case GL_RGB: return out[0] = c.red(), out[1] = c.green(), out[2] = c.blue(), 3;
        case GL_RGBA: return out[0] = c.red(), out[1] = c.green(), out[2] = c.blue(), out[3] = c.alpha(), 4;
        // Integer and depth formats end here: a picture has nothing to put into them.
        default: return 0;
    }
}

bool append_pixel(std::vector<uint8_t>& to, GLenum format, GLenum type, gool::color c) {
    uint8_t channels[4];
    const int count = choose_channels(format, c, channels);
    auto packed = [&](int r, int g, int b, int a) {
        // Keeps the upper bits of each channel and lays them side by side, red on top. For 5, 6,
        // 5, 0 with red 255, green 128 and blue 0, that is 31 << 11 | 32 << 5 | 0 = 0xFC00.
        const int value = (c.red() >> (8 - r)) << (g + b + a) | (c.green() >> (8 - g)) << (b + a) |
                          (c.blue() >> (8 - b)) << a | (a ? c.alpha() >> (8 - a) : 0);
        append(to, uint16_t(value));
        return true;
    };
    switch (type) {
        case GL_UNSIGNED_BYTE: to.insert(to.end(), channels, channels + count); break;
        case GL_FLOAT:
            // From 0…255 to 0…1.
            for (int i = 0; i < count; ++i) append(to, float(channels[i]) / 255);
            break;
        case GL_UNSIGNED_SHORT_5_6_5: return packed(5, 6, 5, 0);
        case GL_UNSIGNED_SHORT_4_4_4_4: return packed(4, 4, 4, 4);
        case GL_UNSIGNED_SHORT_5_5_5_1: return packed(5, 5, 5, 1);
        default: return false;
    }
    return count > 0;
}

}  // namespace

int64_t bytes_needed(const webgl_context& w, const pixel_area& area) {
    const int64_t pixel = pixel_size(area.format, area.type);
    if (!pixel) return -1;
    // Comes after the test of the format, so that an unknown one gives −1 even for an empty area.
    if (area.width <= 0 || area.height <= 0 || area.depth <= 0) return 0;
    GLint set[std::size(unpacking)];
    for (size_t i = 0; i < std::size(unpacking); ++i) w.gl().GetIntegerv(unpacking[i], &set[i]);
    const auto [alignment, row_length, skipped_rows, skipped_pixels, image_height, skipped_images] = set;
    // Rounded up to the alignment: 3 pixels of RGB bytes are 9 bytes, and with alignment 4 a row
    // takes 12. A row length of 0 means the area's own width.
    const int64_t row = ((row_length ? row_length : area.width) * pixel + alignment - 1) / alignment * alignment;
    // Flat textures have no images to skip.
    const bool is_flat = area.depth == 1;
    const int64_t image = row * (image_height && !is_flat ? image_height : area.height);
    // The last row counts only as far as its last pixel, without the filling behind it: 3×2 pixels
    // of RGB at alignment 4 need 12 + 9 = 21 bytes, not 24. An array that ends right there is long
    // enough.
    return (is_flat ? 0 : (skipped_images + area.depth - 1) * image) + (skipped_rows + area.height - 1) * row +
           (skipped_pixels + area.width) * pixel;
}

std::vector<uint8_t> convert_picture(const webgl_context& w, const gool::bitmap& picture, GLenum format, GLenum type) {
    const gool::size size = picture.get_size();
    std::vector<uint8_t> converted;
    converted.reserve(size_t(size.width) * size_t(size.height) * size_t(pixel_size(format, type)));
    for (int y = 0; y < size.height; ++y) {
        // When flipped, the last row comes first: of 10 rows, y = 0 reads row 9.
        const uint32_t* row = picture.row(w.flips_images ? size.height - 1 - y : y);
        for (int x = 0; x < size.width; ++x) {
            const gool::color stored{gool::argb(row[x])};
            // The bitmap's colours are multiplied by their alpha already, so it is the other case
            // that needs work. Whether a pixel can be written depends on format and type and not
            // on its colour; a failure thus comes with the first pixel.
            if (!append_pixel(converted, format, type, w.premultiplies_images ? stored : stored.unpremultiplied()))
                return {};
        }
    }
    return converted;
}

plain_unpacking::plain_unpacking(const gl_functions& gl) : gl_(gl) {
    gl.GetIntegerv(GL_PIXEL_UNPACK_BUFFER_BINDING, &buffer_);
    // With a buffer bound, GL would take the address of the pixels for an offset into it.
    gl.BindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
    for (int i = 0; i < count; ++i) {
        gl.GetIntegerv(unpacking[i], &before_[i]);
        // The comparison gives 1 for the alignment and 0 for the other five.
        gl.PixelStorei(unpacking[i], unpacking[i] == GL_UNPACK_ALIGNMENT);
    }
}
plain_unpacking::~plain_unpacking() {
    for (int i = 0; i < count; ++i) gl_.PixelStorei(unpacking[i], before_[i]);
    gl_.BindBuffer(GL_PIXEL_UNPACK_BUFFER, GLuint(buffer_));
}

}  // namespace qjs

/*
 * Writes pictures as PNG, JPEG or WebP into an array of bytes, which is empty when that fails.
 * Opaque pictures that are mostly flat go to encode_flat_png(), straight from their packed rows
 * where there are some; the others become a bitmap, and Skia's encoders write them through
 * array_stream. Which way a PNG takes is found by looking at its pixels.
 */
#include "foundation/late_libraries.h"
#include "graphics/image_codec.h"
#include "graphics/images/flat_png.h"
#include "graphics/packed_picture.h"

#include "include/core/SkPixmap.h"
#include "include/core/SkStream.h"
#include "include/encode/SkJpegEncoder.h"
#include "include/encode/SkPngEncoder.h"
#include "include/encode/SkWebpEncoder.h"

#include <numeric>
#include <vector>

namespace gool {

namespace {

// Appends to an array of the caller, which has to outlive it. The count includes what the array
// held before.
class array_stream final : public SkWStream {
public:
    explicit array_stream(tool::array<tool::byte>& out) : out_(out) {}
    bool write(const void* data, size_t length) override {
        out_.push_range({static_cast<const tool::byte*>(data), length});
        return true;
    }
    size_t bytesWritten() const override { return size_t(out_.size()); }

private:
    tool::array<tool::byte>& out_;
};

bool encode_jpeg(SkWStream& out, const SkPixmap& pixels, int quality) {
    // The format has no alpha. The colours are written as they are without it, not darkened by it.
    SkImageInfo straight = pixels.info().makeAlphaType(kUnpremul_SkAlphaType);
    // Half transparent red is stored as 128, 0, 0 and read back here as 255, 0, 0. Calling the
    // result opaque below makes the encoder take that red as it stands.
    std::vector<uint32_t> words(straight.computeMinByteSize() / 4);
    if (!pixels.readPixels(straight, words.data(), straight.minRowBytes())) return false;
    SkJpegEncoder::Options options;
    options.fQuality = std::clamp(quality, 1, 100);
    return SkJpegEncoder::Encode(
        &out, SkPixmap(straight.makeAlphaType(kOpaque_SkAlphaType), words.data(), straight.minRowBytes()), options);
}

// Text and flat areas, rather than a photograph.
bool is_mostly_flat(const bitmap& picture) {
    constexpr int row_step = 16;
    const auto [width, height] = picture.get_size();
    size_t repeated = 0, looked_at = 0;
    for (int y = 0; y < height; y += row_step) {
        const uint32_t* row = picture.row(y);
        // Counts pixels that equal their left neighbour, in every sixteenth row. A row of 100 has
        // 99 such pairs and needs 50 equal ones; a picture one pixel wide is never flat.
        for (int x = 1; x < width; ++x) repeated += row[x] == row[x - 1];
        looked_at += size_t(width);
    }
    return repeated * 2 >= looked_at;
}

// Its file is smaller without alpha, and written in a quarter of the time.
bool is_opaque(const bitmap& picture) {
    const tool::slice<uint32_t> all = picture.pixels();
    // The top byte of all pixels joined by "and" stays 0xFF only if each alpha is 255; a single
    // 0x80 shows in the result.
    return !picture.has_alpha() || std::accumulate(all.begin(), all.end(), ~0u, std::bit_and()) >> 24 == 0xFF;
}

// Flat pictures become smaller without the filters that photographs need, and take a quarter of the time.
SkPngEncoder::Options png_options(bool is_flat) {
    SkPngEncoder::Options options;
    if (!is_flat) return options;
    // Flat pictures that come here have transparent pixels, as encode() sends opaque ones
    // elsewhere.
    options.fFilterFlags = SkPngEncoder::FilterFlag::kNone;
    options.fZLibLevel = 3;
    return options;
}

tool::array<tool::byte> encode(const bitmap& picture, image::file_format format, int quality) {
    auto [width, height] = picture.get_size();
    if (width <= 0 || height <= 0) return {};
    const bool is_flat = format == image::file_format::png && is_mostly_flat(picture);
    if (is_flat && is_opaque(picture)) return encode_flat_png(picture.row(0), picture.get_size());
    const SkAlphaType alpha = picture.has_alpha() ? kPremul_SkAlphaType : kOpaque_SkAlphaType;
    // Points into the picture without a copy, so the picture has to stay until the encoder is
    // done.
    SkPixmap pixels(SkImageInfo::Make(width, height, kBGRA_8888_SkColorType, alpha), picture.pixels().data(),
                    size_t(width) * 4);
    tool::array<tool::byte> bytes;
    bytes.reserve(width * height / 4);  // enough for most pictures, which then needn't be moved as they grow
    array_stream out(bytes);
    bool written = false;
    if (format == image::file_format::png) {
        written = SkPngEncoder::Encode(&out, pixels, png_options(is_flat));
    } else if (format == image::file_format::jpeg && tool::has_library("jpeg")) {
        written = encode_jpeg(out, pixels, quality);
    } else if (format == image::file_format::webp && tool::has_library("webp") && tool::has_library("webpmux")) {
        SkWebpEncoder::Options options;
        // A quality of 0 asks for lossless WebP; in encode_jpeg() it becomes 1, and PNG ignores
        // it.
        options.fCompression = quality ? SkWebpEncoder::Compression::kLossy : SkWebpEncoder::Compression::kLossless;
        // For lossless files the quality is the effort to make them small.
        options.fQuality = quality ? float(std::clamp(quality, 0, 100)) : 75;
        written = SkWebpEncoder::Encode(&out, pixels, options);
    }
    // An encoder that fails may have written a part already.
    if (!written) bytes.clear();
    return bytes;
}

}  // namespace

const char* mime_type(image::file_format format) {
    // Looked up by the number of the format, so the order has to follow image::file_format, and a
    // new format needs a name here.
    constexpr const char* names[] = {
        "image/unknown", "image/png", "image/jpeg", "image/gif", "image/bmp", "image/svg", "image/vnd.microsoft.icon",
        "image/webp"};
    return names[size_t(format)];
}

tool::array<tool::byte> encode_png(const bitmap& picture) { return encode(picture, image::file_format::png, 0); }

tool::array<tool::byte> encode_image(image& source, image::file_format format, int quality) {
    auto* packed = tool::as<packed_picture>(&source);
    if (packed && packed->is_flat() && packed->is_opaque() && format == image::file_format::png) {
        // The reader is told how many rows encode_flat_png() looks back on, because each row has
        // to last that long. No bitmap of the whole picture is made.
        packed_picture::reader rows(*packed, rows_for_flat_png(packed->get_size().width));
        return encode_flat_png([&] { return rows.next_row(); }, packed->get_size());
    }
    tool::handle<bitmap> picture = source.get_bitmap(nullptr, source.get_size());
    return picture ? encode(*picture, format, quality) : tool::array<tool::byte>();
}

}  // namespace gool

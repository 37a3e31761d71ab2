// Reading image files and saving pictures of pages, beside the codecs that Skia brings along.
#include "graphics/decoded_image.h"
#include "graphics/image_codec.h"
#include "graphics/skia/skia_access.h"

#include "include/codec/SkJpegDecoder.h"
#include "include/codec/SkPngDecoder.h"
#include "include/codec/SkWebpDecoder.h"
#include "include/core/SkStream.h"
#include "include/encode/SkPngEncoder.h"

#include <benchmark/benchmark.h>

namespace {

using namespace gool;
using format = image::file_format;

// Soft colours, some noise, and an alpha channel that isn't flat.
tool::handle<bitmap> make_picture() {
    tool::handle<bitmap> b = new bitmap({1024, 768}, true);
    uint32_t noise = 1, *pixels = b->mutable_pixels();
    for (int y = 0; y < 768; ++y) {
        for (int x = 0; x < 1024; ++x) {
            noise = noise * 1664525 + 1013904223;
            color c(uint8_t(x / 4), uint8_t(y / 3), uint8_t((x + y) / 8 + int(noise >> 29)), uint8_t(255 - y / 8));
            *pixels++ = uint32_t(c.premultiplied().to_argb());
        }
    }
    return b;
}

const tool::array<tool::byte>& file_of(format f) {
    static const tool::handle<bitmap> picture = make_picture();
    static tool::array<tool::byte> files[8];
    tool::array<tool::byte>& file = files[size_t(f)];
    if (file.is_empty()) file = encode_image(*picture, f, 90);
    return file;
}

void ReadImage(benchmark::State& state, format f) {
    const tool::array<tool::byte>& file = file_of(f);
    for (auto _ : state) benchmark::DoNotOptimize(decode_image(file, ""));
}
void ReadImageWithSkia(benchmark::State& state, format f) {
    const tool::array<tool::byte>& file = file_of(f);
    for (auto _ : state) {
        sk_sp<SkData> data = SkData::MakeWithoutCopy(file.data(), size_t(file.size()));
        SkCodec::Result result;
        std::unique_ptr<SkCodec> codec = f == format::png    ? SkPngDecoder::Decode(data, &result)
                                         : f == format::jpeg ? SkJpegDecoder::Decode(data, &result)
                                                             : SkWebpDecoder::Decode(data, &result);
        tool::handle<bitmap> b = new bitmap({codec->dimensions().width(), codec->dimensions().height()}, true);
        codec->getPixels(xskia::writable_pixels(*b));
    }
}
#define COMPARE(f)                                                             \
    BENCHMARK_CAPTURE(ReadImage, f, format::f)->Unit(benchmark::kMillisecond); \
    BENCHMARK_CAPTURE(ReadImageWithSkia, f, format::f)->Unit(benchmark::kMillisecond);
COMPARE(png)
COMPARE(jpeg)
COMPARE(webp)

// Lines of a few grey letters on white.
const tool::handle<bitmap>& picture_of_page() {
    static const tool::handle<bitmap> page = [] {
        constexpr int letters = 40, width = 8, height = 11, line = 20;
        const tool::handle<bitmap> made = new bitmap({1280, 800}, false, argb(0xFFFFFFFF));
        uint32_t* pixels = made->mutable_pixels();
        for (int y = 0; y < 800; ++y) {
            for (int x = 0; x < 1280 && y % line < height; ++x) {
                const uint32_t letter = uint32_t(x / width * 7919 + y / line * 104729) % letters;
                const uint32_t ink = (letter * 97 + uint32_t(x % width * 31 + y % line) * 2654435761u) >> 24;
                if (ink < 100) pixels[y * 1280 + x] = 0xFF000000 | ink * 0x10101;
            }
        }
        return made;
    }();
    return page;
}

void SavePage(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(encode_png(*picture_of_page()));
}
BENCHMARK(SavePage)->Unit(benchmark::kMillisecond);

void SavePageWithSkia(benchmark::State& state) {
    const SkPixmap pixels(SkImageInfo::MakeN32(1280, 800, kOpaque_SkAlphaType), picture_of_page()->row(0), 1280 * 4);
    SkPngEncoder::Options quickest;
    quickest.fFilterFlags = SkPngEncoder::FilterFlag::kNone;
    quickest.fZLibLevel = 1;
    for (auto _ : state) {
        SkDynamicMemoryWStream file;
        SkPngEncoder::Encode(&file, pixels, quickest);
    }
}
BENCHMARK(SavePageWithSkia)->Unit(benchmark::kMillisecond);

}  // namespace

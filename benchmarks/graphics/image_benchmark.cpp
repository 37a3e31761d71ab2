// Reading image files, beside the codecs that Skia brings along.
#include "graphics/decoded_image.h"
#include "graphics/image_codec.h"
#include "graphics/skia/skia_access.h"

#include "include/codec/SkJpegDecoder.h"
#include "include/codec/SkPngDecoder.h"
#include "include/codec/SkWebpDecoder.h"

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

}  // namespace

// BMP files, and icons, which are several of them (or PNG files) in one. Skia reads both.
#include "graphics/icon_image.h"
#include "graphics/images/image_readers.h"
#include "graphics/skia/skia_access.h"

#include "include/codec/SkBmpDecoder.h"
#include "include/codec/SkCodec.h"
#include "include/codec/SkIcoDecoder.h"

namespace gool {

namespace {

// The pixels are taken from the budget before the bitmap is made, so a file that claims a huge
// size is refused without the memory being allocated. Anything but full success gives null, a file
// that breaks off early included.
tool::handle<bitmap> read_picture(SkCodec& codec, gool::size size, decoding_budget& budget) {
    if (!budget.take_pixels(size.width, size.height)) return nullptr;
    tool::handle<bitmap> result =
        make_bitmap(size.width, size.height, codec.getInfo().alphaType() != kOpaque_SkAlphaType);
    return codec.getPixels(xskia::writable_pixels(*result)) == SkCodec::kSuccess ? result : nullptr;
}

}  // namespace

tool::handle<image> read_bmp(tool::bytes data, decoding_budget& budget) {
    if (!SkBmpDecoder::IsBmp(data.data(), data.size())) return nullptr;
    SkCodec::Result result;
    // The codec reads straight from the caller's bytes, which have to stay until it is done; it
    // doesn't outlive this function.
    std::unique_ptr<SkCodec> codec = SkBmpDecoder::Decode(SkData::MakeWithoutCopy(data.data(), data.size()), &result);
    return codec ? read_picture(*codec, {codec->dimensions().width(), codec->dimensions().height()}, budget) : nullptr;
}

tool::handle<image> read_icon(tool::bytes data, decoding_budget& budget) {
    constexpr size_t header = 6, entry = 16;
    // Makes sure that the header and one table entry are there, so the count in bytes 4 and 5 can
    // be read below.
    if (data.size() < header + entry || !SkIcoDecoder::IsIco(data.data(), data.size())) return nullptr;
    SkCodec::Result result;
    std::unique_ptr<SkCodec> codec = SkIcoDecoder::Decode(SkData::MakeWithoutCopy(data.data(), data.size()), &result);
    if (!codec) return nullptr;
    // The codec tells only the largest size, but gives all that are asked for.
    gool::size nominal{codec->dimensions().width(), codec->dimensions().height()};
    tool::array<tool::handle<bitmap>> pictures;
    tool::array<gool::size> known;
    size_t count = size_t(data[4] | data[5] << 8);
    for (size_t i = 0; i < count && header + (i + 1) * entry <= data.size(); ++i) {
        const tool::byte* size = &data[header + i * entry];
        // A side is stored in one byte, where 0 stands for 256.
        gool::size own{size[0] ? size[0] : 256, size[1] ? size[1] : 256};
        if (known.contains(own)) continue;                            // the same in fewer colours
        // Each size costs ten steps per entry in the table: 20 different sizes take 20 * 200 =
        // 4000. Running out gives up the whole icon, while a picture that can't be read is just
        // left out.
        if (!budget.take_steps(int64_t(10 * count))) return nullptr;  // the codec looks through all for each
        // Noted before reading, so a size that fails isn't tried again for a later entry.
        known.push(own);
        if (tool::handle<bitmap> picture = read_picture(*codec, own, budget)) pictures.push(picture);
    }
    // The size that the codec reports may not be in the table, so it is asked for separately.
    if (!known.contains(nominal)) {
        if (tool::handle<bitmap> picture = read_picture(*codec, nominal, budget)) pictures.push(picture);
    }
    return pictures.is_empty() ? nullptr : tool::handle<image>(new icon_image(nominal, std::move(pictures)));
}

}  // namespace gool

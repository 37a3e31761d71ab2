/*
 * Reads WebP files through libwebp, both still pictures and animations. read_webp has the header
 * parsed into a config, refuses impossible sizes, then hands over to read_still, which decodes
 * straight into a bitmap at a reduced size, or to read_animation, which collects whole canvases
 * with their durations. find_still_webp reads only the header and describes a still picture
 * without decoding it. Both entries start with is_webp, which also makes sure that the library is
 * there before anything in it is called.
 */
#include "foundation/late_libraries.h"
#include "graphics/animated_image.h"
#include "graphics/images/image_readers.h"

#include <webp/decode.h>
#include <webp/demux.h>

#include <cstring>
#include <memory>

namespace gool {

namespace {

bool is_webp(tool::bytes file) {
    constexpr size_t name_at = 8;
    // The size test comes first so that the comparisons stay inside the file; the library is asked
    // for only when the signature fits.
    return file.size() > name_at + 4 && !std::memcmp(file.data(), "RIFF", 4) &&
           !std::memcmp(file.data() + name_at, "WEBP", 4) && tool::has_library("webp");
}

tool::handle<image> read_still(tool::bytes file, WebPDecoderConfig& config, const decoding_budget& budget) {
    const int reduction = budget.reduction;
    const WebPBitstreamFeatures& input = config.input;
    // Rounds up, so no side shrinks to 0: 101 pixels at a reduction of 4 give 26. The reduction
    // must be at least 1.
    auto reduced = [&](int side) { return (side + reduction - 1) / reduction; };
    const gool::size size{reduced(input.width), reduced(input.height)};
    tool::handle<bitmap> result = make_bitmap(size.width, size.height, input.has_alpha);
    config.options.use_scaling = reduction > 1;
    config.options.scaled_width = size.width;
    config.options.scaled_height = size.height;
    config.output.colorspace = MODE_bgrA;  // multiplied by alpha
    // The decoder writes right into the bitmap, so stride and size, both in bytes, have to
    // describe its pixels exactly.
    config.output.is_external_memory = 1;
    config.output.u.RGBA.rgba = reinterpret_cast<uint8_t*>(result->mutable_pixels());
    config.output.u.RGBA.stride = size.width * 4;
    config.output.u.RGBA.size = result->pixels().size() * 4;
    if (WebPDecode(file.data(), file.size(), &config) == VP8_STATUS_OK) return result;
    // Decoding broke off, so part of the bitmap may never have been written. It can't count as
    // opaque any more, whatever the header said.
    result->set_has_alpha(true);
    return budget.takes_parts ? result : nullptr;
}

tool::handle<image> read_animation(tool::bytes file, decoding_budget& budget) {
    WebPAnimDecoderOptions options;
    if (!WebPAnimDecoderOptionsInit(&options)) return nullptr;
    options.color_mode = MODE_bgrA;
    WebPData data{file.data(), file.size()};
    std::unique_ptr<WebPAnimDecoder, void (*)(WebPAnimDecoder*)> decoder(WebPAnimDecoderNew(&data, &options),
                                                                         WebPAnimDecoderDelete);
    WebPAnimInfo info;
    if (!decoder || !WebPAnimDecoderGetInfo(decoder.get(), &info)) return nullptr;
    gool::size canvas{int(info.canvas_width), int(info.canvas_height)};
    tool::handle<animated_image> result = new animated_image(canvas, int(info.loop_count));
    for (int shown_until = 0; WebPAnimDecoderHasMoreFrames(decoder.get());) {
        uint8_t* pixels;
        int end;
        // Charged before decoding and for the full canvas, because the decoder hands out each
        // frame already composed. A spent budget or a bad frame gives up the whole animation.
        if (!budget.take_pixels(canvas.width, canvas.height) || !WebPAnimDecoderGetNext(decoder.get(), &pixels, &end))
            return nullptr;
        tool::handle<bitmap> frame = new bitmap(canvas, true);
        frame->set_pixels({pixels, frame->pixels().size() * 4});
        // The decoder tells when a frame ends, counted from the start of the animation: ends of
        // 100 and 250 make durations of 100 and 150.
        result->add_frame({frame, {}, end - shown_until, frame_disposal::keep, true});
        shown_until = end;
    }
    return result;
}

}  // namespace

std::optional<still_picture> find_still_webp(tool::bytes file) {
    constexpr size_t length_at = 4, counted_from = 8;
    uint32_t length;
    if (!is_webp(file)) return {};
    std::memcpy(&length, file.data() + length_at, sizeof length);
    // The RIFF length leaves out the first 8 bytes, so a file of 1000 bytes has 992 here. is_webp
    // has made sure of more than 12 bytes, so the subtraction can't wrap.
    if (file.size() - counted_from < length) return {};
    WebPBitstreamFeatures about;
    if (WebPGetFeatures(file.data(), file.size(), &about) != VP8_STATUS_OK || about.has_animation) return {};
    return still_picture{{about.width, about.height}, about.has_alpha != 0, image::file_format::webp};
}

tool::handle<image> read_webp(tool::bytes file, decoding_budget& budget) {
    WebPDecoderConfig config;
    if (!is_webp(file) || !WebPInitDecoderConfig(&config) ||
        WebPGetFeatures(file.data(), file.size(), &config.input) != VP8_STATUS_OK ||
        !is_possible_size(config.input.width, config.input.height))
        return nullptr;
    if (!config.input.has_animation) return read_still(file, config, budget);
    // Animations need a second library, which is looked for only now, so still pictures work
    // without it.
    return tool::has_library("webpdemux") ? read_animation(file, budget) : nullptr;
}

}  // namespace gool

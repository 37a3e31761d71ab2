/*
 * Finds the format of a file by offering its bytes to one reader after another, and takes the
 * first picture that comes back. SVG is tried when all of those have failed. The picture then gets
 * its format, its address and, on request, the bytes it came from. Bitmaps are also turned the way
 * the file's orientation asks.
 */
#include "graphics/decoded_image.h"
#include "graphics/images/image_readers.h"

namespace gool {

namespace {

void apply_orientation(bitmap& b, int orientation) {
    // The transposing comes first, since the other two work on the rows it makes. 6 transposes and
    // mirrors, which is a quarter turn clockwise; 0 and 1 change nothing.
    if (orientation >= 5) b.transpose();
    if (orientation == 2 || orientation == 3 || orientation == 6 || orientation == 7) b.mirror_rows();
    if (orientation == 3 || orientation == 4 || orientation == 7 || orientation == 8) b.flip_rows();
}

}  // namespace

// "BGRA", width, height (both with the highest byte first), and straight pixels: how hosts and scripts hand them over.
tool::handle<image> read_raw_pixels(tool::bytes data, decoding_budget& budget) {
    constexpr size_t header = 12;
    if (data.size() < header || !std::equal(data.begin(), data.begin() + 4, "BGRA")) return nullptr;
    auto number = [&](size_t at) {
        return int64_t(data[at]) << 24 | data[at + 1] << 16 | data[at + 2] << 8 | data[at + 3];
    };
    int64_t width = number(4), height = number(8);
    // The budget is asked first: it refuses impossible sizes before they are multiplied. The
    // length has to match exactly, so 2 by 3 pixels take 12 + 24 = 36 bytes.
    if (!budget.take_pixels(width, height) || int64_t(data.size() - header) != width * height * 4) return nullptr;
    tool::handle<bitmap> result = new bitmap({int(width), int(height)}, true);
    result->set_pixels(data.skip(header));
    result->premultiply_or_opaque();
    return result;
}

std::optional<still_picture> find_still_picture(tool::bytes data) {
    for (auto* find : {find_still_png, find_still_jpeg, find_still_webp}) {
        const std::optional<still_picture> found = find(data);
        if (found && is_possible_size(found->size.width, found->size.height)) return found;
    }
    return {};
}

bool can_decode(tool::chars type) {
    constexpr std::string_view known[] = {"image/png",     "image/jpeg", "image/jpg",    "image/gif", "image/webp",
                                          "image/svg+xml", "image/bmp",  "image/x-icon", "image/apng"};
    // Compared letter by letter, so capitals or parameters after the type make it unknown.
    return std::find(std::begin(known), std::end(known), type.view()) != std::end(known);
}

tool::handle<image> read_picture(tool::bytes data, int reduction, bool takes_parts) {
    if (data.size() < 5) return nullptr;
    using format = image::file_format;
    constexpr struct {
        tool::handle<image> (*read)(tool::bytes, decoding_budget&);
        format result;
    } readers[] = {{read_raw_pixels, format::bmp}, {read_gif, format::gif},  {read_bmp, format::bmp},
                   {read_png, format::png},        {read_icon, format::ico}, {read_webp, format::webp},
                   {read_jpeg, format::jpeg}};
    // Shared by all readers: what one takes before it gives up is gone for those after it.
    decoding_budget budget;
    budget.reduction = reduction;
    budget.takes_parts = takes_parts;
    for (const auto& reader : readers) {
        tool::handle<image> result = reader.read(data, budget);
        if (!result) continue;
        if (auto* pixels = tool::as<bitmap>(result.get())) apply_orientation(*pixels, read_exif_orientation(data));
        result->format = reader.result;
        return result;
    }
    return nullptr;
}

tool::handle<image> decode_image(tool::bytes data, const tool::string& url) {
    tool::handle<image> result = read_picture(data);
    if (!result && (result = read_svg(data, url))) result->format = image::file_format::svg;
    if (result) result->url = url;
    return result;
}

tool::handle<image> decode_image_with_file(tool::array<tool::byte> file, const tool::string& url) {
    tool::handle<image> result = decode_image(file, url);
    // Moved only now, as decoding reads from the same bytes.
    if (result) result->file_bytes = std::move(file);
    return result;
}

}  // namespace gool

// PNG, and its animations. libpng knows nothing of these: each frame is handed to it as a file of its own.
#include "foundation/debug_output.h"
#include "foundation/digests.h"
#include "graphics/animated_image.h"
#include "graphics/images/image_readers.h"

#include <dlfcn.h>
#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace gool {

namespace {

constexpr tool::byte signature[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};

// All three are null where the separate libpng could not be loaded; read_png() tests free before
// any of them is called.
struct png_functions {
    decltype(&png_image_begin_read_from_memory) begin;
    decltype(&png_image_finish_read) finish;
    decltype(&png_image_free) free;
};

// Programs for devices often have a crc32() of their own, and libpng would take it for that of zlib. They get a libpng
// that sees nothing of the program.
const png_functions& png() {
    static const png_functions found = [] {
        const png_functions usual{png_image_begin_read_from_memory, png_image_finish_read, png_image_free};
        // RTLD_NOLOAD only finds a zlib that is already loaded. If its crc32() is the one that
        // calls from here reach, nothing has taken its place, and the usual functions will do.
        void* const zlib = dlopen("libz.so.1", RTLD_LAZY | RTLD_NOLOAD);
        if (!zlib || dlsym(zlib, "crc32") == reinterpret_cast<void*>(&::crc32)) return usual;
        void* const apart = dlmopen(LM_ID_NEWLM, "libpng16.so.16", RTLD_LAZY);
        if (!apart) {
            html::debug_printf(html::debug_subsystem::markup, html::debug_severity::rejected,
                               "No PNG can be read: the program has a function crc32() of its own. Make it static.\n");
            return png_functions{};
        }
        // The pointer passed in only lends its type to the result.
        const auto find = [&]<class Function>(Function*, const char* name) {
            return reinterpret_cast<Function*>(dlsym(apart, name));
        };
        return png_functions{find(usual.begin, "png_image_begin_read_from_memory"),
                             find(usual.finish, "png_image_finish_read"), find(usual.free, "png_image_free")};
    }();
    return found;
}

// libpng mixes up the rows of these when it makes 8 bits of their 16.
bool is_deep_and_interlaced(tool::bytes file) {
    // After 8 bytes of signature and 8 of length and type come width and height, 4 bytes each,
    // which puts the depth at 24. Colour, compression and filter follow, then interlacing at 28.
    // This relies on IHDR being the first chunk.
    constexpr size_t depth = 24, interlacing = 28;
    return file.size() > interlacing && file[depth] == 16 && file[interlacing];
}

// Its 16 bits are linear, and multiplied with the alpha.
bool read_deep(png_image& header, tool::byte* pixels) {
    static const std::vector<tool::byte> curve = [] {
        std::vector<tool::byte> all(65536);
        for (size_t i = 0; i < all.size(); ++i) {
            all[i] = tool::byte(255 * std::pow(double(i) / 65535, 1 / 2.2) + 0.5);  // as libpng has made them linear
        }
        return all;
    }();
    header.format = PNG_FORMAT_LINEAR_RGB_ALPHA;
    std::vector<uint16_t> deep(size_t(header.width) * header.height * 4);
    const bool is_whole = png().finish(&header, nullptr, deep.data(), 0, nullptr);
    for (size_t i = 0; i < deep.size(); i += 4) {
        const uint32_t alpha = deep[i + 3];
        // Divides the alpha out again, as read_still() multiplies later. 16384 at an alpha of
        // 32768 gives 32767, which the curve makes 186. The product of two 16-bit values still
        // fits 32 bits, and the limit catches colours above their alpha. An alpha of 0 can't
        // divide and gives black.
        auto channel = [&](size_t of) { return curve[alpha ? std::min(deep[i + of] * 65535u / alpha, 65535u) : 0]; };
        pixels[i] = channel(2), pixels[i + 1] = channel(1), pixels[i + 2] = channel(0);
        // Rounds to the nearest: 32768 becomes 128, and 65535 becomes 255.
        pixels[i + 3] = tool::byte((alpha + 128) / 257);
    }
    return is_whole;
}

// libpng's simple interface keeps its errors to itself.
tool::handle<bitmap> read_still(tool::bytes file, decoding_budget& budget) {
    png_image header{};
    header.version = PNG_IMAGE_VERSION;
    if (!png().begin(&header, file.data(), file.size())) return nullptr;
    tool::handle<bitmap> result;
    if (budget.take_pixels(header.width, header.height)) {
        // Has to be read before the format is overwritten: from then on it says what is wanted,
        // not what the file has.
        bool has_alpha = header.format & PNG_FORMAT_FLAG_ALPHA;
        result = make_bitmap(header.width, header.height, has_alpha);
        header.format = PNG_FORMAT_BGRA;
        // Otherwise libpng takes 16-bit samples without a gAMA or sRGB chunk for linear ones.
        header.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
        auto* const pixels = reinterpret_cast<tool::byte*>(result->mutable_pixels());
        const bool is_whole = is_deep_and_interlaced(file) ? read_deep(header, pixels)
                                                           : png().finish(&header, nullptr, pixels, 0, nullptr);
        // A picture that ends early is treated as having alpha even if its file has none, since
        // rows may be missing. Whether it is kept at all is up to the budget.
        if (!is_whole) result->set_has_alpha(has_alpha = true);
        if (!is_whole && !budget.takes_parts)
            result = nullptr;
        else if (has_alpha)
            result->premultiply_or_opaque();
    }
    // Needed where the budget refused and finish() never ran; after finish() there is nothing left
    // to free.
    png().free(&header);
    return result;
}

uint32_t number(const tool::byte* p) { return uint32_t(p[0]) << 24 | p[1] << 16 | p[2] << 8 | p[3]; }

// Its parts point into the file's bytes, which have to outlive it.
struct chunk {
    std::string_view type;
    tool::bytes data;
    tool::bytes whole;  // with its length, type and checksum
};

class chunk_reader {
public:
    explicit chunk_reader(tool::bytes file) : rest_(file.skip(sizeof signature)) {}

    bool next(chunk& out) {
        constexpr size_t overhead = 12;
        // Length, type and checksum take 4 bytes each. With fewer than 12 left, the subtraction
        // below would wrap around. With 57 left, a length of up to 45 passes; as nothing is added
        // to the length before the test, a huge one can't overflow.
        if (rest_.size() < overhead) return false;
        size_t length = number(rest_.data());
        if (rest_.size() - overhead < length) return false;
        out = {{reinterpret_cast<const char*>(rest_.data()) + 4, 4},
               {rest_.data() + 8, length},
               {rest_.data(), length + overhead}};
        rest_ = rest_.skip(length + overhead);
        return true;
    }

private:
    tool::bytes rest_;
};

// The others would be unpacked too, whatever they claim to become: texts, profiles, thumbnails.
bool matters_to_pixels(std::string_view type) {
    for (std::string_view needed : {"IDAT", "IHDR", "PLTE", "tRNS", "gAMA", "sRGB", "IEND"}) {
        if (type == needed) return true;
    }
    return false;
}

class file_writer {
public:
    explicit file_writer(size_t expected) {
        bytes_.reserve(int(expected));
        bytes_.push_range(signature);
    }

    void add(const chunk& c) { bytes_.push_range(c.whole); }
    void add(std::string_view type, tool::bytes data) {
        push_number(uint32_t(data.size()));
        // The checksum covers type and data but not the length, so it starts here.
        int start = bytes_.size();
        bytes_.push_range({reinterpret_cast<const tool::byte*>(type.data()), type.size()});
        bytes_.push_range(data);
        push_number(tool::crc32(bytes_.to_slice().skip(size_t(start))));
    }
    const tool::array<tool::byte>& bytes() const { return bytes_; }

private:
    void push_number(uint32_t n) {
        for (int shift : {24, 16, 8, 0}) bytes_.push(tool::byte(n >> shift));
    }

    tool::array<tool::byte> bytes_;
};

// What a frame's control chunk says of it.
struct frame_control {
    uint32_t width, height;
    point position;
    int delay;
    frame_disposal disposal;
    bool replaces;

    // Needs 26 bytes at p. The first 4 are a sequence number, which is not looked at.
    explicit frame_control(const tool::byte* p)
        : width(number(p + 4)), height(number(p + 8)), position{int(number(p + 12)), int(number(p + 16))} {
        int numerator = p[20] << 8 | p[21], denominator = p[22] << 8 | p[23];
        // In milliseconds: 1/30 gives 33. A denominator of 0 counts as 100, so 10/0 gives 100. The
        // least is 1.
        delay = std::max(1, numerator * 1000 / (denominator ? denominator : 100));
        disposal = p[24] == 1 ? frame_disposal::clear : p[24] == 2 ? frame_disposal::restore : frame_disposal::keep;
        replaces = p[25] != 1;
    }
};

// Turns each frame into a still file. In read(), a control chunk closes the frame before it and
// opens the next, data chunks gather in pixels_, and finish_frame() makes a PNG of them for
// read_still(). A frame that fails ends the whole animation. An object is good for one read(), as
// its result and shared chunks are not reset.
class animation_reader {
public:
    animation_reader(tool::bytes file, decoding_budget& budget) : file_(file), budget_(budget) {}

    // Null when a frame is missing or broken.
    tool::handle<image> read(tool::bytes control) {
        uint32_t expected = number(control.data());
        chunk_reader chunks(file_);
        bool has_pixels = false;
        for (chunk c; chunks.next(c);) {
            if (c.type == "IHDR" && c.data.size() == 13) {
                header_ = c.data;
                result_ = new animated_image({int(number(c.data.data())), int(number(c.data.data() + 4))},
                                             int(number(control.data() + 4)));
                if (!is_possible_size(result_->get_size().width, result_->get_size().height)) return nullptr;
            } else if (c.type == "fcTL" && c.data.size() == 26) {
                if (!finish_frame()) return nullptr;
                frame_.emplace(c.data.data());
            } else if (c.type == "IDAT") {
                has_pixels = true;
                // Without a control chunk before it, the picture for programs that know no animations is no frame.
                if (frame_) pixels_.push_range(c.data);
            } else if (c.type == "fdAT" && c.data.size() >= 4) {
                // The first 4 bytes are a sequence number; what follows is the same kind of data
                // as in IDAT.
                pixels_.push_range(c.data.skip(4));
            } else if (c.type == "IEND") {
                break;
            } else if (!has_pixels && !frame_ && matters_to_pixels(c.type)) {
                common_.push(c);  // colours and palette hold for all frames
            }
        }
        // No control chunk follows the last frame, so it is closed here, before the frames are
        // counted.
        if (!finish_frame() || !result_ || uint32_t(result_->frame_count()) != expected) return nullptr;
        return result_;
    }

private:
    bool finish_frame() {
        if (!frame_) return true;
        if (header_.is_empty() || pixels_.is_empty()) return false;
        // The frame's own size replaces the first 8 bytes; depth, colour and interlacing stay
        // those of the animation. As header_ and result_ are set together, result_ can be used
        // below.
        tool::array<tool::byte> header(header_);
        for (int i = 0; i < 4; ++i) {
            header[i] = tool::byte(frame_->width >> (24 - 8 * i));
            header[4 + i] = tool::byte(frame_->height >> (24 - 8 * i));
        }
        file_writer file(size_t(pixels_.size()) + 1000);
        file.add("IHDR", header);
        for (const chunk& c : common_) file.add(c);
        file.add("IDAT", pixels_);
        file.add("IEND", {});
        // Charged for each frame before it is decoded, including the shared chunks, which are
        // copied and read anew each time.
        if (!budget_.take_steps(8 * int64_t(file.bytes().size()))) return false;
        tool::handle<bitmap> picture = read_still(file.bytes(), budget_);
        if (!picture) return false;
        result_->add_frame({picture, frame_->position, frame_->delay, frame_->disposal, frame_->replaces});
        frame_.reset();
        pixels_.clear();
        return true;
    }

    tool::bytes file_, header_;
    tool::array<chunk> common_;
    tool::handle<animated_image> result_;
    std::optional<frame_control> frame_;
    tool::array<tool::byte> pixels_;
    decoding_budget& budget_;
};

}  // namespace

static bool is_png(tool::bytes file) {
    return file.size() > sizeof signature && std::equal(std::begin(signature), std::end(signature), file.begin());
}

// Decodes no pixels. Animations give nothing, and neither does a file that breaks off before IEND.
std::optional<still_picture> find_still_png(tool::bytes file) {
    if (!is_png(file)) return {};
    // Kinds 4 and 6 have this bit; 0, 2 and 3 don't, but a tRNS chunk can still give them
    // transparency.
    constexpr int alpha = 4;  // of the kinds of colour
    std::optional<still_picture> found;
    chunk_reader chunks(file);
    for (chunk c; chunks.next(c);) {
        if (c.type == "IEND") return found;
        if (c.type == "acTL") return {};
        if (c.type == "IHDR" && c.data.size() == 13)
            found = {{int(number(c.data.data())), int(number(c.data.data() + 4))},
                     bool(c.data[9] & alpha),
                     image::file_format::png};
        if (c.type == "tRNS" && found) found->has_alpha = true;
    }
    return {};
}

// Copies what matters_to_pixels() lets through into a new file. An acTL chunk counts only before
// the first IDAT; animation_reader then starts over from the beginning of the file. A file without
// IEND still goes to read_still(), where the budget decides whether part of a picture will do.
tool::handle<image> read_png(tool::bytes file, decoding_budget& budget) {
    if (!is_png(file) || !png().free) return nullptr;
    file_writer pixels_only(file.size());
    chunk_reader chunks(file);
    bool has_pixels = false;
    for (chunk c; chunks.next(c);) {
        if (c.type == "acTL" && c.data.size() == 8 && !has_pixels) return animation_reader(file, budget).read(c.data);
        if (matters_to_pixels(c.type)) pixels_only.add(c);
        has_pixels |= c.type == "IDAT";
    }
    return read_still(pixels_only.bytes(), budget);
}

}  // namespace gool

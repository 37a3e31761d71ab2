/*
 * Turns the bytes of a GIF into a bitmap, or into an animation when there is more than one frame.
 * A single stream runs through the whole file, so each step has to leave it where the next one
 * starts. Extensions put their settings in control_ and loops_; read_image() uses control_ for one
 * frame and clears it. The codes of an image are first expanded into a colour number per pixel,
 * which read_picture() then turns into colours row by row.
 */
#include "graphics/animated_image.h"
#include "graphics/images/image_readers.h"

#include <array>
#include <memory>

namespace gool {

namespace {

using palette = std::array<uint32_t, 256>;

class stream {
public:
    explicit stream(tool::bytes data) : rest_(data) {}

    // Null, and nothing left, when there are fewer.
    const tool::byte* take(size_t count) {
        const tool::byte* start = rest_.size() >= count ? rest_.data() : nullptr;
        rest_ = rest_.skip(count);
        return start;
    }
    // Data comes in blocks of up to 255 bytes; the empty one is the last.
    tool::bytes take_block() {
        // A size byte comes before the data. A size of 0, a block cut short and the end of the
        // file all give the empty one, so loops over blocks end on broken files too.
        const tool::byte* size = take(1);
        const tool::byte* data = size && *size ? take(*size) : nullptr;
        return data ? tool::bytes(data, *size) : tool::bytes();
    }
    void skip_blocks() {
        while (!take_block().is_empty()) {
        }
    }
    size_t left() const { return rest_.size(); }

private:
    tool::bytes rest_;
};

// The low byte comes first: 0x2C 0x01 is 0x012C, or 300.
int number(const tool::byte* p) { return p[0] | p[1] << 8; }

// For files without colours of their own: greys, and the six pure colours, in 32 shades.
palette default_palette() {
    palette result;
    constexpr uint32_t channels[] = {0, 0xFFFFFF, 0xFF0000, 0x00FF00, 0x0000FF, 0xFFFF00, 0xFF00FF, 0x00FFFF};
    for (size_t i = 0; i < 256; ++i) {
        // The product puts the level in each channel. Entry 10 is red at level 248 - 8 = 240, so
        // 0xFFF00000. The last eight would come to 0 and take 4.
        uint32_t level = i < 248 ? uint32_t(248 - 8 * (i / 8)) : 4;
        result[i] = 0xFF000000 | (channels[i % 8] & level * 0x010101);
    }
    return result;
}

bool read_palette(stream& in, int count, palette& out) {
    const tool::byte* p = in.take(size_t(count) * 3);
    if (!p) return false;
    // Numbers past the table become opaque black, so each byte has an entry.
    out.fill(0xFF000000);
    for (int i = 0; i < count; ++i, p += 3) out[size_t(i)] = 0xFF000000 | uint32_t(p[0] << 16 | p[1] << 8 | p[2]);
    return true;
}

// Expands the codes of an image into colour numbers. Each code stands for a string: an earlier one and a byte more.
class expander {
public:
    explicit expander(stream& in) : in_(in) {
        const tool::byte* bits = in.take(1);
        first_bits_ = bits ? *bits : most_bits;
        // The file may name up to 255 bits; the limit keeps the shift defined, and expand()
        // refuses the image.
        clear_ = 1 << std::min(first_bits_, most_bits);
    }

    // False when there are too few, or what comes is no code.
    bool expand(tool::byte* out, size_t count) {
        if (first_bits_ >= most_bits) return false;
        reset();
        int previous = -1;
        tool::byte first = 0;
        for (tool::byte* const end = out + count; out < end;) {
            int code = next_code();
            if (code == clear_) {
                reset();
                previous = -1;
                continue;
            }
            // Single bytes lie below clear_, clear_ + 1 ends the data, and made codes start at
            // clear_ + 2. next_ itself is allowed, as an encoder may use a code one step before it
            // is added here. After a reset only a single byte can come.
            if (code < 0 || code == clear_ + 1 || code > next_ || (previous < 0 && code >= clear_)) return false;
            // The code that is made right now stands for the previous string and its own first byte.
            bool is_new = code == next_;
            // With clear_ at 4, the codes 4, 1, 6 mean: reset, the byte 1, then 6, which equals
            // next_. Its string is that of code 1 and the same first byte again, so 1 1 is
            // written, and add() makes 6 of it.
            int part = is_new ? previous : code;
            tool::byte* string_end = out + lengths_[size_t(part)];
            // Prefixes lead from the last byte to the first, so the string is written backwards.
            // Bytes past end are dropped, but the walk goes on, as add() needs the first byte.
            for (tool::byte* p = string_end; p > out; part = prefixes_[size_t(part)]) {
                first = suffixes_[size_t(part)];
                if (--p < end) *p = first;
            }
            if (is_new && string_end < end) *string_end = first;
            out = string_end + is_new;
            // A full table stays in use as it is until a clear code comes.
            if (previous >= 0 && next_ < 1 << most_bits) add(previous, first);
            previous = code;
        }
        // The block in use was taken from in_ before, so this skips the others and the empty one,
        // and leaves in_ at the next part of the file.
        in_.skip_blocks();
        return true;
    }

private:
    static constexpr int most_bits = 12;

    // Made entries keep old values, which no code reaches before add() writes them again. Single
    // bytes need no prefix: the length ends the walk.
    void reset() {
        bits_ = first_bits_ + 1;
        next_ = clear_ + 2;
        for (int i = 0; i < clear_; ++i) {
            lengths_[size_t(i)] = 1;
            suffixes_[size_t(i)] = tool::byte(i);
        }
    }

    void add(int prefix, tool::byte suffix) {
        prefixes_[size_t(next_)] = uint16_t(prefix);
        suffixes_[size_t(next_)] = suffix;
        lengths_[size_t(next_)] = uint16_t(lengths_[size_t(prefix)] + 1);
        // Codes widen when the next one no longer fits: from 3 bits to 4 once next_ is 8.
        if (++next_ == 1 << bits_ && bits_ < most_bits) ++bits_;
    }

    int next_code() {
        while (buffered_ < bits_) {
            if (block_.is_empty()) block_ = in_.take_block();
            if (block_.is_empty()) return -1;
            // Codes start at the low bits and run on across bytes and blocks. With 3 bits each,
            // 0x8C holds 4, then 1; the two bits left are the low ones of the third code. At most
            // 11 bits wait here, so 32 are enough.
            buffer_ |= uint32_t(block_[0]) << buffered_;
            buffered_ += 8;
            block_ = block_.skip(1);
        }
        int code = int(buffer_ & ((1U << bits_) - 1));
        buffer_ >>= bits_;
        buffered_ -= bits_;
        return code;
    }

    stream& in_;
    tool::bytes block_;
    uint32_t buffer_ = 0;
    int buffered_ = 0;
    int first_bits_, clear_, bits_ = 0, next_ = 0;
    std::array<uint16_t, 4096> prefixes_, lengths_;
    std::array<tool::byte, 4096> suffixes_;
};

// The rows in the order of the file: every eighth first, then those between, ever closer.
int interlaced_row(int i, int height) {
    constexpr struct {
        int first, step;
    } passes[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
    for (auto [first, step] : passes) {
        // Rounded up, and 0 when first is past the end. A height of 10 gives passes of 2, 1, 2 and
        // 5 rows; i = 4 is 1 after the first two, so the row is 2 + 1 * 4 = 6.
        int rows = (height - first + step - 1) / step;
        if (i < rows) return first + i * step;
        i -= rows;
    }
    return 0;
}

class gif_file {
public:
    gif_file(tool::bytes data, decoding_budget& budget) : in_(data), budget_(budget) {}

    tool::handle<image> read() {
        if (!read_header()) return nullptr;
        while (const tool::byte* kind = in_.take(1)) {
            if (*kind == ',') {
                if (!read_image()) return nullptr;
            } else if (*kind != '!' || !read_extension()) {
                // An unknown byte, such as the closing one, ends the file and keeps the frames so
                // far; a broken image fails all of it.
                break;
            }
        }
        if (!animation_) return nullptr;
        animation_->set_loop_count(loops_);
        if (animation_->frame_count() == 1) return animation_->first_frame_bitmap();
        return animation_;
    }

private:
    bool read_header() {
        const tool::byte* p = in_.take(13);
        if (!p || (std::string_view(reinterpret_cast<const char*>(p), 6) != "GIF87a" &&
                   std::string_view(reinterpret_cast<const char*>(p), 6) != "GIF89a"))
            return false;
        screen_ = {number(p + 6), number(p + 8)};
        if (!is_possible_size(screen_.width, screen_.height))
            return false;  // frames are put together on it
        color_count_ = 2 << (p[10] & 7);
        if (p[10] & 0x80) return read_palette(in_, color_count_, colors_);
        colors_ = default_palette();
        return true;
    }

    // False for labels that nobody knows: the file ends there.
    bool read_extension() {
        const tool::byte* label = in_.take(1);
        if (!label) return false;
        constexpr int plain_text = 0x01, control = 0xF9, comment = 0xFE, application = 0xFF;
        if (*label == plain_text) control_ = {};
        if (*label == control) {
            if (tool::bytes b = in_.take_block(); b.size() >= 4) {
                control_.disposal = b[0] >> 2 & 7;
                control_.delay = number(&b[1]);
                if (b[0] & 1) control_.transparent = b[3];
            }
        }
        if (*label == application) {
            tool::bytes name = in_.take_block();
            if (std::string_view(reinterpret_cast<const char*>(name.data()), name.size()) == "NETSCAPE2.0") {
                tool::bytes b = in_.take_block();
                if (b.size() == 3 && b[0] == 1) loops_ = number(&b[1]);
            }
        }
        in_.skip_blocks();
        return *label == plain_text || *label == control || *label == comment || *label == application;
    }

    bool read_image() {
        const tool::byte* p = in_.take(9);
        if (!p) return false;
        rect area = rect::at({number(p), number(p + 2)}, {number(p + 4), number(p + 6)});
        rect visible = area.intersect(rect::at({}, screen_));
        // Positions are never negative, so visible is cut only at the right and the bottom, and
        // its size is all that read_picture() needs. The budget pays for the whole area, since all
        // of it is expanded.
        if (visible.is_empty() || !budget_.take_pixels(area.width(), area.height())) return false;
        bool has_own_colors = p[8] & 0x80, is_interlaced = p[8] & 0x40;
        palette own;
        int count = has_own_colors ? 2 << (p[8] & 7) : color_count_;
        if (has_own_colors && !read_palette(in_, count, own)) return false;
        tool::handle<bitmap> picture =
            read_picture(area.size(), visible.size(), has_own_colors ? own : colors_, count, is_interlaced);
        if (!picture) return false;

        if (!animation_) animation_ = new animated_image(screen_);
        constexpr int usual_delay = 10;
        // The file counts in hundredths of a second; a delay of 0 becomes 100 milliseconds.
        animation_->add_frame({picture, visible.origin(), (control_.delay ? control_.delay : usual_delay) * 10,
                               control_.disposal == 2   ? frame_disposal::clear
                               : control_.disposal == 3 ? frame_disposal::restore
                                                        : frame_disposal::keep,
                               false});
        control_ = {};
        return true;
    }

    tool::handle<bitmap> read_picture(gool::size size, gool::size visible, const palette& colors, int count,
                                      bool is_interlaced) {
        // Not initialised: a broken file may claim far more than it fills. A code takes three bits at the least, and
        // stands for 4,096 pixels at the most.
        size_t width = size_t(size.width);
        if (width * size_t(size.height) > in_.left() * 8 / 3 * 4096) return nullptr;
        auto numbers = std::make_unique_for_overwrite<tool::byte[]>(width * size_t(size.height));
        if (!expander(in_).expand(numbers.get(), width * size_t(size.height))) return nullptr;

        tool::handle<bitmap> result = make_bitmap(visible.width, visible.height, control_.transparent >= 0);
        uint32_t* pixels = result->mutable_pixels();
        for (int i = 0; i < size.height; ++i) {
            int y = is_interlaced ? interlaced_row(i, size.height) : i;
            const tool::byte* row = numbers.get() + width * size_t(i);
            // The transparent number may lie beyond the table. Parts that are cut off are checked
            // too, hence the order of these steps.
            auto has_no_color = [&](tool::byte n) { return n >= count && n != control_.transparent; };
            if (count < 256 && std::any_of(row, row + width, has_no_color)) return nullptr;
            if (y >= visible.height) continue;
            std::transform(row, row + visible.width, pixels + ptrdiff_t(y) * visible.width,
                           [&](tool::byte n) { return n == control_.transparent ? 0 : colors[n]; });
        }
        return result;
    }

    stream in_;
    gool::size screen_;
    palette colors_;
    int color_count_ = 0;
    int loops_ = 0;
    struct {
        int transparent = -1, delay = 0, disposal = 0;
    } control_;
    tool::handle<animated_image> animation_;
    decoding_budget& budget_;
};

}  // namespace

tool::handle<image> read_gif(tool::bytes data, decoding_budget& budget) { return gif_file(data, budget).read(); }

}  // namespace gool

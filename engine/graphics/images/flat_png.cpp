/*
 * Writes opaque pixels as a PNG file with three bytes each, fetching the rows one at a time.
 * repeat_finder turns every row into pieces, which are either a pixel or a repetition of earlier
 * ones; write_block gives a batch of them codes fitted to it, and add_part wraps the result with
 * its length and checksum. Only pointers to earlier rows are kept, so the caller must leave enough
 * of them in place for repetitions to be compared.
 */
#include "graphics/images/flat_png.h"

#include "foundation/digests.h"
#include "graphics/images/prefix_codes.h"

#include <bit>
#include <cstring>
#include <string_view>
#include <vector>

namespace gool {

namespace {

using tool::byte;

// Most significant byte first, as PNG and the zlib checksum want it.
void put_number(byte* to, uint32_t n) {
    for (int shift : {24, 16, 8, 0}) *to++ = byte(n >> shift);
}
void add_number(tool::array<byte>& file, uint32_t n) {
    file.resize(file.size() + 4);
    put_number(file.end() - 4, n);
}

// Lengths and distances are a symbol for their range, and bits for the place in it: each bit doubles the range.
struct range_place {
    int symbol, bits;
    uint32_t rest;
};
// The first symbols stand for one value each; after that, every 2^doubled_after symbols the range
// doubles. Five pixels are 15 bytes, so the value is 12: with doubled_after 2 that is 1 bit,
// symbol 4 + 6 = 10 and rest 0. Without the max, small values would get a negative number of bits.
range_place find_range(int value, int doubled_after) {
    const int bits = std::max(int(std::bit_width(unsigned(value))) - 1 - doubled_after, 0);
    return {(bits << doubled_after) + (value >> bits), bits, uint32_t(value) & ((1u << bits) - 1)};
}

// ---- Pixels

constexpr int pixel_size = 3;
constexpr int longest_repeat = 86;      // 258 bytes
constexpr int farthest_repeat = 32768;  // bytes

// Length and distance together tell three kinds apart: a length means a repetition, both 0 a
// pixel, and a distance without a length the start of a row. A pixel must therefore have its
// distance set back to 0.
struct piece {
    uint32_t pixel;
    uint16_t length;    // in pixels that were there before; 0 for the pixel itself
    uint16_t distance;  // in bytes, to those
};
constexpr piece row_start{0, 0, 1};  // the byte that names the row's filter: none

// Deflate has a symbol of its own for 258 bytes, without extra bits. The formula would give symbol
// 27 with a rest of 31 instead.
range_place length_range(const piece& p) {
    constexpr range_place longest{28, 0, 0};
    return p.length == longest_repeat ? longest : find_range(p.length * pixel_size - 3, 2);
}
range_place distance_range(const piece& p) { return find_range(p.distance - 1, 1); }

void write_block(bit_writer& out, const std::vector<piece>& pieces, bool is_last) {
    constexpr int end = 256, first_length = 257;
    code_table<286> literals;
    code_table<30> distances;
    literals.count(end);
    for (const piece& p : pieces) {
        if (p.length) {
            literals.count(first_length + length_range(p).symbol);
            distances.count(distance_range(p).symbol);
        } else if (!p.distance) {
            for (int shift : {16, 8, 0}) literals.count(p.pixel >> shift & 0xFF);
        }
    }
    literals.make_codes();
    distances.make_codes();

    out.put(is_last, 1);
    out.put(2, 2);  // with codes of its own
    out.put(286 - 257, 5);
    out.put(30 - 1, 5);
    // Their lengths follow in four bits each.
    constexpr int length_symbols = 19, repeats = 3;
    out.put(length_symbols - 4, 4);
    // Deflate lists the three symbols for repeated lengths first, and they aren't used here. The
    // other sixteen get four bits each, which is just enough for the lengths 0 to 15.
    for (int i = 0; i < length_symbols; ++i) out.put(i < repeats ? 0 : 4, 3);
    literals.put_lengths(out);
    distances.put_lengths(out);

    for (const piece& p : pieces) {
        if (p.length) {
            // Deflate fixes this order: length symbol, its extra bits, distance symbol, its extra
            // bits.
            const range_place length = length_range(p), distance = distance_range(p);
            literals.put(out, first_length + length.symbol);
            out.put(length.rest, length.bits);
            distances.put(out, distance.symbol);
            out.put(distance.rest, distance.bits);
        } else if (p.distance) {
            literals.put(out, 0);
        } else {
            for (int shift : {16, 8, 0}) literals.put(out, p.pixel >> shift & 0xFF);
        }
    }
    literals.put(out, end);
}

// Repetitions are looked for before the pixel, above it, and where the same two pixels were last.
class repeat_finder {
public:
    explicit repeat_finder(int width)
        : width_(width), rows_(rows_for_flat_png(width)), seen_(size_t(1) << hash_bits, -1) {}

    // Has to come before next is called for that row. The pointer replaces that of the oldest row,
    // which can no longer be within reach.
    void begin_row(int y, const uint32_t* pixels) { rows_[size_t(y) % rows_.size()] = pixels; }

    piece next(int x, int y) {
        const uint32_t* const here = row(y) + x;
        piece best{*here, 0, 0};
        // A repetition ends with the row, because the filter byte that follows would shift the
        // pixels against each other.
        const int most = std::min(width_ - x, longest_repeat);
        // The source may overlap the pixels being written: one pixel back with a length of 50
        // continues a run of one colour.
        if (x) extend(best, here, here - 1, most, pixel_size);
        if (y && best.length < most) extend(best, here, row(y - 1) + x, most, row_size());
        if (best.length < most && x + 1 < width_) {
            // The hash needs the pixel to the right, hence the check above. Different pairs can
            // share a slot, which costs nothing but a missed repetition, as extend compares the
            // pixels themselves.
            const uint32_t hash = (here[0] * 0x9E3779B1u ^ here[1] * 0x85EBCA77u) >> (32 - hash_bits);
            const int at = y * width_ + x, before = std::exchange(seen_[hash], at);
            if (before >= 0 && at - before < farthest_repeat && best.length < enough) {
                const int row_before = before / width_, x_before = before % width_;
                // Each row crossed adds its filter byte. With a width of 10, going from pixel 25
                // back to pixel 3 crosses two rows: 22 * 3 + 2 = 68 bytes.
                const int distance = (at - before) * pixel_size + y - row_before;
                if (distance <= farthest_repeat)
                    extend(best, here, row(row_before) + x_before, std::min(most, width_ - x_before), distance);
            }
        }
        // A distance costs as much as a pixel.
        if (best.length == 1 && best.distance != pixel_size) best.length = best.distance = 0;
        return best;
    }

    int row_size() const { return width_ * pixel_size + 1; }

private:
    static constexpr int hash_bits = 14, enough = 8;

    const uint32_t* row(int y) const { return rows_[size_t(y) % rows_.size()]; }

    static void extend(piece& best, const uint32_t* here, const uint32_t* before, int most, int distance) {
        // Needed for the row above, which is out of reach from a width of 10923 pixels on.
        if (distance > farthest_repeat) return;
        constexpr int at_once = 4;
        int length = 0;
        while (length + at_once <= most && !std::memcmp(before + length, here + length, at_once * sizeof *here))
            length += at_once;
        while (length < most && before[length] == here[length]) ++length;
        // Only a longer repetition replaces the best one, so on a tie the candidate tried first
        // stays.
        if (length > best.length) best.length = uint16_t(length), best.distance = uint16_t(distance);
    }

    int width_;
    std::vector<const uint32_t*> rows_;  // the last ones
    std::vector<int> seen_;
};

constexpr uint32_t checksum_divisor = 65521;

// What a row adds to the checksum: the sum of its bytes, and that of each times its distance from the end.
struct row_sums {
    uint32_t plain, by_distance;
};
// Works in chunks so that the inner loop can do with 32 bits. Within a chunk, a pixel that is k-th
// from the end has its bytes at distances 3k, 3k − 1 and 3k − 2: hence the triple of by_pixel,
// less green once and blue twice. Every byte is also farther away by the pixels after the chunk,
// which adds sum times their number. The row's filter byte is 0 and adds nothing.
row_sums sums_of(const uint32_t* pixels, int width) {
    constexpr int most = 1024;  // pixels whose sums fit into 32 bits
    uint64_t plain = 0, by_distance = 0;
    for (int count; width > 0; pixels += count, width -= count) {
        count = std::min(width, most);
        uint32_t sum = 0, by_pixel = 0, within = 0;
        for (int x = 0; x < count; ++x) {
            const uint32_t red = pixels[x] >> 16 & 0xFF, green = pixels[x] >> 8 & 0xFF, blue = pixels[x] & 0xFF;
            sum += red + green + blue;
            by_pixel += uint32_t(count - x) * (red + green + blue);
            within += green + 2 * blue;
        }
        plain += sum;
        by_distance += (by_pixel + uint64_t(sum) * uint32_t(width - count)) * pixel_size - within;
    }
    return {uint32_t(plain % checksum_divisor), uint32_t(by_distance % checksum_divisor)};
}

void add_pixels(tool::array<byte>& out, const std::function<const uint32_t*()>& next_row, size picture) {
    constexpr size_t block_size = 8192;
    for (byte b : {0x78, 0x01}) out.push(b);
    bit_writer bits(out);
    repeat_finder repeats(picture.width);
    std::vector<piece> pieces;
    // Blocks end only with a row, so the pieces can exceed the block size by one row and its
    // start.
    pieces.reserve(block_size + size_t(picture.width) + 1);
    row_sums sums{};
    uint32_t first = 1, second = 0;  // halves of the checksum
    const uint32_t* above = nullptr;
    for (int y = 0; y < picture.height; ++y) {
        const uint32_t* const row = next_row();
        repeats.begin_row(y, row);
        // A row equal to the one above has the same sums, which saves working them out again.
        if (!y || !std::equal(row, row + picture.width, above)) sums = sums_of(row, picture.width);
        above = row;
        // Adds a whole row to the Adler-32 checksum at once. The first half counts again for every
        // byte of the row, filter byte included, and must still have its value from before the
        // row, so it is updated afterwards.
        second =
            uint32_t((second + uint64_t(first) * uint32_t(repeats.row_size()) + sums.by_distance) % checksum_divisor);
        first = (first + sums.plain) % checksum_divisor;

        pieces.push_back(row_start);
        for (int x = 0; x < picture.width; x += std::max<int>(pieces.back().length, 1))
            pieces.push_back(repeats.next(x, y));
        if (pieces.size() > block_size || y + 1 == picture.height) {
            write_block(bits, pieces, y + 1 == picture.height);
            pieces.clear();
        }
    }
    // The checksum is added to the same array as whole bytes, so the bits have to be finished
    // first.
    bits.finish();
    add_number(out, second << 16 | first);
}

// Writes one PNG chunk. The length is known only after the content and is filled in then; it
// leaves out the four letters of the kind, while the CRC covers them. The start is kept as an
// index because the array may move as it grows.
template <class F>
void add_part(tool::array<byte>& file, std::string_view kind, F&& add_content) {
    add_number(file, 0);  // its length, later
    const int start = file.size();
    for (char c : kind) file.push(byte(c));
    add_content();
    const auto length = uint32_t(file.size() - start);
    put_number(file.data() + start - 4, length - 4);
    add_number(file, tool::crc32({file.data() + start, length}));
}

}  // namespace

// What may be repeated, and the row itself.
size_t rows_for_flat_png(int width) { return size_t(farthest_repeat / (width * pixel_size + 1)) + 2; }

// The rows must follow each other without gaps. They all stay in memory, so earlier ones can be
// compared without further care.
tool::array<byte> encode_flat_png(const uint32_t* pixels, size picture) {
    return encode_flat_png([&] { return std::exchange(pixels, pixels + picture.width); }, picture);
}

// next_row is called once for each row, from the top. A row has to stay unchanged while it is
// among the last rows_for_flat_png(width): for a width of 100 that is 32768 / 301 + 2 = 110 rows,
// so as many buffers used in turn are enough.
tool::array<byte> encode_flat_png(const std::function<const uint32_t*()>& next_row, size picture) {
    tool::array<byte> file;
    file.reserve(picture.width * picture.height / 8);  // enough for most: it needn't be moved as it grows
    constexpr byte signature[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
    file.push_range(signature);
    add_part(file, "IHDR", [&] {
        constexpr byte depth = 8, colors_without_alpha = 2;
        for (int length : {picture.width, picture.height}) add_number(file, uint32_t(length));
        // The three zeros are the compression method, the filter method and no interlacing.
        for (byte b : {depth, colors_without_alpha, byte(), byte(), byte()}) file.push(b);
    });
    add_part(file, "IDAT", [&] { add_pixels(file, next_row, picture); });
    add_part(file, "IEND", [] {});
    return file;
}

}  // namespace gool

/*
 * Compression walks the content once, asks a table of three-byte sequences for an earlier place
 * with the same bytes, and writes either a run of literals or a reference back. Decompression
 * tells these chunks apart by their first byte and copies matches from its own output. The writer
 * checks the room, and its refusal ends compression with 0. Packing puts a size or a marker in
 * front of such a block, and unpacking reads it.
 */
#include "foundation/lzf.h"

#include <cerrno>
#include <climits>
#include <cstdint>
#include <cstring>
#include <utility>
#include <vector>

namespace tool::lzf {

namespace {

// The first byte of a chunk tells its kind: 0 to 31 is a run of 1 to 32 literals, from 32 on it is
// a match.
constexpr size_t max_literals = 32;
// Length less 2 goes into three bits, and from 7 on into one more byte: 264 gives 262, written as
// 7 and 255.
constexpr size_t max_match = 264;
// Distance less 1 has 13 bits, five in the first byte and eight in the last, so 8192 is the
// farthest.
constexpr size_t max_distance = 8192;

// Writes chunks, always staying below the end of the room.
class block_writer {
public:
    block_writer(bytes content, std::span<byte> out) : content_(content), out_(out) {}

    size_t size() const { return used_; }

    // The bytes of the content before this position.
    bool write_literals(size_t end, size_t count) {
        if (!count) return true;
        if (used_ + count + 1 >= out_.size()) return false;
        out_[used_++] = byte(count - 1);
        std::memcpy(&out_[used_], &content_[end - count], count);
        used_ += count;
        return true;
    }

    bool write_match(size_t end_of_literals, size_t literals, size_t distance, size_t length) {
        // Counts the literals with their first byte and a match of up to three bytes, so
        // write_literals() below can't fail.
        if (used_ + literals + 4 >= out_.size()) return false;
        write_literals(end_of_literals, literals);
        size_t offset = distance - 1, code = length - 2;
        out_[used_++] = byte((std::min<size_t>(code, 7) << 5) + (offset >> 8));
        if (code >= 7) out_[used_++] = byte(code - 7);
        out_[used_++] = byte(offset);
        return true;
    }

private:
    bytes content_;
    std::span<byte> out_;
    size_t used_ = 0;
};

// Where three bytes were met last.
class position_table {
public:
    explicit position_table(bytes content) : content_(content), positions_(32768) {
        if (content.length() > 1) recent_ = uint32_t(content[0] << 8 | content[1]);
    }

    // The earlier position, 0 when there is none; the first byte is never referred to. Called for each position in
    // turn.
    size_t exchange(size_t position) {
        recent_ = recent_ << 8 | content_[position + 2];
        // Only the last three bytes reach these 15 bits. Different bytes may still share a slot,
        // so compress() compares them.
        uint32_t slot = ((((recent_ >> 4) ^ recent_) >> 5) + recent_ * 3) & 0x7FFF;
        return std::exchange(positions_[slot], position);
    }

private:
    bytes content_;
    uint32_t recent_ = 0;
    std::vector<size_t> positions_;
};

}  // namespace

size_t compress(bytes content, std::span<byte> out) {
    position_table positions(content);
    block_writer writer(content, out);
    const size_t end = content.length();
    size_t literals = 0;
    for (size_t at = 0; at < end;) {
        size_t earlier = at + 2 < end ? positions.exchange(at) : 0;
        if (earlier && at - earlier <= max_distance && at + 4 < end &&
            std::memcmp(&content[earlier], &content[at], 3) == 0) {
            // Two bytes stay behind the match, because exchange() below reads two bytes past each
            // position it enters.
            size_t limit = std::min(max_match, end - at - 2), length = 3;
            while (length < limit && content[earlier + length] == content[at + length]) ++length;
            if (!writer.write_match(at, literals, at - earlier, length)) return 0;
            literals = 0;
            // Each call shifts one byte into recent_, so the positions inside the match can't be
            // skipped.
            for (size_t i = 1; i < length; ++i) positions.exchange(at + i);
            at += length;
            continue;
        }
        ++at;
        if (++literals == max_literals) {
            if (!writer.write_literals(at, literals)) return 0;
            literals = 0;
        }
    }
    return writer.write_literals(end, literals) ? writer.size() : 0;
}

size_t decompress(bytes block, std::span<byte> out) {
    auto fail = [](int error) -> size_t {
        errno = error;
        return 0;
    };
    size_t used = 0;
    for (size_t at = 0; at < block.length() && used < out.size();) {
        size_t control = block[at++];
        if (control < max_literals) {
            size_t count = control + 1;
            if (count > out.size() - used) return fail(E2BIG);
            if (count > block.length() - at) return fail(EINVAL);
            std::memcpy(&out[used], &block[at], count);
            at += count;
            used += count;
            continue;
        }
        size_t length = (control >> 5) + 2;
        // Seven in the top bits means one more byte: 0xE0 and then 0xFF give 9 + 255 = 264.
        if (length == 9 && at < block.length()) length += block[at++];
        if (at == block.length()) return fail(EINVAL);
        size_t distance = ((control & 0x1F) << 8) + block[at++] + 1;
        if (length > out.size() - used) return fail(E2BIG);
        if (distance > used) return fail(EINVAL);
        // One by one: a match may overlap the bytes that it makes.
        for (; length; --length, ++used) out[used] = out[used - distance];
    }
    return used;
}

array<byte> pack(bytes content) {
    constexpr byte as_it_is = 0xFF;
    constexpr size_t size_length = 4;
    const size_t size = content.size();
    array<byte> out;
    // Below 0xFF000000 the highest byte of the size is never 0xFF, which marks content kept as it
    // is.
    if (size > size_length && size < size_t(as_it_is) << 24) {
        out.resize(int(size_length + size));
        for (size_t i = 0; i < size_length; ++i) out[int(i)] = byte(size >> (24 - 8 * i));
        // The room is as long as the content, so compress() gives 0 unless the block is shorter.
        const size_t block = compress(content, std::span(out.data(), size_t(out.size())).subspan(size_length));
        out.resize(int(size_length + block));
        if (block && block < size) return out;
    }
    out.clear();
    out.push(as_it_is);
    out.push_range(content);
    return out;
}

array<byte> unpack(bytes packed) {
    if (packed.is_empty()) return {};
    if (packed[0] == 0xFF) return array<byte>(packed.skip(1));
    if (packed.size() < 4) return {};
    const size_t size = size_t(packed[0]) << 24 | size_t(packed[1]) << 16 | size_t(packed[2]) << 8 | packed[3];
    const bytes block = packed.skip(4);
    array<byte> out;
    // Checked before memory is taken: ten bytes of block can't stand for more than 880.
    if (size > block.size() * max_ratio || size > INT32_MAX) return out;
    out.resize(int(size));
    decompress(block, {out.data(), size});
    return out;
}

}  // namespace tool::lzf

// Codes of a few bits for what is frequent, and of more for what is rare, as compressed files have them.
#pragma once

#include "foundation/array.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <queue>
#include <utility>

namespace gool {

// From the lowest bit of each byte on.
class bit_writer {
public:
    explicit bit_writer(tool::array<tool::byte>& out) : out_(out) {}
    void put(uint32_t bits, int count) {
        held_ |= uint64_t(bits) << count_;
        for (count_ += count; count_ >= 32; count_ -= 32, held_ >>= 32) put_bytes(4);
    }
    void finish() { put_bytes(size_t(count_ + 7) / 8); }

private:
    void put_bytes(size_t count) {
        const tool::byte bytes[] = {tool::byte(held_), tool::byte(held_ >> 8), tool::byte(held_ >> 16),
                                    tool::byte(held_ >> 24)};
        out_.push_range({bytes, count});
    }

    tool::array<tool::byte>& out_;
    uint64_t held_ = 0;
    int count_ = 0;
};

// The more often a symbol is counted, the shorter is its code.
template <size_t size>
class code_table {
public:
    // Every table has two symbols at least: decoders differ about others.
    code_table() { counts_[0] = counts_[1] = 1; }
    void count(int symbol) { ++counts_[size_t(symbol)]; }
    void put(bit_writer& out, int symbol) const { out.put(codes_[size_t(symbol)], lengths_[size_t(symbol)]); }

    void make_codes() {
        constexpr int longest = 15;
        while (make_lengths() > longest) {
            for (uint32_t& count : counts_) count = (count + 1) / 2;
        }
        uint32_t next = 0;
        for (int length = 1; length <= longest; ++length, next <<= 1) {
            for (size_t i = 0; i < size; ++i) {
                if (lengths_[i] == length) codes_[i] = reversed(next++, length);
            }
        }
    }
    void put_lengths(bit_writer& out) const {
        for (uint8_t length : lengths_) out.put(reversed(length, 4), 4);
    }

private:
    static uint16_t reversed(uint32_t code, int length) {
        uint32_t bits = 0;
        for (; length--; code >>= 1) bits = bits << 1 | (code & 1);
        return uint16_t(bits);
    }

    // The two rarest become one, until one is left.
    int make_lengths() {
        std::priority_queue<std::pair<int64_t, size_t>> rarest;
        std::array<size_t, 2 * size> parents{};
        for (size_t i = 0; i < size; ++i) {
            if (counts_[i]) rarest.push({-int64_t(counts_[i]), i});
        }
        size_t next = size;
        for (; rarest.size() > 1; ++next) {
            int64_t both = 0;
            for (int branch = 0; branch < 2; ++branch, rarest.pop()) {
                both += rarest.top().first;
                parents[rarest.top().second] = next;
            }
            rarest.push({both, next});
        }
        std::array<uint8_t, 2 * size> depths{};
        for (size_t i = next - 1; i--;) depths[i] = parents[i] ? uint8_t(depths[parents[i]] + 1) : uint8_t(0);
        std::copy_n(depths.begin(), size, lengths_.begin());
        return *std::max_element(lengths_.begin(), lengths_.end());
    }

    std::array<uint32_t, size> counts_{};
    std::array<uint8_t, size> lengths_{};
    std::array<uint16_t, size> codes_{};
};

}  // namespace gool

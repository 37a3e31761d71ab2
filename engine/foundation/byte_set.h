// Up to eight ids of one byte each in one word: the marks of a character.
#pragma once

#include <cstdint>

namespace tool {

// The id added last lies in the lowest byte; the first zero byte ends the set.
class byte_set8 {
public:
    constexpr byte_set8() = default;
    constexpr explicit byte_set8(uint64_t word) : word_(word) {}

    constexpr uint64_t word() const { return word_; }
    constexpr bool is_empty() const { return !word_; }
    constexpr int count() const { return (71 - (word_ ? __builtin_clzll(word_) : 71)) / 8; }

    // From 1 to 8, or 0 when the id is absent.
    constexpr int index_of(uint8_t id) const {
        int position = 1;
        for (uint64_t rest = word_; rest & 0xFF; rest >>= 8, ++position) {
            if ((rest & 0xFF) == id) return position;
        }
        return 0;
    }
    constexpr uint8_t at(int position) const { return uint8_t(word_ >> 8 * (position - 1)); }

    constexpr bool add(uint8_t id) {
        if (!id || word_ >> 56 || index_of(id)) return false;
        word_ = word_ << 8 | id;
        return true;
    }
    constexpr bool remove(uint8_t id) {
        int position = id ? index_of(id) : 0;
        if (!position) return false;
        uint64_t below = (uint64_t(1) << 8 * (position - 1)) - 1;
        word_ = (word_ & below) | ((word_ >> 8) & ~below);
        return true;
    }

    friend constexpr bool operator==(byte_set8, byte_set8) = default;

private:
    uint64_t word_ = 0;
};

}  // namespace tool

// The hash functions of the engine's tables and styles.
#pragma once

#include "foundation/slice.h"

#include <cstdint>

namespace tool {

constexpr uint32_t hash_uint32(uint32_t k) {
    k += ~(k << 16);
    k ^= k >> 5;
    k *= 9;
    k ^= k >> 13;
    k += ~(k << 9);
    return k ^ (k >> 17);
}

constexpr uint32_t hash_uint64(uint64_t k) {
    uint32_t low = uint32_t(k), high = uint32_t(k >> 32);
    return low + (high << 6) + (high >> 2) + 0x9E3779B9u;
}

// Folds the next part into a hash.
constexpr uint32_t hash_combine(uint32_t hash, uint32_t part) { return (hash << 6) + (hash >> 2) + part + 0x9E3779B9u; }

// The ELF hash over the characters up to the first zero; 8-bit characters count as signed.
template <character T>
constexpr uint32_t hash_text(slice<T> text) {
    uint32_t hash = 0;
    for (T c : text) {
        if (!c) break;
        if constexpr (sizeof(T) == 1)
            hash = (hash << 4) + uint32_t(int32_t(static_cast<signed char>(c)));
        else
            hash = (hash << 4) + c;
        if (uint32_t top = hash & 0xF0000000u) hash ^= top >> 24;
        hash &= 0x0FFFFFFFu;
    }
    return hash;
}

// MurmurHash3, x86, 32 bits, seed 37.
uint32_t murmur3_32(const void* data, size_t length);

}  // namespace tool

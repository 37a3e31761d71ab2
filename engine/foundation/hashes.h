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

// Differs from process to process, so that nobody can prepare names that all have the same hash.
uint32_t hash_bytes(const void* data, size_t length);

template <character T>
uint32_t hash_text(slice<T> text) {
    return hash_bytes(text.data(), text.length() * sizeof(T));
}

}  // namespace tool

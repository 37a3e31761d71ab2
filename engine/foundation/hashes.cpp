#include "foundation/hashes.h"

#include <cstring>

namespace tool {

namespace {

template <class Word>
uint64_t load(const char* from) {
    Word word;
    std::memcpy(&word, from, sizeof word);
    return word;
}

// Both halves of the product, so that every bit counts for every other.
uint64_t mix(uint64_t n) {
    auto product = static_cast<unsigned __int128>(n) * 0x9E3779B97F4A7C15u;
    return uint64_t(product) ^ uint64_t(product >> 64);
}

}  // namespace

uint32_t hash_bytes(const void* data, size_t length) {
    static const char somewhere = 0;  // the system loads the library at another address each time
    uint64_t hash = mix(reinterpret_cast<uintptr_t>(&somewhere) + length);
    const char* at = static_cast<const char*>(data);
    const char* end = at + length;
    for (; end - at > 8; at += 8) hash = mix(hash ^ load<uint64_t>(at));
    // What is left is read from both of its ends, which may overlap.
    uint64_t rest = 0;
    if (length >= 8)
        rest = load<uint64_t>(end - 8);
    else if (length >= 4)
        rest = load<uint32_t>(at) << 32 | load<uint32_t>(end - 4);
    else if (length)
        rest = load<uint8_t>(at) << 16 | load<uint8_t>(at + length / 2) << 8 | load<uint8_t>(end - 1);
    return uint32_t(mix(hash ^ rest) >> 16);
}

}  // namespace tool

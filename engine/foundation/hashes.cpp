#include "foundation/hashes.h"

#include <bit>
#include <cstring>

namespace tool {

uint32_t murmur3_32(const void* data, size_t length) {
    const auto* bytes = static_cast<const unsigned char*>(data);
    auto scramble = [](uint32_t k) { return std::rotl(k * 0xCC9E2D51u, 15) * 0x1B873593u; };
    uint32_t hash = 37;
    for (size_t blocks = length / 4; blocks; --blocks, bytes += 4) {
        uint32_t k;
        std::memcpy(&k, bytes, 4);
        hash = std::rotl(hash ^ scramble(k), 13) * 5 + 0xE6546B64u;
    }
    uint32_t tail = 0;
    for (size_t i = length % 4; i; --i) tail = tail << 8 | bytes[i - 1];
    hash ^= scramble(tail) ^ uint32_t(length);
    hash = (hash ^ hash >> 16) * 0x85EBCA6Bu;
    hash = (hash ^ hash >> 13) * 0xC2B2AE35u;
    return hash ^ hash >> 16;
}

}  // namespace tool

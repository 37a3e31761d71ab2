// The LZF codec: quick and small, for items of archives and blocks of scripts.
#pragma once

#include "foundation/array.h"

#include <span>

namespace tool::lzf {

// A block has neither a header nor an end; its size and that of its content travel beside it.

// The size of the block; 0 when it wouldn't stay below the room that there is.
size_t compress(bytes content, std::span<byte> out);

// The size of the content; 0, with errno set to E2BIG or EINVAL, when it doesn't fit or the block is damaged.
size_t decompress(bytes block, std::span<byte> out);

// No block expands by more than this: three bytes stand for 264.
constexpr size_t max_ratio = 88;

// With their size: four bytes before the block, the highest first. What doesn't become smaller is kept as it is, behind
// the byte 0xFF.
array<byte> pack(bytes content);
// What a damaged block has given before it ends, filled up with zeros; nothing when its size can't be true.
array<byte> unpack(bytes packed);

}  // namespace tool::lzf

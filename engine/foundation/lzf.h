// The LZF codec: quick and small, for items of archives and blocks of scripts.
#pragma once

#include "foundation/slice.h"

#include <span>

namespace tool::lzf {

// A block has neither a header nor an end; its size and that of its content travel beside it.

// The size of the block; 0 when it wouldn't stay below the room that there is.
size_t compress(bytes content, std::span<byte> out);

// The size of the content; 0, with errno set to E2BIG or EINVAL, when it doesn't fit or the block is damaged.
size_t decompress(bytes block, std::span<byte> out);

// No block expands by more than this: three bytes stand for 264.
constexpr size_t max_ratio = 88;

}  // namespace tool::lzf

// Bytes as zlib, gzip and zip compress them.
#pragma once

#include "foundation/array.h"

namespace tool {

enum class zlib_mode { inflate, deflate };
enum class zlib_header { none, zlib, gzip };

// A small block can expand to a thousand times its size; whoever sends one shall not take all memory.
constexpr size_t max_expanded_size = size_t(1) << 30;

// False when the input isn't one whole stream, or gives more than the limit; `out` then has what came before.
bool zlib_stream_transform(zlib_mode, bytes, zlib_header, array<byte>& out, size_t limit = max_expanded_size);

// The content of a whole gzip stream; nothing and false when it is damaged or cut short.
bool gunzip_all(bytes, array<byte>& out);

}  // namespace tool

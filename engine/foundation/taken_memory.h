// What nodes, texts and lists take: the memory of foundation/small_blocks, without that of pictures and scripts.
#pragma once

#include <cstddef>

namespace tool {

size_t taken_memory();  // in bytes, by all threads

}  // namespace tool

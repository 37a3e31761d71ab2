// Memory for what the engine makes by the thousand: nodes, boxes, strings, short lists.
#pragma once

#include <cstddef>

namespace tool::small_blocks {

// Larger ones come from the system's heap.
constexpr size_t largest = 512;

void* take(size_t size);  // throws std::bad_alloc
// On any thread, with the size that was asked for.
void give_back(void* block, size_t size) noexcept;
// With the first bytes of the old block, as many as fit.
void* resize(void* block, size_t old_size, size_t size);

}  // namespace tool::small_blocks

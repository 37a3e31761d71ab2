// Pages of 2 MB, as most systems have them: the first touch of one takes no longer than that of a small one, and there
// are five hundred times fewer.
#pragma once

#include <cstddef>
#include <memory_resource>

namespace tool {

constexpr size_t large_page = 2 << 20;

// Advice to the system, for memory that somebody is about to fill.
void prefer_large_pages(void* start, size_t length);

// Rooms beside the small blocks (foundation/small_blocks.cpp), for who cuts them and gives all back at once.
std::pmr::memory_resource& rooms_in_large_pages();

}  // namespace tool

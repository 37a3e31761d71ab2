// Pages of 2 MB, as most systems have them: the first touch of one takes no longer than that of a small one, and there
// are five hundred times fewer.
#pragma once

#include <cstddef>
#include <memory_resource>

namespace tool {

constexpr size_t large_page = 2 << 20;

// Advice to the system, for memory that somebody is about to fill.
void prefer_large_pages(void* start, size_t length);
// Has the system bring all pages of memory that is filled next, in one call. Else each small one interrupts who fills
// it, and in a virtual machine that may take longer than to paint a page.
void bring_pages(void* start, size_t length);
// Of the last large page for small blocks, the system gets back what nobody has filled yet, but for some to go on with.
// For who has just made a document: the next page may be long in coming.
void return_unfilled_pages();

// Rooms beside the small blocks (foundation/small_blocks.cpp), for who cuts them and gives all back at once.
std::pmr::memory_resource& rooms_in_large_pages();

}  // namespace tool

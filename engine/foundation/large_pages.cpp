#include "foundation/large_pages.h"

#include <cstdint>

#include <sys/mman.h>

namespace tool {

void prefer_large_pages(void* start, size_t length) {
    if (length < large_page) return;
    // The system takes whole small pages, and looks itself where large ones fit in.
    constexpr uintptr_t small_page = 4096;
    const uintptr_t from = reinterpret_cast<uintptr_t>(start) & ~(small_page - 1);
    const uintptr_t to = (reinterpret_cast<uintptr_t>(start) + length + small_page - 1) & ~(small_page - 1);
    madvise(reinterpret_cast<void*>(from), to - from, MADV_HUGEPAGE);
}

}  // namespace tool

#include "foundation/large_pages.h"

#include <cstdint>

#include <sys/mman.h>

namespace tool {

namespace {

// The system takes whole small pages.
void advise(void* start, size_t length, int advice) {
    constexpr uintptr_t small_page = 4096;
    const uintptr_t from = reinterpret_cast<uintptr_t>(start) & ~(small_page - 1);
    const uintptr_t to = (reinterpret_cast<uintptr_t>(start) + length + small_page - 1) & ~(small_page - 1);
    madvise(reinterpret_cast<void*>(from), to - from, advice);
}

}  // namespace

void prefer_large_pages(void* start, size_t length) {
    if (length >= large_page) advise(start, length, MADV_HUGEPAGE);  // the system looks itself where they fit in
}

void bring_pages(void* start, size_t length) {
    prefer_large_pages(start, length);
    advise(start, length, MADV_POPULATE_WRITE);  // systems before Linux 5.14 refuse it
}

}  // namespace tool

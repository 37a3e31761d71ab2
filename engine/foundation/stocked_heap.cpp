#include "foundation/stocked_heap.h"

#include "foundation/large_pages.h"

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <mutex>
#include <utility>

#include <sys/mman.h>
#include <unistd.h>

namespace tool {

namespace {

std::mutex stocking;
std::atomic<uintptr_t> stocked_up_to = 0;

uintptr_t address(const void* block) { return reinterpret_cast<uintptr_t>(block); }

void use_large_page(uintptr_t start) {
    constexpr int collapse = 25;  // MADV_COLLAPSE, since Linux 6.1
    void* const page = reinterpret_cast<void*>(start);
    if (madvise(page, large_page, collapse)) bring_pages(page, large_page);
}

}  // namespace

void stock_heap() {
    constexpr size_t one = 120 << 10;  // larger blocks lie elsewhere
    constexpr int most_pages = 8;      // they stay with the program
    static int pages = 0;
    static void *below = nullptr, *last = nullptr;
    const std::unique_lock mine(stocking, std::try_to_lock);
    if (!mine) return;
    const uintptr_t before = stocked_up_to.exchange(0), heap_end = before ? before : address(sbrk(0));
    if (pages++ >= most_pages) return;

    // The system gives a large page only where the heap has got to its end.
    const uintptr_t page = (heap_end + large_page - 1) & ~(large_page - 1), page_end = page + large_page;
    void* blocks[64];  // some may come from elsewhere
    size_t count = 0;
    for (uintptr_t end = 0; end < page_end && count < std::size(blocks); ++count) {
        blocks[count] = std::malloc(one);
        end = address(blocks[count]) + one;
    }
    const bool is_there = address(blocks[count - 1]) + one >= page_end;
    if (is_there) {
        use_large_page(page);
        // With nothing behind them, free blocks would go back to the system.
        std::free(std::exchange(last, std::malloc(one)));
        stocked_up_to = page_end;
    }
    while (count) {
        void* const block = blocks[--count];
        // What lies before the first large page would be used first. It stays taken, and empty, and so costs no memory.
        if (is_there && address(block) >= heap_end && address(block) + one <= page)
            *static_cast<void**>(block) = std::exchange(below, block);  // who looks for lost blocks finds it
        else
            std::free(block);
    }
}

void heap_gave(const void* block) {
    if (address(block) - stocked_up_to.load(std::memory_order_relaxed) < large_page) stock_heap();
}

}  // namespace tool

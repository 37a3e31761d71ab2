// Blocks of one size lie together in a share of a large page, in the order in which they were made. When a document
// ends, its shares become empty, and the next one fills them in order again: whoever goes through a tree finds its
// nodes one after another. Large pages of the system cost a program that starts far less than many small ones.
#include "foundation/small_blocks.h"

#include "foundation/large_pages.h"
#include "foundation/stocked_heap.h"
#include "foundation/taken_memory.h"

#include <algorithm>
#include <atomic>
#include <cassert>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <new>
#include <utility>

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

// Checkers of memory want to see each block.
#if defined(__has_feature)
#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer) || __has_feature(memory_sanitizer)
#define FENLOW_SYSTEM_HEAP_ONLY
#endif
#endif

namespace tool::small_blocks {

namespace {

// Sizes that are rounded up to the same one. Large blocks are few, and would leave most of their shares empty.
// What needs more than a pointer's alignment has a size that is a multiple of it, and finds it in its share.
constexpr size_t rounded(size_t size) {
    const size_t step = size <= 128 ? 8 : size <= 256 ? 16 : 32;
    return std::max<size_t>((size + step - 1) / step * step, 8);
}
struct kind_table {
    uint8_t of_size[largest / 8 + 1];
    uint16_t size[largest / 8 + 1];
    size_t count;
};
constexpr kind_table all_kinds = [] {
    kind_table all{};
    for (size_t i = 0; i <= largest / 8; ++i) {
        const size_t size = rounded(i * 8);
        if (!all.count || all.size[all.count - 1] != size) all.size[all.count++] = uint16_t(size);
        all.of_size[i] = uint8_t(all.count - 1);
    }
    return all;
}();
constexpr size_t kinds = all_kinds.count;
constexpr size_t kind_of(size_t size) { return all_kinds.of_size[(size + 7) / 8]; }
constexpr size_t size_of(size_t kind) { return all_kinds.size[kind]; }

constexpr size_t share_size = 8 << 10;   // a small page has blocks of thirty kinds, and few of most
constexpr int most_empty_shares = 8192;  // whose memory a thread keeps for its next document

struct free_block {
    free_block* next;
};

struct own_blocks;

// Stands before its blocks. The thread that cuts it takes back what it has given; blocks that others give back, or that
// come back after the thread has ended, wait in the depot.
struct alignas(64) share {
    own_blocks* owner;
    free_block* free;
    char *at, *end;  // what was never cut yet
    int used;
    bool is_listed;
    share *next, *previous;  // among those of one kind that have room

    void clear() {
        free = nullptr;
        at = reinterpret_cast<char*>(this + 1);
        end = reinterpret_cast<char*>(this) + share_size;
        used = 0;
    }
    void* cut(size_t size) {
        if (free_block* block = free) {
            free = block->next;
            __builtin_prefetch(free, 1);  // blocks that come back lie anywhere
            ++used;
            return block;
        }
        if (size_t(end - at) < size) return nullptr;
        ++used;
        return std::exchange(at, at + size);
    }
};

struct own_blocks {
    share *current[kinds], *with_room[kinds];
    free_block* found[kinds];  // in the depot
    share* empty;
    int empty_count;

    void list(size_t kind, share* s) {
        s->next = std::exchange(with_room[kind], s);
        s->previous = nullptr;
        if (s->next) s->next->previous = s;
        s->is_listed = true;
    }
    void unlist(size_t kind, share* s) {
        (s->previous ? s->previous->next : with_room[kind]) = s->next;
        if (s->next) s->next->previous = s->previous;
        s->is_listed = false;
    }
};
constinit thread_local own_blocks own = {};

// Whole shares, and blocks of the system's heap.
constinit std::atomic<int64_t> bytes_taken = 0;
void count(int64_t more) { bytes_taken.fetch_add(more, std::memory_order_relaxed); }

char* map(size_t size) {
    void* room = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (room == MAP_FAILED) throw std::bad_alloc();
    return static_cast<char*>(room);
}

#ifndef NDEBUG
// Of the whole address space, whether shares are cut from a large page; the system makes room for the few bits in use.
constexpr size_t most_large_pages = (size_t(1) << 47) / large_page;
uint64_t pages_with_shares[most_large_pages / 64];

void note_shares(void* page) {
    const uintptr_t number = reinterpret_cast<uintptr_t>(page) / large_page;
    std::atomic_ref(pages_with_shares[number / 64]).fetch_or(uint64_t(1) << number % 64);
}

// What stands elsewhere, as on the stack, would be given to whoever needs a block next.
bool was_cut(void* block, size_t kind) {
    const uintptr_t at = reinterpret_cast<uintptr_t>(block), number = at / large_page;
    return number < most_large_pages && std::atomic_ref(pages_with_shares[number / 64]).load() >> number % 64 & 1 &&
           (at % share_size - sizeof(share)) % size_of(kind) == 0;
}
#endif

char* map_large_page() {
    auto beyond_border = [](char* at) { return reinterpret_cast<uintptr_t>(at) & (large_page - 1); };
    char* at = map(large_page);
    if (!beyond_border(at)) return at;
    // Twice the size has a whole one in it wherever it lies.
    munmap(at, large_page);
    at = map(2 * large_page);
    const size_t before = (large_page - beyond_border(at)) % large_page;
    if (before) munmap(at, before);
    munmap(at + before + large_page, large_page - before);
    return at + before;
}

class depot {
public:
    void put(size_t kind, free_block* block) {
        std::lock_guard locked(lock_);
        block->next = std::exchange(blocks_[kind], block);
    }
    free_block* take_all(size_t kind) {
        std::lock_guard locked(lock_);
        return std::exchange(blocks_[kind], nullptr);
    }
    void put_share(share* s) {
        std::lock_guard locked(lock_);
        s->next = std::exchange(shares_, s);
    }
    share* take_share() {
        std::lock_guard locked(lock_);
        return shares_ ? std::exchange(shares_, shares_->next) : cut_room(1);
    }
    // Several that lie side by side.
    void* take_room(size_t shares) {
        std::lock_guard locked(lock_);
        return cut_room(shares);
    }
    void return_rest() {
        constexpr size_t to_go_on_with = 256 << 10;
        std::lock_guard locked(lock_);
        if (size_t(end_ - at_) <= to_go_on_with || returned_end_ == end_) return;
        char* const from = at_ + to_go_on_with;
        returned_end_ = end_;
        madvise(from, size_t(end_ - from), MADV_NOHUGEPAGE);  // or the system would fill it up again
        madvise(from, size_t(end_ - from), MADV_DONTNEED);
    }

private:
    share* cut_room(size_t shares) {
        if (size_t(end_ - at_) < shares * share_size) {
            for (; at_ != end_; at_ += share_size) {
                auto* rest = reinterpret_cast<share*>(at_);
                rest->next = std::exchange(shares_, rest);
            }
            at_ = map_large_page();
            end_ = at_ + large_page;
            prefer_large_pages(at_, large_page);
#ifndef NDEBUG
            note_shares(at_);
#endif
        }
        return reinterpret_cast<share*>(std::exchange(at_, at_ + shares * share_size));
    }

    std::mutex lock_;
    free_block* blocks_[kinds] = {};
    share* shares_ = nullptr;
    char *at_ = nullptr, *end_ = nullptr;
    char* returned_end_ = nullptr;  // of the large page whose rest has gone back
};

// Never destroyed: objects end until the very end of the program.
depot& common() {
    alignas(depot) static char room[sizeof(depot)];
    static depot* const made = new (room) depot;
    return *made;
}

struct thread_end {
    ~thread_end() {
        if (::gettid() == ::getpid()) return;  // the program ends with its first thread
        for (size_t kind = 0; kind < kinds; ++kind) {
            if (share* s = std::exchange(own.current[kind], nullptr)) own.list(kind, s);
            while (share* s = own.with_room[kind]) {
                own.unlist(kind, s);
                s->owner = nullptr;
                while (void* rest = s->cut(size_of(kind))) common().put(kind, static_cast<free_block*>(rest));
            }
            while (free_block* block = own.found[kind]) {
                own.found[kind] = block->next;
                common().put(kind, block);
            }
        }
        while (share* s = own.empty) {
            own.empty = s->next;
            common().put_share(s);
        }
        own.empty_count = 0;
    }
    void await() {}
};
thread_local thread_end end_of_thread;

void* restock(size_t kind) {
    end_of_thread.await();
    if (!own.found[kind]) own.found[kind] = common().take_all(kind);
    if (free_block* block = own.found[kind]) {
        own.found[kind] = block->next;
        return block;
    }
    share* s = own.with_room[kind];
    if (s) {
        own.unlist(kind, s);
    } else {
        s = own.empty;
        if (s) {
            own.empty = s->next;
            --own.empty_count;
        } else {
            s = common().take_share();
        }
        s->clear();
        count(share_size);
        s->owner = &own;
        s->is_listed = false;
    }
    own.current[kind] = s;
    return s->cut(size_of(kind));
}

// The last block of a share has come back.
void put_aside(size_t kind, share* s) {
    s->clear();
    if (s == own.current[kind]) return;
    if (s->is_listed) own.unlist(kind, s);
    s->next = std::exchange(own.empty, s);
    count(-int64_t(share_size));
    constexpr size_t small_page = 4096;  // it keeps the first
    if (++own.empty_count > most_empty_shares)
        madvise(reinterpret_cast<char*>(s) + small_page, share_size - small_page, MADV_DONTNEED);
}

// The largest are about to be filled, too. Of others, much may stay empty.
void* with_large_pages(void* block) {
    if (!block) throw std::bad_alloc();
    const size_t size = malloc_usable_size(block);
    if (size >= 4 * large_page) prefer_large_pages(block, size);
    heap_gave(block);
    return block;
}

void* from_system(size_t size) { return with_large_pages(std::malloc(size)); }

bool is_small([[maybe_unused]] size_t size) {
#ifdef FENLOW_SYSTEM_HEAP_ONLY
    return false;
#else
    return size <= largest;
#endif
}

}  // namespace

void* take(size_t size) {
    if (!is_small(size)) {
        void* large = from_system(size);
        count(int64_t(size));
        return large;
    }
    const size_t kind = kind_of(size);
    share* s = own.current[kind];
    void* block = s ? s->cut(size_of(kind)) : nullptr;
    return block ? block : restock(kind);
}

void give_back(void* block, size_t size) noexcept {
    if (!block) return;
    if (!is_small(size)) {
        count(-int64_t(size));
        return std::free(block);
    }
    const size_t kind = kind_of(size);
    assert(was_cut(block, kind));  // or a handle has let go of an object that nobody made by new
#ifndef NDEBUG
    std::memset(block, 0xA5, size_of(kind));  // whoever still uses it fails at once
#endif
    auto* freed = static_cast<free_block*>(block);
    auto* s = reinterpret_cast<share*>(reinterpret_cast<uintptr_t>(block) & ~(share_size - 1));
    own_blocks& mine = own;
    if (s->owner != &mine) return common().put(kind, freed);
    freed->next = std::exchange(s->free, freed);
    if (!--s->used) return put_aside(kind, s);
    if (!s->is_listed && s != mine.current[kind]) mine.list(kind, s);
}

void* resize(void* block, size_t old_size, size_t size) {
    if (!is_small(old_size) && !is_small(size)) {
        // The system moves large ones by giving their pages another address.
        void* moved = with_large_pages(std::realloc(block, size));
        count(int64_t(size) - int64_t(block ? old_size : 0));
        return moved;
    }
    void* fresh = take(size);
    if (block) std::memcpy(fresh, block, std::min(old_size, size));
    give_back(block, old_size);
    return fresh;
}

namespace {

class rooms final : public std::pmr::memory_resource {
    static size_t shares_for(size_t size) { return (size + share_size - 1) / share_size; }

    void* do_allocate(size_t size, size_t) override {
        return size <= large_page ? common().take_room(shares_for(size)) : from_system(size);
    }
    void do_deallocate(void* room, size_t size, size_t) override {
        if (size > large_page) return std::free(room);
        for (size_t i = 0; i < shares_for(size); ++i)
            common().put_share(reinterpret_cast<share*>(static_cast<char*>(room) + i * share_size));
    }
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

}  // namespace

}  // namespace tool::small_blocks

size_t tool::taken_memory() {
    return size_t(std::max<int64_t>(small_blocks::bytes_taken.load(std::memory_order_relaxed), 0));
}

void tool::return_unfilled_pages() { small_blocks::common().return_rest(); }

void tool::count_memory(int64_t bytes) { small_blocks::count(bytes); }

std::pmr::memory_resource& tool::rooms_in_large_pages() {
    static small_blocks::rooms all;
    return all;
}

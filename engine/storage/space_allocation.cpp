// Which parts of the file are free. A bitmap says so, a bit for each 32 bytes and a page for each mebibyte. Its pages
// are objects, too: the first change in a transaction moves them, which takes space itself.
#include "storage/database.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace storage {

namespace {

constexpr uint32_t quanta_per_page = 8 * page_size;        // of the bitmap
constexpr uint32_t described = quanta_per_page * quantum;  // by a page of the bitmap
constexpr uint32_t most_pages = 4095;                      // places have 32 bits

// Where so many free quanta lie in a row within the word, or 64.
int find_run(uint64_t used, uint32_t wanted) {
    if (wanted >= 64) return 64;
    uint64_t free = ~used;
    for (uint32_t left = wanted; left > 1;) {
        const uint32_t step = left / 2;
        free &= free >> step;
        left -= step;
    }
    return std::countr_zero(free);
}

}  // namespace

// The rest is for what the database needs itself: new copies of what changes, of the index and of the bitmap.
void dbEngine::check_room(size_t more) const {
    constexpr size_t room = size_t(most_pages) * described / 32 * 31;
    if (used_space() + more > room) throw dbException(dbException::no_space, "Out of memory");
}

uint32_t dbEngine::allocate(size_t size) {
    const auto wanted = uint32_t(std::min<size_t>(quanta(size), UINT32_MAX));
    const uint32_t step = size % page_size == 0 ? quanta_of_a_page : 1;
    std::optional<uint32_t> start;
    // Before a page of the bitmap is marked it may have to move, and that may take the very place that was found.
    while (!(start = find_free(wanted, step)) || own_bitmap_pages(*start, wanted)) {
        if (!start) extend_bitmap(wanted);
    }
    mark(*start, wanted, true);
    return *start * quantum;
}

void dbEngine::free_space(uint32_t place, uint32_t size) {
    own_bitmap_pages(place / quantum, quanta(size));
    mark(place / quantum, quanta(size), false);
    cache_->forget_changes(place, size);
}

// What is committed becomes free with the next commit, which then takes no space any more.
void dbEngine::prepare_free(uint32_t place, uint32_t size) { own_bitmap_pages(place / quantum, quanta(size)); }

// ---- The search

// The first free run of that length that begins at a multiple of the step.
std::optional<uint32_t> dbEngine::find_free(uint32_t wanted, uint32_t step) {
    // For each page, a length that it has shown not to have. What it could offer together with the next page is found
    // when both are searched, so that these hold until something in one of the two becomes free.
    std::vector<uint16_t>& missing = missing_runs_[step > 1];
    const uint32_t pages = std::min(working().bitmap_end - first_bitmap, most_pages);
    missing.resize(pages, UINT16_MAX);
    const bool can_skip = wanted <= quanta_per_page;
    uint32_t run = 0;  // of free quanta, up to here
    for (uint32_t p = 0; p < pages; ++p) {
        if (can_skip && missing[p] <= wanted - run) {
            run = 0;
            continue;
        }
        const dbPageCache::page bitmap = cache_->read(place_of(entry(first_bitmap + p)));
        for (uint32_t at = 0; at < quanta_per_page; at += 64) {
            uint64_t used;
            std::memcpy(&used, bitmap.data() + at / 8, sizeof used);
            const uint32_t here = p * quanta_per_page + at;
            if (used == 0) {
                if (run > 0 || here % step == 0) run += 64;
                if (run >= wanted) return here + 64 - run;
            } else if (step > 1) {
                run = 0;
            } else {
                if (run + uint32_t(std::countr_zero(used)) >= wanted) return here - run;
                if (const int found = find_run(used, wanted); found < 64) return here + uint32_t(found);
                run = uint32_t(std::countl_zero(used));
            }
        }
        if (can_skip) missing[p] = uint16_t(std::min<uint32_t>(missing[p], wanted));
    }
    return {};
}

// ---- Pages of the bitmap

// Moves those that describe these quanta and are still as committed. Answers whether there were any.
bool dbEngine::own_bitmap_pages(uint32_t first, uint32_t count) {
    bool has_moved = false;
    for (uint32_t p = first / quanta_per_page; p <= (first + count - 1) / quanta_per_page; ++p)
        has_moved |= own_bitmap_page(p);
    return has_moved;
}

bool dbEngine::own_bitmap_page(uint32_t number) {
    const oid which = first_bitmap + number;
    if (is_ours(which)) return false;
    const uint32_t old = place_of(entry(which));
    std::optional<uint32_t> start;
    for (;;) {
        start = find_free(quanta_of_a_page, quanta_of_a_page);
        if (!start)
            extend_bitmap(quanta_of_a_page);
        else if (const uint32_t home = *start / quanta_per_page; home == number || !own_bitmap_page(home))
            break;
        // Making room for this page may have moved it: from then on it is the new one that counts.
        if (is_ours(which)) return true;
    }
    const change guard(*this);
    cache_->copy(*start * quantum, old, page_size);
    set_entry(which, *start * quantum + is_page);  // first: the mark may belong into this very page
    mark(*start, quanta_of_a_page, true);
    prepare_free(old, page_size);
    return true;
}

void dbEngine::mark(uint32_t first, uint32_t count, bool is_used) {
    const uint32_t start = first, end = first + count;
    if (is_used) {
        working().file_size = std::max(working().file_size, end * quantum);
    } else {
        for (auto& missing : missing_runs_) {
            for (uint32_t p = std::max(first / quanta_per_page, 1u) - 1;
                 p < missing.size() && p * quanta_per_page < end; ++p)
                missing[p] = UINT16_MAX;
        }
    }
    while (first < end) {
        const uint32_t p = first / quanta_per_page, stop = std::min(end, (p + 1) * quanta_per_page);
        tool::byte* bits = cache_->change(place_of(entry(first_bitmap + p))).data();
        for (; first < stop; first += 8 - first % 8) {
            const uint32_t in_byte = std::min(stop - first, 8 - first % 8);
            const auto mask = tool::byte(((1u << in_byte) - 1) << first % 8);
            tool::byte& byte = bits[first % quanta_per_page / 8];
            used_quanta_ -= size_t(std::popcount(byte));
            byte = tool::byte(is_used ? byte | mask : byte & ~mask);
            used_quanta_ += size_t(std::popcount(byte));
        }
    }
    for (auto kept = shared_.lower_bound(start); !is_used && kept != shared_.end() && *kept < end; ++kept)
        mark(*kept, 1, true);
}

bool dbEngine::is_marked(uint32_t number) const {
    const dbPageCache::page bitmap = cache_->read(place_of(entry(first_bitmap + number / quanta_per_page)));
    return bitmap.data()[number % quanta_per_page / 8] >> number % 8 & 1;
}

// New pages describe the mebibytes behind the last one, and lie at their start.
void dbEngine::extend_bitmap(uint32_t wanted) {
    const uint32_t known = working().bitmap_end - first_bitmap;
    const uint32_t more = (wanted - 1) / (quanta_per_page - quanta_of_a_page) + 1;
    if (known + uint64_t(more) > most_pages) throw dbException(dbException::no_space, "Out of memory");
    const uint32_t start = known * described;
    const change guard(*this);
    for (uint32_t p = 0; p < more; ++p) {
        const uint32_t place = start + p * page_size;
        std::memset(cache_->change(place).data(), 0, page_size);
        set_entry(first_bitmap + known + p, place + is_page);
    }
    working().bitmap_end += more;
    mark(start / quantum, more * quanta_of_a_page, true);
}

}  // namespace storage

// Whether the bitmap knows of all that lies in the file. What it doesn't know of would be overwritten.
#include "storage/database.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace storage {

namespace {

// As the bitmap's pages have it.
class used_space {
public:
    explicit used_space(uint32_t pages) : bits_(size_t(pages) * page_size) {}

    void add(uint32_t place, size_t size) {
        const size_t end = std::min(place / quantum + quanta(size), bits_.size() * 8);
        for (size_t q = place / quantum; q < end; ++q) bits_[q / 8] |= tool::byte(1 << q % 8);
    }
    const tool::byte* page(uint32_t number) const { return bits_.data() + size_t(number) * page_size; }

private:
    std::vector<tool::byte> bits_;
};

}  // namespace

uint32_t dbEngine::mend_bitmap() {
    const uint32_t pages = working().bitmap_end - first_bitmap;
    used_space used(pages);
    used.add(0, page_size);
    used.add(working().index, size_t(working().index_size) * 4);
    used.add(working().shadow_index, size_t(working().shadow_index_size) * 4);
    for (oid o = first_bitmap; o < working().index_used; ++o) {
        const uint32_t e = entry(o);
        if (e == 0 || e & is_free) continue;
        if (const auto size = find_size(e)) used.add(place_of(e), *size);
    }

    uint32_t missing = 0;
    for (uint32_t p = 0; p < pages; ++p) {
        const uint32_t place = place_of(entry(first_bitmap + p));
        const tool::byte* const wanted = used.page(p);
        const dbPageCache::page marked = cache_->read(place);
        uint32_t missing_here = 0;
        for (uint32_t i = 0; i < page_size; ++i)
            missing_here += uint32_t(std::popcount(unsigned(wanted[i] & ~marked.data()[i])));
        if (missing_here == 0) continue;
        // In its place, though it is committed: it can't get worse, and a new place can't be found without it.
        tool::byte* const mended = cache_->change(place).data();
        for (uint32_t i = 0; i < page_size; ++i) mended[i] |= wanted[i];
        missing += missing_here;
    }
    return missing;
}

}  // namespace storage

// Whether all that the index names is in the file, and the bitmap knows of it. What that doesn't know of would be
// overwritten.
#include "storage/database.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace storage {

namespace {

// As the bitmap's pages have it.
class space_map {
public:
    explicit space_map(uint32_t pages) : bits_(size_t(pages) * page_size) {}

    void add(uint32_t place, size_t size) {
        const size_t end = std::min(place / quantum + quanta(size), bits_.size() * 8);
        for (size_t q = place / quantum; q < end; ++q) {
            const auto bit = tool::byte(1 << q % 8);
            if (bits_[q / 8] & bit) shared.insert(uint32_t(q));
            bits_[q / 8] |= bit;
        }
    }
    const tool::byte* page(uint32_t number) const { return bits_.data() + size_t(number) * page_size; }

    std::set<uint32_t> shared;  // what was added twice

private:
    std::vector<tool::byte> bits_;
};

}  // namespace

// The file has whole pages. The object that begins last also ends last.
bool dbEngine::lacks_end() const {
    const auto has_page_of = [&](uint32_t place) {
        tool::byte page[page_size];
        return file_->read_page(place / page_size * page_size, page) == int(page_size);
    };
    if (!has_page_of(committed().index + committed().index_used * 4 - 1)) return true;
    uint32_t last = 0;
    for (oid o = first_bitmap; o < committed().index_used; ++o) {
        const uint32_t e = entry(committed(), o);
        if (!(e & is_free) && place_of(e) < committed().file_size) last = std::max(last, e);
    }
    return !has_page_of(last) || !has_page_of(place_of(last) + find_size(last).value_or(1) - 1);
}

uint32_t dbEngine::mend_bitmap() {
    const uint32_t pages = working().bitmap_end - first_bitmap;
    space_map used(pages);
    used.add(0, page_size);
    used.add(working().index, size_t(working().index_size) * 4);
    used.add(working().shadow_index, size_t(working().shadow_index_size) * 4);
    for (oid o = first_bitmap; o < working().index_used; ++o) {
        const uint32_t e = entry(o);
        if (const auto size = e == 0 || e & is_free ? std::nullopt : find_size(e)) used.add(place_of(e), *size);
    }
    shared_ = std::move(used.shared);

    uint32_t missing = 0;
    used_quanta_ = 0;
    for (uint32_t p = 0; p < pages; ++p) {
        const uint32_t place = place_of(entry(first_bitmap + p));
        const tool::byte* const wanted = used.page(p);
        const dbPageCache::page marked = cache_->read(place);
        uint32_t missing_here = 0;
        for (uint32_t i = 0; i < page_size; ++i) {
            const tool::byte known = marked.data()[i];
            missing_here += uint32_t(std::popcount(unsigned(wanted[i] & ~known)));
            used_quanta_ += uint32_t(std::popcount(unsigned(wanted[i] | known)));
        }
        if (missing_here == 0) continue;
        // In its place, though it is committed: it can't get worse, and a new place can't be found without it.
        tool::byte* const mended = cache_->change(place).data();
        for (uint32_t i = 0; i < page_size; ++i) mended[i] |= wanted[i];
        missing += missing_here;
    }
    return missing;
}

}  // namespace storage

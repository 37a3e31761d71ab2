// How the working state becomes the committed one.
#include "storage/database.h"

namespace storage {

void dbEngine::commit() {
    if (file_->refuses_writing()) mark_modified();  // says why nothing is written
    if (!is_modified_) return;
    const change guard(*this);
    const bool has_grown = committed().index_size < working().index_size;
    if (has_grown) {
        working().shadow_index = allocate(size_t(working().index_size) * 4);
        working().shadow_index_size = working().index_size;
        free_space(committed().index, committed().index_size * 4);
    }
    free_obsolete();
    save_header("Failed to write header");
    cache_->flush();
    header_.current_root = 1 - header_.current_root;
    save_header("Failed to flush changes to the disk");  // from here on the new state counts
    if (!file_->flush()) throw dbException(dbException::input_output, "Failed to flush changes to the disk");
    renew_working_root(has_grown);
    is_modified_ = false;
}

// What has moved or gone leaves its committed copy behind.
void dbEngine::free_obsolete() {
    for (const uint32_t page : changed_index_pages_) {
        const oid end = std::min((page + 1) * entries_per_page, committed().index_used);
        for (oid o = page * entries_per_page; o < end; ++o) {
            const uint32_t before = entry(committed(), o), now = entry(o);
            if (before == 0 || before & is_free || (place_of(before) == place_of(now) && !(now & is_free))) continue;
            free_space(place_of(before), size_of(before));
        }
    }
}

void dbEngine::renew_working_root(bool has_grown) {
    const root_record& good = committed();
    const uint32_t old_index = working().index;
    working() = good;
    working().index = has_grown ? good.shadow_index : old_index;
    working().shadow_index = good.index;
    if (has_grown) {
        cache_->copy(working().index, good.index, size_t(good.index_used) * 4);
    } else {
        for (const uint32_t page : changed_index_pages_)
            cache_->copy(working().index + page * page_size, good.index + page * page_size, page_size);
    }
    changed_index_pages_.clear();
}

}  // namespace storage

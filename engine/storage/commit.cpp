// How the working state becomes the committed one.
#include "storage/database.h"

namespace storage {

// Up to the second header, the committed state is whole: what couldn't be written can be tried again, with all that has
// changed since.
void dbEngine::commit() {
    if (file_->refuses_writing()) mark_modified();  // says why nothing is written
    if (!is_modified_) return;
    if (!file_->is_in_place())
        throw dbException(dbException::input_output, "The database file was removed, or replaced by another one");
    const bool has_grown = committed().index_size < working().index_size;
    const std::vector<run> obsolete = begin_commit(has_grown);
    try {
        write_header(header_, "Failed to write header");
        cache_->flush();
        file_header next = header_;
        next.current_root = 1 - next.current_root;
        write_header(next, "Failed to flush changes to the disk");  // from here on the new state counts
        if (!file_->flush()) dbFile::fail("Failed to flush changes to the disk");
        header_ = next;
    } catch (const dbException&) {
        take_back(obsolete, has_grown);
        throw;
    }
    const change guard(*this);
    renew_working_root(has_grown);
    is_modified_ = false;
}

bool dbEngine::can_commit() const { return is_writable_ && !file_->refuses_writing() && file_->is_in_place(); }

// Gives free what the new state doesn't need. Nothing takes that space before the new state counts.
std::vector<dbEngine::run> dbEngine::begin_commit(bool has_grown) {
    const change guard(*this);
    if (has_grown) {
        working().shadow_index = allocate(size_t(working().index_size) * 4);
        working().shadow_index_size = working().index_size;
    }
    std::vector<run> obsolete;
    const auto moves_bitmap = [&](const run& r) { return own_bitmap_pages(r.place / quantum, quanta(r.size)); };
    do {
        obsolete = find_obsolete();
        if (has_grown) obsolete.push_back({committed().index, committed().index_size * 4});
    } while (std::ranges::count_if(obsolete, moves_bitmap) > 0);
    for (const run& r : obsolete) mark(r.place / quantum, quanta(r.size), false);
    return obsolete;
}

void dbEngine::take_back(const std::vector<run>& obsolete, bool has_grown) {
    if (file_->refuses_writing()) return;
    const change guard(*this);
    for (const run& r : obsolete) mark(r.place / quantum, quanta(r.size), true);
    if (!has_grown) return;
    free_space(working().shadow_index, working().shadow_index_size * 4);
    working().shadow_index = committed().index;
    working().shadow_index_size = committed().index_size;
}

// What has moved or gone leaves its committed copy behind.
std::vector<dbEngine::run> dbEngine::find_obsolete() const {
    std::vector<run> found;
    for (const uint32_t page : changed_index_pages_) {
        const oid end = std::min((page + 1) * entries_per_page, committed().index_used);
        for (oid o = page * entries_per_page; o < end; ++o) {
            const uint32_t before = entry(committed(), o), now = entry(o);
            if (before == 0 || before & is_free || (place_of(before) == place_of(now) && !(now & is_free))) continue;
            if (const auto size = find_size(before)) found.push_back({place_of(before), *size});
        }
    }
    return found;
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

// Where each object lies, and what changes when it moves.
#include "storage/database.h"

#include <algorithm>
#include <cstring>

namespace storage {

namespace {

[[noreturn]] void refuse() { throw dbException(dbException::damaged, "Bad object descriptor"); }

}  // namespace

// What lies within one page is used right in the cache's page; what crosses into the next is put
// together in copy_.
record::record(dbPageCache& cache, uint32_t place, uint32_t size) : start_(place % page_size), size_(size) {
    if (start_ + size <= page_size) {
        page_ = cache.read(place);
        return;
    }
    copy_.resize(size);
    cache.read(place, copy_.data(), size);
}

// ---- Entries

uint32_t dbEngine::entry(const root_record& root, oid o) const {
    uint32_t found;
    // The offset comes from `o` alone, so the index has to begin at a multiple of page_size.
    std::memcpy(&found, cache_->read(root.index + 4 * o).data() + 4 * o % page_size, sizeof found);
    return found;
}

// The page is noted, or the other index would stay behind after the commit.
void dbEngine::set_entry(oid o, uint32_t entry) {
    std::memcpy(cache_->change(working().index + 4 * o).data() + 4 * o % page_size, &entry, sizeof entry);
    changed_index_pages_.insert(o / entries_per_page);
}

// Tells whether the place of an object may be overwritten: it's new, had no place at the last
// commit, or has moved since. If the place is still the committed one, a write there would damage
// that state.
bool dbEngine::is_ours(oid o) const {
    if (o >= committed().index_used) return true;
    const uint32_t before = entry(committed(), o);
    return before == 0 || before & is_free || place_of(before) != place_of(entry(o));
}

// What a damaged file says must not lead to writes elsewhere.
std::optional<uint32_t> dbEngine::find_size(uint32_t entry) const {
    const uint32_t place = place_of(entry), end = std::max(header_.roots[0].file_size, header_.roots[1].file_size);
    uint32_t size = page_size;
    // An object has its size in its second word, a page has none. The place is checked before it
    // is read.
    if (!(entry & is_page) && place < end)
        std::memcpy(&size, cache_->read(place).data() + place % page_size + 4, sizeof size);
    // `place > end - size` can't wrap round, since size is at most `end` here. Adding could:
    // 4294967288 + 16 is 8 in 32 bits.
    if (entry & is_free || place < page_size || size < 8 || size > end || place > end - size) return {};
    return size;
}

uint32_t dbEngine::size_of(uint32_t entry) const {
    const std::optional<uint32_t> found = find_size(entry);
    if (!found) refuse();
    return *found;
}

void dbEngine::grow_index() {
    const uint32_t old = working().index, size = 4 * working().index_size;
    // Twice the old size in bytes: 1024 entries take 4096, and the new index gets 8192. The part
    // behind the copied entries needs no clearing, as new_oid sets an entry when it gives out its
    // number.
    const uint32_t place = allocate(2 * size);
    const change guard(*this);
    cache_->copy(place, old, size_t(working().index_used) * 4);
    working().index = place;
    working().index_size *= 2;
    free_space(old, size);
}

// ---- Objects

oid dbEngine::new_oid() {
    mark_modified();
    if (!working().free_list && working().index_used == working().index_size) grow_index();
    const change guard(*this);
    oid made = working().free_list;
    if (made) {
        // A number from a damaged list could belong to a living object, so it must be within the
        // index and marked as free.
        if (made >= working().index_used || !(entry(made) & is_free)) refuse();
        working().free_list = entry(made) / 8;
    } else {
        made = working().index_used++;
    }
    // With 0 the number is taken but has no place yet, and has() says false until something is
    // stored.
    set_entry(made, 0);
    return made;
}

bool dbEngine::has(oid o) const {
    if (o < first_object || o >= working().index_used) return false;
    const uint32_t e = entry(o);
    return e && !(e & (is_free | is_page));
}

record dbEngine::load(oid o) const {
    const uint32_t e = has(o) ? entry(o) : 0;
    const auto size = e ? find_size(e) : std::nullopt;
    // An object that is missing or can't be read gives an empty record instead of an exception,
    // unlike size_of.
    return size ? record(*cache_, place_of(e), *size) : record();
}

void dbEngine::store(oid o, tool::bytes content) {
    const uint32_t old = entry(o), size = old ? find_size(old).value_or(0) : 0;
    // An object is overwritten in place if it isn't committed there and its size in quanta stays
    // the same; otherwise it moves.
    const bool is_committed = old && !is_ours(o), moves = is_committed || quanta(size) != quanta(content.size());
    if (content.size() > size) check_room(content.size());
    mark_modified();
    // The last commit still refers to this place, so it goes to prepare_free and not to
    // free_space.
    if (moves && is_committed && size) prepare_free(place_of(old), size);
    const uint32_t place = moves ? allocate(content.size()) : place_of(old);
    const change guard(*this);
    if (moves) set_entry(o, place);
    // Freed after the new place was allocated, so the two can't overlap. An unreadable old size
    // counts as 0, and nothing is freed.
    if (moves && !is_committed && size) free_space(place_of(old), size);
    cache_->write(place, content);
}

void dbEngine::free(oid o) {
    const change guard(*this);
    // The place of what can't be read any more stays marked: nobody knows its size.
    const uint32_t old = entry(o);
    if (const auto size = old ? find_size(old) : std::nullopt)
        is_ours(o) ? free_space(place_of(old), *size) : prepare_free(place_of(old), *size);
    // Free numbers form a chain through their entries, the latest first: with 42 at its head, this
    // entry becomes 42 * 8 + is_free, and new_oid gets 42 back by dividing by 8. 0 ends the chain.
    set_entry(o, working().free_list * 8 + is_free);
    working().free_list = o;
}

// ---- Pages

oid dbEngine::new_page() {
    const change guard(*this);
    const oid made = new_oid();
    const uint32_t place = allocate(page_size);
    // Zeros make it an index page without keys.
    std::memset(cache_->change(place).data(), 0, page_size);
    set_entry(made, place + is_page);
    return made;
}

dbPageCache::page dbEngine::read_page(oid o) const { return cache_->read(place_of(page_entry(o))); }

uint32_t dbEngine::page_entry(oid o) const {
    const uint32_t e = o >= first_object && o < working().index_used ? entry(o) : 0;
    if (!(e & is_page)) refuse();
    // Called for its exception when the page lies outside the file.
    size_of(e);
    return e;
}

dbPageCache::page dbEngine::change_page(oid o) {
    const change guard(*this);
    const uint32_t old = place_of(page_entry(o));
    // The first change after a commit moves the page to a copy, later ones work on that copy. The
    // number stays, so pages that refer to it needn't change, but a page read earlier may still
    // show the old place.
    if (!is_ours(o)) {
        prepare_free(old, page_size);
        const uint32_t place = allocate(page_size);
        cache_->copy(place, old, page_size);
        set_entry(o, place + is_page);
    }
    return cache_->change(place_of(entry(o)));
}

}  // namespace storage

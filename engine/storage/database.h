// dbEngine: objects in a file that shows the last commit, whenever the program stops.
//
// An object is a row of bytes, found by its number in an index. The file has that index twice, and two root records
// that say where they lie. What is committed never changes: the first change of an object since then moves it to free
// space, and only the other index, the working one, knows of it. A commit writes all that is new, and then the one word
// that says which of the two roots counts.
//
// A disk may lose pages, which then are zeros. The index of a closed file is there twice, what leads to many objects
// has spare copies, and the bitmap is made anew: no more is gone than the page held. One of those copies lies far from
// the end, where a file that was copied in part breaks off.
#pragma once

#include "storage/page_cache.h"

#include <optional>
#include <set>
#include <span>
#include <vector>

namespace storage {

using oid = uint32_t;  // the number of an object; 0 for none

// The file is given away in pieces of this size.
inline constexpr uint32_t quantum = 32;
inline constexpr uint32_t quanta_of_a_page = page_size / quantum;
constexpr size_t quanta(size_t size) { return (size + quantum - 1) / quantum; }

struct root_record {
    uint32_t file_size;
    uint32_t index, shadow_index;            // where they lie; the shadow is the other root's index
    uint32_t index_size, shadow_index_size;  // in entries
    uint32_t index_used;
    oid free_list, bitmap_end, root_object, class_list;
};

// At the start of the file, whose first page is never encrypted.
struct file_header {
    uint32_t current_root;  // the committed one
    uint32_t is_dirty;      // from the first change until the file is closed
    uint32_t is_initialised;
    root_record roots[2];
    tool::byte vector[8];  // of the cipher
};
static_assert(sizeof(file_header) == 100);

// The bytes of an object. They stay in the page cache, or are a copy when several pages share them.
class record {
public:
    record() = default;
    record(dbPageCache&, uint32_t place, uint32_t size);

    explicit operator bool() const { return size_ > 0; }
    tool::bytes content() const { return {copy_.empty() ? page_.data() + start_ : copy_.data(), size_}; }

private:
    dbPageCache::page page_;
    uint32_t start_ = 0, size_ = 0;
    std::vector<tool::byte> copy_;
};

// Belongs to the thread that uses it. All its members throw dbException when the file fails, which then is as it was
// after the last commit. A commit that the disk had no room for can be tried again; after a change that failed half
// way, or when the disk may have lost something, nothing more is written. What has no room in the file is refused
// (dbException::no_space), and changes nothing.
class dbEngine {
public:
    // An empty file becomes a database; any other that is none is left alone.
    dbEngine(std::unique_ptr<dbFile>, bool is_writable, int pages_in_memory = 1024);

    void commit();
    bool can_commit() const;  // though the last time the disk may have had no room
    // Commits, too; without it, what isn't committed is lost. Of what leads to others there will be spare copies.
    void close(std::span<const oid> leading = {});

    // ---- Objects. Their first two words are their class and their size.
    static constexpr oid descriptor_class = 1, index_class = 2, first_object = 4099;

    oid new_oid();
    bool has(oid) const;
    record load(oid) const;  // empty when there is no such object, or it can't be read any more
    void store(oid, tool::bytes content);
    void free(oid);  // also pages

    // ---- Pages: objects without a head
    oid new_page();
    dbPageCache::page read_page(oid) const;
    dbPageCache::page change_page(oid);

    // ---- What else a root keeps
    oid root_object() const { return working().root_object; }
    void set_root_object(oid);
    oid class_list() const { return working().class_list; }  // the latest descriptor
    void set_class_list(oid);
    oid end_of_objects() const { return working().index_used; }

    // Marks the space of all objects as used where that was lost, and answers how much it was. Writers begin with it.
    uint32_t mend_bitmap();
    size_t used_space() const { return used_quanta_ * quantum; }
    // Throws where a database can't grow by so much. What is in there can still change, and become less.
    void check_room(size_t more) const;

    // Of all indexes: who stands in the middle of one finds the place again after a change.
    uint64_t index_changes = 0;

    // Around several changes that only make sense together.
    class change {
    public:
        explicit change(dbEngine&);
        ~change();
        change(const change&) = delete;

    private:
        dbEngine& database_;
        const int exceptions_;
    };

private:
    enum entry_flag : uint32_t { is_page = 1, is_free = 4 };  // in files there may be a 2, too; it says nothing
    static constexpr uint32_t entries_per_page = page_size / 4;
    static constexpr oid first_bitmap = 3;  // the pages that say what is free come before all objects

    // ---- The header (database_header.cpp)
    root_record& working() { return header_.roots[1 - header_.current_root]; }
    const root_record& working() const { return header_.roots[1 - header_.current_root]; }
    const root_record& committed() const { return header_.roots[header_.current_root]; }
    void check_header() const;
    bool lacks_end() const;  // as a file that was copied in part
    void create();
    void match_indexes();
    void write_header(const file_header&, const char* failure);
    void mark_modified();

    // ---- What is there twice (spare_copy.cpp)
    std::vector<tool::byte> make_spare_copy(std::span<const oid> leading, bool has_index) const;
    void write_spare_copies(std::span<const oid> leading);
    bool write_spare_copy(uint32_t place, std::vector<tool::byte> copy);
    std::vector<tool::byte> read_spare_copy(uint32_t place, file_header&) const;
    bool find_lost_header();
    void mend_from_spare_copy();

    // ---- Where each object lies (object_index.cpp)
    static uint32_t place_of(uint32_t entry) { return entry & ~7u; }
    uint32_t entry(const root_record&, oid) const;
    uint32_t entry(oid o) const { return entry(working(), o); }
    void set_entry(oid, uint32_t);
    bool is_ours(oid) const;  // in space that this transaction took, so that it may change there
    std::optional<uint32_t> find_size(uint32_t entry) const;  // none when nothing can lie there
    uint32_t size_of(uint32_t entry) const;
    uint32_t page_entry(oid) const;
    void grow_index();

    // ---- Free space (space_allocation.cpp)
    uint32_t allocate(size_t size);
    void free_space(uint32_t place, uint32_t size);
    void prepare_free(uint32_t place, uint32_t size);
    std::optional<uint32_t> find_free(uint32_t quanta, uint32_t step);
    bool own_bitmap_pages(uint32_t first_quantum, uint32_t count);
    bool own_bitmap_page(uint32_t number);
    void mark(uint32_t first_quantum, uint32_t count, bool is_used);
    bool is_marked(uint32_t quantum_number) const;
    void extend_bitmap(uint32_t quanta);

    // ---- Free pages far from the end (early_room.cpp)
    uint32_t early_end() const { return committed().file_size / 4 * 3; }
    uint32_t find_early_room(uint32_t size);  // 0 for none
    uint32_t find_movable(uint32_t size) const;
    bool can_move(oid) const;
    void clear(uint32_t start, uint32_t size);

    // ---- The end of a transaction (commit.cpp)
    struct run {
        uint32_t place, size;
    };
    std::vector<run> begin_commit(bool index_has_grown);
    void take_back(const std::vector<run>& obsolete, bool index_has_grown);
    std::vector<run> find_obsolete() const;
    void renew_working_root(bool index_has_grown);

    const bool is_writable_;
    const int pages_in_memory_;
    bool is_modified_ = false;
    std::unique_ptr<dbFile> file_;
    file_header header_{};
    uint32_t early_copy_ = 0;  // where it lies while the file is closed
    mutable std::optional<dbPageCache> cache_;
    std::set<uint32_t> changed_index_pages_;
    std::vector<uint16_t> missing_runs_[2];  // see find_free
    size_t used_quanta_ = 0;
    std::set<uint32_t> shared_;  // quanta that two objects claim, in a damaged file: none of the two gives them free
};

}  // namespace storage

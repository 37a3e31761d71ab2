// Indexes: objects by a key, in the order of the keys.
#pragma once

#include "storage/index_pages.h"

namespace storage {

struct index_key {
    value_kind kind;
    tool::bytes content;
};

// No key: from the start, or to the end.
struct key_range {
    std::optional<index_key> from, till;
    bool with_from = true, with_till = true;
};

// Made for one call after the other. Wrong keys throw dbException with the reason `argument`, and change nothing.
class dbIndexTree {
public:
    static oid create(dbEngine&, value_kind keys, bool is_unique);
    dbIndexTree(dbEngine&, oid index);

    value_kind keys() const { return value_kind(head_.keys); }
    bool is_unique() const { return head_.is_unique; }
    size_t count() const;
    void check(const index_key&) const;

    // False when the index is unique and has the key already. Then, `replaces` gives its place to the new object.
    bool insert(const index_key&, oid object, bool replaces = false);
    // Without an object, the first one with this key; that is only for unique indexes. False when there is none.
    bool remove(const index_key&, oid object = 0);
    void clear();
    std::vector<oid> search(const key_range&) const;

    // Of all pages, the lower ones first: visit(oid, const index_page&, bool is_leaf).
    template <class Visit>
    void for_each_page(Visit&& visit) const {
        size_t most = database_.end_of_objects();  // in a damaged file, pages may lead in circles
        if (head_.height) walk(head_.root, head_.height, most, visit);
    }

private:
    friend class index_path;

    struct head {
        oid object_class;
        uint32_t size;
        oid root;
        uint32_t height;  // 1: the root is a leaf
        uint32_t keys, unused, is_unique;
    };
    // What a full page has given to a new one, which comes before it.
    struct half {
        std::vector<tool::byte> last_key;
        oid page;
    };

    [[noreturn]] static void refuse();
    void save_head();
    index_page view(const dbPageCache::page& p, uint32_t height) const { return {p.data(), keys(), height == 1}; }
    std::optional<half> insert(oid page, uint32_t height, tool::bytes key, oid object);
    std::optional<half> add(oid page, uint32_t height, int at, const index_item&);
    bool remove(oid page, uint32_t height, tool::bytes key, oid object);
    void fill(oid parent, uint32_t height, int child);
    void lower_root();

    template <class Visit>
    void walk(oid number, uint32_t height, size_t& most, Visit& visit) const {
        if (most-- == 0) refuse();
        const dbPageCache::page memory = database_.read_page(number);
        const index_page page = view(memory, height);
        for (int i = 0; height > 1 && i < page.item_count(); ++i) walk(page.item(i), height - 1, most, visit);
        visit(number, page, height == 1);
    }

    dbEngine& database_;
    const oid index_;
    head head_;
};

}  // namespace storage

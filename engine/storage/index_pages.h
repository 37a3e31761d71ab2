// One page of an index: keys in their order, each with the number of an object, or of a page further down.
#pragma once

#include "storage/stored_values.h"

#include <span>

namespace storage {

inline constexpr size_t longest_key = 2040;

// Below 0, 0 or above, like memcmp.
int compare_keys(value_kind, tool::bytes, tool::bytes);

struct index_item {
    tool::bytes key;
    oid item;
};

// Pages above the leaves have one more child than keys: each key is the last one that may lie below its child, and what
// is above all keys lies below the last child. Among the items, that one has no key.
class index_page {
public:
    // Throws dbException when the memory can't be such a page.
    index_page(tool::byte* memory, value_kind keys, bool is_leaf);

    int count() const { return int(word(0)); }  // of keys
    int item_count() const { return count() + !is_leaf_; }
    tool::bytes key(int) const;
    oid item(int) const;
    void set_item(int, oid);

    int lower_bound(tool::bytes key) const;  // the first item whose key isn't below it
    int upper_bound(tool::bytes key) const;  // the first item whose key is above it

    // These are false, and change nothing, when there is no room. The new keys must lie elsewhere.
    bool insert(int at, const index_item&);
    bool set_key(int, tool::bytes);
    bool assign(std::span<const index_item>);
    void remove(int at);

    bool is_underfull() const { return used() < room / 2; }
    // How many of these belong into the lower one of two pages. The last key of those then separates the two. `latest`
    // is the one that was added.
    size_t split(std::span<const index_item>, size_t latest) const;

private:
    friend class item_copy;

    static constexpr size_t head = 8, text_head = 8, room = page_size - head;

    uint32_t word(size_t place) const;
    void set_word(size_t place, uint32_t);
    size_t used() const;
    size_t used(std::span<const index_item>) const;
    size_t place_of_item(int) const;

    tool::byte* const memory_;
    const value_kind keys_;
    const size_t key_size_;  // 0 when each has its own
    const bool is_leaf_;
};

// The items of a page that is about to be written anew.
class item_copy {
public:
    explicit item_copy(const index_page&);
    item_copy(const item_copy&) = delete;

    std::vector<index_item> items;

private:
    tool::byte memory_[page_size];  // where their keys lie
};

}  // namespace storage

// Keyed containers. All keep their items in the order of insertion and answer indices into them.
#pragma once

#include "foundation/array.h"
#include "foundation/resource.h"
#include "foundation/text.h"

#include <mutex>

namespace tool {

// How a type of key is hashed. Keys that find nothing, as the undefined value, are only reached by index.
template <class K>
struct key_traits {
    static uint32_t hash(const K& key) {
        if constexpr (std::is_integral_v<K>)
            return sizeof(K) > 4 ? hash_uint64(uint64_t(key)) : hash_uint32(uint32_t(key));
        else
            return key.hash();
    }
    static bool is_searchable(const K&) { return true; }
};

// An open-addressed index of hashes into somebody's items; it grows with them.
class hash_index {
public:
    // The first entry with this hash that the test accepts, or −1.
    template <class Test>
    int find(uint32_t hash, Test&& test) const {
        if (slots_.is_empty()) return -1;
        for (uint32_t at = hash & mask();; at = (at + 1) & mask()) {
            const slot& s = slots_[int(at)];
            if (s.item == empty) return -1;
            if (s.hash == hash && s.item >= 0 && test(s.item)) return s.item;
        }
    }
    void add(uint32_t hash, int item);
    void clear() { slots_.release(), used_ = 0; }

private:
    static constexpr int empty = -1;
    struct slot {
        uint32_t hash = 0;
        int item = empty;
    };
    uint32_t mask() const { return uint32_t(slots_.size()) - 1; }

    array<slot> slots_;  // a power of two, at most three quarters full
    int used_ = 0;
};

// An ordered dictionary: searched item by item while it is small, by an index once it holds more than five.
template <class K, class V>
class dictionary {
public:
    struct item {
        K key{};
        V value{};
        friend bool operator==(const item&, const item&) = default;
    };

    int size() const { return items_.size(); }
    bool is_empty() const { return items_.is_empty(); }
    const item* begin() const { return items_.begin(); }
    const item* end() const { return items_.end(); }
    const item& at(int index) const { return items_.at(index); }
    V& value_at(int index) { return items_[index].value; }

    int get_index(const K& key) const {
        if (!key_traits<K>::is_searchable(key)) return -1;
        if (items_.size() > linear_limit)
            return index_.find(key_traits<K>::hash(key), [&](int i) { return items_[i].key == key; });
        for (int i = 0; i < items_.size(); ++i) {
            if (items_[i].key == key) return i;
        }
        return -1;
    }
    // The index of the key's item, which is appended with a default value when there is none.
    int get_or_add_index(const K& key) {
        int index = get_index(key);
        return index >= 0 ? index : push(key, V());
    }

    const V* find(const K& key) const {
        int index = get_index(key);
        return index < 0 ? nullptr : &items_[index].value;
    }
    V* find(const K& key) { return const_cast<V*>(std::as_const(*this).find(key)); }
    bool get(const K& key, V& out) const {
        const V* value = find(key);
        if (value) out = *value;
        return value;
    }
    V& operator[](const K& key) { return items_[get_or_add_index(key)].value; }
    void set(const K& key, V value) { (*this)[key] = std::move(value); }

    // Appends without a search, also a key that is there already.
    int push(K key, V value) {
        int index = items_.push({std::move(key), std::move(value)});
        if (items_.size() == linear_limit + 1)
            rebuild();
        else if (items_.size() > linear_limit)
            add_to_index(index);
        return index;
    }
    void remove_at(int index) {
        items_.remove(index);
        rebuild();
    }
    bool remove(const K& key) {
        int index = get_index(key);
        if (index >= 0) remove_at(index);
        return index >= 0;
    }
    template <class Test>
    int remove_if(Test&& test) {
        int removed = items_.remove_if(test);
        if (removed) rebuild();
        return removed;
    }
    void reserve(int count) { items_.reserve(count); }
    void clear() {
        items_.clear();
        index_.clear();
    }

private:
    static constexpr int linear_limit = 5;

    void add_to_index(int i) {
        if (key_traits<K>::is_searchable(items_[i].key)) index_.add(key_traits<K>::hash(items_[i].key), i);
    }
    void rebuild() {
        index_.clear();
        if (items_.size() <= linear_limit) return;
        for (int i = 0; i < items_.size(); ++i) add_to_index(i);
    }

    array<item> items_;
    hash_index index_;
};

// The registries' table; the same thing by now.
template <class K, class V>
using hash_table = dictionary<K, V>;

// Keeps one copy of each distinct text or value, for all threads. Interned items stay where they are.
template <class T>
class pool {
public:
    T intern(const T& key) {
        std::lock_guard guard(lock_);
        uint32_t hash = key_traits<T>::hash(key);
        int index = index_.find(hash, [&](int i) { return items_[i] == key; });
        if (index < 0) index_.add(hash, index = items_.push(key));
        return items_[index];
    }
    void clear() {
        std::lock_guard guard(lock_);
        items_.clear();
        index_.clear();
    }

private:
    std::mutex lock_;
    array<T> items_;
    hash_index index_;
};

// Shares equal objects, and drops those that only the pool holds. For one thread.
// T gives hash() and equals(const T&); once pooled, an object never changes.
template <class T>
class handle_pool {
public:
    // The pooled object equal to the prototype; on a miss a new one, copied from it.
    handle<const T> intern(const T& prototype) {
        uint32_t hash = prototype.hash();
        int index = index_.find(hash, [&](int i) { return items_[i]->equals(prototype); });
        if (index >= 0) return items_[index];
        handle<const T> fresh = new T(prototype);
        index_.add(hash, items_.push(fresh));
        return fresh;
    }
    // A purge costs as much as the pool is large, so it should come once that has doubled since the last one.
    bool wants_purge() const { return items_.size() > 2 * left_by_purge_ + 100; }
    // Answers what nobody else held.
    array<handle<const T>> purge() {
        array<handle<const T>> unused;
        items_.remove_if([&](const handle<const T>& item) {
            const bool goes = item->ref_count() == 1;
            if (goes) unused.push(item);
            return goes;
        });
        left_by_purge_ = items_.size();
        if (unused.is_empty()) return unused;
        index_.clear();
        for (int i = 0; i < items_.size(); ++i) index_.add(items_[i]->hash(), i);
        return unused;
    }
    void clear() {
        items_.clear();
        index_.clear();
    }
    slice<handle<const T>> items() const { return items_; }

private:
    array<handle<const T>> items_;
    hash_index index_;
    int left_by_purge_ = 0;
};

}  // namespace tool

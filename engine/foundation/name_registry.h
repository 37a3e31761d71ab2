// Names that have ids: built-in ones in a constant table, later ones in a table that only grows.
#pragma once

#include "foundation/dictionary.h"
#include "foundation/text.h"

#include <array>
#include <bit>
#include <shared_mutex>

namespace tool {

enum class name_case { exact, ignored };

// A hash index of constant names, made by the compiler. With the case ignored, the names are in lower case.
template <size_t Count, name_case Case = name_case::exact>
class name_index {
public:
    template <class NameOf>
    constexpr explicit name_index(NameOf&& name_of) {
        for (size_t i = 0; i < Count; ++i) {
            names_[i] = name_of(i);
            size_t at = hash(names_[i]);
            while (slots_[at]) at = (at + 1) % room;
            slots_[at] = uint16_t(i + 1);
        }
    }

    constexpr int find(std::string_view name) const {
        for (size_t at = hash(name); slots_[at]; at = (at + 1) % room) {
            if (equal(names_[slots_[at] - 1], name)) return slots_[at] - 1;
        }
        return -1;
    }
    constexpr std::string_view name(size_t i) const { return names_[i]; }

private:
    static constexpr size_t room = std::bit_ceil(Count * 4);

    static constexpr char fold(char c) { return Case == name_case::ignored && c >= 'A' && c <= 'Z' ? char(c + 32) : c; }
    static constexpr size_t hash(std::string_view name) {
        uint32_t h = 2166136261u;
        for (char c : name) h = (h ^ uint8_t(fold(c))) * 16777619u;
        return (h ^ h >> 15) % room;
    }
    static constexpr bool equal(std::string_view lower, std::string_view name) {
        return lower.size() == name.size() &&
               std::equal(lower.begin(), lower.end(), name.begin(), [](char a, char b) { return a == fold(b); });
    }

    std::array<std::string_view, Count> names_{};
    std::array<uint16_t, room> slots_{};
};

// Names met while the program runs. Any thread may ask and add; a page can't fill the memory with them.
class grown_names {
public:
    static constexpr int most = 1 << 20;

    int find(chars key) const {
        std::shared_lock guard(lock_);
        return index_of(key);
    }
    // The key finds the name, which is kept as it is written here. −1 when the table is full.
    int add(chars key, chars name) {
        if (int known = find(key); known >= 0) return known;
        std::unique_lock guard(lock_);
        int id = index_of(key);
        if (id >= 0 || names_.size() >= most) return id;
        id = names_.push({key, name});
        index_.add(hash_text(key), id);
        return id;
    }
    string name(int id) const {
        std::shared_lock guard(lock_);
        return names_.at(id).name;
    }

private:
    struct entry {
        string key, name;
    };
    int index_of(chars key) const {
        return index_.find(hash_text(key), [&](int i) { return names_[i].key == key; });
    }

    mutable std::shared_mutex lock_;
    array<entry> names_;
    hash_index index_;
};

}  // namespace tool

// Values as they lie in objects: a tag that says what follows, and how much.
#pragma once

#include "storage/database.h"

#include <cstring>

namespace storage {

enum class value_kind : uint8_t {
    object,  // the three that refer to others hold an oid
    array,
    index,
    boolean,
    integer,  // int32_t
    date,     // int64_t, in 100 ns since 1601
    real,     // double
    text,
    list,         // so many values follow
    map,          // so many pairs follow, a name and a value
    big_integer,  // int64_t
    bytes
};

constexpr bool is_reference(value_kind k) { return k <= value_kind::index; }

// What an object has in it: a list of values, or a map of names and values.
class dbObjectWriter {
public:
    template <class T>
    void add(value_kind kind, T fixed) {
        content_.push_back(tool::byte(kind));
        append({reinterpret_cast<const tool::byte*>(&fixed), sizeof fixed});
    }
    void add_text(tool::chars);  // UTF-8
    void add_bytes(tool::bytes);
    void add_null();

    size_t size() const { return content_.size(); }
    void shorten(size_t size) { content_.resize(size); }

    // All of it, as an object. Nothing can be added any more.
    tool::bytes finish(oid descriptor, value_kind list_or_map, uint32_t count);

private:
    static constexpr size_t longest_head = 13;

    void add_count(value_kind, size_t);
    void append(tool::bytes b) { content_.insert(content_.end(), b.begin(), b.end()); }

    std::vector<tool::byte> content_ = std::vector<tool::byte>(longest_head);
};

// Reads the values of an object in their row, those within lists and maps, too. Throws dbException when they go on
// behind its end.
class dbObjectReader {
public:
    explicit dbObjectReader(const record& r) : rest_(r.content().skip(8)) {}

    bool next();  // false at the end

    value_kind kind = {};
    uint32_t count = 0;   // of what follows
    tool::bytes content;  // of texts, bytes and fixed values
    template <class T>
    T as() const {
        T value;
        std::memcpy(&value, content.data(), sizeof value);
        return value;
    }

private:
    tool::bytes take(size_t size);

    tool::bytes rest_;
};

}  // namespace storage

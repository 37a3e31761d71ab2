#include "storage/stored_values.h"

#include <algorithm>

namespace storage {

namespace {

constexpr bool is_counted(value_kind k) {
    return k == value_kind::text || k == value_kind::list || k == value_kind::map || k == value_kind::bytes;
}

constexpr size_t fixed_size(value_kind k) {
    switch (k) {
        case value_kind::boolean: return 1;
        case value_kind::date:
        case value_kind::real:
        case value_kind::big_integer: return 8;
        default: return k <= value_kind::bytes ? 4 : 0;
    }
}

}  // namespace

// ---- Writing

// Up to 15, the count has room in the tag.
void dbObjectWriter::add_count(value_kind kind, size_t count) {
    if (count > 0 && count < 16)
        content_.push_back(tool::byte(count << 4 | size_t(kind)));
    else
        add(kind, uint32_t(count));
}

// No text at all means null, and one that begins with 0, 1 or 2 means bytes, UTF-8 or UTF-16.
void dbObjectWriter::add_text(tool::chars text) {
    const bool is_marked = text.is_empty() || tool::byte(text.front()) < 3;
    add_count(value_kind::text, text.size() + is_marked);
    if (is_marked) content_.push_back(1);
    append({reinterpret_cast<const tool::byte*>(text.data()), text.size()});
}

void dbObjectWriter::add_bytes(tool::bytes b) {
    add_count(b.is_empty() ? value_kind::text : value_kind::bytes, std::max<size_t>(b.size(), 1));
    if (b.is_empty()) content_.push_back(0);  // no bytes mean null, too
    append(b);
}

void dbObjectWriter::add_null() { add_count(value_kind::text, 0); }

tool::bytes dbObjectWriter::finish(oid descriptor, value_kind list_or_map, uint32_t count) {
    if (content_.size() > UINT32_MAX) throw dbException(dbException::no_space, "Out of memory");
    // The count is known now: the head goes right before the values, and what is left of its room before it.
    const bool is_short = count > 0 && count < 16;
    tool::byte* const start = content_.data() + (is_short ? 4 : 0);
    const auto size = uint32_t(content_.data() + content_.size() - start);
    std::memcpy(start, &descriptor, 4);
    std::memcpy(start + 4, &size, 4);
    start[8] = tool::byte((is_short ? count << 4 : 0) | uint32_t(list_or_map));
    if (!is_short) std::memcpy(start + 9, &count, 4);
    return {start, size};
}

// ---- Reading

bool dbObjectReader::next() {
    if (rest_.is_empty()) return false;
    const tool::byte tag = rest_.pop_front();
    kind = value_kind(tag & 15);
    if (!is_counted(kind)) {
        content = take(fixed_size(kind));
        return true;
    }
    count = tag >> 4;
    if (count == 0) {
        content = take(4);
        count = as<uint32_t>();
    }
    content = kind == value_kind::text || kind == value_kind::bytes ? take(count) : tool::bytes();
    return true;
}

tool::bytes dbObjectReader::take(size_t size) {
    if (size > rest_.size()) throw dbException(dbException::damaged, "Bad object descriptor");
    const tool::bytes taken(rest_.data(), size);
    rest_ = rest_.skip(size);
    return taken;
}

}  // namespace storage

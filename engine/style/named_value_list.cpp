/*
 * Keeps values by name in a plain array that is searched from the front, which suits a few
 * entries. Setting replaces an entry of the same name, so names stay unique, and a change drops
 * the cached hash, which hash() works out again when asked.
 */
#include "style/named_value_list.h"

namespace html {

const tool::value* named_value_list::find(int name) const {
    for (const item& i : items_) {
        if (i.name == name) return &i.value;
    }
    return nullptr;
}

bool named_value_list::set(int name, tool::value v) {
    const tool::value* held = find(name);
    if (held && *held == v) return false;
    if (held)
        const_cast<tool::value&>(*held) = std::move(v);
    else
        items_.push({name, std::move(v)});
    hash_ = 0;
    return true;
}

bool named_value_list::remove(int name) {
    const int count = items_.size();
    items_.remove_if([name](const item& i) { return i.name == name; });
    hash_ = 0;
    return items_.size() < count;
}

void named_value_list::merge(const named_value_list& other) {
    for (const item& i : other.items_) set(i.name, i.value);
}

// In any order: the same names and values make the same list.
uint32_t named_value_list::hash() const {
    if (hash_ || items_.is_empty()) return hash_;
    uint32_t h = uint32_t(items_.size());
    // A sum doesn't depend on the order. A result of 0 becomes 1, since 0 means not worked out.
    for (const item& i : items_) h += tool::hash_uint32(tool::hash_combine(uint32_t(i.name), i.value.hash()));
    return hash_ = h ? h : 1;
}

bool operator==(const named_value_list& a, const named_value_list& b) {
    // With equal sizes and unique names it is enough to find each item of a in b; the other
    // direction follows.
    if (a.items_.size() != b.items_.size() || a.hash() != b.hash()) return false;
    // Lists that are equal nearly always have the same order.
    for (int i = 0; i < a.items_.size(); ++i) {
        const named_value_list::item &own = a.items_[i], &opposite = b.items_[i];
        const tool::value* other = opposite.name == own.name ? &opposite.value : b.find(own.name);
        if (!other || !(*other == own.value)) return false;
    }
    return true;
}

}  // namespace html

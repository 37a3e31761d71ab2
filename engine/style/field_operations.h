// What each kind of style field means by "set", "equal" and "hash". style/computed_style.cpp goes through the lists of
// fields with these.
#pragma once

#include "graphics/image_filter.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"
#include "style/effects/gradient.h"
#include "style/effects/shadow.h"
#include "style/effects/transform.h"
#include "style/rare_style.h"
#include "style/style_bag.h"
#include "style/transition.h"

#include <bit>

namespace html::fields {

// ---- Set: a merge copies the field.
template <const tool::keyword_table& Table>
bool is_set(enum_v<Table> f) {
    return f.is_set();
}
inline bool is_set(int_v f) { return f.is_set(); }
inline bool is_set(count_v f) { return f.is_set(); }
inline bool is_set(float_v f) { return f.is_set(); }
inline bool is_set(opacity_v f) { return f.is_set(); }
inline bool is_set(color_v f) { return f.is_defined(); }
inline bool is_set(const size_v& f) { return f.is_defined(); }
inline bool is_set(const tool::value& f) { return f.is_defined(); }
inline bool is_set(const tool::string& f) { return !f.is_empty(); }
inline bool is_set(const tool::ustring& f) { return !f.is_empty(); }
inline bool is_set(const gool::image_ref& f) { return f.is_set(); }
inline bool is_set(const image_layers& f) { return !f.is_empty(); }
inline bool is_set(const easing& f) { return f.is_given(); }
inline bool is_set(tool::duration f) { return f.is_set(); }
template <class T>
bool is_set(const tool::handle<T>& f) {
    return bool(f);
}
template <class T>
bool is_set(const tool::weak_handle<T>& f) {
    return f.get();
}

// ---- Equal. What isn't set differs from 0, as it hashes apart.
template <const tool::keyword_table& Table>
bool equal(enum_v<Table> a, enum_v<Table> b) {
    return a.code() == b.code();
}
inline bool equal(int_v a, int_v b) { return int(a) == int(b); }
inline bool equal(count_v a, count_v b) { return int(a) == int(b); }
inline bool equal(float_v a, float_v b) { return a.raw() == b.raw(); }
inline bool equal(opacity_v a, opacity_v b) { return a.raw() == b.raw(); }
inline bool equal(color_v a, color_v b) { return a == b; }
inline bool equal(const size_v& a, const size_v& b) { return a == b; }
inline bool equal(const tool::value& a, const tool::value& b) { return a == b; }
inline bool equal(const tool::string& a, const tool::string& b) { return a == b; }
inline bool equal(const tool::ustring& a, const tool::ustring& b) { return a == b; }
inline bool equal(const gool::image_ref& a, const gool::image_ref& b) { return a == b; }
inline bool equal(const easing& a, const easing& b) { return a == b; }
inline bool equal(tool::duration a, tool::duration b) { return a == b; }
template <class T>
bool equal(const tool::weak_handle<T>& a, const tool::weak_handle<T>& b) {
    return a == b;
}
template <class T>
bool equal(const tool::handle<T>& a, const tool::handle<T>& b) {
    if (a == b) return true;
    if constexpr (requires { a->equals(*b); })
        return a && b && a->equals(*b);
    else
        return false;
}

// ---- Hash.
template <const tool::keyword_table& Table>
uint32_t hash(enum_v<Table> f) {
    return tool::hash_uint32(uint32_t(f.code()));
}
inline uint32_t hash(int_v f) { return tool::hash_uint32(uint32_t(int(f))); }
inline uint32_t hash(count_v f) { return tool::hash_uint32(uint32_t(int(f))); }
inline uint32_t hash(float_v f) { return tool::hash_uint32(std::bit_cast<uint32_t>(f.raw())); }
inline uint32_t hash(opacity_v f) { return tool::hash_uint32(uint32_t(f.raw())); }
inline uint32_t hash(color_v f) { return f.hash(); }
inline uint32_t hash(const size_v& f) { return f.hash(); }
inline uint32_t hash(const tool::value& f) { return f.hash(); }
inline uint32_t hash(const tool::string& f) { return f.hash(); }
inline uint32_t hash(const tool::ustring& f) { return f.hash(); }
inline uint32_t hash(const void* f) { return tool::hash_uint64(uint64_t(f)); }
inline uint32_t hash(const gool::image_ref& f) { return hash(&f.record()); }
inline uint32_t hash(const easing& f) { return f.hash(); }
inline uint32_t hash(tool::duration f) { return tool::hash_uint64(std::bit_cast<uint64_t>(f.seconds)); }
template <class T>
uint32_t hash(const tool::weak_handle<T>& f) {
    return hash(static_cast<const void*>(f.get()));
}
template <class T>
uint32_t hash(const tool::handle<T>& f) {
    if constexpr (requires { f->hash(); })
        return f ? f->hash() : 0;
    else
        return hash(static_cast<const void*>(f.get()));
}

// ---- Several at once.
template <class T, size_t N>
bool is_set(const std::array<T, N>& f) {
    return std::any_of(f.begin(), f.end(), [](const T& one) { return is_set(one); });
}
template <class T, size_t N>
bool equal(const std::array<T, N>& a, const std::array<T, N>& b) {
    return std::equal(a.begin(), a.end(), b.begin(), [](const T& x, const T& y) { return equal(x, y); });
}
template <class T, size_t N>
uint32_t hash(const std::array<T, N>& f) {
    uint32_t h = 0;
    for (const T& one : f) h = tool::hash_combine(h, hash(one));
    return h;
}

bool equal(const image_layer&, const image_layer&);
uint32_t hash(const image_layer&);
bool equal(const image_layers&, const image_layers&);
uint32_t hash(const image_layers&);
bool equal(const svg_paint_style&, const svg_paint_style&);
uint32_t hash(const svg_paint_style&);
bool equal(const grid_style&, const grid_style&);
uint32_t hash(const grid_style&);
bool equal(const animation_style&, const animation_style&);
uint32_t hash(const animation_style&);
bool equal(const interaction_style&, const interaction_style&);
uint32_t hash(const interaction_style&);
bool equal(const rare_box_style&, const rare_box_style&);
uint32_t hash(const rare_box_style&);
bool equal(const rare_text_style&, const rare_text_style&);
uint32_t hash(const rare_text_style&);

// A shared group is set when it has a block; its own fields are merged one by one.
template <class Group>
bool is_set(const shared_group<Group>& f) {
    return f.is_set();
}
template <class Group>
bool equal(const shared_group<Group>& a, const shared_group<Group>& b) {
    return a.is_same_block(b) || equal(*a, *b);
}
template <class Group>
uint32_t hash(const shared_group<Group>& f) {
    return hash(*f);
}

// ---- Merge: the source's field over the target's, where it is set.
template <class T>
void merge(T& to, const T& from) {
    if (is_set(from)) to = from;
}
template <class T, size_t N>
void merge(std::array<T, N>& to, const std::array<T, N>& from) {
    for (size_t i = 0; i < N; ++i) merge(to[i], from[i]);
}

}  // namespace html::fields

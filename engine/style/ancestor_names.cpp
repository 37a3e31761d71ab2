/*
 * Gathers hashed names into sets of 512 bits, upwards through parents and owners or downwards
 * through children. Both directions remember their results for one stamp, so a call of forget
 * makes them gather anew.
 */
#include "style/ancestor_names.h"

#include "dom/edited_text.h"
#include "dom/element_extras.h"

#include <unordered_map>
#include <utility>

namespace html {

void ancestor_names::add(const ancestor_names& other) {
    for (int i = 0; i < 8; ++i) words_[i] |= other.words_[i];
}

ancestor_names ancestor_names::of_alone(const element& e) {
    ancestor_names names;
    is_named(e, [&](uint32_t name) { return names.add(name), false; });
    return names;
}

const ancestor_names& ancestor_names::of(const element& e) {
    // Styles are resolved along the tree, so that the next question is nearly always about a recent element.
    struct recent {
        int uid = 0;
        unsigned stamp = 0;
        ancestor_names names;
    };
    constexpr int count = 64;
    static thread_local recent cache[count];

    // Uids 5 and 69 share slot 5, so the reference returned holds only until another element takes
    // the slot.
    recent& place = cache[e.uid() & (count - 1)];
    if (place.uid == e.uid() && place.stamp == stamp_) return place.names;
    ancestor_names names = above(e);
    names.add(of_alone(e));
    // Filled only now, since the walk through the ancestors may have used this same slot for one
    // of them.
    place = {e.uid(), stamp_, names};
    return place.names;
}

ancestor_names ancestor_names::above(const element& e) {
    ancestor_names names;
    const element* parent = e.pseudo_kind() ? e.owner() : e.parent();
    // Copied, because the next call of the same function may overwrite what it refers to.
    if (parent) names = of(*parent);
    if (const element* owner = e.extras_if_any() ? e.extras_if_any()->popup_owner.get() : nullptr)
        names.add(of(*owner));
    return names;
}

const ancestor_names& ancestor_names::below(const element& e) {
    static thread_local std::unordered_map<const element*, ancestor_names> known;
    static thread_local unsigned made_at = 0;
    if (std::exchange(made_at, stamp_) != stamp_) known.clear();
    if (const auto found = known.find(&e); found != known.end()) return found->second;
    ancestor_names names;
    e.note_content_dependency();
    for (const tool::handle<node>& child : e.children()) {
        const element* inner = child->as_element();
        if (!inner || is_edited_page(*inner)) continue;
        inner->note_content_dependency();
        names.add(of_alone(*inner));
        if (inner->has_children()) names.add(below(*inner));
    }
    // Inserted after the recursion has added the inner elements; references into an unordered_map
    // survive later insertions, until the next stamp clears it.
    return known.emplace(&e, names).first->second;
}

}  // namespace html

#include "style/ancestor_names.h"

#include "dom/element_extras.h"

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

    recent& place = cache[e.uid() & (count - 1)];
    if (place.uid == e.uid() && place.stamp == stamp_) return place.names;
    ancestor_names names = above(e);
    names.add(of_alone(e));
    place = {e.uid(), stamp_, names};
    return place.names;
}

ancestor_names ancestor_names::above(const element& e) {
    ancestor_names names;
    const element* parent = e.pseudo_kind() ? e.owner() : e.parent();
    if (parent) names = of(*parent);
    if (const element* owner = e.extras_if_any() ? e.extras_if_any()->popup_owner.get() : nullptr)
        names.add(of(*owner));
    return names;
}

}  // namespace html

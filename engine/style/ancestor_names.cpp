#include "style/ancestor_names.h"

#include "dom/element_extras.h"

namespace html {

void ancestor_names::add(const ancestor_names& other) {
    for (int i = 0; i < 8; ++i) words_[i] |= other.words_[i];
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
    names.add(hash_of_tag(e.tag));
    if (const attribute_item* id = e.attributes().find(attr::id)) names.add(hash_of_id(id->value));
    for (tool::wchars name : e.attributes().classes()) names.add(hash_of_class(name));
    place = {e.uid(), stamp_, names};
    return place.names;
}

ancestor_names ancestor_names::above(const element& e) {
    ancestor_names names;
    if (const element* parent = e.pseudo_kind() ? e.layout_parent() : e.parent()) names = of(*parent);
    if (const element* owner = e.extras_if_any() ? e.extras_if_any()->popup_owner.get() : nullptr) names.add(of(*owner));
    return names;
}

}  // namespace html

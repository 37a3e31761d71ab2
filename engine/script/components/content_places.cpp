/*
 * Keeps, for an owner, which piece of its content each child came from. A note exists only where
 * that differs from the plain order; places_in makes up the plain one otherwise.
 */
#include "script/components/content_places.h"

#include "script/components/virtual_nodes.h"
#include "script/dom/kept_values.h"
#include "script/dom/wrapper_cache.h"

namespace qjs {

// Of three pieces whose second shows nothing, the children have {0, 2}: not plain. With the last
// one empty they have {0, 1}, and only the count of 3 tells.
bool content_places::are_plain() const {
    for (size_t i = 0; i < of_children.size(); ++i) {
        if (of_children[i] != i) return false;
    }
    return count == of_children.size();
}

content_places places_in(const xcontext& c, const html::node& owner, int children) {
    content_places places;
    if (const content_places* known = keeper_of(c).places_in(owner)) {
        places = *known;
    } else {
        for (int i = 0; i < children; ++i) places.of_children.push_back(uint32_t(i));
        places.count = uint32_t(children);
    }
    places.of_children.resize(size_t(children), no_place);  // what scripts add comes last, mostly
    return places;
}

void note_places(const xcontext& c, html::node& owner, content_places places) {
    const bool are_plain = places.are_plain();
    if (are_plain && !keeper_of(c).places_in(owner)) return;
    const hvalue object = object_to_keep(c, owner);
    // Null takes back an earlier note once the places are plain again.
    keeper_of(c).note_places(owner, are_plain ? nullptr : std::make_shared<const content_places>(std::move(places)));
}

}  // namespace qjs

// What may stand where, whoever puts it there: markup, scripts, hosts or controls.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/fragment.h"
#include "dom/page_changes.h"

#include <algorithm>
#include <vector>

namespace html {

namespace {

// What stands in a template goes on in the element that holds it, and a printed page in the one that has it printed.
const element* around(const element& e) {
    if (const element* above = e.parent()) return above;
    if (e.is_fragment()) return static_cast<const document_fragment&>(e).holder();
    const view* shown_in = e.is_document() ? e.view() : nullptr;
    return shown_in ? shown_for(*shown_in) : nullptr;
}

// Who goes up from an element does so by the tree, by who lays out whom, or from popups to those who have opened them.
// No mix of these ways may come back to where it began: whoever is moved forgets its owner, and goes by the tree again.
bool is_above(const node& n, const element& e) {
    if (&n == &e) return true;
    const element* above = n.as_element();
    if (!above || !(above->has_children() || above->is_observed())) return false;
    std::vector<const element*> owners;
    size_t visited = 0;
    for (const element* from = &e; from; from = visited < owners.size() ? owners[visited++] : nullptr) {
        for (const element* at = from; at; at = around(*at)) {
            if (at == &n) return true;
            for (const element* owner : {at->owner(), at->is_fragment() ? nullptr : at->parent_in_view()}) {
                // Boxes that layout has made stand between an element and its parent.
                const bool is_aside = owner && owner != at->parent() && !(at->parent() && owner->is_made_for_layout());
                if (is_aside && std::ranges::find(owners, owner) == owners.end()) owners.push_back(owner);
            }
        }
    }
    return false;
}

int levels_of(const node& top) {
    const element* e = top.as_element();
    const document_fragment* content = e ? template_content(*e) : nullptr;
    int below = content ? levels_of(*content) : 0;
    for (const tool::handle<node>& child : top.children()) below = std::max(below, levels_of(*child));
    return below + 1;
}

}  // namespace

int element::nesting() const {
    int levels = 0;
    for (const element* e = around(*this); e; e = around(*e)) ++levels;
    return levels;
}

bool element::has_room_for(const node& moving) const {
    return !is_above(moving, *this) && nesting() + levels_of(moving) <= greatest_depth;
}

bool element::can_hold(const node& moving) const {
    const element* e = moving.as_element();
    if (!e) return true;  // a text adds no level, and holds nobody
    return !moving.is_document() && !e->is_made_for_layout() && has_room_for(moving);
}

bool element::can_own(const node& other) const {
    const element* inside = other.is_element() ? other.as_element() : other.parent();
    return !other.is_document() && !other.is_descendant_of(*this) && !(inside && is_above(*inside, *this));
}

}  // namespace html

/*
 * Finds elements by their place, id, tag or name, starting from one element. Texts and elements
 * share one child list, so the simple neighbour searches step over whatever is no element.
 * Counting and access by number use running counts instead, which number_children leaves in the
 * children and which hold for the first numbered_ of them. The searches by name go down first and
 * then outwards through the parents, in two passes with a stricter test first. The last functions
 * follow the items of the layout, or the owner of a popup, in place of the child list.
 */
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/element_walker.h"
#include "dom/writers.h"
#include "layout/layout_record.h"

namespace html {

element* element::first_element() const {
    for (const tool::handle<node>& child : child_list_) {
        if (element* e = child->as_element()) return e;
    }
    return nullptr;
}

element* element::last_element() const {
    // Counting down with the test before the step also copes with an empty list: 0 fails at once.
    for (int i = child_list_.size(); i-- > 0;) {
        if (element* e = child_list_[i]->as_element()) return e;
    }
    return nullptr;
}

element* element::next_element() const {
    int at = index();
    // An element without a parent, or one that its parent's list doesn't hold, has no neighbours.
    if (at < 0 || !parent()) return nullptr;
    for (const tool::handle<node>& child : parent()->children().skip(size_t(at + 1))) {
        if (element* e = child->as_element()) return e;
    }
    return nullptr;
}

element* element::prev_element() const {
    int at = index();
    if (at < 0 || !parent()) return nullptr;
    // The step comes before the access, so the search starts at the node just before this one and
    // ends after index 0.
    while (at-- > 0) {
        if (element* e = parent()->child_list_[at]->as_element()) return e;
    }
    return nullptr;
}

// Unlike first_element, this also returns texts, as long as they are more than space.
node* element::first_content_child() const {
    for (const tool::handle<node>& child : child_list_) {
        if (!child->is_space()) return child.get();
    }
    return nullptr;
}

node* element::last_content_child() const {
    for (int i = child_list_.size(); i-- > 0;) {
        if (!child_list_[i]->is_space()) return child_list_[i].get();
    }
    return nullptr;
}

// The running count of the last child gives the total. With a text, A, a text and B, B has one
// element before it and is one itself, which makes 2.
int element::element_count() const {
    if (child_list_.is_empty()) return 0;
    const node& last = *child_list_.back();
    // If the last child names another parent, the list counts as holding no elements of this one.
    if (last.parent() != this) return 0;
    number_children(&last);
    return last.elements_before_ + last.is_element();
}

// Counts from 0; a negative number or one past the last element gives null. Numbering grows in
// steps until it covers the wanted element, then a binary search picks it out.
element* element::element_at(int n) const {
    if (n < 0) return nullptr;
    // Only as far as it may stand: whoever takes the first one away, again and again, doesn't count all the others.
    for (int known = -1; known < numbered_ && numbered_ < child_list_.size();) {
        known = numbered_;
        const node* last = known ? child_list_[known - 1].get() : nullptr;
        const int elements = last ? last->elements_before_ + last->is_element() : 0;
        if (elements > n) break;
        // The wanted element still needs n - elements others before it, so this is the earliest
        // index where it can stand. For n = 1 in a text, A, a text and B, the first round numbers
        // up to index 1, which is A. The loop ends when enough elements are numbered, the list is
        // used up or a round adds nothing.
        number_children(child_list_[known + std::min(n - elements, child_list_.size() - 1 - known)].get());
    }
    // The test holds as long as at most n elements have been passed, the child itself included.
    // The first child that fails it is therefore the wanted element and never a text.
    const auto found =
        std::partition_point(child_list_.begin(), child_list_.begin() + numbered_,
                             [n](const tool::handle<node>& c) { return c->elements_before_ + c->is_element() <= n; });
    return found == child_list_.begin() + numbered_ ? nullptr : (*found)->as_element();
}

int element::get_element_index() const {
    // Numbers only as far as this element, not the whole list of the parent.
    if (const element* above = parent()) above->number_children(this);
    return elements_before_;
}

bool element::has_child_with_tag(int tag_id) const {
    return std::any_of(child_list_.begin(), child_list_.end(), [&](const tool::handle<node>& child) {
        const element* e = child->as_element();
        return e && e->tag == tag_id;
    });
}

// The order is before, the children, after, marker, shade. The generated content is left out,
// since it is a node and need not be an element.
tool::array<tool::handle<element>> element::children_with_generated() const {
    tool::array<tool::handle<element>> all;
    const css_content* made = generated();
    if (made && made->before) all.push(made->before);
    for (const tool::handle<node>& child : child_list_) {
        if (element* e = child->as_element()) all.push(tool::handle<element>(e));
    }
    if (made) {
        for (const tool::handle<element>& e : {made->after, made->marker, made->shade}) {
            if (e) all.push(e);
        }
    }
    return all;
}

element* element::find_by_id(tool::wchars id, bool include_self) const {
    auto has_it = [&](const element& e) { return e.get_attribute(attr::id) == id; };
    return include_self && has_it(*this) ? const_cast<element*>(this) : find_below(*this, has_it);
}

element* element::find_by_tag(int tag_id, bool include_self) const {
    auto has_it = [&](const element& e) { return e.tag == tag_id; };
    return include_self && has_it(*this) ? const_cast<element*>(this) : find_below(*this, has_it);
}

namespace {

// The nearest element that the test accepts, first below, then ever further outwards. A text that is edited names
// nothing outside of it, nor does anybody out there mean what it holds.
template <class Test>
element* find_outwards(const element& e, const element* exclude, Test&& test) {
    // The start is tested even if it is the excluded element; exclude only keeps the search from
    // entering a child again.
    if (test(e)) return const_cast<element*>(&e);
    // An editor is searched inside only if the search comes out of one of its own children.
    // Entered from elsewhere, it can match itself, but its content stays unseen.
    const bool holds_text = is_editor(e), is_from_text = holds_text && exclude && exclude->parent() == &e;
    for (const tool::handle<node>& child : e.children()) {
        if (holds_text && !is_from_text) break;
        const element* below = child->as_element();
        if (!below || below == exclude) continue;
        // Going down, it never comes back up.
        if (element* found = find_outwards(*below, below, test)) return found;
    }
    // A call that goes down passes the element as its own exclude, which makes this false. Going
    // outwards, the parent gets this element as exclude and so doesn't search it twice. A search
    // that began in an edited text ends at its editor.
    const bool leads_out = e.parent() && &e != exclude && !is_from_text;
    return leads_out ? find_outwards(*e.parent(), &e, test) : nullptr;
}

// Those that belong to the element come before those of a text that somebody has put near it.
template <class Test>
element* find_own_outwards(const element& e, const element* exclude, int attribute, Test&& test) {
    const auto is_own = [&](const element& one) { return test(one) && reaches(one, attribute, &e); };
    element* const own = find_outwards(e, exclude, is_own);
    // The second pass drops the question of reach, so a foreign match is taken only if no own one
    // exists anywhere on the way.
    return own ? own : find_outwards(e, exclude, test);
}

}  // namespace

element* element::find_for(tool::wchars name, const element* exclude) const {
    return find_own_outwards(*this, exclude, attr::for_, [&](const element& e) {
        // The attribute must be present, so an element without it can't match an empty name.
        return e.has_attribute(attr::for_) && e.get_attribute(attr::for_) == name;
    });
}

element* element::find_nearest_by_id(tool::wchars name, bool also_name, const element* exclude) const {
    return find_own_outwards(*this, exclude, attr::id, [&](const element& e) {
        // Id and name weigh the same: a nearer element with the name wins over a farther one with
        // the id.
        return e.get_attribute(attr::id) == name || (also_name && e.get_attribute(attr::name) == name);
    });
}

// Returns true as soon as a visit does, and skips the rest. Generated nodes come before the real
// children.
bool element::each_child(const std::function<bool(node&)>& visit) const {
    if (const css_content* made = generated()) {
        for (node* n : {static_cast<node*>(made->marker.get()), static_cast<node*>(made->shade.get()),
                        static_cast<node*>(made->after.get()), static_cast<node*>(made->before.get()),
                        static_cast<node*>(made->content.get())}) {
            if (n && visit(*n)) return true;
        }
    }
    // Whoever is visited may change the list.
    if (child_count() == 1) {
        // For a single child, one handle keeps it alive during its visit and saves copying the
        // list.
        tool::handle<node> only = child_list_[0];
        return visit(*only);
    }
    // The copy fixes who is visited: a child removed meanwhile still gets its turn, one added
    // doesn't.
    for (const tool::handle<node>& child : tool::array<tool::handle<node>>(children())) {
        if (visit(*child)) return true;
    }
    return false;
}

namespace {

element* find_in_layout(const element& e, int step, bool exposed_only) {
    const element* container = e.layout_parent();
    const int own = e.layout().item_index;
    // An item index below 0 means that the element has no place among the items of its container.
    if (!container || own < 0) return nullptr;
    const auto& items = container->layout().items;
    // Both bounds are checked because the step may be 1 or -1.
    for (int at = own + step; at >= 0 && at < items.size(); at += step) {
        if (!exposed_only || !items[at]->is_aria_hidden()) return items[at].get();
    }
    return nullptr;
}

}  // namespace

element* element::next_in_layout(bool exposed_only) const { return find_in_layout(*this, 1, exposed_only); }
element* element::prev_in_layout(bool exposed_only) const { return find_in_layout(*this, -1, exposed_only); }

// For a popup the way up leads to its owner first, which is also how writing_direction gets from a
// popup to the page around it.
element* element::parent_in_view() const {
    element* opener = extras_ ? extras_->popup_owner.get() : nullptr;
    return opener ? opener : style_parent();
}

}  // namespace html

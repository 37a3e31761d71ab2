#include "controls/editor/core/positions.h"

#include "controls/editor/core/text_actions.h"
#include "controls/editor/core/tree_actions.h"
#include "view/view.h"

namespace html::behavior {

int split_up_to(view& v, range_action& entry, const bookmark& at, element& top, kept_half kept) {
    tool::handle<node> n = at.node;
    int place = at.normalized().linear();
    while (n != &top) {
        const element* e = n->as_element();
        const int length = e ? e->child_count() : int(n->chars().length());
        const bool is_inside = place > 0 && place < length && !n->is_comment();
        if (is_inside && kept == kept_half::second)
            cut_off_start(v, entry, *n, place);
        else if (is_inside)
            split_node(v, entry, *n, place);
        place = n->index() + (place > 0 && !(is_inside && kept == kept_half::second));
        n = n->parent();
    }
    return place;
}

// ---- Joining

bool can_merge_nodes(const node& first, const node& second) {
    if (first.is_text() && second.is_text()) return true;
    const element *a = first.as_element(), *b = second.as_element();
    if (!a || !b || a->tag != b->tag || a->is_atomic() || a->tag == tag::br) return false;
    attribute_bag one = a->attributes();
    if (!b->has_attribute(attr::id)) one.remove(attr::id);
    return one == b->attributes();
}

bookmark merge_at_boundary(view& v, range_action& entry, element& parent, int index, bool caret_forward) {
    const int count = parent.child_count();
    const tool::handle<node> left = index > 0 && index <= count ? parent.children()[size_t(index - 1)] : nullptr;
    const tool::handle<node> right = index >= 0 && index < count ? parent.children()[size_t(index)] : nullptr;
    if (!left && !right) {
        const tool::handle<node> fresh = new text;
        insert_node(v, entry, parent, 0, fresh);
        return fresh->start_position();
    }
    if (!left) return first_place(*right);
    if (!right) return last_place(*left);
    if (!can_merge_nodes(*left, *right)) return caret_forward ? first_place(*right) : last_place(*left);
    const int seam = merge_nodes(v, entry, *left, *right);
    if (element* both = left->as_element()) return merge_at_boundary(v, entry, *both, seam, caret_forward);
    return delete_text_range(v, entry, static_cast<text&>(*left), seam, seam);
}

// ---- Edges

bool is_blank_element(const element& e) {
    return std::all_of(e.children().begin(), e.children().end(), [](const tool::handle<node>& child) {
        const element* inner = child->as_element();
        return inner ? inner->tag == tag::br : child->is_space();
    });
}

bookmark first_place(const node& n) {
    const node* at = &n;
    while (const element* e = at->as_element()) {
        if (e->is_atomic() || !e->child_count()) return e->position_in_parent(false);
        at = e->children().front().get();
    }
    return at->start_position();
}

bookmark last_place(const node& n) {
    const node* at = &n;
    while (const element* e = at->as_element()) {
        if (e->is_atomic() || !e->child_count()) return e->position_in_parent(true);
        at = e->children().back().get();
    }
    return at->end_position();
}

element* find_cell_within(const node& n, const element& root) {
    const node* at = &n;
    while (at && at != &root && !(at->as_element() && at->as_element()->is_table_cell())) at = at->parent();
    return at && at != &root ? const_cast<element*>(at->as_element()) : nullptr;
}

}  // namespace html::behavior

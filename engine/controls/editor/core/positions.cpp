/*
 * Turns positions in an edited tree into cuts and seams. split_up_to climbs from a position to an
 * element around it, halving the nodes it stands inside, and answers a child index there;
 * merge_at_boundary takes such an index and goes down again, merging what is alike on both sides.
 * Both record their changes in the given range_action. The remaining functions decide what counts
 * as blank and where a caret can stand at the edge of a node.
 */
#include "controls/editor/core/positions.h"

#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/text_actions.h"
#include "controls/editor/core/tree_actions.h"
#include "view/view.h"

namespace html::behavior {

// ---- Cuts

int split_up_to(view& v, range_action& entry, const bookmark& at, element& top, kept_half kept) {
    tool::handle<node> n = at.node;
    int place = at.normalized().linear();
    while (n && n != &top) {
        const element* e = n->as_element();
        const int length = e ? e->child_count() : int(n->chars().length());
        const bool is_inside = place > 0 && place < length && !n->is_comment();
        if (is_inside && kept == kept_half::second)
            cut_off_start(v, entry, *n, place);
        else if (is_inside)
            split_node(v, entry, *n, place);
        // The place one level up. Behind a kept first half, or a node passed at its end, it is the
        // index plus one; a kept second half has the cut-off part in front of it, so its own index
        // is the place. A text of 5 characters at index 2, cut at 3, gives 3 either way: 2 + 1, or
        // the index 3 that it has by then.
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
    const bool has_parts = holds_only_parts(parent);
    auto find = [&](int at, int step) -> node* {
        while (at >= 0 && at < parent.child_count() && has_parts && parent.children()[size_t(at)]->is_space())
            at += step;
        return at >= 0 && at < parent.child_count() ? parent.children()[size_t(at)].get() : nullptr;
    };
    const tool::handle<node> left = find(index - 1, -1), right = find(index, 1);
    if (!left && !right) {
        if (has_parts) return parent.start_position();
        const tool::handle<node> fresh = new text;
        insert_node(v, entry, parent, 0, fresh);
        return fresh->start_position();
    }
    if (!left) return first_place(*right);
    if (!right) return last_place(*left);
    if (!can_merge_nodes(*left, *right) || !stands_in_line(v, *left))
        return caret_forward ? first_place(*right) : last_place(*left);
    const int seam = merge_nodes(v, entry, *left, *right);
    if (element* both = left->as_element()) return merge_at_boundary(v, entry, *both, seam, caret_forward);
    // The range is empty, so nothing is deleted; the call turns the seam into a position, or into
    // the end of the text when the seam lies there.
    return delete_text_range(v, entry, static_cast<text&>(*left), seam, seam);
}

// ---- Edges

bool is_blank(tool::slice<tool::handle<node>> nodes) {
    return std::all_of(nodes.begin(), nodes.end(), [](const tool::handle<node>& n) { return n->is_space(); });
}

// Looks one level down: a child element other than a line break makes it not blank, even if that
// child holds nothing.
bool is_blank_element(const element& e) {
    return std::all_of(e.children().begin(), e.children().end(), [](const tool::handle<node>& child) {
        const element* inner = child->as_element();
        return inner ? inner->tag == tag::br : child->is_space();
    });
}

const node& innermost(const node& n, bool last) {
    const element* e = n.as_element();
    if (!e || e->is_atomic()) return n;
    const tool::slice<tool::handle<node>> held = e->children();
    for (size_t i = 0; i < held.length(); ++i) {
        const node& child = *held[last ? held.length() - 1 - i : i];
        // White space is passed over between parts; elsewhere the outermost child is taken, blank
        // or not.
        if (!child.is_space() || !holds_only_parts(*e)) return innermost(child, last);
    }
    return n;
}

bookmark first_place(const node& n) {
    const node& at = innermost(n, false);
    return at.is_element() ? at.position_in_parent(false) : at.start_position();
}

bookmark last_place(const node& n) {
    const node& at = innermost(n, true);
    return at.is_element() ? at.position_in_parent(true) : at.end_position();
}

element* find_cell_within(const node& n, const element& root) {
    // Starts with the node itself, so a cell finds itself; the root doesn't count, even when it is
    // a cell.
    const node* at = &n;
    while (at && at != &root && !(at->as_element() && at->as_element()->is_table_cell())) at = at->parent();
    return at && at != &root ? const_cast<element*>(at->as_element()) : nullptr;
}

}  // namespace html::behavior

/*
 * Puts inline elements around text or takes them off, for a selection and for text still to be
 * typed. For a selection, format_runs hands each run to wrap_range or span_remover. These cut the
 * tree at both ends of the range, change what lies between, and merge neighbours that are alike
 * with join_edges. For typing, pending_spans collects what to apply and remove, and
 * make_place_in_spans builds an empty text that has the right elements around it.
 */
#include "controls/editor/commands/span_formatting.h"

#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/positions.h"
#include "controls/editor/core/tree_actions.h"
#include "dom/element_walker.h"
#include "view/view.h"

namespace html::behavior {

// ---- What the next typed text gets

namespace {

bool shares_tag(const tool::array<int>& set, tool::slice<int> tags) {
    return std::any_of(tags.begin(), tags.end(), [&](int tag) { return set.contains(tag); });
}

}  // namespace

// False when nothing changes. A pending removal that names the tag is cancelled, its whole set at
// once, and the tag isn't added then.
bool pending_spans::apply(int tag) {
    if (applied.contains(tag)) return false;
    for (int i = removed.size(); i-- > 0;) {
        if (removed[i].contains(tag)) return removed.remove(i), true;
    }
    applied.push(tag);
    return true;
}

// The tags count as alternatives. With B applied, removing B or STRONG takes the B back; a second
// call finds none applied and notes the removal; a third answers false.
bool pending_spans::remove(tool::slice<int> tags) {
    for (const tool::array<int>& set : removed) {
        if (shares_tag(set, tags)) return false;
    }
    for (int tag : tags) {
        if (const int at = applied.to_slice().index_of(tag); at >= 0) return applied.remove(at), true;
    }
    removed.push(tool::array<int>(tags));
    return true;
}

// ---- Ranges

namespace {

// Neighbours that are alike become one. Answers the place of what lies between the two.
bookmark_range join_edges(view& v, range_action& entry, element& around, int from, const node* next) {
    const bookmark start = merge_at_boundary(v, entry, around, from, true);
    // Read after the first merge, which can change how many nodes stand before it. That is why a
    // node is passed in and not an index.
    const int to = next ? next->index() : around.child_count();
    return {start, merge_at_boundary(v, entry, around, to, false)};
}

class span_remover {
public:
    span_remover(view& v, range_action& entry, tool::slice<int> tags, const attribute_bag& attributes)
        : view_(v), entry_(entry), tags_(tags), attributes_(attributes) {}

    // Only what stands around the range is cut. Answers its new place; invalid when nothing had to change.
    bookmark_range remove(element& block, const bookmark_range& part) {
        tool::handle<element> around = node::common_ancestor(*part.start.node, *part.end.node);
        bool any = false;
        // The outermost match has to be parted too, so the cut is made in its parent. With "two"
        // selected in a B that holds "one two three", that is the P around it: the cut leaves
        // three Bs, and the middle one is unwrapped.
        for (element* e = around.get(); e != &block && e; e = e->parent()) {
            if (matches(*e)) around = e->parent(), any = true;
        }
        // Asked before the cut, so that a range without a match leaves the tree as it was.
        if (!any && !has_match(*around, part)) return {};
        const cut_range cut = cut_out(view_, entry_, part.start, part.end, *around);
        // Kept as a node, since stripping changes how many children the range has.
        const tool::handle<node> next = cut.to < around->child_count() ? around->children()[size_t(cut.to)] : nullptr;
        for (int i = cut.to; i-- > cut.from;) strip(*around->children()[size_t(i)]);
        return join_edges(view_, entry_, *around, cut.from, next.get());
    }

    // An attribute with an empty value asks only that it is there. Without attributes, the tag
    // alone decides.
    bool matches(const element& e) const {
        const auto items = attributes_.items();
        return tags_.contains(e.tag) && std::all_of(items.begin(), items.end(), [&](const attribute_item& a) {
                   return e.has_attribute(a.id) && (a.value.is_empty() || e.get_attribute(a.id) == a.value);
               });
    }

private:
    bool has_match(const element& around, const bookmark_range& part) const {
        element_walker walk(around);
        while (const element* e = walk.next()) {
            // Both comparisons are strict: an element that merely touches the range at its edge is
            // no match.
            if (matches(*e) && bookmark::compare(e->start_position(), part.end) < 0 &&
                bookmark::compare(e->end_position(), part.start) > 0)
                return true;
        }
        return false;
    }

    void strip(node& n) {
        element* e = n.as_element();
        if (!e) return;
        const tool::handle<element> keep(e);
        // Inner matches go first, from the last one on, as unwrapping puts their children into
        // this same list.
        for (int i = e->child_count(); i-- > 0;) strip(*e->children()[size_t(i)]);
        if (matches(*e)) unwrap_element(view_, entry_, *e);
    }

    view& view_;
    range_action& entry_;
    const tool::slice<int> tags_;
    const attribute_bag& attributes_;
};

// From the last one on, so that the places before stay. What was formatted is selected.
template <class Format>
bool format_runs(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected, Format&& format) {
    const tool::array<text_run> runs = find_text_runs(v, *editor.root(), selected);
    bookmark_range all;
    for (int i = runs.size(); i-- > 0;) {
        const bookmark_range done = format(runs[i]);
        if (!done.start.is_valid()) continue;
        // Overwritten in each round, so the start is that of the first run that changed, while the
        // end stays that of the last.
        all.start = done.start;
        if (!all.end.is_valid()) all.end = done.end;
    }
    if (!all.start.is_valid()) return false;
    entry.caret = all.start;
    entry.anchor = all.end;
    return true;
}

}  // namespace

bookmark_range wrap_range(view& v, range_action& entry, const bookmark_range& range, tool::handle<element> wrapper) {
    const tool::handle<element> around = node::common_ancestor(*range.start.node, *range.end.node);
    const cut_range cut = cut_out(v, entry, range.start, range.end, *around);
    // Nothing lies between the ends, as with an empty range.
    if (cut.from >= cut.to) return {};
    wrap_nodes(v, entry, *around, cut.from, cut.to, wrapper);
    // When a like B stands right before the range, it and the new one become one here.
    return join_edges(v, entry, *around, cut.from, wrapper->next_sibling());
}

bool apply_span(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected, int tag,
                const attribute_bag& attributes) {
    return format_runs(v, editor, entry, selected, [&](const text_run& run) {
        // Each run needs a wrapper of its own, because an element has just one parent.
        const tool::handle<element> wrapper = new element(tag);
        wrapper->init_attributes(attributes);
        return wrap_range(v, entry, run.part, wrapper);
    });
}

bool remove_span(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected,
                 tool::slice<int> tags, const attribute_bag& attributes) {
    span_remover remover(v, entry, tags, attributes);
    return format_runs(v, editor, entry, selected,
                       [&](const text_run& run) { return remover.remove(*run.block, run.part); });
}

element* find_link(const bookmark& at) {
    for (node* n = at.node.get(); n; n = n->parent()) {
        // An A without an href is passed over, and the search goes on above it.
        if (element* e = n->as_element(); e && e->tag == tag::a && e->has_attribute(attr::href)) return e;
    }
    return nullptr;
}

bool is_at_edge_of_link(const bookmark& at) {
    const element* link = find_link(at);
    // One spot can be written as different bookmarks, so both sides are normalized before they are
    // compared.
    const bookmark place = at.normalized();
    return link && (place == first_place(*link).normalized() || place == last_place(*link).normalized());
}

bool pull_element(view& v, range_action& entry, element& e) {
    if (!e.parent() || !e.has_children()) return false;
    // Taken before unwrapping, after which the element has no children left to ask.
    const tool::handle<node> first = e.children().front(), last = e.children().back();
    unwrap_element(v, entry, e);
    entry.caret = first_place(*first);
    entry.anchor = last_place(*last);
    return true;
}

// ---- Typing

bookmark make_place_in_spans(view& v, range_action& entry, const element& block, const bookmark& at,
                             const pending_spans& pending) {
    auto is_left = [&](const element& e) {
        return std::any_of(pending.removed.begin(), pending.removed.end(),
                           [&](const tool::array<int>& tags) { return tags.contains(e.tag); });
    };
    // The innermost element around the caret, where both climbs below begin.
    element* own = at.node->as_element() ? at.node->as_element() : at.node->parent();
    element* outermost = nullptr;  // of those that are parted; the others in it go on around the new text
    for (element* e = own; e && e != &block; e = e->parent()) {
        if (is_left(*e)) outermost = e;
    }
    if (!outermost && pending.applied.is_empty()) return at;

    const tool::handle<text> words = new text;
    tool::handle<node> content = words;
    auto put_into = [&](const tool::handle<element>& e) {
        e->append_child(content);
        content = e;
    };
    for (int i = pending.applied.size(); i-- > 0;) put_into(new element(pending.applied[i]));
    // The tree is parted above the caret's own element only when there is something to leave;
    // otherwise the new elements go in right there.
    const tool::handle<element> around = outermost ? outermost->parent() : own;
    for (element* e = own; e != around; e = e->parent()) {
        if (is_left(*e)) continue;
        const tool::handle<element> copy = e->clone_element(false, true);
        // The element that was copied keeps its id, which two would share otherwise.
        copy->remove_attribute(attr::id);
        put_into(copy);
    }
    insert_node(v, entry, *around, split_up_to(v, entry, at, *around), content);
    // The text is still empty; what is typed from here on stands within the elements just built.
    return words->start_position();
}

}  // namespace html::behavior

/*
 * Keeps the two ends of a selection, works out what they select and repaints what a change
 * touches. Changes go through set_caret, set_selection, set_drop_caret or content_removed, which
 * forget the cached kind; the next call of kind finds it again and passes the selected state from
 * the old elements to the new ones. Whoever reads the selected elements has to call kind first, as
 * the counting and text methods do. The free functions tell whether an end has left the tree and
 * which area to repaint between two places.
 */
#include "controls/selection/selection_model.h"

#include "controls/selection/box_caret.h"
#include "dom/range_writer.h"
#include "layout/layout_record.h"
#include "layout/text/caret_geometry.h"
#include "view/view.h"

namespace html {

selection_model* selection_model::of(ctl& c) {
    // A null from as_selection stays null through the cast.
    return static_cast<selection_model*>(c.as_selection());  // no control has another one
}

bookmark_range selection_model::ordered_range() const {
    // If either end is invalid, the caret comes first and the anchor second, so callers have to
    // test what they use.
    const bool in_order = anchor.is_valid() && caret.is_valid() && bookmark::compare(anchor, caret) <= 0;
    return in_order ? bookmark_range{anchor, caret} : bookmark_range{caret, anchor};
}

// ---- What is selected

selection_kind selection_model::find_kind(tool::array<tool::handle<element>>& selected) {
    // While a place to drop at is shown, nothing counts as selected, though both ends are kept.
    if (!caret.is_valid() || !anchor.is_valid() || drop_caret.is_valid()) return selection_kind::none;
    if (is_collapsed()) return selection_kind::caret;
    const auto [start, end] = ordered_range();
    element* whole = start.node == end.node ? start.node->as_element() : nullptr;
    // Whole means that the ends stand at the two edges of the same element.
    if (whole && !(whole->is_at_start(start) && whole->is_at_end(end))) whole = nullptr;
    // Two places inside one text can't span cells, so tables are looked for only between different
    // nodes or around a whole element.
    if (whole || start.node != end.node) cells_ = cell_selection::between(*start.node, *end.node);
    if (!cells_.is_none()) selected = cells_.list();
    if (!selected.is_empty()) return selection_kind::cells;
    cells_ = {};  // a row may have none
    if (!whole) return selection_kind::range;
    selected.push(whole);
    return selection_kind::element;
}

selection_kind selection_model::kind(view& v) {
    // The cache also expires when a selected element has left the document, which no change of the
    // ends would tell.
    const bool is_known =
        kind_ && std::all_of(selected_.begin(), selected_.end(), [](const auto& e) { return e->is_attached(); });
    if (is_known) return *kind_;
    cells_ = {};
    tool::array<tool::handle<element>> now;
    kind_ = find_kind(now);
    // The new list is stored before any state changes, so whoever asks meanwhile gets the new
    // answer. Elements in both lists are left alone and don't lose their state for a moment.
    const tool::array<tool::handle<element>> before = std::exchange(selected_, now);
    for (const tool::handle<element>& e : before) {
        if (!now.contains(e)) e->clear_state(&v, element_state::selected);
    }
    for (const tool::handle<element>& e : now) {
        if (!before.contains(e)) e->set_state(&v, element_state::selected);
    }
    return *kind_;
}

int selection_model::range_count(view& v) {
    const selection_kind now = kind(v);
    return now == selection_kind::none ? 0 : now == selection_kind::cells ? selected_.size() : 1;
}

bookmark_range selection_model::range_at(view& v, int index) {
    // range_count calls kind, so kind_ is set and selected_ is fresh below.
    if (index < 0 || index >= range_count(v)) return {};
    switch (*kind_) {
        case selection_kind::cells: return {selected_[index]->start_position(), selected_[index]->end_position()};
        case selection_kind::element: return {anchor, caret};
        default: return ordered_range();
    }
}

tool::ustring selection_model::selected_text(view& v) {
    if (kind(v) == selection_kind::none) return {};
    tool::ustring all;
    for (int i = 0; i < range_count(v); ++i) {
        const auto [start, end] = range_at(v, i);
        // Cells of one row are parted by tabs and rows by line breaks: two rows of two give a,
        // tab, b, break, c, tab, d. Only cells make more than one range, so selected_ has both
        // entries here.
        if (i) all.append(selected_[i]->parent() == selected_[i - 1]->parent() ? u"\t" : u"\r\n");
        all.append(range_text(v, start, end));
    }
    return all;
}

element* selection_model::current_cell() const {
    if (!has_position()) return nullptr;
    // One selected cell is the current one, even if the ends stand outside it. Otherwise both ends
    // must lie in the same cell.
    if (!cells_.is_none() && !cells_.has_many()) return selected_.at(0).get();
    element* cell = caret.is_valid() ? find_cell(*caret.node) : nullptr;
    return !anchor.is_valid() || find_cell(*anchor.node) == cell ? cell : nullptr;
}

bool selection_model::is_position_selected(view& v, const bookmark& at) {
    if (!at.is_valid() || !caret.is_valid() || !anchor.is_valid()) return false;
    if (kind(v) != selection_kind::cells) return at.is_between(anchor, caret);
    // The order of the text won't do for cells: between two cells of one column lie the other
    // cells of the rows, which aren't selected.
    return std::any_of(selected_.begin(), selected_.end(),
                       [&](const auto& cell) { return at.node->is_descendant_of(*cell, true); });
}

bool selection_model::is_element_selected(const element& e) const {
    const auto [start, end] = ordered_range();
    return end.is_valid() && bookmark::compare(e.start_position(), start) >= 0 &&
           bookmark::compare(e.end_position(), end) <= 0;
}

// ---- Changes

void selection_model::set_caret(view& v, const bookmark& to, bool keep_anchor) {
    kind_.reset();
    if (to.is_valid()) {
        // The middle of the caret is remembered as the point from which moves by lines start. An
        // invalid place leaves it as it was, and with keep_anchor the caret stays too.
        caret = to;
        const gool::rect place = get_caret_rect(v, to);
        caret_point = {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    } else if (!keep_anchor) {
        caret = {};
    }
    if (!keep_anchor) anchor = caret;
}

void selection_model::set_selection(view& v, const bookmark& to, const bookmark& from) {
    const bookmark old_caret = caret, old_anchor = anchor;
    if (from.is_valid() && !(from == to)) {
        // First both ends go to `from`, then the caret alone moves on, so caret_point belongs to
        // the caret and not to the anchor.
        set_caret(v, from);
        set_caret(v, to, true);
    } else {
        set_caret(v, to);
    }
    if (caret == old_caret && anchor == old_anchor) return;
    // Screen readers hear of it by this event, too.
    if (element* own = root_element()) v.post_event(event_behavior(own, own, behavior_code::selection_change), true);
    // With the anchor unmoved, only the stretch the caret has passed looks different. Otherwise
    // the old selection and the new one are both repainted.
    if (anchor == old_anchor) return refresh_between(v, old_caret, caret);
    refresh_between(v, old_anchor, old_caret);
    refresh_between(v, anchor, caret);
}

// What is generated stands in no list of children, and belongs to somebody there.
bool was_taken_out(const bookmark& end, const element& root) {
    const node* n = end.node.get();
    for (; n && n != &root; n = n->parent()) {
        const element* e = n->as_element();
        // A negative index means that the parent no longer lists the node. Generated elements are
        // never listed, so they count as present while attached.
        if (n->index() < 0 && !(e && e->is_synthetic() && e->is_attached())) return true;
    }
    // The climb ended without meeting the root, so the node hangs in a separate tree. A bookmark
    // without a node was not taken out of anything.
    return !n && end.node;
}

namespace {

// Named by a neighbour: what comes above moves it along.
bookmark find_place_of_removed(const element& around, int from) {
    if (!around.has_children()) return around.start_position();
    // The child now at `from` is the one that followed the removed content. After removing child 2
    // of 5, the new child 2 gives its start; after removing child 4, there are 4 left and the end
    // of the last one is taken.
    const bool is_last = from >= around.child_count();
    const node* n = around.children()[size_t(is_last ? around.child_count() - 1 : from)].get();
    // Goes down to the innermost node on the side of the gap, so that the place is in the text if
    // there is one.
    while (n->as_element() && n->as_element()->has_children()) {
        const auto& inner = n->as_element()->children();
        n = inner[is_last ? inner.size() - 1 : 0].get();
    }
    return is_last ? n->end_position() : n->start_position();
}

}  // namespace

void selection_model::content_removed(element& around, int from) {
    const element* root = root_element();
    for (bookmark* end : {&anchor, &caret}) {
        // Each end is judged by itself, so one that is still in the tree stays where it is. The
        // flag leaves the event to be posted later, when the change is complete.
        if (!root || !was_taken_out(*end, *root)) continue;
        *end = find_place_of_removed(around, from);
        kind_.reset();
        has_lost_end = true;
    }
}

void selection_model::set_drop_caret(view& v, const bookmark& to) {
    if (to == drop_caret) return;
    // find_kind answers none while this place is valid, so the kind changes both when it appears
    // and when it goes.
    kind_.reset();
    const bookmark old = std::exchange(drop_caret, to);
    refresh_between(v, old, old);
    refresh_between(v, drop_caret, drop_caret);
}

void refresh_between(view& v, const bookmark& a, const bookmark& b) {
    if (!a.is_valid() || !b.is_valid()) return;
    element* block = find_text_around(v, a);
    caret_info one, other;
    // An exact area can be had only if both places lie in the same text block and have a caret
    // there.
    const bool is_one_text = block && block == find_text_around(v, b) && get_text_caret(v, *block, a, one) &&
                             get_text_caret(v, *block, b, other);
    // A caret beside a box is drawn as two bars, so the area that holds both is repainted.
    if (box_caret mark; a == b && get_box_caret(v, a, mark))
        return v.refresh_element(*mark.box, mark.bars[0].unite(mark.bars[1]));
    if (!is_one_text) {
        if (element* both = node::common_ancestor(*a.node, *b.node)) v.refresh_element(*both);
        // The ends are equal in these calls, so they go no deeper than one level.
        if (!(a == b)) refresh_between(v, a, a), refresh_between(v, b, b);  // a caret may stand beside its box
        return;
    }
    gool::rect area = one.glyph_box;
    // Covers the letters as well as the full height of the lines, since either may reach beyond
    // the other.
    area.top = std::min({area.top, other.glyph_box.top, one.line_top, other.line_top});
    area.bottom = std::max({area.bottom, other.glyph_box.bottom, one.line_bottom, other.line_bottom});
    // Whole lines: where two directions meet, what lies between the places in the text may lie beside them on the
    // screen. A space at the end of a line may hang out of them.
    if (!(a == b)) {
        const gool::rect& text = block->layout().content_extent;
        area.left = std::min({0, text.left, area.left, other.glyph_box.left});
        area.right = std::max({block->layout().width, text.right, area.right, other.glyph_box.right});
    }
    constexpr int overhang = 2;  // of slanted letters
    // The carets are measured from the content, and the element is refreshed in its own
    // coordinates, so the offset is taken off first.
    v.refresh_element(*block, area.translated(gool::point() - block->layout().content_offset).inflated(overhang));
}

}  // namespace html

// Where a caret may stand: in texts, and beside some elements.
#include "layout/text/caret_geometry.h"
#include "view/view.h"

namespace html {

namespace {

bool is_paragraph(const element& e) {
    switch (e.tag) {
        case tag::p:
        case tag::text:
        case tag::blockquote:
        case tag::dd:
        case tag::dt:
        case tag::li: return true;
    }
    return false;
}

node* neighbour(const element& e, bool behind) { return behind ? e.next_sibling() : e.prev_sibling(); }

// Steps over nodes that aren't elements, even text that isn't blank; has_block_beside looks at the
// direct neighbour when this finds nothing.
element* neighbour_element(const element& e, bool behind) {
    node* n = neighbour(e, behind);
    while (n && !n->is_element()) n = behind ? n->next_sibling() : n->prev_sibling();
    return n ? n->as_element() : nullptr;
}

bool is_list_or_table(const element& e) {
    switch (e.tag) {
        case tag::ul:
        case tag::ol:
        case tag::dl:
        case tag::table:
        case tag::figure: return true;
    }
    return false;
}

// Beside a list or a table, where no paragraph offers a place for a new one. Between two of them, there is one stop.
bool is_boundary_stop(view& v, const element& e, bool at_end) {
    if (e.is_inline_block(v)) return true;
    if (is_paragraph(e)) return false;
    const element* beside = neighbour_element(e, at_end);
    if (beside && is_paragraph(*beside)) return false;
    // With a list followed by a table, the list's end has an element beside it and is no stop,
    // while the table's start is one.
    return is_list_or_table(e) && (!at_end || !beside);
}

// A list or table beside doesn't count as a block here, or the stop between two of them would be
// lost. Without any element on that side, text that isn't blank counts.
bool has_block_beside(view& v, const element& e, bool at_end) {
    const element* beside = neighbour_element(e, at_end);
    if (!beside) {
        const node* n = neighbour(e, at_end);
        return n && !n->is_space();
    }
    if (is_list_or_table(*beside)) return false;
    if (beside->is_block_container(v)) return true;
    const tool::array<tool::handle<element>> inner = beside->children_with_generated();
    // Only the inner child nearest to this element matters: the first one of what follows, the
    // last one of what precedes.
    return !inner.is_empty() && (at_end ? inner.front() : inner.back())->is_block_container(v);
}

}  // namespace

// The order of the tests matters. Laid-out lines decide first, except for a br; after that only
// the start and end of the element can be stops, and the general rule for boundaries comes last.
bool element::is_caret_stop(const bookmark& at, bool before_side) const {
    const bool at_end = is_at_end(at);
    html::view* v = view();
    element* lines = v && at.is_valid() ? find_text_around(*v, at) : nullptr;
    if (lines && tag != tag::br) return is_text_caret_stop(*v, *lines, at);
    if (!v || (!at_end && !is_at_start(at))) return false;
    if (before_side) return is_atomic();
    if ((tag == tag::pseudo_before || tag == tag::pseudo_after) && parent() && parent()->tag == tag::br) return false;
    if (tag == tag::br) {
        const node* beside = neighbour(*this, at_end);
        // After the text "a", the start of a br is no stop, but its end is one if nothing follows.
        return !beside || !beside->is_text() || beside->is_space();
    }
    if (is_atomic()) return true;
    if (has_block_beside(*v, *this, at_end) || is_hidden(*v) || is_inline(*v)) return false;
    return is_boundary_stop(*v, *this, at_end);
}

bool text::is_caret_stop(const bookmark& at, bool) const {
    const int place = at.linear(), length = char_data_.size();
    // An empty text has one stop, which needs neither a view nor a block.
    if (!place && !length) return true;
    // For three characters, places 0 to 3 are passed on to the block's lines; -1 or 4 finds no
    // block and is refused.
    element* block = place >= 0 && place <= length ? text_block() : nullptr;
    html::view* v = view();
    return v && block && is_text_caret_stop(*v, *block, at);
}

}  // namespace html

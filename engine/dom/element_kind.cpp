// Questions about what an element is: by its tag, its flow and its style.
#include "dom/behavior_questions.h"
#include "dom/element_extras.h"
#include "layout/layout_flow.h"
#include "style/style_codes.h"

namespace html {

bool element::is_block() const { return flow().is_block(); }
bool element::is_made_for_layout() const {
    return is_synthetic() && !parent() && owner() && tag != tag::popup && !is_fragment();
}
// From here on the code of the layout flow decides, not the tag, so a DIV that is laid out with a
// table flow answers as a table.
bool element::is_text_block() const { return flow().code() == flow_code::text; }
bool element::is_table() const { return flow().code() == flow_code::table || flow().code() == flow_code::table_fixed; }
bool element::is_table_body() const { return flow().code() == flow_code::table_body; }
bool element::is_table_row() const { return flow().code() == flow_code::table_row; }
// A TD or TH is a cell wherever it stands; anything else becomes one by being laid out directly in
// a row.
bool element::is_table_cell() const { return tag == tag::td || tag == tag::th || (layout_parent() && layout_parent()->is_table_row()); }
bool element::is_svg_root() const { return flow().code() == flow_code::svg; }
bool element::is_svg_element() const { return flow().code() == flow_code::svg_element; }

// The element itself is asked first, so one with the svg tag counts as inside, too.
bool element::is_inside_svg() const {
    for (const element* e = this; e; e = e->style_parent()) {
        if (e->tag == tag::svg) return true;
    }
    return false;
}

unsigned element::pseudo_kind() const {
    // Gives every pseudo tag a bit of its own: pseudo_before yields 0x1000000, the tag after it
    // 0x2000000, and so on. This needs the tags from pseudo_before to pseudo_shade to stay
    // consecutive. Other tags yield 0.
    return tag >= tag::pseudo_before && tag <= tag::pseudo_shade ? 0x1000000u << (tag - tag::pseudo_before) : 0;
}

// A document that has a parent is a root only by the flag.
bool element::is_view_root() const { return has_flag(window_root) || (is_document() && !parent()); }

namespace {

const style& resolved(const element& e, html::view& v) { return const_cast<element&>(e).used_style(v); }

}  // namespace

// A popup counts as visible even if its own style hides it.
bool element::is_visible(html::view& v) const {
    const style& s = resolved(*this, v);
    return state_.has(element_state::popup) || (!s.is_hidden() && s.visibility.or_default() == visibility::visible);
}

bool element::is_hidden(html::view& v) const { return resolved(*this, v).is_hidden(); }
// Needs no view: an element that has no style yet counts as not hidden.
bool element::is_style_hidden() const { return has_style() && used_style().is_hidden(); }

// Relies on the order of the position codes: whatever comes from absolute on has left the flow,
// and relative lies below it.
bool element::is_out_of_flow(html::view& v) const { return resolved(*this, v).position.or_default() >= position::absolute; }
bool element::is_positioned(html::view& v) const { return resolved(*this, v).is_positioned(); }

int element::float_side(html::view& v) const {
    int side = resolved(*this, v).get_float();
    // Without a layout parent the float of the style stands; with one, its flow has to permit
    // floating.
    if (!side || (layout_parent() && !layout_parent()->flow().lets_items_float())) return 0;
    bool mirrored = used_style().direction == direction::rtl && (int(used_style().mapping) >> 24 & 7) == 3;
    // Taking the side from 3 swaps 1 and 2, so that a float changes sides in right-to-left text
    // with this mapping.
    return mirrored ? 3 - side : side;
}

bool element::is_inline(html::view& v) const {
    return resolved(*this, v).display == display::inline_ && !float_side(v) && !is_out_of_flow(v);
}

// Floating or leaving the flow is enough, whatever the display. is_block_container accepts the
// same two cases, so one element can answer yes to both questions, while is_inline then says no.
bool element::is_inline_block(html::view& v) const {
    const style& s = resolved(*this, v);
    return s.display == display::inline_block || s.display == display::inline_table || float_side(v) || is_out_of_flow(v);
}

bool element::is_inline_level(html::view& v) const {
    const style& s = resolved(*this, v);
    if (!is_attached()) return false;
    return (s.display == display::inline_ && s.position.or_default() <= position::relative) || s.display == display::inline_block ||
           s.display == display::inline_table;
}

bool element::is_block_container(html::view& v) const {
    const style& s = resolved(*this, v);
    return s.display == display::block || s.display == display::list_item || s.display == display::table || s.display == display::table_cell ||
           float_side(v) || is_out_of_flow(v);
}

bool element::is_atomic() const {
    switch (tag) {
    case tag::br: case tag::button: case tag::select: case tag::hr: case tag::img: case tag::iframe: case tag::frame:
    case tag::picture: case tag::icon: return true;
    }
    // Other tags can be atomic only as direct children of an element that has the editable state
    // itself.
    if (!parent() || !parent()->state_.has(element_state::content_editable)) return false;
    return used_style().is_inline_block() || has_atomic_behavior(*this);
}

bool element::is_shown_as_popup() const {
    return (state_.has(element_state::popup) || (extras_ && extras_->placement)) && layout_parent();
}

bool element::is_visible_up_to(html::view& v, const element* stop) const {
    // Who has laid it out before an element around it was hidden doesn't know of that.
    for (const element* e = this; e && e != stop; e = e->style_parent()) {
        if (!e->is_visible(v)) return false;
        // A popup ends the walk, so nothing hidden around it matters. The element to stop at isn't
        // tested; if it is null or never met, the walk goes to the top.
        if (e->state_.has(element_state::popup)) return true;
    }
    return true;
}

}  // namespace html

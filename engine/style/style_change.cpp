/*
 * Turns a change of an element's computed style into work for the view: repaints, relayouts,
 * reconciled behaviors, generated content, animations and events. Control enters at
 * on_style_changed, which sets the new style against the remembered previous one. The pair is
 * graded into one change_level, the costliest that applies, and that level picks the request made
 * to the view. Behaviors are reconciled before this, even for an element that is not attached; the
 * rest needs an attached one. A first style is not graded, as there is nothing real to compare it
 * with.
 */
#include "style/style_change.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "style/animation/animation_start.h"
#include "style/counters.h"
#include "style/field_operations.h"
#include "style/list_item_style.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

namespace {

// Hidden and collapsed elements count as rendered here; only display none and visibility none do
// not.
bool is_rendered(const style& s) { return s.display.or_default() != display::none && s.visibility != visibility::none; }

// Whether a container puts the element among its boxes, into a line of text, or nowhere.
bool has_other_place(const style& a, const style& b) {
    return a.is_hidden_or_collapsed() != b.is_hidden_or_collapsed() ||
           a.display.or_default() != b.display.or_default() || a.position.or_default() != b.position.or_default() ||
           a.get_float() != b.get_float();
}

// What moves boxes or text without a size, a position or a font of its own being another one.
bool arrangement_differs(const style& a, const style& b) {
    using fields::equal;
    return !(equal(a.text_align, b.text_align) && equal(a.direction, b.direction) &&
             equal(a.box_sizing, b.box_sizing) && equal(a.vertical_align, b.vertical_align) &&
             equal(a.align_self, b.align_self) && equal(a.order, b.order) && equal(a.aspect_ratio, b.aspect_ratio) &&
             equal(a.line_clamp, b.line_clamp) && equal(a.word_spacing, b.word_spacing) &&
             equal(a.content_vertical_align, b.content_vertical_align) &&
             equal(a.horizontal_align, b.horizontal_align) &&
             equal(a.content_horizontal_align, b.content_horizontal_align) && equal(a.align_items, b.align_items) &&
             equal(a.justify_items, b.justify_items) && equal(a.flex, b.flex) && equal(a.flex_wrap, b.flex_wrap) &&
             equal(a.flex_direction, b.flex_direction) && equal(a.grid, b.grid) && equal(a.clear, b.clear) &&
             equal(a.baseline_shift, b.baseline_shift) && equal(a.border_collapse, b.border_collapse) &&
             equal(a.word_wrap, b.word_wrap) && equal(a.word_break, b.word_break) && equal(a.tab_size, b.tab_size) &&
             equal(a.text_overflow, b.text_overflow) && equal(a.list_style_type, b.list_style_type) &&
             equal(a.list_style_position, b.list_style_position) && equal(a.zoom, b.zoom));
}

// Styles that share one rare block cannot differ in it, so the field by field comparison is left
// to those with separate blocks.
bool columns_differ(const style& a, const style& b) {
    using fields::equal;
    const rare_box_style &one = *a.rare, &other = *b.rare;
    return !a.rare.is_same_block(b.rare) &&
           !(equal(one.column_count, other.column_count) && equal(one.column_width, other.column_width) &&
             equal(one.column_span, other.column_span) && equal(one.column_fill, other.column_fill) &&
             equal(one.justify_self, other.justify_self));
}

// A new display value is enough to get past the first test, even where the behavior names are the
// same.
void reattach_behaviors(view& v, element& e, const style& before, const style& now) {
    if (before.behavior == now.behavior && is_rendered(before) == is_rendered(now) &&
        before.display.or_default() == now.display.or_default())
        return;
    // With no names on either side there may still be attached behaviors, and these have to be
    // reconciled too.
    if (before.behavior.is_empty() && now.behavior.is_empty() && !e.behaviors()) return;
    // One of the element's behaviors is running, so the list must not change under it. The work
    // waits until its calls are over, then uses the style of that moment, and only if the element
    // is still in the same view.
    if (ctl* called = e.called_behavior()) {
        called->after_calls([v = tool::handle<view>(&v), e = tool::handle<element>(&e)] {
            if (e->view() == v) e->reconcile_behaviors(*v, {}, e->used_style(*v).behavior);
        });
        return;
    }
    // The old value is kept because this can be entered again while the flag is set: an inner run
    // must not clear it for the outer one. The guard puts it back on every way out.
    bool was_attaching = e.has_flag(element::attaching_behaviors);
    e.set_flag(element::attaching_behaviors, true);
    struct guard {
        element& e;
        bool was;
        ~guard() { e.set_flag(element::attaching_behaviors, was); }
    } done{e, was_attaching};
    e.reconcile_behaviors(v, before.behavior, now.behavior);
    v.behaviors_changed(e, before.behavior, now.behavior);
}

}  // namespace

// The tests go from the costliest level down and the first that holds wins. If only text_align
// goes from start to center and the tests before it find nothing, arrangement_differs gives
// relayout.
change_level style_change_level(const style& fresh, const style& old) {
    if (&fresh == &old) return change_level::none;
    // Both ways: each looks at what it sets itself, and a style may lose what the other had.
    if (fresh.layout_differs(old) || old.layout_differs(fresh) || columns_differ(fresh, old))
        return change_level::full_relayout;
    if (fresh.text_or_box_differs(old) || old.text_or_box_differs(fresh) || arrangement_differs(fresh, old))
        return change_level::relayout;
    if (fresh.position_differs(old)) return change_level::position;
    // What is left over, such as a difference that none of the tests above has found, asks for no
    // more than a repaint.
    return fresh.equals(old) ? change_level::none : change_level::restyle;
}

// The level decides what is asked for the element itself; a changed place among its siblings asks
// for more, from the boxes around it.
void request_style_update(view& v, element& e, const style& fresh, const style& old, change_level level) {
    switch (level) {
        case change_level::none: break;
        case change_level::restyle: v.request_repaint(e); break;
        case change_level::position: v.request_relayout(e); break;
        case change_level::relayout:
            // The room that an inline element takes is a part of its container's text.
            e.has_box() || !e.is_inline(v) ? v.request_relayout(e) : v.request_full_relayout(e);
            break;
        case change_level::full_relayout: v.request_full_relayout(e); break;
    }
    if (!has_other_place(old, fresh)) return;
    // Synthetic boxes are climbed over, so that the request goes to an element of the tree where
    // there is one; the climb stops at a synthetic box that has no layout parent.
    element* above = e.layout_parent();
    while (above && above->is_synthetic() && above->layout_parent()) above = above->layout_parent();
    if (above) v.request_full_relayout(*above);
    // While it was hidden, its parent may have become a box of its own again.
    if (element* own = e.parent(); own && own != above) v.request_full_relayout(*own);
    // The event tells of becoming rendered or not. From visible to hidden posts nothing, while
    // from display none to block with visibility hidden posts one that says false.
    if (is_rendered(old) == is_rendered(fresh)) return;
    bool can_be_seen = is_rendered(fresh) && fresh.visibility.or_default() == visibility::visible;
    if (e.has_flag(element::wants_visibility_change))
        v.post_event(event_behavior(&e, &e, behavior_code::visibility_state_change, can_be_seen), true);
}

void element::on_style_changed(html::view& v, html::document& page) {
    // Local handles keep both styles alive, whatever the calls below do to the members.
    tool::handle<const style> now = computed_style_, before = previous_style_;
    bool is_first = before == style::empty();
    previous_style_ = now;

    reattach_behaviors(v, *this, *before, *now);
    if (!is_attached()) return;
    // These page flags are only ever raised here; an element that stops counting does not lower
    // them.
    if (now->rare.is_set() && counts_list_items(*now->rare))
        page.extras().has_counted_content = page.extras().counts_list_items = true;
    if (now->pseudo_element_flags || now->content.is_defined() || generated() || has_marker_in_text(*now) ||
        tag == tag::pseudo_marker)
        update_generated_content(v, *now);

    // A first style counts as no change: no request is made for it, and behaviors are not told of
    // it below.
    change_level level = is_first ? change_level::none : style_change_level(*now, *before);
    if (!is_first) request_style_update(v, *this, *now, *before, level);
    if (!is_first && now->cursor != before->cursor) v.recheck_mouse();
    start_animations(v, *this, page, now, before, level);
    v.style_changed(*this, *before);
    // The callback answers false each time, so the walk goes on to all behaviors, and each
    // subscribed one gets the level as an int.
    any_behavior(level == change_level::none ? nullptr : behaviors(), [&](ctl& c) {
        if (c.subscription & ctl::style_change) c.on_style_change(v, *this, int(level));
        return false;
    });
    // Later: a value may change the tree, whose styles are being computed.
    if (extras_ && extras_->handed_value)
        v.post([&v, e = tool::handle<element>(this)] {
            // The value is taken when the posted call runs, so one that is gone by then sets
            // nothing.
            if (tool::value value; e->take_value(value)) e->set_value(&v, value);
        });
    if (!is_document()) state_.set(element_state::ready, true);
}

}  // namespace html

#include "style/style_change.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/made_elements.h"
#include "dom/standstill.h"
#include "layout/layout_flow.h"
#include "style/animation/animation_start.h"
#include "style/counters.h"
#include "style/field_operations.h"
#include "style/list_item_style.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/accessibility/notices.h"
#include "view/view.h"

namespace html {

namespace {

bool is_rendered(const style& s) { return s.display.or_default() != display::none && s.visibility != visibility::none; }

// What behaviors are told: the more, the more has to be done anew.
int level_of(need n) {
    return has_any(n, need::boxes | need::container) ? 4 : has_any(n, need::layout) ? 3 : n != need::nothing;
}

// Its place may be a part of what stands around it: of a line of text, or of the order of the boxes.
void request_container(view& v, element& e) {
    element* above = e.layout_parent() ? &written(*e.layout_parent()) : nullptr;
    if (above) v.request_full_relayout(*above);
    // While it was hidden, its parent may have become a box of its own again.
    if (element* own = e.parent(); own && own != above) v.request_full_relayout(*own);
}

void reattach_behaviors(view& v, element& e, const style& before, const style& now) {
    if (before.behavior == now.behavior && is_rendered(before) == is_rendered(now) &&
        before.display.or_default() == now.display.or_default())
        return;
    if (before.behavior.is_empty() && now.behavior.is_empty() && !e.behaviors()) return;
    if (ctl* called = e.called_behavior()) {
        called->after_calls([v = tool::handle<view>(&v), e = tool::handle<element>(&e)] {
            if (e->view() == v) e->reconcile_behaviors(*v, {}, e->used_style(*v).behavior);
        });
        return;
    }
    bool was_attaching = e.has_flag(element::attaching_behaviors);
    e.set_flag(element::attaching_behaviors, true);
    struct guard {
        element& e;
        bool was;
        ~guard() { e.set_flag(element::attaching_behaviors, was); }
    } done{e, was_attaching};
    e.reconcile_behaviors(v, before.behavior, now.behavior);
    if (&before != style::empty().get()) standstill::element_changed();  // they say what it holds
    if (e.tag == tag::input && !e.behaviors()) e.clear(&v);  // all that is in a field belongs to its control
    v.behaviors_changed(e, before.behavior, now.behavior);
}

}  // namespace

void refresh_as_painted(view& v, element& e) {
    if (e.is_document()) return v.invalidate();  // nobody has asked what it is painted with
    if (e.has_box() && !e.layout().paint_box.is_empty()) v.refresh_element(e, e.layout().paint_box);
}

void request_style_update(view& v, element& e, const style& fresh, const style& old, need n) {
    // Its first line and letter may be those of the first box in it.
    if ((fresh.pseudo_element_flags ^ old.pseudo_element_flags) & ~pseudo_element::generated) {
        for (element* first = e.first_element(); first; first = first->first_element()) v.request_full_relayout(*first);
    }
    // The room that an inline element takes is a part of its container's text.
    const bool is_in_text = !e.has_box() && e.is_inline(v);
    if (has_any(n, need::boxes) || (has_any(n, need::layout) && is_in_text))
        v.request_full_relayout(e);
    else if (has_any(n, need::layout))
        v.request_relayout(e);
    else if (has_any(n, need::text) && e.is_text_block())
        v.request_text_repaint(e);
    else if (n != need::nothing)
        v.request_repaint(e);
    // Nobody knows how far the shadows in a text reach out of it.
    if (is_in_text && !fields::equal(fresh.box_shadow, old.box_shadow)) v.invalidate();
    if (has_any(n, need::container)) request_container(v, e);
    if (has_any(n, need::stack) && layout::has_other_part_in_stack(fresh, old)) layout::note_restacking(e);

    if (is_rendered(old) != is_rendered(fresh) || old.visibility.or_default() != fresh.visibility.or_default())
        accessibility::tell(&v, e, accessibility::notice::shown);
    if (is_rendered(old) == is_rendered(fresh)) return;
    bool can_be_seen = is_rendered(fresh) && fresh.visibility.or_default() == visibility::visible;
    if (e.has_flag(element::wants_visibility_change))
        v.post_event(event_behavior(&e, &e, behavior_code::visibility_state_change, can_be_seen), true);
}

void refresh_marked_text(view& v, element& e) {
    const element* last = nullptr;
    for (const tool::handle<node>& child : e.children()) {
        element* block = child->has_marks() ? child->text_block() : nullptr;
        if (block && block != last) v.request_text_repaint(*block);
        if (block) last = block;
    }
}

void element::on_style_changed(html::view& v, html::document& page) {
    tool::handle<const style> now = computed_style_, before = previous_style_;
    bool is_first = before == style::empty();
    previous_style_ = now;

    reattach_behaviors(v, *this, *before, *now);
    if (!is_attached() && !is_document()) return;
    if (now->rare.is_set() && counts_list_items(*now->rare)) {
        page.extras().counts_list_items = true;
        note_counted_content(page);
    }
    if (now->pseudo_element_flags & pseudo_element::generated || now->content.is_defined() || generated() ||
        has_marker_in_text(*now) || tag == tag::pseudo_marker)
        update_generated_content(v, *now);

    const need needed = is_first ? need::nothing : needs_of_change(*now, *before);
    if (!is_first) request_style_update(v, *this, *now, *before, needed);
    if (!is_first && now->cursor != before->cursor) v.recheck_mouse();
    start_animations(v, *this, page, now, before, needed);
    v.style_changed(*this, *before);
    any_behavior(needed == need::nothing ? nullptr : behaviors(), [&](ctl& c) {
        if (c.subscription & ctl::style_change) c.on_style_change(v, *this, level_of(needed));
        return false;
    });
    // Later: a value may change the tree, whose styles are being computed.
    if (extras_ && extras_->handed_value)
        v.post([&v, e = tool::handle<element>(this)] {
            if (tool::value value; e->take_value(value)) e->set_value(&v, value);
        });
    if (!is_document()) state_.set(element_state::ready, true);
}

}  // namespace html

// When an element's style is resolved, and what drops it. Nobody computes a style ahead: a change drops it, and the
// next question resolves it.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/made_elements.h"
#include "dom/page_changes.h"
#include "dom/replaced_parts.h"
#include "dom/writing_direction.h"
#include "foundation/scope.h"
#include "layout/layout_record.h"
#include "platform/application.h"
#include "style/evaluation_context.h"
#include "style/first_text.h"
#include "style/heirs.h"
#include "style/length_resolution.h"
#include "style/matched_rules.h"
#include "style/presentational_attributes.h"
#include "style/style_bag.h"
#include "style/style_change.h"
#include "style/style_codes.h"
#include "style/style_computation.h"
#include "style/twin_styles.h"

namespace html {

namespace {

// What comes down the tree as states instead of properties.
void take_states_from(element& e, const element& above) {
    for (uint64_t writing : {element_state::ltr, element_state::rtl}) {
        if (!above.stored_state().has(writing)) continue;
        e.set_stored_state(element_state::ltr | element_state::rtl, false);
        e.set_stored_state(writing, true);
        break;
    }
    if (above.stored_state().has(element_state::content_editable))
        e.set_stored_state(element_state::content_editable, true);
}

// A rule has the last word on the direction of the text, and others ask for that, as "select:rtl".
tool::handle<const style> compute_turned_style(view& v, document& page, element& e) {
    tool::handle<const style> s = compute_style(v, page, e);
    if (!(e.state_dependency() & (element_state::ltr | element_state::rtl)) || e.has_attribute(attr::dir)) return s;
    const bool from_right = s->direction == direction::rtl;
    if (writing_direction(e).value_or(false) == from_right) return s;
    const given_direction as_said(e, from_right);
    return compute_style(v, page, e);
}

// Whether children of an element with the old style may look different under the new one.
bool children_depend_on(const element& e, const style& fresh, const style& old) {
    // Inline elements pass more on to each other.
    bool was_inline = old.display == display::inline_, is_inline = fresh.display == display::inline_;
    return e.has_flag(element::box_inherited) || was_inline != is_inline || !fresh.inherits_alike(old);
}

element* topmost_without_style(const element& e) {
    element* top = nullptr;
    for (element* above = e.style_parent(); above; above = above->style_parent()) {
        if (!above->has_style()) top = above;
    }
    return top;
}

}  // namespace

const style* const element::no_style_ = style::empty().get();

const style& element::resolved_style(html::view& v) {
    // Who is told of a new style may change what it comes from.
    constexpr int most_tries = 4;
    for (int tries = 0; !has_style() && uid() && !has_flag(resolving_style) && tries < most_tries; ++tries) {
        html::document* page = get_document();
        if (!page) break;
        resolve_style(v, *page);
    }
    return *used_style_;
}

tool::handle<const style> element::resolve_style(html::view& v, html::document& page, bool notify, bool share) {
    if (!uid()) return style::empty();
    if (has_flag(resolving_style)) return used_style_;  // one of its own values asks for it
    tool::handle<element> keep(this);
    // What the new style asks for waits until all have theirs: to look for what is damaged would build boxes again, by
    // styles of which some are still the old ones.
    tool::auto_state late(laying_out(v), true);
    // What has changed further up comes first, and takes away what depends on it. What it tells the view may ask for
    // this element already.
    for (element* top; (top = topmost_without_style(*this)) != nullptr;) {
        top->used_style(v);
        if (!top->has_style()) break;  // it is being resolved, and asks for this one
    }
    element* above = style_parent();
    if (computed_style_ != style::empty()) return computed_style_;
    {
        set_flag(resolving_style, true);
        struct guard {
            element& e;
            ~guard() { e.set_flag(resolving_style, false); }
        } done{*this};

        init_state_from_attributes();
        if (above) take_states_from(*this, *above);
        apply_state_attributes(*this);

        tool::handle<const style> shared = share ? style_of_twin(page, *this) : nullptr;
        computed_style_ = shared ? shared : compute_turned_style(v, page, *this);
        if (!shared) remember_for_twins(page, *this);
        const tool::handle<const style> fresh = style_with_animations(v, *this, computed_style_);
        // From the new style on, nobody knows where a transform has put the element.
        if (had_style() && has_any(needs_of_change(*fresh, *used_style_), need::place)) refresh_as_painted(v, *this);
        const tool::handle<const style> before = std::exchange(used_style_, fresh);
        if (before != style::empty()) replaced_parts::keep(before);
    }
    if (page.is_service_document()) return computed_style_;

    bool has_loose_text = false, has_made_parts = false;
    if (previous_style_ != style::empty() && previous_style_ != computed_style_) {
        bool flow_changed = computed_style_->flow.or_default() != previous_style_->flow.or_default() ||
                            !(computed_style_->flow_object == previous_style_->flow_object);
        // Out of the flow, a row is no part of its table.
        auto is_table_part = [](const style& s) {
            return (s.display == display::table_row || s.display == display::table_row_group) &&
                   s.position.or_default() < position::absolute;
        };
        const bool is_other_part = is_table_part(*computed_style_) != is_table_part(*previous_style_);
        if (flow_changed || is_other_part ||
            computed_style_->display.or_default() != previous_style_->display.or_default()) {
            // Its flow decides whether its boxes share their margins with what they hold.
            for (const tool::handle<element>& item : layout_->items) item->drop_intrinsic_sizes();
            // Those of an inline element stand in another one's text, and parts of a table may be none there.
            for (element* e = first_element(); e; e = e->next_element()) e->outdate_layout();
            outdate_layout();
        }
        if (children_depend_on(*this, *computed_style_, *previous_style_)) {
            set_flag(box_inherited, false);
            each_heir(*this, [&](element& e) {
                if (e.has_style()) e.reset_style();
                if (e.parent() || e.pseudo_kind()) return;
                has_made_parts |= e.has_flag(style_fixed);
                has_loose_text = true;
            });
        }
    }
    if (!used_style_->is_hidden_or_collapsed() || state_.has(element_state::popup)) {
        used_style_->resolve_images(page, *this);
        if (!parent() || !(parent()->used_style_->font_family == used_style_->font_family))
            application::instance().request_fonts(used_style_->font_family, v, page);
    }
    if (generated()) update_generated_content(v, *computed_style_);
    const bool is_first = previous_style_ == style::empty();
    if (notify && computed_style_ != previous_style_) on_style_changed(v, page);
    if (notify && !is_first) refresh_marked_text(v, *this);
    // Nobody comes by these on the way through the tree. Layout has to find them resolved: what a change asks for would
    // take away what it works on.
    if (generated() || has_loose_text) {
        each_heir(*this, [&](element& e) {
            if (!e.parent()) e.used_style(v);
        });
    }
    // Blocks that were given a style, as the missing rows of a table, are made anew with all that were made around
    // them.
    if (has_made_parts) request_full_relayout(v, written(*this));
    return computed_style_;
}

void element::resolve_subtree_styles(html::view& v) {
    used_style(v);
    // Nothing below a hidden element is looked at until it shows.
    if (used_style_->is_hidden() && !state_.has(element_state::popup)) return;
    if (!has_flag(restyle_below)) return;
    set_flag(restyle_below, false);
    for (int i = 0; i < child_list_.size(); ++i) {
        tool::handle<node> child = child_list_[i];
        element* e = child->as_element();
        if (e && (!e->has_style() || e->has_flag(restyle_below))) e->resolve_subtree_styles(v);
    }
}

void element::reset_style() {
    if (has_flag(style_fixed) || has_flag(resolving_style)) return;
    computed_style_ = style::empty();
    if (element* above = style_parent()) above->set_flag(restyle_below, true);
    each_generated(*this, [](element& e) { e.reset_style(); });
}

// Also below elements without a style: they may have lost theirs alone.
void element::reset_subtree_style() {
    for (const tool::handle<node>& child : children()) {
        if (element* e = child->as_element(); e && e->had_style()) e->reset_subtree_style();
    }
    reset_style();
}

void element::invalidate_style(html::view* v) {
    if (!has_style()) return;
    if (v)
        request_restyle(*v, *this);
    else
        reset_style();
}

void element::fix_style(tool::handle<const style> s) {
    used_style_ = computed_style_ = std::move(s);
    set_flag(style_fixed, true);
}

void element::restyle_now(html::view& v) {
    reset_style();
    used_style(v);
}

tool::handle<const style> element::mark_style(html::view& v, mark_set marks) {
    html::document* page = get_document();
    if (!page) return used_style_;
    tool::handle<style> marked = new style(used_style(v));
    bool is_changed = apply_first_text_rules(v, *this, marks, *marked);
    marks.remove(mark_registry::first_letter());
    marks.remove(mark_registry::first_line());
    if (marks.remove(mark_registry::small_capital())) {
        constexpr double share = 0.7;  // of the font's size, as browsers have it
        marked->font_size = size_v::of(marked->font_size.number() * share, marked->font_size.unit());
        is_changed = true;
    }
    if (marks.remove(mark_registry::unseen())) {
        marked->letter_spacing = {};
        is_changed = true;
    }
    if (!marks.is_empty()) {
        matched_rules rules;
        auto collect = [&](element& e) {
            page->styles().master().collect_matching_rules(*page, e, rules);
            page->styles().collect_matching_rules(*page, e, rules);
        };
        // The lines of an editor, and loose text beside blocks, have elements that no rule has to name.
        if (tag == tag::text && style_parent()) collect(*style_parent());
        collect(*this);
        element_context context(&v, page, *this, marked.get());
        context.is_for_marks = true;
        const size_v around = marked->font_size;
        is_changed |= rules.apply_marked(context, *marked, marks);
        if (!(marked->font_size == around)) marked->font_size = resolve_font_size(marked->font_size, v, *this, around);
    }
    return is_changed ? page->styles().intern_style(*marked) : used_style_;
}

}  // namespace html

// The child list, and what the view must do after it has changed.
#include <algorithm>
#include <vector>

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/fragment.h"
#include "dom/given_values.h"
#include "dom/page_changes.h"
#include "dom/script_links.h"
#include "dom/selection_ctx.h"
#include "dom/standstill.h"
#include "foundation/patience.h"
#include "layout/layout_flow.h"
#include "style/ancestor_names.h"
#include "style/restyle_scope.h"
#include "style/text_direction.h"
#include "view/saved_pages.h"

namespace html {

namespace {

// Layout gives a nested box to the block around it. One may leave the other, and even come to stand above it. What has
// left its view has forgotten them.
void forget_owners(element& e) {
    if (!e.uid()) return;
    for (const tool::handle<node>& child : e.children()) {
        child->set_owner(nullptr);
        if (element* below = child->as_element()) forget_owners(*below);
    }
}

// All but the boxes that its content needs.
void note_new_content(html::view& v, element& e) {
    restyle_scope::content_changed(v, e);
    follow_text_direction(v, e);
    html::document* page = e.tag == tag::style ? e.get_document() : nullptr;
    if (page) page->style_element_changed(e);
    if (e.tag == tag::title) title_changed(v);
    // Another source may be the right one now.
    for (element* image = e.tag == tag::picture ? e.first_element() : nullptr; image; image = image->next_element())
        request_full_relayout(v, *image);
}

bool needs_boxes(html::view* v) { return v && is_in_use(*v); }

// From where it stands, to put it somewhere else. The view that shows it there may be another one.
void take_away(node& child, html::view* v) {
    html::view* before = v ? child.view() : nullptr;
    child.remove(false, before ? before : v);
}

}  // namespace

// ---- What the children know of their place

// Only as far as somebody asks, so that a loop that removes or inserts as it goes doesn't count the list each time.
void element::number_children(const node* up_to) const {
    auto is_known = [&](const node& n) { return n.index_ >= 0 && n.index_ < numbered_ && child_list_[n.index_] == &n; };
    if (up_to && is_known(*up_to)) return;
    // Blocks that layout makes around text list the nodes of another element.
    if (child_list_.is_empty() || child_list_.front()->parent() != this) return;
    const node* last = numbered_ ? child_list_[numbered_ - 1].get() : nullptr;
    int elements = last ? last->elements_before_ + last->is_element() : 0;
    while (numbered_ < child_list_.size()) {
        node& child = *child_list_[numbered_];
        child.index_ = numbered_++;
        child.elements_before_ = elements;
        elements += child.is_element();
        if (&child == up_to) return;
    }
}

void element::note_position_dependency() const {
    flags_ |= position_tested;
    if (const element* above = parent()) above->flags_ |= children_tested;
}

void element::note_end_position_dependency() const {
    note_position_dependency();
    if (const element* above = parent()) above->flags_ |= end_place_tested;
}

void element::children_changed(html::view* v, content_change change, int from) {
    if (!v) {
        html::view* shown = has_box() ? view() : nullptr;
        return needs_boxes(shown) ? request_full_relayout(*shown, *this) : drop_layout();
    }
    restyle_scope::places_changed(*v, *this, from);
    if (selection_ctx* around = change == content_removed ? find_selection() : nullptr)
        around->content_removed(*this, from);
    note_new_content(*v, *this);
    layout::request_new_boxes(*v, *this, from);
    mark_content_changed(*v, *this, change);
}

void element::text_changed(html::view& v) {
    note_new_content(v, *this);
    request_full_relayout(v, *this);
}

// ---- Insertions

// The element and what lies below it live somewhere else now.
void element::settle() {
    drop_layout();
    reset_style();
    if (is_document()) return;  // what happens inside of a page doesn't depend on who shows it
    if (!has_flag(state_kept)) state_ = state_.all() & element_state::synthetic;
    state_.set(element_state::ltr | element_state::rtl, false);  // these come down from above
    for (const tool::handle<node>& child : child_list_) {
        child->renew_uid();
        if (element* e = child->as_element()) e->settle();
    }
}

void element::place_children(int position, tool::slice<tool::handle<node>> nodes, html::view* v) {
    const bool any_element =
        std::any_of(nodes.begin(), nodes.end(), [](const auto& child) { return child->is_element(); });
    int at = position;
    for (const tool::handle<node>& child : nodes) {
        child->link(this, at++);
        element* e = child->as_element();
        if (!e) continue;
        e->settle();
    }
    ancestor_names::forget();
    numbered_ = std::min(numbered_, position);
    child_list_.insert(position, nodes);
    written_by.has_text_as_read = false;
    if (html::document* page = any_element ? get_document() : nullptr) page->note_attached(nodes, v);
}

void element::append_child(tool::handle<node> child, html::view* v) {
    insert_child(child_count(), std::move(child), v);
}

void element::insert_child(int position, tool::handle<node> child, html::view* v) {
    if (!child || !can_hold(*child)) return;
    if (child->is_fragment())
        insert_children_at(position, static_cast<document_fragment&>(*child).take_children(), v);
    else
        put_child(position, std::move(child), v);
}

void element::hold_page(tool::handle<html::document> page, html::view* v) {
    if (has_room_for(*page)) put_child(child_count(), std::move(page), v);
}

void element::put_child(int position, tool::handle<node> child, html::view* v) {
    // Most nodes come from markup, each behind the one before it: there is nothing yet that they would have to forget.
    element* const e = child->as_element();
    const bool is_new = child->uid_ && !child->parent_ && !child->page_it_left_.is_assigned() &&
                        !child->owner_.is_assigned() &&
                        !(e && (e->had_style() || e->has_box() || e->has_children() || e->extras_ || e->state_.all()));
    if (is_new && !v && !has_box() && position == child_count()) {
        child->parent_ = this;
        child->index_ = position;
        child_list_.insert(position, {&child, 1});
        written_by.has_text_as_read = false;
        standstill::element_changed();
        set_flag(layout_attached, false);
        tell_scripts_of_place(*child);
        if (!e) return;
        set_flag(restyle_below, true);
        ancestor_names::forget();
        if (html::document* page = get_document()) page->note_attached({&child, 1});
        return;
    }

    int old_place = -1;
    if (element* before = child->is_attached() ? child->parent() : nullptr) {
        // What stood before the place makes room for itself.
        if (before == this) {
            old_place = child->index();
            if (old_place < position) --position;
            take_child(*child);
        } else {
            take_away(*child, v);
            if (child->index_ != -1) return;  // who was told of it has put it somewhere else
        }
    }
    position = std::clamp(position, 0, child_count());
    place_children(position, {&child, 1}, v);
    const int from = old_place < 0 ? position : std::min(old_place, position);
    children_changed(v, content_added, from);
    if (v && old_place >= 0) restyle_scope::neighbours_changed(*v, *this, from, true);
}

void element::insert_children_at(int position, tool::slice<tool::handle<node>> nodes, html::view* v) {
    tool::array<tool::handle<node>> all(nodes);  // the slice may be the list that they leave
    for (const tool::handle<node>& child : all) {
        if (!can_hold(*child)) return;
    }
    // From the end, where a list is quickest to shrink.
    for (int i = all.size(); i-- > 0 && !tool::patience::is_over();) {
        node& child = *all[i];
        if (!child.is_attached()) continue;
        if (child.parent() == this && child.index() < position) --position;
        take_away(child, v);
    }
    // Who was told of it may have put one somewhere else. One that is named twice stands where it is named last.
    constexpr int taken = -2;
    for (int i = all.size(); i-- > 0;) {
        if (all[i]->index_ == -1)
            all[i]->index_ = taken;
        else
            all[i] = nullptr;
    }
    all.remove_if([](const tool::handle<node>& child) { return !child; });
    position = std::clamp(position, 0, child_count());
    place_children(position, all, v);
    if (!all.is_empty()) children_changed(v, content_added, position);
}

// ---- Removals

void element::take_child(node& child) {
    int at = child.index();
    if (at < 0 || child.parent() != this) return;
    if (element* e = child.as_element()) {
        ancestor_names::forget();
        const tool::handle<node> leaving(e);
        if (html::document* page = get_document()) page->note_detached({&leaving, 1});
    }
    child.index_ = -1;
    numbered_ = std::min(numbered_, at);
    child_list_.remove(at, 1);
    standstill::element_changed();
}

void element::remove_children(int from, int to, html::view* v) {
    to = std::min(to, child_count());
    if (from < 0 || from >= to) return;
    tool::array<tool::handle<node>> removed(child_list_.to_slice().sub(from, to - from));
    child_list_.remove(from, to - from);
    numbered_ = std::min(numbered_, from);
    ancestor_names::forget();
    html::document* page = get_document();
    for (const tool::handle<node>& child : removed) child->index_ = -1;
    if (page) page->note_detached(removed);
    // Who is told may put a child somewhere else. What somebody holds, keeps its state; with a view, the others are
    // unbound from it as they end.
    for (const tool::handle<node>& child : removed) {
        if (element* e = child->as_element()) {
            if (v) element_leaving(*v, *e);
            forget_owners(*e);
            e->reset_subtree_style();
            e->init_state_from_attributes();
        }
        if (child->parent() == this && child->index_ == -1) child->link(v ? page : nullptr, -1);
    }
    children_changed(v, content_removed, from);
    for (const tool::handle<node>& child : removed) layout::drop_box_of(*this, *child);
}

void element::clear(html::view* v) { remove_children(0, child_count(), v); }

bool element::remove_child(node& child, bool forget_document, html::view* v) {
    return child.parent() == this && child.remove(forget_document, v);
}

bool element::remove(bool forget_document, html::view* v) {
    tool::handle<element> keep(this);
    if (needs_boxes(v)) forget_document = false;  // it is unbound as it ends
    if (v && is_attached()) {
        if (forget_document) {
            // By its number, too, which it loses now.
            const tool::handle<node> leaving(this);
            if (html::document* page = get_document()) page->note_detached({&leaving, 1});
            unbind(v);
        } else {
            element_leaving(*v, *this);
        }
    }
    if (!node::remove(forget_document, v)) return false;
    forget_owners(*this);
    reset_subtree_style();
    if (forget_document)
        set_flag(state_kept, false);
    else
        init_state_from_attributes();
    return true;
}

void element::replace_child(node& old, bool forget_document, tool::handle<node> fresh, html::view* v) {
    if (!fresh || old.parent() != this || &old == fresh.get() || !can_hold(*fresh)) return;
    tool::handle<node> next(old.next_sibling());
    if (next == fresh) next = fresh->next_sibling();
    old.remove(forget_document, v);
    insert_child(next && next->parent() == this ? next->index() : child_count(), std::move(fresh), v);
}

// ---- Whole lists

bool element::arrange_children(tool::slice<tool::handle<node>> order, html::view* v) {
    if (int(order.size()) != child_count()) return false;
    number_children();
    int from = 0;  // what stands before it keeps its place
    while (from < child_count() && order[size_t(from)] == child_list_[from]) ++from;
    std::vector<bool> seen(size_t(child_count()), false);
    std::fill_n(seen.begin(), from, true);
    for (const tool::handle<node>& child : order.skip(size_t(from))) {
        if (child->parent() != this || child->index() < 0 || seen[size_t(child->index())]) return false;
        seen[size_t(child->index())] = true;
    }
    if (from == child_count()) return true;
    const tool::array<tool::handle<node>> moved(order.skip(size_t(from)));  // the slice may be the very list
    child_list_.remove(from, moved.size());
    child_list_.insert(from, moved);
    ancestor_names::forget();
    numbered_ = from;
    children_changed(v, content_added, from);
    if (v) restyle_scope::neighbours_changed(*v, *this, from, true);
    return true;
}

void element::copy_children_from(html::view* v, const element& other) {
    tool::array<tool::handle<node>> copies;
    for (const tool::handle<node>& child : other.children()) copies.push(child->clone());
    clear(v);
    insert_children_at(0, copies, v);
}

void element::reindex(html::view* v, int update_kind, bool notify) {
    init_state_from_attributes();
    if (notify && v) {
        request_full_relayout(*v, *this);
        mark_content_changed(*v, *this, update_kind);
    } else {
        drop_layout();
        invalidate_style(nullptr);
    }
}

void element::set_owner(element* e) {
    node::set_owner(e);
    if (!e && is_synthetic()) {
        for (const tool::handle<node>& child : child_list_) child->set_owner(nullptr);
    }
}

// The text of a style attribute has become declarations when the element was first shown.
void element::copy_attributes_from(const element& other) {
    attributes_ = other.attributes_;
    if (other.runtime_style()) extras().runtime_style = new style_prop_map(*other.runtime_style());
    if (other.extras_ && !other.extras_->variables.is_empty()) extras().variables = other.extras_->variables;
}

// A copy has what its attributes say, and what people have done: their texts stand among its children.
tool::handle<element> element::clone_element(bool deep, bool with_attributes, bool detached) const {
    tool::handle<element> copy = detached ? tool::handle<element>(new detached_element(tag)) : new element(tag);
    copy->written_by = written_by.of_copy();
    if (with_attributes) copy->copy_attributes_from(*this);
    copy->set_flag(synthetic, is_synthetic());
    if (deep) {
        copy_template_content(*this, *copy);
        copy->clear();
        tool::array<tool::handle<node>> copies;
        for (const tool::handle<node>& child : child_list_) {
            if (tool::patience::is_over()) break;
            if (shows_page(*this) && !page_to_save_with(*this)) break;  // the copy loads its own
            copies.push(child->clone());
            copies.back()->link(copy.get(), copies.size() - 1);
        }
        copy->child_list_.insert(0, copies);
    }
    constexpr uint64_t kept = element_state::link | element_state::disabled | element_state::read_only |
                              element_state::synthetic | element_state::checked | element_state::mixed |
                              element_state::tab_stop | element_state::no_tab_stop |
                              element_state::content_non_editable | element_state::content_editable;
    const_cast<element*>(this)->init_state_from_attributes();  // nobody has asked for those in a template
    copy->init_state_from_attributes();
    copy->state_ = element_state((copy->state_.all() & ~kept) | (state_.all() & kept));
    if (with_attributes) copy_held_value(*this, *copy);
    return copy;
}

tool::handle<node> element::split(int pos, bool allow_edges, html::view* v) {
    element* above = parent();
    if (!above || (!allow_edges && (pos < 1 || pos >= child_count()))) return nullptr;
    pos = std::clamp(pos, 0, child_count());
    // What was made around loose text becomes a paragraph; the lines of a plain text stay lines.
    bool keeps_lines = tag == tag::text && (above->tag == tag::plaintext || above->tag == tag::terminal);
    bool is_made = is_synthetic() || state_.has(element_state::synthetic);
    tool::handle<element> rest = new element(is_made && !keeps_lines ? int(tag::p) : tag);
    rest->written_by = written_by;
    rest->copy_attributes_from(*this);
    rest->attributes_.remove(attr::id);
    rest->insert_children_at(0, child_list_.to_slice().skip(size_t(pos)), v);
    above->insert_child(index() + 1, rest, v);
    return rest;
}

int element::merge_next(html::view* v) {
    tool::handle<node> next(next_sibling());
    element* other = next ? next->as_element() : nullptr;
    if (!other || other->tag != tag) return -1;
    int count = child_count();
    insert_children_at(count, other->children(), v);
    other->remove(true, v);
    return count;
}

bool element::swap_with(element& other, html::view* v) {
    // Rows and cells only change places among themselves.
    for (int kind : {tag::tr, tag::td}) {
        if ((tag == kind) != (other.tag == kind)) return false;
    }
    tool::handle<element> a = this, b = &other;
    tool::handle<element> above = parent(), others = other.parent();
    if (a == b || !above || !others || !above->can_hold(other) || !others->can_hold(*this)) return false;
    tool::handle<element> place = new element(tag::unknown);
    above->replace_child(*a, false, place, v);
    others->replace_child(*b, false, a, v);
    above->replace_child(*place, true, b, v);
    return true;
}

}  // namespace html

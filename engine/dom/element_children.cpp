// The child list, and what the view must do after it has changed.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/fragment.h"
#include "style/ancestor_names.h"
#include "view/view.h"

namespace html {

namespace {

constexpr int content_added = 1, content_removed = 2;

// A node that is put below itself would cut the tree in two.
bool would_make_a_circle(const node& moving, const element& target) {
    return &moving == &target || (!moving.children().is_empty() && target.is_descendant_of(moving));
}

// The element and what lies below it live somewhere else now.
void forget_place(element& e) {
    e.drop_layout();
    e.reset_style();
    if (!e.has_flag(element::state_kept)) e.set_stored_state(~uint64_t(0), false);
    for (const tool::handle<node>& child : e.children()) {
        if (element* below = child->as_element()) forget_place(*below);
    }
}

void content_changed(element& e, view* v, int reason) {
    if (!v) return;
    v->request_full_relayout(e);
    v->mark_content_changed(e, reason);
}

}  // namespace

// Numbers are mended by the next reader, so that many changes in a row cost as much as one.
void element::refresh_child_indices() const {
    if (has_flag(indices_valid)) return;
    set_flag(indices_valid, true);
    int elements = 0;
    for (int i = 0; i < child_list_.size(); ++i) {
        node& child = *child_list_[i];
        child.index_ = i;
        if (element* e = child.as_element(); e && !e->is_synthetic()) e->element_index_ = elements++;
    }
}

void element::place_child(int position, tool::handle<node> child) {
    child->link(this, position);
    if (element* e = child->as_element()) {
        forget_place(*e);
        e->element_index_ = 0;
    }
    ancestor_names::forget();
    if (document* page = get_document()) {
        if (element* e = child->as_element()) page->note_attached(*e);
    }
    bool at_end = position == child_list_.size();
    if (at_end && has_flag(indices_valid) && child->is_element()) {
        const element* last = nullptr;
        for (int i = position; i-- > 0 && !last;) last = child_list_[i]->as_element();
        child->as_element()->element_index_ = last ? last->element_index_ + 1 : 0;
    }
    child_list_.insert(position, std::move(child));
    if (!at_end) set_flag(indices_valid, false);
    set_flag(inherited_state_known, false);
}

void element::append_child(tool::handle<node> child, html::view* v) { insert_child(child_count(), std::move(child), v); }

void element::insert_child(int position, tool::handle<node> child, html::view* v) {
    if (!child || would_make_a_circle(*child, *this)) return;
    if (child->is_fragment() && !is_fragment()) {
        tool::array<tool::handle<node>> all = static_cast<document_fragment&>(*child).take_children();
        insert_children_at(position, all, v);
        return;
    }
    if (element* before = child->is_attached() ? child->parent() : nullptr) {
        // What stood before the place makes room for itself.
        if (before == this) {
            if (child->index() < position) --position;
            take_child(*child);
        } else {
            child->remove(false, v);
        }
    }
    place_child(std::clamp(position, 0, child_count()), std::move(child));
    content_changed(*this, v, content_added);
}

void element::insert_children_at(int position, tool::slice<tool::handle<node>> nodes, html::view* v) {
    tool::array<tool::handle<node>> all(nodes);  // the slice may be the list that they leave
    for (const tool::handle<node>& child : all) {
        if (would_make_a_circle(*child, *this)) return;
    }
    for (const tool::handle<node>& child : all) {
        if (!child->is_attached()) continue;
        if (child->parent() == this && child->index() < position) --position;
        child->remove(false, v);
    }
    position = std::clamp(position, 0, child_count());
    for (tool::handle<node>& child : all) place_child(position++, std::move(child));
    if (!all.is_empty()) content_changed(*this, v, content_added);
}

void element::take_child(node& child) {
    int at = child.index();
    if (child.parent() != this || at < 0 || at >= child_count()) return;
    ancestor_names::forget();
    if (element* e = child.as_element()) {
        if (document* page = get_document()) page->note_detached(*e);
    }
    child.index_ = -1;
    tool::handle<node> keep = child_list_.remove(at);
    if (at < child_count()) set_flag(indices_valid, false);
}

void element::remove_children(int from, int to, html::view* v) {
    to = std::min(to, child_count());
    if (from < 0 || from >= to) return;
    content_changed(*this, v, content_removed);
    tool::array<tool::handle<node>> removed(child_list_.to_slice().sub(from, to - from));
    document* page = get_document();
    ancestor_names::forget();
    for (const tool::handle<node>& child : removed) {
        if (element* e = child->as_element(); e && page) page->note_detached(*e);
        if (v) child->unbind(v);
        child->link(nullptr, -1);
    }
    child_list_.remove_range(from, to - from);
    set_flag(indices_valid, false);
    drop_layout(v);
}

void element::clear(html::view* v) { remove_children(0, child_count(), v); }

bool element::remove_child(node& child, bool forget_document, html::view* v) {
    return child.parent() == this && child.remove(forget_document, v);
}

void element::replace_child(node& old, bool forget_document, tool::handle<node> fresh, html::view* v) {
    if (old.parent() != this || &old == fresh.get() || would_make_a_circle(*fresh, *this)) return;
    int at = old.index();
    if (fresh->is_attached() && fresh->parent() == this && fresh->index() < at) --at;
    if (fresh->is_attached()) fresh->remove(false, v);
    old.remove(forget_document, v);
    insert_child(at, std::move(fresh), v);
}

void element::copy_children_from(html::view* v, const element& other) {
    tool::array<tool::handle<node>> copies;
    for (const tool::handle<node>& child : other.children()) copies.push(child->clone());
    clear(v);
    insert_children_at(0, copies, v);
}

void element::reindex(html::view* v, int update_kind, bool notify) {
    set_flag(indices_valid, false);
    refresh_child_indices();
    init_state_from_attributes();
    if (notify && v) {
        v->request_full_relayout(*this);
        v->request_element_update(*this, update_kind);
    } else {
        drop_layout();
        invalidate_style(nullptr);
    }
}

bool element::remove(bool forget_document, html::view* v) {
    tool::handle<element> keep(this);
    if (v && is_attached()) {
        v->element_leaving(*this, false);
        if (forget_document) unbind(v);
    }
    if (!node::remove(forget_document, v)) return false;
    reset_subtree_style(v, false);
    set_flag(state_kept, !forget_document);
    return true;
}

void element::set_owner(element* e) {
    node::set_owner(e);
    if (!e && is_synthetic()) {
        for (const tool::handle<node>& child : child_list_) child->set_owner(nullptr);
    }
}

tool::handle<element> element::clone_element(bool deep, bool with_attributes, bool detached) const {
    tool::handle<element> copy = detached ? tool::handle<element>(new detached_element(tag)) : new element(tag);
    if (with_attributes) copy->attributes_ = attributes_;
    constexpr uint64_t kept = element_state::link | element_state::disabled | element_state::read_only | element_state::synthetic |
                              element_state::mixed | element_state::tab_stop | element_state::no_tab_stop |
                              element_state::content_non_editable | element_state::content_editable;
    copy->state_ = element_state(state_.all() & kept);
    copy->set_flag(synthetic, is_synthetic());
    copy->set_flag(state_kept, true);
    if (!deep) return copy;
    for (const tool::handle<node>& child : child_list_) {
        tool::handle<node> own = child->clone();
        own->link(copy.get(), copy->child_list_.size());
        copy->child_list_.push(std::move(own));
    }
    copy->set_flag(indices_valid, false);
    return copy;
}

tool::handle<node> element::split(int pos, bool allow_edges, html::view* v) {
    element* above = parent();
    if (!above || (!allow_edges && (pos < 1 || pos >= child_count()))) return nullptr;
    pos = std::clamp(pos, 0, child_count());
    bool keeps_lines = tag == tag::text && (above->tag == tag::plaintext || above->tag == tag::terminal);
    bool is_made = is_synthetic() || state_.has(element_state::synthetic);
    tool::handle<element> rest = new element(is_made && !keeps_lines ? int(tag::p) : tag);
    rest->attributes_ = attributes_;
    rest->attributes_.remove(attr::id);
    rest->insert_children_at(0, child_list_.to_slice().skip(size_t(pos)));
    drop_layout(v);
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
    tool::handle<element> a = this, b = &other;
    element *above = parent(), *others = other.parent();
    if (a == b || !above || !others || is_descendant_of(other) || other.is_descendant_of(*this)) return false;
    tool::handle<element> place = new element(tag::unknown);
    above->replace_child(*a, false, place, v);
    others->replace_child(*b, false, a, v);
    place->parent()->replace_child(*place, true, b, v);
    return true;
}

}  // namespace html

// What has changed is gathered here, and mended in one commit.
#include "style/computed_style.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

namespace {

int depth_of(const element& e) {
    int depth = 0;
    for (const element* above = e.layout_parent(); above; above = above->layout_parent()) ++depth;
    return depth;
}

element* common_ancestor(element* a, element* b) {
    int depth_a = depth_of(*a), depth_b = depth_of(*b);
    for (; depth_a > depth_b; --depth_a) a = a->layout_parent();
    for (; depth_b > depth_a; --depth_b) b = b->layout_parent();
    while (a != b) a = a->layout_parent(), b = b->layout_parent();
    return a;
}

// Changes inside don't change the extent of such an element.
bool is_layout_boundary(const element& e) { return e.has_style() && e.used_style().is_fixed_clipping_box(); }

}  // namespace

void pending_root::merge(element& e) {
    element* pending = root_.get();
    root_ = pending ? common_ancestor(pending, &e) : &e;
}

tool::handle<element> pending_root::take() {
    tool::handle<element> root = root_.lock();
    root_.reset();
    return root;
}

void view::request_restyle(element& e) {
    e.reset_style(this);
    parts_->updates.restyle.merge(e);
}

void view::request_relayout(element& e) {
    refresh_element(e);
    if (!e.is_connected()) {
        if (e.has_layout()) e.invalidate_layout();
        return;
    }
    for (element* at = &e; at; at = at->layout_parent()) {
        if (!at->has_layout()) continue;
        bool was_valid = at->is_layout_valid();
        at->invalidate_layout();
        // Whoever made this one invalid has asked for all above it; popups are laid out when they are shown.
        if (at->has_state(element_state::popup) || (at != &e && !was_valid)) return;
        if (at != &e && is_layout_boundary(*at)) {
            refresh_element(*at);
            return parts_->updates.relayout.merge(*at);
        }
    }
    invalidate();
}

void view::request_full_relayout(element& e) {
    request_relayout(e);
    if (e.has_layout()) e.drop_layout(this);
}

void view::request_repaint(element& e) {
    if (!e.is_connected()) return;
    if (!e.is_inline_level(*this)) return refresh_element(e);
    // It is painted as a part of its container's text, which is made anew.
    if (element* container = e.layout_container()) {
        refresh_element(*container);
        container->drop_layout(this);
    }
}

void view::request_update(element& e, int change_level) {
    switch (change_level) {
        case 1: return request_restyle(e);
        case 2:
        case 3: return request_relayout(e);
        case 4: return request_full_relayout(e);
        default: return;
    }
}

void view::request_element_update(element& e, int kind) { parts_->updates.elements.push({&e, kind}); }

void view::mark_content_changed(element& e, int reason) {
    int& reasons = parts_->updates.content_reasons[e.uid()];
    if (!reasons) parts_->updates.content_changed.merge(e);
    reasons |= reason & 0xF;
}

// Where the element is isn't known before it is laid out; then all of the view is meant.
void view::refresh_element(element& e, gool::rect area) {
    if (!e.is_connected() || !e.has_layout()) return;
    if (area.is_empty()) return invalidate();
    invalidate(area.translated(e.position_in_view(*this)));
}

void view::invalidate(gool::rect area) {
    gool::rect all = gool::rect::at({}, parts_->client_size);
    gool::rect& dirty = parts_->updates.dirty_area;
    dirty = dirty.unite(area.is_empty() ? all : area.intersect(all));
}

gool::rect view::dirty_area() const { return parts_->updates.dirty_area; }

}  // namespace html

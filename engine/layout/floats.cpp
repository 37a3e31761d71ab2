/*
 * Keeps the floats of a formatting root and finds the room that they leave beside a block. A
 * float_space first looks for the root and the block's offset in it; place() then searches a spot
 * for a float that has its size, and put() records the margin box in the root's floats_ctx, where
 * free_band(), find_room() and clear() find it. Floats are listed in the root's coordinates while
 * answers are in the block's, with the offset between them. The searches count on a list sorted by
 * upper edges and on the lowest edges summed up in it, so both must survive any change.
 */
#include "layout/floats.h"

#include "dom/vocabulary.h"
#include "layout/box_fitting.h"
#include "layout/layout_flow.h"
#include "layout/paint/paint_box.h"
#include "layout/positioned_elements.h"
#include "layout/width_pass.h"
#include "style/rare_style.h"
#include "view/view.h"

#include <climits>

namespace html {

// The caller must not hand in a float that begins above the last one. The sums cover this float
// and those before it: after bottoms of 50 and 30, lowest_so_far is 50 in both. A side that has
// had no float yet stays at 0.
void floats_ctx::add(placed_float f) {
    f.lowest_so_far = f.area.bottom, f.lowest_left = f.lowest_right = 0;
    if (!floats_.empty()) {
        const placed_float& before = floats_.back();
        f.lowest_so_far = std::max(before.lowest_so_far, f.area.bottom);
        f.lowest_left = before.lowest_left, f.lowest_right = before.lowest_right;
    }
    int& lowest_at_side = f.side == float_side::left ? f.lowest_left : f.lowest_right;
    lowest_at_side = std::max(lowest_at_side, f.area.bottom);
    // Before the move below, which takes the handle along.
    boxes_.insert(f.box.get());
    floats_.push_back(std::move(f));
}

// The set decides who stays: the box leaves it first, then drop_others() brings the list in line
// with it.
void floats_ctx::remove(const element& box) {
    if (boxes_.erase(&box)) drop_others();
}

void floats_ctx::remove(const std::vector<placed_float>& floats) {
    size_t count = 0;
    for (const placed_float& f : floats) count += boxes_.erase(f.box.get());
    if (count) drop_others();
}

// What is summed up on the way changes behind the first one that goes.
void floats_ctx::drop_others() {
    auto goes = [&](const placed_float& f) { return !boxes_.contains(f.box.get()); };
    const auto first = std::find_if(floats_.begin(), floats_.end(), goes);
    std::vector<placed_float> after(std::make_move_iterator(first), std::make_move_iterator(floats_.end()));
    floats_.erase(first, floats_.end());
    // add() sums up anew for those that stay. Their boxes are still in the set, where a second
    // insertion changes nothing.
    for (placed_float& f : after) {
        if (!goes(f)) add(std::move(f));
    }
}

// The sums of the floats that remain look back only, so they still hold. An index equal to the
// count takes nothing.
std::vector<floats_ctx::placed_float> floats_ctx::take_from(size_t first) {
    const auto from = floats_.begin() + std::ptrdiff_t(first);
    std::vector<placed_float> taken(std::make_move_iterator(from), std::make_move_iterator(floats_.end()));
    floats_.erase(from, floats_.end());
    for (const placed_float& f : taken) boxes_.erase(f.box.get());
    return taken;
}

void floats_ctx::narrow(int top, int bottom, int& left, int& right) const {
    // Halving finds the floats that begin above the bottom. Edges that merely touch don't count: a
    // float from 0 to 20 isn't beside a line from 20 to 40.
    auto end = std::upper_bound(floats_.begin(), floats_.end(), bottom,
                                [](int y, const placed_float& f) { return y <= f.area.top; });
    while (end != floats_.begin() && std::prev(end)->lowest_so_far > top) {
        const placed_float& f = *--end;
        // A short float may follow a long one: with bottoms of 100 and 20 and a top of 50 the
        // second is skipped, but its sum of 100 keeps the search going to the first.
        if (f.area.bottom <= top) continue;
        if (f.side == float_side::left)
            left = std::max(left, f.area.right);
        else
            right = std::min(right, f.area.left);
    }
}

int floats_ctx::next_edge_below(int y) const {
    int next = INT_MAX;
    auto consider = [&](int edge) {
        if (edge > y) next = std::min(next, edge);
    };
    for (auto f = floats_.rbegin(); f != floats_.rend() && f->lowest_so_far > y; ++f) {
        consider(f->area.top);
        consider(f->area.bottom);
    }
    return next == INT_MAX ? y : next;
}

int floats_ctx::lowest_edge(int sides) const {
    if (is_empty() || !sides) return 0;
    const placed_float& last = floats_.back();
    return sides == clear::both ? last.lowest_so_far : sides == clear::left ? last.lowest_left : last.lowest_right;
}

namespace layout {

// Asks the tag, then the box's own style, then what stands around it. A plain block in a block
// flow comes out false: its floats go into the list of an ancestor and may reach out of it.
bool is_formatting_root(view& v, element& e) {
    switch (e.tag) {
        case tag::html:
        case tag::body:
        case tag::fieldset:
        case tag::fragment: return true;
    }
    const style& s = e.used_style(v);
    if (s.clips_overflow() || s.position.or_default() >= position::absolute || s.get_float() ||
        s.display == display::inline_block || s.display == display::table || s.display == display::inline_table ||
        s.display == display::table_cell || s.rare->holds_floats.is_set() || s.visibility == visibility::collapse ||
        e.is_shown_as_popup() || e.is_document())
        return true;
    const element* container = e.layout_parent();
    if (!container || is_in_flex_mode(e) || s.flow == flow_code::w3grid || s.flow == flow_code::columns) return true;
    // A box in a line of text gets its size before its place.
    if (!container->has_box() || container->is_text_block()) return e.has_box();
    int container_flow = container->used_style().flow.or_default();
    return container_flow != flow::default_ || container->is_table_row();
}

// During a pass the view's float container answers at once. Otherwise the climb ends at the first
// root, or at the topmost element even if that is none.
element& find_formatting_root(view& v, element& block) {
    if (v.float_container) return *v.float_container;
    element* e = &block;
    while (e->layout_parent() && !is_formatting_root(v, *e)) e = e->layout_parent();
    return *e;
}

float_space::float_space(view& v, element& block) : view_(v), root_(find_formatting_root(v, block)) {
    // Adds up the places on the way to the root, without the root's own, so the boxes between must
    // have been placed before.
    for (const element* e = &block; e != &root_ && e->layout_parent(); e = e->layout_parent())
        offset_ = offset_ + gool::point{e->layout().x, e->layout().y};
    const layout_record& l = block.layout();
    const gool::insets inner = l.inner_insets();
    // An offset of 30, a width of 200, insets of 10 at both sides and no scrollbar give the limits
    // 40 and 220.
    limits_ = {offset_.x + inner.left, offset_.x + l.width - inner.right - l.scrollbar_room().horizontal()};
}

float_space::band float_space::free_band(int y, int height) const {
    band b = limits_;
    b.right = std::max(b.right, b.left);
    if (has_floats()) context()->narrow(y + offset_.y, y + offset_.y + height, b.left, b.right);
    return {b.left - offset_.x, b.right - offset_.x};
}

// Steps from one float edge to the next. For a width of 100 in limits of 0 to 200, beside a left
// float 120 wide and 50 high, y = 0 leaves 80, so the answer is 50. A band as wide as the limits
// ends the search even if the box is wider. Since y grows with each step, the loop ends.
int float_space::find_room(int y, int width, int height) const {
    while (true) {
        band b = free_band(y, height);
        bool is_free =
            b.width() >= width || (b.left == limits_.left - offset_.x && b.right == limits_.right - offset_.x);
        if (is_free || !has_floats()) return y;
        int edge = context()->next_edge_below(y + offset_.y) - offset_.y;
        if (edge <= y) return y;
        y = edge;
    }
}

namespace {

// Whoever is painted apart takes the floats in it along.
bool is_painted_by(view& v, const element& container, const element& floating) {
    // A stacked box between the two paints the float itself; the container would paint it a second
    // time.
    for (element* e = floating.layout_parent(); e && e != &container; e = e->layout_parent()) {
        if (is_stacked(v, *e)) return false;
    }
    return true;
}

}  // namespace

std::vector<shown_float> get_shown_floats(view& v, element& container, const gool::rect* area) {
    const layout_record& l = container.layout();
    const bool is_root = l.floats && !l.floats->is_empty();
    if (!is_root && (!l.kept || l.kept->own_floats.empty() || !is_stacked(v, container))) return {};
    std::vector<shown_float> shown;
    for (const floats_ctx::placed_float& f : is_root ? l.floats->floats() : l.kept->own_floats) {
        const layout_record& c = f.box->layout();
        // The record of a root's float already has the place in the root. Kept floats work it out
        // from their margin box: an origin of (10, 20) and an inset of (5, 5) give (15, 25).
        const gool::point at = is_root ? gool::point{c.x, c.y} : f.area.origin() + f.at;
        if (area && !may_reach_into(*area, *f.box, at)) continue;
        if (!is_stacked(v, *f.box) && is_painted_by(v, container, *f.box)) shown.push_back({f.box, at});
    }
    return shown;
}

void size_float(view& v, element& floating, gool::size room) {
    // The order counts: insets go into the width, and the height of the content follows from the
    // width at which its lines break.
    compute_horizontal_insets(v, floating, room);
    compute_vertical_insets(v, floating, room);
    floating.set_width(v, get_shrink_to_fit_width(v, floating, room.width));
    floating.set_height(v, get_used_height(v, floating, room));
}

void float_space::place(element& floating, int y) {
    layout_record& root = root_.layout();
    if (!root.floats) root.floats = std::make_unique<floats_ctx>();
    floats_ctx& floats = *root.floats;
    // A float may be placed again, and its old area must not stand in its own way. This also
    // clears the entry of one that has lost its box.
    floats.remove(floating);
    if (!floating.has_box()) return;

    layout_record& l = floating.layout();
    gool::insets outside = l.outer_insets() + l.margins;
    const int width = l.width + outside.horizontal();
    int side = floating.float_side(view_);
    if (int cleared = floating.used_style().clear.or_default(); cleared && floats.lowest_edge(cleared))
        y = std::max(y, floats.lowest_edge(cleared) - offset_.y);
    // Never above an earlier float.
    if (!floats.is_empty()) y = std::max(y, floats.floats().back().area.top - offset_.y);
    // Those below it will stand further down: only its upper edge has to fit.
    y = find_room(y, width);
    band b = free_band(y);
    int x = side == float_side::left ? b.left : b.right - width;
    // The record gets the content box in the root's coordinates, not in the block's. For a band of
    // 0 to 200, a right float 60 wide begins at 140, and its outer insets and margins come on top.
    l.x = x + offset_.x + outside.left, l.y = y + offset_.y + outside.top;
    put(floating);
}

// Takes the place from the record and doesn't look for an older entry; place() has removed that
// before it calls this.
void float_space::put(element& floating) {
    layout_record& root = root_.layout();
    if (!root.floats) root.floats = std::make_unique<floats_ctx>();
    const layout_record& l = floating.layout();
    gool::insets outside = l.outer_insets() + l.margins;
    gool::rect area = l.margin_box();
    root.floats->add({tool::handle<element>(&floating), floating.float_side(view_), area, {outside.left, outside.top}});
    // Its container paints it, and moves it by its "left" and "top".
    if (floating.is_positioned(view_)) floating.positioned_container(view_);
}

int float_space::clear(int sides) const {
    if (!has_floats()) return 0;
    int edge = context()->lowest_edge(sides);
    // A lowest edge of 80 is 50 for a block that starts at 30, and 0 for one that starts at 100,
    // already below the floats.
    return edge ? std::max(0, edge - offset_.y) : 0;
}

later_floats_aside::later_floats_aside(view& v, element& block) : root_(&find_formatting_root(v, block)) {
    floats_ctx* const floats = root_->layout().floats.get();
    if (v.float_container || root_ == &block || !floats || floats->is_empty()) return;
    const bool is_made = block.is_synthetic() && block.has_children();  // around some of its container's content
    // A made block stands around nodes whose place in the page is their own, so its last child
    // tells where it ends.
    const bookmark end = is_made ? (*(block.children().end() - 1))->end_position() : block.end_position();
    const auto is_before = [&](const floats_ctx::placed_float& f) {
        return bookmark::compare(f.box->start_position(), end) < 0;
    };
    // Halving works here because the floats are listed in the order of the page.
    const auto later = std::partition_point(floats->floats().begin(), floats->floats().end(), is_before);
    floats_ = floats->take_from(size_t(later - floats->floats().begin()));
}

later_floats_aside::~later_floats_aside() {
    // Put back through add(), so that their sums include what the block has placed meanwhile. If
    // the root has lost its box, they are dropped.
    if (floats_.empty() || !root_->has_box()) return;
    layout_record& root = root_->layout();
    if (!root.floats) root.floats = std::make_unique<floats_ctx>();
    for (floats_ctx::placed_float& f : floats_) root.floats->add(std::move(f));
}

}  // namespace layout
}  // namespace html

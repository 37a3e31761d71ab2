// What a container holds: its items, floats and positioned descendants, in their order from back to front.
#include "graphics/drawing_interface.h"
#include "layout/floats.h"
#include "layout/flow_members.h"
#include "layout/hit_testing.h"
#include "layout/layout_flow.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/element_painting.h"
#include "layout/paint/paint_box.h"
#include "layout/paint/pending_outlines.h"
#include "layout/positioned_elements.h"
#include "layout/text/raised_text.h"
#include "style/computed_style.h"
#include "view/view.h"

namespace html {

namespace {

// The paint box comes placed at the child's own layout position, so that position is taken off
// before moving it to at. With a layout position of (10, 20) and at (110, 220), the box moves by
// (100, 200).
void paint_child(view& v, const element& container, element& child, gool::graphics& g, gool::point at,
                 const gool::rect& visible) {
    const gool::rect box =
        get_placed_paint_box(v, child).translated(at - gool::point{child.layout().x, child.layout().y});
    if (box.overlaps(visible)) draw_apart(v, container, child, g, at);
}

// One walk serves both sides of the flow: below picks negative z-indexes, otherwise zero and up.
// The callback then also runs for elements that paint_child skips as out of sight, so that text
// raised above them is still drawn; popups skip both.
template <class Then>
void paint_positioned(view& v, const element& container, const std::vector<layout::stacked_element>& stack,
                      gool::graphics& g, gool::point at, const gool::rect& visible, bool below, Then&& then) {
    for (const layout::stacked_element& e : stack) {
        if ((e.z_index < 0) != below || e.box->is_shown_as_popup()) continue;
        // The stack was gathered before painting began, so whether the element still has a box and
        // is connected is asked at its turn.
        if (e.box->has_box() && e.box->is_connected()) paint_child(v, container, *e.box, g, at + e.at, visible);
        then(*e.box);
    }
}

// Leaves out what is painted later.
void clip_out(gool::graphics& g, const gool::rect& visible, const gool::rect& area) {
    // The outer edge is the union of both, so that the hole lies inside it: for a visible part 0
    // to 100 wide and an area from 90 to 120, the ring reaches to 120.
    if (area.overlaps(visible)) g.clip_path(*ring_path(visible.unite(area).to_rectf(), {}, area.to_rectf(), {}));
}

void paint_floats(view& v, const element& container, const std::vector<layout::shown_float>& floats, gool::graphics& g,
                  gool::point at, const gool::rect& visible) {
    for (const layout::shown_float& f : floats) paint_child(v, container, *f.box, g, at + f.at, visible);
}

// Where no block reaches into another, each can be painted at once.
bool has_overlapping_blocks(view& v, element& container) {
    // The result is dropped; the call has to come first because items_overlap is read from the
    // layout after it.
    layout::get_overhang(v, container);
    return container.layout().items_overlap;
}

}  // namespace

// Draws positioned elements below zero, then backgrounds if they go ahead, floats, the flow, its
// outlines, and at last the other positioned elements with theirs. It may call paint_flow several
// times at the same point, so the callback must be repeatable.
void paint_contained(view& v, element& container, gool::graphics& g, gool::point origin,
                     const std::function<void(gool::point)>& paint_flow) {
    // Taken before the early return and before other elements are drawn, since the flag would
    // otherwise reach the wrong element.
    const bool has_backgrounds = take_backgrounds_painted();
    const gool::rect room = with_hanging_letters(v, container, layout::get_children_clip(v, container));
    const gool::rect visible = room.translated(origin).intersect(g.clip_box);
    if (visible.is_empty()) return;
    const style& s = container.used_style();
    gool::clip_guard clip(g, visible, s.clips_overflow(), s.is_background_opaque());
    const layout_record& l = container.layout();
    const gool::point at = origin - l.content_offset;

    pending_outlines outlines;
    // The layout is asked in the plane of the content. With the origin at 100 and a content offset
    // of 30, at is 70, and a visible top of 100 becomes 30.
    const gool::rect seen = visible.translated(gool::point() - at);
    const std::vector<layout::stacked_element> stack = layout::get_stack(v, container, &seen);
    paint_positioned(v, container, stack, g, at, visible, true, [](const element&) {});
    const std::vector<layout::shown_float> floats = layout::get_shown_floats(v, container, &seen);
    // Floats lie above backgrounds and below text.
    const bool in_steps = !has_backgrounds && container.flow().code() == flow_code::block &&
                          (!floats.empty() || has_overlapping_blocks(v, container));
    // When the caller hasn't painted the backgrounds ahead, a block flow with floats or
    // overlapping blocks does so here, or a later block's background would cover them.
    if (in_steps) for_each_shown_item(v, container, g, at, paint_backgrounds_ahead);
    paint_floats(v, container, floats, g, at, visible);
    const std::vector<raised_text> raised = find_raised_text(v, container, stack);
    // Set after the floats, because element::draw takes the flag and the first float would use it
    // up.
    set_backgrounds_painted(has_backgrounds || in_steps);
    {
        std::optional<gool::state_guard> state;
        if (!raised.empty()) state.emplace(g);
        // Raised text is left out of the flow here and drawn below, right after the element that
        // it stands above.
        for (const raised_text& text : raised) clip_out(g, visible, text.area.translated(at));
        paint_flow(at);
    }
    // Clears the flag in case paint_flow hasn't taken it.
    set_backgrounds_painted(false);
    outlines.paint(v, g);
    paint_positioned(v, container, stack, g, at, visible, false, [&](const element& box) {
        for (const raised_text& text : raised) {
            if (text.above != &box) continue;
            const gool::clip_guard only(g, text.area.translated(at).intersect(visible));
            paint_flow(at);
        }
    });
    outlines.paint(v, g);
}

void layout_flow::draw_content(view& v, element& e, gool::graphics& g, gool::point origin) const {
    paint_contained(v, e, g, origin, [&](gool::point at) { draw_items(v, e, g, at); });
}

// Where items are ordered by y, the walk starts and ends near the visible part; otherwise it tests
// every item. The overhang widens both ends, as items may paint outside their place: with a
// visible top of 500, at.y of 100 and an overhang of 15, it starts from 385.
void for_each_shown_item(view& v, element& e, gool::graphics& g, gool::point at, item_painting* paint) {
    layout_record& l = e.layout();
    const gool::rect visible = g.clip_box;
    const bool is_ordered = layout::is_ordered_by_y(e);
    const int overhang = is_ordered ? layout::get_overhang(v, e) : 0;
    int i = is_ordered ? layout::first_item_below(v, e, visible.top - at.y - overhang) : 0;
    for (; i < l.items.size(); ++i) {
        element& item = *l.items[i];
        if (!layout::is_shown_in_flow(v, item)) continue;
        const gool::point place = at + gool::point{item.layout().x, item.layout().y};
        if (is_ordered && place.y - overhang > visible.bottom) break;
        const gool::rect box = get_placed_paint_box(v, item).translated(at);
        if (box.overlaps(visible)) paint(v, item, g, place);
    }
}

void layout_flow::draw_items(view& v, element& e, gool::graphics& g, gool::point at) const {
    if (!take_backgrounds_painted())
        return for_each_shown_item(
            v, e, g, at, [](view& v, element& item, gool::graphics& g, gool::point at) { item.draw(v, g, at); });
    // The flag is set anew for each item, since element::draw takes it and the next item would
    // find it off.
    for_each_shown_item(v, e, g, at, [](view& v, element& item, gool::graphics& g, gool::point at) {
        set_backgrounds_painted(true);
        item.draw(v, g, at);
        set_backgrounds_painted(false);
    });
}

}  // namespace html

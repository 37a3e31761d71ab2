/*
 * Finds the element under a point by asking what is painted last first. For each element, its own
 * box, clip and scrollbars are tested, and then its flow is asked: positioned boxes from z-index 0
 * up, floats, items from last to first, and at last positioned boxes below 0. Each child is
 * entered through find_in_child, which turns the point into the child's coordinates before the
 * same search starts there. Flows ordered by their tops narrow the items down with a binary
 * search, widened by the cached overhang. The clip that applies to children is worked out here as
 * well.
 */
#include "layout/hit_testing.h"

#include "dom/field_states.h"
#include "dom/made_elements.h"
#include "layout/box_fitting.h"
#include "layout/floats.h"
#include "layout/flow_members.h"
#include "layout/flows/flex_line.h"
#include "layout/item_stretches.h"
#include "layout/layout_flow.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/clip_shape.h"
#include "layout/paint/paint_box.h"
#include "layout/paint/transform_painting.h"
#include "layout/positioned_elements.h"
#include "layout/shape_questions.h"
#include "layout/text/raised_text.h"
#include "layout/text/text_block.h"
#include "layout/used_sizes.h"
#include "style/style_codes.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html {

namespace layout {
namespace {

// It isn't seen, but something in it may be.
bool is_only_around(const element& e) {
    return !e.used_style().is_hidden() && e.used_style().visibility == visibility::hidden;
}
// The nearest element with a visibility of its own decides, going up from what was found to
// `around`, which is still asked itself. Null, or a way without such a value, counts as not seen.
bool is_seen_in(const element* found, const element& around) {
    for (; found; found = found->style_parent()) {
        if (found->used_style().visibility.is_set()) return found->used_style().visibility == visibility::visible;
        if (found == &around) break;
    }
    return false;
}

// Later boxes cover earlier ones, and those below 0 lie under the flow.
element* hit_positioned(view& v, element& container, gool::point p, int mode, bool below) {
    const std::vector<stacked_element> stack = get_stack(v, container);
    // Raised text is looked for in the upper pass alone, so that the pass below the flow doesn't
    // find it a second time.
    const std::vector<raised_text> raised = below ? std::vector<raised_text>() : find_raised_text(v, container, stack);
    for (auto e = stack.rbegin(); e != stack.rend(); ++e) {
        if ((e->z_index < 0) != below || !e->box->is_connected() || e->box->is_shown_as_popup()) continue;
        for (const raised_text& text : raised) {
            // Text raised above a box is asked right before that box, since it covers it.
            if (text.above != e->box || !is_pixel_of(text.area, p)) continue;
            if (element* found = find_in_text(v, container, p, mode)) return found;
        }
        if (element* found = find_in_child(v, *e->box, e->at, p, mode)) return found;
    }
    return nullptr;
}

element* hit_floats(view& v, element& container, gool::point p, int mode) {
    const std::vector<shown_float> floats = get_shown_floats(v, container);
    for (auto f = floats.rbegin(); f != floats.rend(); ++f) {
        if (element* found = find_in_child(v, *f->box, f->at, p, mode)) return found;
    }
    return nullptr;
}

// The inside of a box with round corners, or with a shape of its own; its hit margins count as well.
bool covers(view& v, element& e, gool::point p) {
    // The cheap test of the rectangle comes first. Without a path the rectangle is the whole
    // answer; with one, the middle of the pixel has to lie in it.
    if (!is_pixel_of(e.get_hit_box(v), p)) return false;
    tool::handle<gool::path> shape = box_shape(v, e, e.get_border_box(v));
    return !shape || shape->fill_contains(float(p.x) + 0.5f, float(p.y) + 0.5f);
}

bool is_on_scrollbar(const element& e, gool::point p) {
    const scroll_ctx* scroll = e.layout().scroll.get();
    if (!scroll) return false;
    auto holds = [&](const tool::handle<scrollbar>& bar) {
        if (!bar || !is_pixel_of(bar->box(), p)) return false;
        // An overlay bar takes the point only while it can scroll and is unfolded or its element
        // is hovered; otherwise the content beneath gets it. Other bars have room of their own and
        // always count.
        return !bar->is_overlay() || (bar->can_scroll() && (bar->unfolded || e.has_state(element_state::hover)));
    };
    return holds(scroll->vertical) || holds(scroll->horizontal);
}

bool is_cut_off(view& v, element& e, gool::point p) {
    const tool::handle<gool::path> shape = get_clip_shape(v, e, gool::point());
    return shape && !shape->fill_contains(float(p.x) + 0.5f, float(p.y) + 0.5f);
}

}  // namespace

// Goes up from what was found to `top` and lets the nearest value that is set decide. A child with
// a value of its own so overrules "none" further up; if nothing is set, the mouse is not let
// through.
bool lets_mouse_through(const element* found, const element& top) {
    for (const element* e = found; e; e = e->style_parent()) {
        if (e->used_style().pointer_events.is_set()) return e->used_style().pointer_events == pointer_events::none;
        if (e == &top) break;
    }
    return false;
}

element* find_in_child(view& v, element& child, gool::point at, gool::point p, int mode) {
    if (!child.has_box()) return nullptr;
    if (gool::affine_t matrix, back; get_transform(v, child, at, matrix)) {
        // A matrix without an inverse has squeezed the child flat, so no pixel of it can be hit.
        if (!matrix.invert(back)) return nullptr;
        const gool::pointf mapped = back.map({float(p.x) + 0.5f, float(p.y) + 0.5f});  // the middle of the pixel
        // Rounds down, as a cast alone would turn -0.3 into 0 and pull a point from outside into
        // the box.
        p = {int(std::floor(mapped.x)), int(std::floor(mapped.y))};
    }
    // From here on the point is in the child's coordinates: 130, 45 becomes 30, 5 for a child at
    // 100, 40.
    p = p - at;
    // A point outside both boxes skips the child with everything in it. The paint box is asked
    // too, because overflow can be hit beyond the box itself.
    return is_pixel_of(get_paint_box(v, child), p) || is_pixel_of(child.get_hit_box(v), p)
               ? child.element_at_point(v, p, mode)
               : nullptr;
}

bool is_ordered_by_y(const element& e) { return e.flow().is_ordered_by_y() && !is_from_bottom(e); }

// Halves the range until one index is left, which needs bottoms that don't go back up. With
// bottoms at 10, 20, 30 and 40 and y = 20 it gives 2, as a bottom edge no longer belongs to its
// box. The result is the number of items if none reaches y, and it may point to an item outside
// the flow, which callers have to skip.
int first_item_below(view& v, const element& e, int y) {
    const tool::array<tool::handle<element>>& items = e.layout().items;
    int from = 0, to = items.size();
    while (from < to) {
        int middle = (from + to) / 2, at = middle;
        // Floats and positioned elements stand elsewhere: the next one in the flow speaks for them.
        while (at < to && !is_shown_in_flow(v, *items[at])) ++at;
        if (at < to && items[at]->layout().border_box().bottom <= y)
            from = at + 1;
        else
            to = middle;
    }
    return from;
}

// A negative overhang means that it isn't known yet. Measuring gives the overlap of the items as
// well, so both are stored at once.
int get_overhang(view& v, element& container) {
    layout_record& l = container.layout();
    if (l.overhang >= 0) return l.overhang;
    l.overhang = 0;  // so that a circle of containers ends
    const item_reach items = measure_items(v, container);
    l.items_overlap = items.overlap;
    return l.overhang = items.overhang;
}

gool::rect get_children_clip(view& v, element& e) {
    const layout_record& l = e.layout();
    const style& s = e.used_style(v);
    gool::rect content = {0, 0, l.width, l.height}, clip;
    switch (s.clip_box.or_default()) {
        case clip_box::content_box: clip = content; break;
        case clip_box::padding_box: clip = content.inflated(l.padding); break;
        case clip_box::border_box: clip = content.inflated(l.outer_insets()); break;
        case clip_box::margin_box: clip = content.inflated(l.outer_insets() + l.margins); break;
        case clip_box::hit_margin_box: clip = e.get_hit_box(v); break;
        default:
            clip = get_client_box(v, e).translated({l.scrollbar_room().left, 0});
            clip = clip.deflated(l.inner_border_widths).inflated(l.padding);
    }
    // The root of a view is cut by the view area unless its style names a clip box, and its
    // overflow isn't asked.
    if (e.is_view_root()) return s.clip_box.is_set() ? clip : get_view_area(v, e);
    gool::size screen = v.client_size();
    // Visible overflow widens the clip by a finite amount. On a screen of 800 by 600 that is 800
    // to the left and right, and 6000 above and below.
    if (s.overflow_x.or_default() <= overflow::visible)
        clip = clip.inflated(gool::insets{screen.width, 0, screen.width, 0});
    if (s.overflow_y.or_default() < overflow::hidden)
        clip = clip.inflated(gool::insets{0, 10 * screen.height, 0, 10 * screen.height});
    return clip;
}

}  // namespace layout

using namespace layout;

element* layout_flow::find_element_at(view& v, element& e, gool::point p, int mode) const {
    layout_record& l = e.layout();
    // The point moves along with the scrolled content, since items, floats and positioned boxes
    // are compared in content coordinates.
    p = p + l.content_offset;
    if (element* found = hit_positioned(v, e, p, mode, false)) return found;
    if (element* found = hit_floats(v, e, p, mode)) return found;
    const tool::array<tool::handle<element>>& items = l.items;
    const bool is_ordered = layout::is_ordered_by_y(e);
    const int overhang = is_ordered ? get_overhang(v, e) : 0;
    // Items may paint beyond their boxes, so the range is widened by the overhang at both ends.
    // With an overhang of 8 and y = 100 it runs from the first bottom beyond 92 up to the first
    // top beyond 108.
    const int first = is_ordered ? first_item_below(v, e, p.y - overhang) : 0;
    int last = items.size();
    if (is_ordered) {
        for (last = first; last < items.size(); ++last) {
            if (is_shown_in_flow(v, *items[last]) && items[last]->layout().border_box().top - overhang > p.y) break;
        }
    }
    // Backwards, because later items are painted over earlier ones.
    for (int i = last - 1; i >= first; --i) {
        element& item = *items[i];
        if (!is_shown_in_flow(v, item)) continue;
        if (element* found = find_in_item(v, e, item, p, mode)) return found;
    }
    return hit_positioned(v, e, p, mode, true);
}

element* layout_flow::find_in_item(view& v, element&, element& item, gool::point p, int mode) const {
    return find_in_child(v, item, {item.layout().x, item.layout().y}, p, mode);
}

// What overflows an element can be hit outside of it, unless it is cut off.
static element* find_at_point(view& v, element& e, gool::point p, int mode) {
    constexpr int enabled_only = 1;
    // What is around it has been asked before.
    const bool is_off = bars_people(e) || e.is_control_in_edited_text();
    if ((!e.is_visible(v) && !is_only_around(e)) || (mode == enabled_only && is_off)) return nullptr;
    e.ensure_layout(v);
    if (!e.has_box()) return nullptr;
    // The root of a view also takes points beside its box, as long as they are in the view area.
    const bool is_inside = covers(v, e, p) || (e.is_view_root() && is_pixel_of(get_view_area(v, e), p));
    // Outside of an element that clips, nothing in it can show, so its children needn't be asked.
    if (!is_inside && e.used_style().clips_overflow()) return nullptr;
    if (shape_questions::is_outside(e, p) || is_cut_off(v, e, p)) return nullptr;
    // A scrollbar lies over the children; a point on it belongs to the element itself.
    element* found = is_on_scrollbar(e, p) ? nullptr : e.flow().find_element_at(v, e, p, mode);
    if (!found && is_inside) found = &e;
    // A hidden element never answers for itself, only for something inside that is made visible
    // again.
    if (is_only_around(e) && !is_seen_in(found, e)) return nullptr;
    if (found) found = &written(*found);
    // Asked only where this element says "none" itself. Elements around it make the same check on
    // their way back with their own value.
    const bool is_through = e.used_style().pointer_events == pointer_events::none && lets_mouse_through(found, e);
    return is_through ? nullptr : found;
}

// Calls from within a running search go straight on. The outermost one repeats the whole search as
// long as scripts were asked about shapes, because their answers can change what is hit. The
// handle keeps the element alive while they run.
element* element::element_at_point(html::view& v, gool::point p, int mode) {
    if (shape_questions::is_searching()) return find_at_point(v, *this, p, mode);
    const tool::handle<element> keep(this);
    shape_questions shapes;
    element* found;
    do found = find_at_point(v, *this, p, mode);
    while (shapes.ask_scripts(v));
    return found;
}

}  // namespace html

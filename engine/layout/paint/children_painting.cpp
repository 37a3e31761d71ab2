// What a container holds: its items, floats and positioned descendants, in their order from back to front.
#include "graphics/drawing_interface.h"
#include "layout/floats.h"
#include "layout/hit_testing.h"
#include "layout/layout_flow.h"
#include "layout/paint/element_painting.h"
#include "layout/paint/paint_box.h"
#include "layout/paint/pending_outlines.h"
#include "layout/positioned_elements.h"
#include "style/computed_style.h"
#include "view/view.h"

namespace html {

namespace {

void paint_child(view& v, element& child, gool::graphics& g, gool::point at, const gool::rect& visible) {
    const gool::rect box =
        get_placed_paint_box(v, child).translated(at - gool::point{child.layout().x, child.layout().y});
    if (box.overlaps(visible)) child.draw(v, g, at);
}

void paint_positioned(view& v, const std::vector<layout::stacked_element>& stack, gool::graphics& g, gool::point at,
                      const gool::rect& visible, bool below) {
    for (const layout::stacked_element& e : stack) {
        if ((e.z_index < 0) != below || e.box->is_shown_as_popup()) continue;
        if (e.box->has_box() && e.box->is_connected()) paint_child(v, *e.box, g, at + e.at, visible);
    }
}

bool is_in_flow(view& v, element& item) {
    return item.has_box() && !item.is_shown_as_popup() && !item.is_positioned(v) && !item.float_side(v);
}

}  // namespace

void paint_contained(view& v, element& container, gool::graphics& g, gool::point origin,
                     const std::function<void(gool::point)>& paint_flow) {
    const gool::rect visible = layout::get_children_clip(v, container).translated(origin).intersect(g.clip_box);
    if (visible.is_empty()) return;
    const style& s = container.used_style();
    gool::clip_guard clip(g, visible, s.clips_overflow(), s.is_background_opaque());
    const layout_record& l = container.layout();
    const gool::point at = origin - l.content_offset;

    pending_outlines outlines;
    const std::vector<layout::stacked_element> stack = layout::get_stack(v, container);
    paint_positioned(v, stack, g, at, visible, true);
    paint_flow(at);
    if (l.floats) {
        const std::vector<floats_ctx::placed_float> floats = l.floats->floats();
        for (const floats_ctx::placed_float& f : floats) {
            if (!f.box->is_positioned(v))
                paint_child(v, *f.box, g, at + gool::point{f.box->layout().x, f.box->layout().y}, visible);
        }
    }
    outlines.paint(v, g);
    paint_positioned(v, stack, g, at, visible, false);
    outlines.paint(v, g);
}

void layout_flow::draw_content(view& v, element& e, gool::graphics& g, gool::point origin) const {
    paint_contained(v, e, g, origin, [&](gool::point at) { draw_items(v, e, g, at); });
}

void layout_flow::draw_items(view& v, element& e, gool::graphics& g, gool::point at) const {
    layout_record& l = e.layout();
    const gool::rect visible = g.clip_box;
    const bool is_ordered = is_ordered_by_y();
    const int overhang = is_ordered ? layout::get_overhang(v, e) : 0;
    int i = is_ordered ? layout::first_item_below(v, e, visible.top - at.y - overhang) : 0;
    for (; i < l.items.size(); ++i) {
        element& item = *l.items[i];
        if (!is_in_flow(v, item)) continue;
        const gool::point place = at + gool::point{item.layout().x, item.layout().y};
        if (is_ordered && place.y - overhang > visible.bottom) break;
        paint_child(v, item, g, place, visible);
    }
}

}  // namespace html

#include "layout/hit_testing.h"

#include "layout/floats.h"
#include "layout/layout_flow.h"
#include "layout/positioned_elements.h"
#include "layout/used_sizes.h"
#include "view/view.h"

#include <climits>

namespace html {

namespace layout {
namespace {

bool is_in_flow(view& v, element& item) {
    return item.has_box() && item.is_visible(v) && !item.is_shown_as_popup() && !item.is_positioned(v) &&
           !item.float_side(v);
}

gool::rect hit_box(view& v, element& item) {
    gool::rect box = item.layout().border_box();
    const style& s = item.used_style();
    if (!s.interaction.is_set()) return box;
    for (axis a : {axis::horizontal, axis::vertical}) {
        int before = to_pixels(v, item, s.interaction->hit_margin[size_t(start_side(a))], a, 0);
        int after = to_pixels(v, item, s.interaction->hit_margin[size_t(end_side(a))], a, 0);
        box =
            box.inflated(a == axis::horizontal ? gool::insets{before, 0, after, 0} : gool::insets{0, before, 0, after});
    }
    return box;
}

int64_t squared_distance(const gool::rect& box, gool::point p) {
    int64_t dx = std::max({box.left - p.x, 0, p.x - box.right}), dy = std::max({box.top - p.y, 0, p.y - box.bottom});
    return dx * dx + dy * dy;
}

element* hit_positioned(view& v, element& container, gool::point p, int mode) {
    tool::array<out_of_flow_list::entry> entries = container.layout().out_of_flow->in_painting_order(v, container);
    for (int i = entries.size() - 1; i >= 0; --i) {
        element& box = *entries[i].box;
        if (box.used_style(v).z_index.or_default() < 0 || !box.is_connected() || !box.is_visible(v)) continue;
        if (element* found = box.element_at_point(v, p - entries[i].offset, mode)) return found;
    }
    return nullptr;
}

element* hit_floats(view& v, const floats_ctx& floats, gool::point p, int mode) {
    for (const floats_ctx::placed_float& f : floats.floats()) {
        if (!f.area.contains(p) || !f.box->is_visible(v) || f.box->is_positioned(v)) continue;
        if (element* found = f.box->element_at_point(v, p - gool::point{f.box->layout().x, f.box->layout().y}, mode))
            return found;
    }
    return nullptr;
}

}  // namespace

int first_item_below(view& v, const element& e, int y) {
    const tool::array<tool::handle<element>>& items = e.layout().items;
    int from = 0, to = items.size();
    while (from < to) {
        int middle = (from + to) / 2, at = middle;
        // Floats and positioned elements stand elsewhere: the next one in the flow speaks for them.
        while (at < to && !is_in_flow(v, *items[at])) ++at;
        if (at < to && items[at]->layout().border_box().bottom <= y)
            from = at + 1;
        else
            to = middle;
    }
    return from;
}

element* find_nearest_item(view& v, element& e, gool::point p) {
    element* nearest = nullptr;
    int64_t least = INT64_MAX;
    for (const tool::handle<element>& item : e.layout().items) {
        if (!is_in_flow(v, *item)) continue;
        int64_t distance = squared_distance(item->layout().border_box(), p);
        if (distance < least) least = distance, nearest = item.get();
    }
    return nearest;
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
        case clip_box::hit_margin_box: clip = hit_box(v, e).translated(-l.x, -l.y); break;
        default: clip = get_client_box(v, e);
    }
    if (e.is_view_root()) return clip;
    gool::size screen = v.client_size();
    if (s.overflow_x.or_default() <= overflow::visible)
        clip = clip.inflated(gool::insets{screen.width, 0, screen.width, 0});
    if (s.overflow_y.or_default() < overflow::hidden)
        clip = clip.inflated(gool::insets{0, 10 * screen.height, 0, 10 * screen.height});
    return clip;
}

}  // namespace layout

using namespace layout;

element* layout_flow::find_element_at(view& v, element& e, gool::point p, int mode) const {
    const layout_record& l = e.layout();
    p = p + l.content_offset;
    if (l.out_of_flow) {
        if (element* found = hit_positioned(v, e, p, mode)) return found;
    }
    if (l.floats) {
        if (element* found = hit_floats(v, *l.floats, p, mode)) return found;
    }
    const tool::array<tool::handle<element>>& items = l.items;
    int first = is_ordered_by_y() ? first_item_below(v, e, p.y) : 0, last = items.size();
    if (is_ordered_by_y()) {
        for (last = first; last < items.size(); ++last) {
            if (is_in_flow(v, *items[last]) && items[last]->layout().border_box().top > p.y) break;
        }
    }
    // Later boxes cover earlier ones.
    for (int i = last - 1; i >= first; --i) {
        element& item = *items[i];
        if (!is_in_flow(v, item) || !hit_box(v, item).contains(p)) continue;
        if (element* found = item.element_at_point(v, p - gool::point{item.layout().x, item.layout().y}, mode))
            return found;
    }
    return nullptr;
}

}  // namespace html

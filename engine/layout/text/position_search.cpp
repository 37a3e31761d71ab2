// Which position lies under a point, or nearest to it.
#include "layout/floats.h"
#include "layout/layout_flow.h"
#include "layout/positioned_elements.h"
#include "layout/text/caret_geometry.h"
#include "layout/text/text_places.h"
#include "style/computed_style.h"
#include "view/view.h"

#include <climits>
#include <vector>

namespace html {

namespace {

bool is_on_side(int top, int bottom, int y, towards side) {
    return side == towards::any || (side == towards::bottom ? bottom > y : top <= y);
}

gool::point place_of(view& v, const element& e) {
    return gool::point{e.layout().x, e.layout().y} + layout::get_relative_offset(v, e);
}

const placed_line* find_line(const tool::array<placed_line>& lines, int y, towards side) {
    const placed_line* next = std::partition_point(
        lines.begin(), lines.end(), [y](const placed_line& line) { return line.y + line.height <= float(y); });
    if (next != lines.end() && (side != towards::top || next->y <= float(y))) return next;
    if (side == towards::bottom) return nullptr;
    return next == lines.begin() ? nullptr : next - 1;
}

bookmark find_in_text(view& v, const text_places& places, gool::point p, towards side) {
    const placed_line* line = find_line(places.text().lines(), p.y, side);
    if (!line) return {};
    const float y = std::clamp(float(p.y) + 0.5f, line->y, line->y + std::max(0.0f, line->height - 0.5f));
    shaped_text::glyph_box glyph;
    if (!places.text().closest_glyph(float(p.x), y, glyph)) return {};
    element* object = places.object(glyph.start);
    if (object && !is_crossed_whole(v, *object)) {
        const gool::point inside = p - place_of(v, *object);
        if (bookmark found = find_position(v, *object, inside, side); found.is_valid()) return found;
        // Its lines are on the other side: so is all of this line.
        if (side != towards::any && find_position(v, *object, inside).is_valid()) {
            const float next = side == towards::bottom ? std::ceil(line->y + line->height) : std::floor(line->y) - 1;
            return find_in_text(v, places, {p.x, int(next)}, side);
        }
    }
    const bool in_right_half = float(p.x) > glyph.box.centerX();
    if (in_right_half == glyph.is_rtl || places.unit(glyph.start) == '\n') return places.name(glyph.start);
    return places.name(std::min(glyph.end, line->end), true);
}

bookmark find_in_floats(view& v, const floats_ctx& floats, gool::point p, towards side) {
    for (const floats_ctx::placed_float& f : floats.floats()) {
        if (!f.area.contains(p) || !f.box->is_visible(v) || f.box->is_positioned(v)) continue;
        if (bookmark inside = find_position(v, *f.box, p - place_of(v, *f.box), side); inside.is_valid()) return inside;
    }
    return {};
}

// Of the items on that side, the nearest with a place for a caret.
bookmark find_in_items(view& v, const element& e, gool::point p, towards side) {
    std::vector<std::pair<int64_t, int>> nearest;  // by distance, and of equal ones the first
    const tool::array<tool::handle<element>>& items = e.layout().items;
    for (int i = 0; i < items.size(); ++i) {
        element* item = items[i].get();
        if (!item->has_box() || item->is_out_of_flow(v) || item->float_side(v) || !item->is_visible(v)) continue;
        const gool::rect box = item->layout().border_box();
        if (!is_on_side(box.top, box.bottom, p.y, side)) continue;
        const int64_t dx = std::max({box.left - p.x, 0, p.x - box.right});
        const int64_t dy = std::max({box.top - p.y, 0, p.y - box.bottom});
        // Below each other, only the height tells items apart, however far to the side they are.
        nearest.push_back({e.flow().is_ordered_by_y() ? dy : dx * dx + dy * dy, i});
    }
    std::sort(nearest.begin(), nearest.end());
    for (auto [distance, i] : nearest) {
        if (bookmark found = find_position(v, *items[i], p - place_of(v, *items[i]), side); found.is_valid())
            return found;
    }
    return {};
}

}  // namespace

bool is_crossed_whole(view& v, const element& e) {
    return e.is_atomic() || e.is_svg_root() || e.is_disabled() || e.is_hidden(v);
}

element* find_text_around(view& v, const bookmark& at) {
    element* e = at.node->as_element();
    if (e && e->is_block() && !is_crossed_whole(v, *e)) return e->is_text_block() ? e : nullptr;
    return at.node->text_block();
}

bookmark find_position(view& v, element& e, gool::point p, towards side) {
    if (is_crossed_whole(v, e)) {
        const bookmark edge(&e, 0, p.x >= e.layout().width / 2);
        return is_on_side(0, e.layout().height, p.y, side) && e.is_caret_stop(edge, false) ? edge : bookmark();
    }
    p = p + e.layout().content_offset;
    if (e.layout().floats) {
        if (bookmark found = find_in_floats(v, *e.layout().floats, p, side); found.is_valid()) return found;
    }
    if (!e.is_text_block()) return find_in_items(v, e, p, side);
    const text_places places(v, e);
    return places.is_none() ? bookmark() : find_in_text(v, places, p, side);
}

bookmark element::position_at(html::view& v, gool::point local) {
    // What is positioned covers the flow under it.
    element* on_top = element_at_point(v, local);
    while (on_top && on_top != this && !on_top->is_out_of_flow(v)) on_top = on_top->layout_parent();
    if (on_top && on_top != this) {
        const gool::point inside = on_top->view_to_local(v, local_to_view(v, local));
        if (bookmark found = find_position(v, *on_top, inside); found.is_valid()) return found;
    }
    const bookmark found = find_position(v, *this, local);
    return found.is_valid() ? found : bookmark(this, 0, local.x >= layout().width / 2);
}

}  // namespace html

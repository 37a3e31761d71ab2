// Which position lies under a point, or nearest to it.
#include "layout/floats.h"
#include "layout/flows/column_sheets.h"
#include "layout/layout_flow.h"
#include "layout/positioned_elements.h"
#include "layout/text/caret_geometry.h"
#include "layout/text/inline_frames.h"
#include "layout/text/text_places.h"
#include "style/computed_style.h"
#include "view/view.h"

#include <climits>
#include <span>
#include <vector>

namespace html {

namespace {

// Layout keeps x and y without the shift of relative positioning, so both are added. Taking the
// result from a point in the parent's content gives the point in the element's own coordinates.
gool::point place_of(view& v, const element& e) {
    return gool::point{e.layout().x, e.layout().y} + layout::get_relative_offset(v, e);
}

// Lines must be in order of their lower edges for the binary search; a lower edge itself no longer
// belongs to its line. With lines at 0-20 and 30-50 and y = 25, towards::top gives the first,
// towards::bottom and towards::any the second. Below the last line, towards::any still gives the
// last one.
const placed_line* find_line(const tool::array<placed_line>& lines, int y, towards side) {
    const placed_line* next = std::partition_point(
        lines.begin(), lines.end(), [y](const placed_line& line) { return line.y + line.height <= float(y); });
    if (next != lines.end() && (side != towards::top || next->y <= float(y))) return next;
    if (side == towards::bottom) return nullptr;
    return next == lines.begin() ? nullptr : next - 1;
}

bookmark find_in_text(view& v, element& block, const text_places& places, gool::point p, towards side) {
    const placed_line* line = find_line(places.text().lines(), p.y, side);
    if (!line) return {};
    // The middle of the pixel, kept within the line so that the glyph is looked for in this line
    // and no other: for a line at 30-50, p.y = 25 becomes 30 and p.y = 60 becomes 49.5. The inner
    // max keeps the bounds in order when a line is lower than half a pixel.
    const float y = std::clamp(float(p.y) + 0.5f, line->y, line->y + std::max(0.0f, line->height - 0.5f));
    glyph_box glyph;
    if (!places.text().closest_glyph(v, float(p.x), y, glyph)) return {};
    element* object = places.object(glyph.start);
    if (object && !is_crossed_whole(v, *object)) {
        const gool::point inside = p - place_of(v, *object);
        if (bookmark found = find_position(v, *object, inside, side); found.is_valid()) return found;
        // Its lines are on the other side: so is all of this line.
        if (side != towards::any && find_position(v, *object, inside).is_valid()) {
            // The first whole pixel that find_line no longer counts to this line: for one from
            // 10.4 to 30.4 that is 31 downwards and 9 upwards.
            const float next = side == towards::bottom ? std::ceil(line->y + line->height) : std::floor(line->y) - 1;
            // So far down that a line takes less than such a number tells, there are none.
            const int y = gool::whole_pixels(double(next));
            // Each further call has to move strictly to the side, or the recursion would never
            // end.
            const bool goes_on = side == towards::bottom ? y > p.y : y < p.y;
            return goes_on ? find_in_text(v, block, places, {p.x, y}, side) : bookmark();
        }
    }
    // Beside a line whose last letters run against it, it is the line that begins or ends there.
    const bool is_rtl = block.used_style(v).direction == direction::rtl, is_left = float(p.x) < line->x;
    // In a left-to-right block, a point left of the line gives its start and one right of it its
    // end; in a right-to-left block it is the other way round.
    if (glyph.is_rtl != is_rtl && (is_left || float(p.x) > line->x + line->width))
        return is_left == is_rtl ? places.name_in(*line, places.end_of(*line), true)
                                 : places.name_in(*line, line->start);
    const bool in_right_half = float(p.x) > glyph.box.centerX();
    // The half where a glyph begins, left or right by its direction, gives the position before it.
    // A line end is never passed, as the position behind it would be on the next line.
    if (in_right_half == glyph.is_rtl || places.unit(glyph.start) == '\n') return places.name_in(*line, glyph.start);
    const int end = places.end_of(*line);
    int place = std::min(glyph.end, end);
    // Characters may follow between line->end and end_of. Each is passed while the point lies
    // beyond its middle in its own direction, so the position can also be among them.
    while (place >= line->end && place < end && places.text().glyph_at(v, place, glyph) &&
           (float(p.x) > glyph.box.centerX()) != glyph.is_rtl)
        place = glyph.end;
    return places.name_in(*line, place, true);
}

bookmark find_in_floats(view& v, const floats_ctx& floats, gool::point p, towards side) {
    for (const floats_ctx::placed_float& f : floats.floats()) {
        // Unlike items in the flow, a float counts when the point is in its area, not when it is
        // merely the nearest. One without any position inside lets the search go on.
        if (!f.area.contains(p) || !f.box->is_visible(v) || f.box->is_positioned(v)) continue;
        if (bookmark inside = find_position(v, *f.box, p - place_of(v, *f.box), side); inside.is_valid()) return inside;
    }
    return {};
}

// Held: a search that lays out text may renew the boxes around it.
struct candidate {
    gool::rect box;
    tool::handle<element> item;
    // Set by each search for its own order: squared, only the height, or only across. 64 bits
    // leave room for the sum of two squares.
    int64_t distance = 0;
};
using candidates = std::vector<candidate>;

candidates find_candidates(view& v, const element& e) {
    candidates all;
    for (const tool::handle<element>& item : e.layout().items) {
        // Floats have been searched by find_position before it comes here, and what is out of the
        // flow is left to position_at.
        if (item->has_box() && !item->is_out_of_flow(v) && !item->float_side(v) && item->is_visible(v))
            all.push_back({item->layout().border_box(), item});
    }
    return all;
}

bool is_nearer(const candidate& a, const candidate& b) { return a.distance < b.distance; }

// 0 within the box, both edges included. For a box from 10 to 30, x = 4 gives 6 and x = 35 gives
// 5.
int64_t distance_across(const gool::rect& box, int x) { return std::max({box.left - x, 0, x - box.right}); }

// Columns show pieces of one long sheet.
gool::point place_in_item(view& v, const element& e, const element& item, gool::point p) {
    const gool::point scrolled = e.layout().content_offset;
    // The point already includes the content offset. It is taken off for the columns, which are
    // found without it, and added again for the place of the item.
    if (layout::is_column_sheet(item)) p = layout::place_on_sheet(e, item, p - scrolled) + scrolled;
    return p - place_of(v, item);
}

bookmark find_in_nearest(view& v, const element& e, gool::point p) {
    candidates all = find_candidates(v, e);
    for (candidate& c : all) {
        const int64_t dx = distance_across(c.box, p.x), dy = std::max({c.box.top - p.y, 0, p.y - c.box.bottom});
        // Below each other, only the height tells items apart, however far to the side they are.
        c.distance = e.flow().is_ordered_by_y() ? dy : dx * dx + dy * dy;
    }
    std::sort(all.begin(), all.end(), is_nearer);
    // The nearest item may have no position at all, so the others follow in order.
    for (const candidate& c : all) {
        if (bookmark found = find_position(v, *c.item, place_in_item(v, e, *c.item, p)); found.is_valid()) return found;
    }
    return {};
}

// Of items beside each other, in the one that is the nearest to the side. Those beside an item whose lines are all on
// the other side are left out with it.
bookmark find_in_row(view& v, std::span<candidate> row, gool::point p, towards side) {
    for (candidate& c : row) c.distance = distance_across(c.box, p.x);
    std::sort(row.begin(), row.end(), is_nearer);
    int top = INT_MIN, bottom = INT_MAX;
    for (const candidate& c : row) {
        if (c.box.top < top || c.box.bottom > bottom) continue;
        const gool::point inside = p - place_of(v, *c.item);
        if (bookmark found = find_position(v, *c.item, inside, side); found.is_valid()) return found;
        // An item without any position says nothing about where its lines are, so it sets no limit
        // for the others.
        if (!find_position(v, *c.item, inside).is_valid()) continue;
        // Downwards, when the lines of an item at 0-40 are all above the point, one at 0-60 is
        // left out too, while one that begins at 40 is still tried.
        if (side == towards::bottom) top = std::max(top, c.box.bottom);
        if (side == towards::top) bottom = std::min(bottom, c.box.top);
    }
    return {};
}

// Row by row. Items are in one row when their heights overlap.
bookmark find_on_side(view& v, const element& e, gool::point p, towards side) {
    candidates all = find_candidates(v, e);
    const bool down = side == towards::bottom;
    // The nearest row must come first, and the items of a row must follow each other, because the
    // loop below ends a row at the first item that doesn't overlap it.
    std::sort(all.begin(), all.end(), [down](const candidate& a, const candidate& b) {
        return down ? a.box.top < b.box.top : a.box.bottom > b.box.bottom;
    });
    for (size_t from = 0, to = 0; from < all.size(); from = to) {
        int top = all[from].box.top, bottom = all[from].box.bottom;
        // The row grows with each item: going down, 0-20, 10-40 and 30-50 make one row although
        // the first and last don't touch; 60-80 begins the next.
        for (to = from + 1; to < all.size() && all[to].box.top < bottom && all[to].box.bottom > top; ++to) {
            top = std::min(top, all[to].box.top);
            bottom = std::max(bottom, all[to].box.bottom);
        }
        // A row that holds the point's height is still tried, since some of its lines may be on
        // the wanted side.
        if (down ? bottom <= p.y : top > p.y) continue;
        if (bookmark found = find_in_row(v, {all.data() + from, to - from}, p, side); found.is_valid()) return found;
    }
    return {};
}

}  // namespace

// The caret can stand before or behind such an element but not in it, so find_position answers
// with one of its two edges and doesn't search its content.
bool is_crossed_whole(view& v, const element& e) {
    return e.is_atomic() || e.is_svg_root() || e.pseudo_kind() || e.is_disabled() || e.is_hidden(v) ||
           is_inline_edge(e);
}

element* find_text_around(view& v, const bookmark& at) {
    element* e = at.node->as_element();
    // At the edge of a block that has no lines itself, such as a list or a table, there is no text
    // around the position.
    if (e && e->is_block() && !is_crossed_whole(v, *e)) return e->is_text_block() ? e : nullptr;
    return at.node->text_block();
}

// The point is in the element's own coordinates, before scrolling. An empty bookmark means that
// nothing was found here, and callers then try the next item, row or line.
bookmark find_position(view& v, element& e, gool::point p, towards side) {
    if (is_crossed_whole(v, e)) {
        const bookmark edge(&e, 0, p.x >= e.layout().width / 2);
        const bool is_there = side == towards::any || (side == towards::bottom ? e.layout().height > p.y : p.y >= 0);
        return is_there && e.is_caret_stop(edge, false) ? edge : bookmark();
    }
    // Above and below a list or a table, a line may begin.
    const bool is_above = p.y < 0, is_beside = is_above || p.y >= e.layout().height;
    if (side == towards::any && is_beside && !e.is_text_block()) {
        const bookmark edge = is_above ? e.start_position() : e.end_position();
        if (e.is_caret_stop(edge, false)) return edge;
    }
    // From here on the point is in the coordinates of the content, as floats, items and lines are.
    // The tests against the element's own edges have to come before this.
    p = p + e.layout().content_offset;
    if (e.layout().floats) {
        if (bookmark found = find_in_floats(v, *e.layout().floats, p, side); found.is_valid()) return found;
    }
    if (!e.is_text_block()) return side == towards::any ? find_in_nearest(v, e, p) : find_on_side(v, e, p, side);
    const text_places places(v, e);
    return places.is_none() ? bookmark() : find_in_text(v, e, places, p, side);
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
    // Where nothing is found, the element itself is named, by the half in which the point lies,
    // without asking whether the caret may stop there.
    return found.is_valid() ? found : bookmark(this, 0, local.x >= layout().width / 2);
}

}  // namespace html

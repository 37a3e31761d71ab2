/*
 * Paints the border of one box in one of four ways: a single stroke along a border-shape, relief,
 * a rounded ring or straight stripes. paint_borders settles the box and the widths, leaves early
 * where nothing would be seen, and wraps the last three ways in a closure, so that a legend can
 * have it run again in clipped parts. Sides are numbered 0 left, 1 top, 2 right and 3 bottom, so
 * an even number means a vertical side. Cells with shared borders leave the lines to their table,
 * but a part painted above the others has them drawn again over itself.
 */
#include "layout/paint/borders.h"

#include "graphics/drawing_interface.h"
#include "graphics/rounded_box.h"
#include "layout/flows/collapsed_borders.h"
#include "layout/flows/table_structure.h"
#include "layout/margin_collapsing.h"
#include "layout/paint/box_shadows.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/line_stripes.h"
#include "layout/paint/relief_borders.h"
#include "layout/paint/table_areas.h"
#include "layout/positioned_elements.h"
#include "style/computed_style.h"
#include "style/style_codes.h"

#include <cmath>

namespace html {

namespace {

// Falls back to the text colour, so callers can compare two sides without knowing how their
// colours were set.
color_v border_color(const style& s, int side) {
    const color_v& own = s.border_color[size_t(side)];
    return !own.is_defined() || own.is_current() ? s.color : own;
}

border_looks border_looks_of(const style& s) {
    border_looks looks;
    for (int side = 0; side < 4; ++side) {
        if (s.draws_border(side))
            looks[size_t(side)] = {s.border_style[size_t(side)], border_color(s, side).to_color()};
    }
    return looks;
}

// Two sides of different colours share the corner between them along its diagonal.
bool is_mitred(const style& s, const gool::insets& widths, int side, int neighbour) {
    // Sides of equal colour show no seam, so they stay plain stripes. A neighbour that isn't drawn
    // or has no width leaves no corner to share.
    return s.draws_border(side) && s.draws_border(neighbour) && widths[side] && widths[neighbour] &&
           border_color(s, side) != border_color(s, neighbour);
}

// What a side with a mitred corner covers.
tool::handle<gool::path> mitred_side(gool::graphics& g, int side, bool at_start, bool at_end, const gool::rect& stripe,
                                     const gool::rect& box, const gool::insets& widths) {
    const gool::rectf outer = box.to_rectf(), inner = box.deflated(widths).to_rectf(), own = stripe.to_rectf();
    const bool is_vertical = side % 2 == 0;
    // Along the outer edge of the side, then back along the inner one.
    gool::pointf points[4];
    if (is_vertical) {
        // For the left side of a box from 0, 0 to 100, 50 with borders of 10, mitred at both ends,
        // the points are 0,0 and 0,50, then 10,40 and 10,10. An end without a mitre stops where
        // the stripe does.
        const float out = side ? outer.right : outer.left, in = side ? inner.right : inner.left;
        points[0] = {out, at_start ? outer.top : own.top}, points[1] = {out, at_end ? outer.bottom : own.bottom};
        points[2] = {in, at_end ? inner.bottom : own.bottom}, points[3] = {in, at_start ? inner.top : own.top};
    } else {
        const float out = side == 1 ? outer.top : outer.bottom, in = side == 1 ? inner.top : inner.bottom;
        points[0] = {outer.left, out}, points[1] = {outer.right, out};
        points[2] = {at_end ? inner.right : own.right, in}, points[3] = {at_start ? inner.left : own.left, in};
    }
    tool::handle<gool::path> shape = g.create_path();
    shape->add_polygon(points);
    return shape;
}

void paint_straight(gool::graphics& g, const style& s, const gool::rect& box, const gool::insets& widths) {
    // The top and bottom stripes own the corners, and the vertical ones fit between them: with
    // borders of 10 on a box 50 high, the left stripe goes from 10 to 40. A top that isn't drawn
    // takes nothing away from them.
    const int top = s.draws_border(1) ? widths.top : 0, bottom = s.draws_border(3) ? widths.bottom : 0;
    const gool::rect stripes[] = {{box.left, box.top + top, box.left + widths.left, box.bottom - bottom},
                                  {box.left, box.top, box.right, box.top + widths.top},
                                  {box.right - widths.right, box.top + top, box.right, box.bottom - bottom},
                                  {box.left, box.bottom - widths.bottom, box.right, box.bottom}};
    constexpr int order[] = {0, 2, 1, 3};
    for (int side : order) {
        const gool::color color = border_color(s, side).to_color();
        if (!s.draws_border(side) || !widths[side] || !color.alpha()) continue;
        const bool is_vertical = side % 2 == 0;
        // The flag serves as a side number here: a vertical side has neighbours 1 and 3, a
        // horizontal one 0 and 2.
        const bool at_start = is_mitred(s, widths, side, is_vertical),
                   at_end = is_mitred(s, widths, side, 2 + is_vertical);
        if (!at_start && !at_end) {
            paint_stripe(g, color.to_argb(), stripes[side], is_vertical, s.border_style[size_t(side)]);
            continue;
        }
        // Restores the clip at the end of the pass; otherwise the next side would be cut by this
        // one's shape, too.
        gool::state_guard state(g);
        g.clip_path(*mitred_side(g, side, at_start, at_end, stripes[side], box, widths));
        gool::rect whole = stripes[side];
        // A vertical stripe ends short of the corners, but its mitred shape reaches into them. It
        // has to be painted over the full height, and the clip cuts it back.
        if (is_vertical) whole.top = box.top, whole.bottom = box.bottom;
        paint_stripe(g, color.to_argb(), whole, is_vertical, s.border_style[size_t(side)]);
    }
}

// Always solid. Sides of different colours meet on the lines between the corners and the centres of the inner arcs.
void paint_rounded(gool::graphics& g, const style& s, const gool::rect& box, const gool::insets& widths,
                   const gool::corner_radii& radii) {
    const gool::corner_radii inside = inner_radii(radii, widths);
    // Borders that meet in the middle leave no hole, and the ring becomes a filled shape.
    const gool::rect hole = box.deflated(widths).is_empty() ? gool::rect() : box.deflated(widths);
    // Where a side has no width, there is nothing of the ring.
    int first = 0;
    while (first < 3 && !(s.draws_border(first) && widths[first])) ++first;
    // A side without width can't spoil the uniform case, but one with width that isn't drawn does.
    // With no left border and three red sides, first is 1 and a single ring is enough.
    bool is_uniform = true;
    for (int side = 0; side < 4; ++side)
        is_uniform &= !widths[side] || (s.draws_border(side) && border_color(s, side) == border_color(s, first));
    if (is_uniform)
        return gool::fill_ring(g, border_color(s, first).to_color().to_argb(), {box, radii}, {hole, inside});

    // The wedges are built from the deflated box itself, even where the hole was replaced by an
    // empty one, as they need its edges to find the centres of the arcs.
    const gool::rectf outer = box.to_rectf(), inner = box.deflated(widths).to_rectf();
    const tool::handle<gool::path> ring = ring_path(outer, radii, hole.to_rectf(), inside);
    for (int side : {1, 2, 3, 0}) {
        const gool::color color = border_color(s, side).to_color();
        if (!s.draws_border(side) || !color.alpha()) continue;
        // Each side fills the whole ring, clipped to its own wedge, so the curves of neighbouring
        // sides fit together.
        tool::handle<gool::path> wedge = g.create_path();
        add_border_side(*wedge, side, outer, inner, inside);
        gool::state_guard state(g);
        g.clip_path(*wedge);
        g.fill_path(color.to_argb(), *ring);
    }
}

// Whether an area is so far from the edges that no border touches it.
bool lies_inside(const gool::rect& area, const gool::rect& box, const gool::corner_radii& r) {
    // The largest radius is taken off on all four sides, rounded up: 12.5 becomes 13. This may
    // answer false for an area that touches no curve, which costs some painting but loses no
    // border.
    const float round = std::max({r.top_left.x, r.top_left.y, r.top_right.x, r.top_right.y, r.bottom_right.x,
                                  r.bottom_right.y, r.bottom_left.x, r.bottom_left.y});
    const gool::rect inner = box.inflated(-int(std::ceil(round)));
    return area.left >= inner.left && area.top >= inner.top && area.right <= inner.right && area.bottom <= inner.bottom;
}

// Leaves a gap behind the legend.
template <class Paint>
void paint_around_legend(gool::graphics& g, const gool::rect& legend, const gool::rect& box, int top, Paint paint) {
    // Full height on both sides of the legend, and between them what lies below the top border.
    // With a legend from 20 to 80 and a top border of 2, the line is missing from 20 to 80, while
    // the bottom border goes through.
    const gool::rect parts[] = {{box.left, box.top, legend.left, box.bottom},
                                {legend.right, box.top, box.right, box.bottom},
                                {legend.left, box.top + top, legend.right, box.bottom}};
    for (const gool::rect& part : parts) {
        if (part.is_empty()) continue;
        gool::state_guard state(g);
        g.clip_rect(part.to_rectf());
        paint();
    }
}

// A part of a table that is painted above the others has hidden the lines between the cells, which go on over it.
void paint_covered_lines(view& v, element& part, gool::graphics& g, gool::point at) {
    // Has to be taken before the walk up, which changes the origin.
    const gool::rect box = border_box(part).translated(at);
    element* table = &part;
    bool is_above = false;
    // Goes up to the nearest table, turning the part's origin into the table's on the way. The
    // table itself isn't asked whether it is stacked: that would move its lines along with it, not
    // cover them.
    for (; table && !table->is_table(); table = table->layout_parent()) {
        is_above |= layout::is_stacked(v, *table);
        at = at - gool::point{table->layout().x, table->layout().y};
    }
    if (!is_above || !table) return;
    const gool::clip_guard clip(g, box);
    paint_shared_borders(v, *table, g, at);
}

}  // namespace

bool hides_edge(const element& e) {
    const style& s = e.used_style();
    const gool::insets widths = all_borders(e);
    for (int side = 0; side < 4; ++side) {
        if (widths[side] < 2 || s.border_style[size_t(side)] != border_style::solid ||
            border_color(s, side).to_color().alpha() < 255)
            return false;
    }
    return true;
}

int get_border_drop(view& v, const element& e) {
    const element* legend = layout::find_legend(v, e);
    // A legend 20 high over a border of 2 gives 9, so the line runs from 9 to 11, through its
    // middle. A legend lower than the border is wide gives 0.
    return legend ? std::max(0, (legend->layout().border_box().height() - all_borders(e).top) / 2) : 0;
}

void paint_borders(view& v, element& e, gool::graphics& g, gool::point origin) {
    const style& s = e.used_style();
    gool::rect box = decorated_box(e).translated(origin);
    box.top += get_border_drop(v, e);
    if (s.border_collapse == border_collapse::collapse) {
        // Comes before the return below, since a part that leaves its borders to the table may
        // still cover them.
        paint_covered_lines(v, e, g, origin);
        if (layout::find_shared_borders(e)) return;  // its table draws them
    }
    if (!s.draws_border(0) && !s.draws_border(1) && !s.draws_border(2) && !s.draws_border(3)) return;
    const gool::insets widths = all_borders(e);
    if (s.border_shape) {
        // One line all around, as the left side has it.
        if (s.draws_border(0))
            g.stroke_path(border_color(s, 0).to_color().to_argb(), *box_shape(v, e, box), float(widths.left));
        return;
    }
    gool::corner_radii radii;
    const bool is_rounded = s.get_used_corner_radii(v, e, radii, box.size());
    // When the clip lies wholly within the borders, as in repainting a piece of the content, none
    // of the sides is worth drawing.
    if (lies_inside(g.clip_box, box.deflated(widths), radii)) return;
    // One relief side sends the whole border to paint_relief, rounded or not, as neither of the
    // other two painters is asked then.
    const bool has_relief =
        std::any_of(s.border_style.begin(), s.border_style.end(), [](int b) { return is_relief(b); });
    auto paint = [&] {
        if (has_relief)
            paint_relief(g, border_looks_of(s), box, widths, radii);
        else if (is_rounded)
            paint_rounded(g, s, box, widths, radii);
        else
            paint_straight(g, s, box, widths);
    };
    const element* legend = layout::find_legend(v, e);
    if (!legend) return paint();
    paint_around_legend(g, legend->layout().border_box().translated(origin), box, widths.top, paint);
}

}  // namespace html

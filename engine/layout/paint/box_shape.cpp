/*
 * Works out the rectangles, corner radii and paths of an element's boxes for the code that paints
 * them. Rectangles come from the layout record, and radii are resolved for the outer box and then
 * reduced by inner_radii for those inside. box_shape and inner_shape return null for a plain
 * rectangle, so callers can take a simpler way, while rounded_path gives a path in either case.
 * ring_path and add_border_side belong together: the first is the whole border, the second the
 * wedge that cuts one side out of it.
 */
#include "layout/paint/box_shape.h"

#include "graphics/path_image.h"
#include "layout/paint/table_areas.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

gool::rect get_view_area(view& v, element& e) {
    // Brought into the element's coordinates: for an element at 30, 200, a view of 800 by 600 from
    // 0, 0 becomes -30, -200 to 770, 400.
    return v.area().translated(gool::point() - e.position_in_view(v));
}

gool::rect clip_area(const element& e, int clip_code) {
    const gool::rect border = decorated_box(e);
    switch (clip_code) {
        case clip::padding_box: return border.deflated(all_borders(e));
        case clip::content_box: return border.deflated(all_borders(e) + all_padding(e));
        case clip::margin_box: return border.inflated(e.layout().margins);
        default: return border;
    }
}

gool::corner_radii inner_radii(const gool::corner_radii& r, const gool::insets& by) {
    auto less = [](gool::pointf radii, int x, int y) {
        // The two axes shrink apart from each other and stop at zero: a radius of 10 with insets
        // of 4 and 12 leaves 6 and 0. Negative insets make even a zero radius grow, so callers
        // that want to keep square corners have to look for them first.
        return gool::pointf{std::max(0.0f, radii.x - float(x)), std::max(0.0f, radii.y - float(y))};
    };
    return {less(r.top_left, by.left, by.top), less(r.top_right, by.right, by.top),
            less(r.bottom_right, by.right, by.bottom), less(r.bottom_left, by.left, by.bottom)};
}

tool::handle<gool::path> rounded_path(const gool::rectf& box, const gool::corner_radii& radii) {
    tool::handle<gool::path> path = application::instance().create_path();
    if (radii.is_zero())
        path->add_rect(box);
    else
        path->add_rounded_rect(box, radii);
    return path;
}

tool::handle<gool::path> box_shape(view& v, element& e, const gool::rect& box) {
    const style& s = e.used_style();
    // A path image takes precedence over the radii and is fitted to the given box.
    if (const auto* shape = tool::as<gool::path_image>(s.border_shape.get())) return shape->fitted_to(box.to_rectf());
    gool::corner_radii radii;
    if (!s.get_used_corner_radii(v, e, radii, box.size())) return nullptr;
    return rounded_path(box.to_rectf(), radii);
}

// Inside the border, they are as much tighter.
gool::corner_radii get_corners(view& v, const element& e, const gool::rect& box, int clip_code) {
    gool::corner_radii radii;
    const bool is_inner = clip_code == clip::padding_box || clip_code == clip::content_box;
    // Radii may be percentages of the border box, so an inner box must not be measured by its own
    // size. They are resolved for the whole box and then reduced by the same insets that clip_area
    // takes off.
    const gool::size size = is_inner ? decorated_box(e).size() : box.size();
    if (!e.used_style().get_used_corner_radii(v, e, radii, size) || !is_inner) return radii;
    return inner_radii(radii, clip_code == clip::padding_box ? all_borders(e) : all_borders(e) + all_padding(e));
}

tool::handle<gool::path> inner_shape(view& v, element& e, const gool::rect& box, int clip_code) {
    if (e.used_style().border_shape) return box_shape(v, e, box);
    const gool::corner_radii radii = get_corners(v, e, box, clip_code);
    return radii.is_zero() ? nullptr : rounded_path(box.to_rectf(), radii);
}

tool::handle<gool::path> ring_path(const gool::rectf& outer, const gool::corner_radii& outer_radii,
                                   const gool::rectf& inner, const gool::corner_radii& inner_radii) {
    tool::handle<gool::path> ring = rounded_path(outer, outer_radii);
    // Both contours run the same way, so the hole is one only by this rule.
    ring->set_fill_rule(true);
    // Without a hole, the whole outer shape is filled.
    if (inner.is_empty()) return ring;
    if (inner_radii.is_zero())
        ring->add_rect(inner);
    else
        ring->add_rounded_rect(inner, inner_radii);
    return ring;
}

void add_border_side(gool::path& path, int side, const gool::rectf& outer, const gool::rectf& inner,
                     const gool::corner_radii& r) {
    // Clockwise from the upper left, where the top begins and the left side ends.
    const gool::pointf corners[] = {
        {outer.left, outer.top}, {outer.right, outer.top}, {outer.right, outer.bottom}, {outer.left, outer.bottom}};
    // Where an inner radius is zero, the centre is the inner corner itself, and the dividing line
    // is a plain mitre.
    const gool::pointf centers[] = {{inner.left + r.top_left.x, inner.top + r.top_left.y},
                                    {inner.right - r.top_right.x, inner.top + r.top_right.y},
                                    {inner.right - r.bottom_right.x, inner.bottom - r.bottom_right.y},
                                    {inner.left + r.bottom_left.x, inner.bottom - r.bottom_left.y}};
    // For the top, side 1, these are corners 0 and 1; for the left, side 0, they are 3 and 0. The
    // start is also the number of the side before this one, which is why it is passed twice to
    // reach below.
    const int start = (side + 3) % 4, end = side;
    // Where the neighbour has no width, the whole corner belongs to this side.
    const float widths[] = {inner.left - outer.left, inner.top - outer.top, outer.right - inner.right,
                            outer.bottom - inner.bottom};
    auto reach = [&](int corner, int neighbour) {
        // With a neighbour that has width, the point falls on the corner and adds nothing.
        // Otherwise the wedge goes on along the outer edge to the level of the centre: for a top
        // of 2 with no left border and an inner radius of 8, from 0, 0 down to 0, 10.
        if (widths[neighbour] > 0) return corners[corner];
        return side % 2 ? gool::pointf{corners[corner].x, centers[corner].y}
                        : gool::pointf{centers[corner].x, corners[corner].y};
    };
    const gool::pointf points[] = {reach(start, start), corners[start], corners[end],
                                   reach(end, (side + 1) % 4), centers[end], centers[start]};
    path.add_polygon(points);
}

}  // namespace html

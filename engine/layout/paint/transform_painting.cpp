/*
 * Builds the flat matrix of an element's transform about its transform origin, in the coordinates
 * that the given origin belongs to.
 */
#include "layout/paint/transform_painting.h"

#include "layout/paint/box_shape.h"
#include "style/computed_style.h"
#include "style/effects/transform.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"

namespace html {

bool get_transform(view& v, const element& e, gool::point origin, gool::affine_t& out) {
    const style& s = e.used_style();
    if (!s.transform || s.transform->items.is_empty()) return false;
    // In a drawing, it moves the plane that the box stands in.
    const element* around = e.style_parent();
    // Text is judged by where it stands itself, other elements by their parent; "out" stays as it
    // was on false.
    if (e.tag == tag::text ? e.is_inside_svg() : around && (around->is_svg_root() || around->is_svg_element()))
        return false;
    const gool::rect box = border_box(e);
    auto place = [&](const size_v& length, int extent, bool horizontal) {
        if (!length.is_defined()) return float(extent) / 2;
        pixels p(v, e, length, box.width(), box.height());
        return horizontal ? p.x() : p.y();
    };
    const float x = float(origin.x + box.left) + place(s.transform_origin_x, box.width(), true);
    const float y = float(origin.y + box.top) + place(s.transform_origin_y, box.height(), false);
    gool::affine_t own;
    s.transform->apply(v, e, own);
    // In the order in which they act: the transform origin goes to zero, the transform is applied,
    // and the origin goes back.
    out = gool::affine_t::translation(-x, -y);
    out.multiply(own).multiply(gool::affine_t::translation(x, y));
    return true;
}

}  // namespace html

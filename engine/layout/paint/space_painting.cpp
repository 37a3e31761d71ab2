/*
 * Builds the matrices that place elements in space, and tells how far they are from the viewer.
 * get_space_transform joins the perspective of the box around with the element's own transform;
 * enter_space adds that to the matrix of the graphics, and get_depth maps the middle of the border
 * box through the same kind of product. Matrices multiply so that the rightmost one acts on a
 * point first.
 */
#include "layout/paint/space_painting.h"

#include "graphics/drawing_interface.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/masks.h"
#include "layout/paint/transform_painting.h"
#include "layout/positioned_elements.h"
#include "style/computed_style.h"
#include "style/effects/filter_list.h"
#include "style/effects/transform.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

// Opacity, filters, clipping, blending, isolation and masks need the content as one flat picture,
// so any of them overrules the wish to keep the depth.
bool keeps_depth(const style& s) {
    if (!s.rare.is_set() || !s.rare->keeps_depth.is_set()) return false;
    return s.opacity.or_opaque() == 255 && !layout::has_items(s.filter) && !s.clips_overflow() &&
           !s.rare->clip_path.is_defined() && !s.rare->mix_blend_mode.or_default() &&
           s.rare->isolation != isolation::isolate && !has_mask(s);
}

bool stands_in_space(const style& s) {
    return (s.transform && s.transform->leaves_plane()) ||
           (s.rare.is_set() && (s.rare->keeps_depth.is_set() || s.rare->hides_back.is_set()));
}

namespace {

// An origin that isn't given lies in the middle: for a box from 10 to 210, at 110.
gool::pointf place_in(view& v, const element& e, const gool::rect& box, const size_v& x, const size_v& y) {
    auto along = [&](const size_v& length, int extent, bool horizontal) {
        if (length.is_undefined_or_auto()) return float(extent) / 2;
        const pixels p(v, e, length, box.width(), box.height());
        return horizontal ? p.x() : p.y();
    };
    return {float(box.left) + along(x, box.width(), true), float(box.top) + along(y, box.height(), false)};
}

// Moves the centre to zero, applies the matrix and moves back, so the centre itself stays put
// under turning and scaling.
gool::space_matrix about(gool::pointf center, double z, const gool::space_matrix& m) {
    const double x = double(center.x), y = double(center.y);
    return gool::space_matrix::translation(x, y, z) * m * gool::space_matrix::translation(-x, -y, -z);
}

// What the element around it says of the viewer.
gool::space_matrix get_perspective(view& v, element& e, gool::point origin) {
    element* around = e.layout_parent();
    const style* s = around ? &around->used_style(v) : nullptr;
    if (!s || !s->rare.is_set() || !s->rare->perspective.is_defined()) return {};
    // The origin is the element's, so its place in the box around is taken off to find where that
    // box lies.
    const gool::rect box = border_box(*around).translated(origin - layout::get_place_in(v, e, *around));
    const double distance = double(pixels(v, *around, s->rare->perspective).x());
    const auto& [left, top, right, bottom] = s->rare->perspective_origin;
    // A distance below one pixel counts as one.
    return about(place_in(v, *around, box, left, top), 0, gool::space_matrix::perspective(std::max(1.0, distance)));
}

}  // namespace

gool::space_matrix get_space_transform(view& v, element& e, gool::point origin) {
    const style& s = e.used_style(v);
    const gool::space_matrix seen = get_perspective(v, e, origin);
    if (!layout::has_items(s.transform)) return seen;
    const gool::rect box = get_transform_box(e).translated(origin);
    const size_v depth = s.rare.is_set() ? s.rare->transform_origin_z : size_v();
    return seen * about(place_in(v, e, box, s.transform_origin_x, s.transform_origin_y),
                        depth.is_defined() ? double(pixels(v, e, depth).x()) : 0, s.transform->in_space(v, e));
}

bool enter_space(view& v, element& e, gool::graphics& g, gool::point origin) {
    const element* around = e.layout_parent();
    gool::space_matrix all = g.transform_in_space();
    // Unless the box around keeps its depth, this one stands on the flat picture of it.
    if (!around || !keeps_depth(around->used_style())) all = all.flattened();
    all = all * get_space_transform(v, e, origin);
    const style& s = e.used_style();
    // Decided before the graphics are changed, so after false they are as they were.
    if (s.rare.is_set() && s.rare->hides_back.is_set() && all.shows_back()) return false;
    g.set_transform_in_space(all);
    // What can be seen of it may lie anywhere in its plane.
    constexpr int far = 1 << 20;
    g.clip_box = {-far, -far, far, far};
    return true;
}

// Expects the graphics as they are for the container, before enter_space has added the element's
// own transform.
depth get_depth(view& v, element& e, const gool::graphics& g, gool::point origin) {
    const gool::rect box = border_box(e).translated(origin);
    const gool::space_matrix own = get_space_transform(v, e, origin), all = g.transform_in_space();
    const double x = (box.left + box.right) / 2.0, y = (box.top + box.bottom) / 2.0;
    const gool::space_matrix::point in_container = own.map(x, y), seen = (all * own).map(x, y);
    // A container seen from behind turns the order round: what stands at 5 above its plane then
    // counts as -5.
    return {seen.w > 0 ? seen.z / seen.w : seen.z, all.shows_back() ? -in_container.z : in_container.z};
}

}  // namespace html

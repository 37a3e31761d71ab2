/*
 * Sets the stroke and the fill for an svg shape on the graphics, from the style and the element
 * that are current there. g.current_style and its svg part must be set before the call, while a
 * missing element just leaves out the stroke and gradients, which need it to resolve their
 * lengths. Opacity, stroke and fill stay on the graphics after the return, and the stroke width is
 * handed back.
 */
#include "graphics/element_ink.h"
#include "layout/paint/gradient_brushes.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"

namespace html {

namespace {

// An offset counts when it is a plain number; with another unit the pattern starts at 0.
void set_dashes(gool::graphics& g, const svg_paint_style& paint) {
    if (!paint.stroke_dasharray.get_array()) return;
    tool::array<float> dashes;
    for (const tool::value& dash : paint.stroke_dasharray.style_items()) dashes.push(float(dash.get_double()));
    const bool has_offset = paint.stroke_dashoffset.unit() == length_unit::number;
    if (!dashes.is_empty()) g.set_dash_pattern(dashes, has_offset ? float(paint.stroke_dashoffset.number()) : 0);
}

}  // namespace

float apply_fill_and_stroke(gool::graphics& g, const gool::rectf& box, float scale, int opacity,
                            bool fills_by_default) {
    const style& s = *g.current_style;
    const svg_paint_style& paint = *s.svg;
    view* v = g.current_element ? g.current_element->view() : nullptr;
    if (opacity < 255) g.set_opacity(float(opacity) / 255);

    color_v ink = paint.stroke.or_default(paint.stop_color.or_default(s.color));
    if (ink.is_current()) ink = s.color;
    float width = 0;
    if (v && paint.stroke_width.is_defined()) width = pixels(*v, *g.current_element, paint.stroke_width).x() * scale;
    g.set_stroke_brush(nullptr);
    if (width > 0) {
        constexpr float miter_limit = 4;
        g.set_stroke(
            new gool::solid_brush(ink.to_color().to_argb()), width, gool::line_cap(paint.stroke_linecap.or_default()),
            gool::line_join(paint.stroke_linejoin.or_default()), paint.stroke_miterlimit.or_default(miter_limit));
        set_dashes(g, paint);
    }

    const gool::color fill = paint.fill.is_defined() ? (paint.fill.is_current() ? s.color : paint.fill).to_color()
                             : fills_by_default      ? ink.to_color()
                                                     : gool::color();
    tool::handle<gool::brush> brush;
    if (v && paint.fill_gradient)
        brush = make_gradient_brush(*v, *g.current_element, *paint.fill_gradient, box);
    else if (fill.alpha())
        brush = new gool::solid_brush(fill.to_argb());
    // Set even when it is null, so that the fill of an earlier shape isn't used again.
    g.set_fill_brush(brush);
    return std::max(width, 0.0f);
}

}  // namespace html

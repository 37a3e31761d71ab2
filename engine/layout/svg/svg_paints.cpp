#include "layout/svg/svg_paints.h"

#include "dom/document.h"
#include "foundation/text_convert.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_root.h"
#include "layout/svg/svg_shapes.h"
#include "style/computed_style.h"

namespace html::svg {

namespace {

tool::handle<gool::gradient_brush> place(view& v, const element& gradient, gool::sizef unit) {
    const attribute_lengths lengths(v, gradient, gradient.attributes(), unit);
    auto x = [&](int attribute, float share) {
        return gradient.has_attribute(attribute) ? lengths.x(attribute) : share * unit.width;
    };
    auto y = [&](int attribute, float share) {
        return gradient.has_attribute(attribute) ? lengths.y(attribute) : share * unit.height;
    };
    if (gradient.tag == tag::radialgradient) {
        const float radius = x(attr::r, .5f);
        return new gool::radial_brush({x(attr::cx, .5f), y(attr::cy, .5f)}, radius, radius);
    }
    tool::handle<gool::linear_brush> brush =
        new gool::linear_brush({x(attr::x1, 0), y(attr::y1, 0)}, {x(attr::x2, 1), y(attr::y2, 0)});
    brush->ends_flat = true;
    return brush;
}

float read_offset(tool::wchars text) {
    double offset = 0;
    if (!tool::parse_double(text, offset)) return gool::unset_float;
    if (text.starts_with(u"%")) offset /= 100;
    return float(std::clamp(offset, 0.0, 1.0));
}

}  // namespace

void collect_stops(view& v, const element& gradient, opacity_v opacity, gool::gradient_brush& brush) {
    for (const tool::handle<node>& child : gradient.children()) {
        element* stop = child->as_element();
        if (!stop || stop->tag != tag::stop) continue;
        stop->ensure_layout(v);  // its changes come here
        const style& s = stop->used_style(v);
        // A stop's colour lies where other elements have their stroke.
        const color_v color = s.svg->stroke.is_current() ? s.color : s.svg->stroke;
        const gool::color full = color.is_defined() ? color.to_color() : gool::color(0, 0, 0);
        brush.add_stop(
            read_offset(stop->get_attribute(attr::offset)),
            full.with_opacity(s.svg->stroke_opacity.or_opaque()).with_opacity(opacity.or_opaque()).to_argb());
    }
}

tool::handle<gool::brush> make_paint_server(view& v, element& shape, const tool::string& id, const gool::rectf& bounds,
                                            opacity_v opacity) {
    element* root = find_svg_root(shape);
    const document* page = shape.get_document();
    element* gradient = root && page ? page->find_by_id(tool::utf8::to_wide_string(id)) : nullptr;
    if (!gradient || (gradient->tag != tag::radialgradient && gradient->tag != tag::lineargradient)) return nullptr;

    gradient->ensure_layout(v);
    const bool in_user_space =
        gradient->get_attribute(attr::gradientunits).to_slice().equals_ignore_case(u"userspaceonuse");
    const gool::rectf& view_box = svg_root_of(v, *root).view_box;
    // In bounding-box units, the gradient is drawn in a square of 1 × 1, which is then stretched over the shape.
    tool::handle<gool::gradient_brush> brush = place(v, *gradient, in_user_space ? view_box.size() : gool::sizef{1, 1});
    brush->transform = transform_of(v, *gradient);
    if (!in_user_space) {
        if (bounds.is_empty()) return nullptr;
        brush->transform.multiply(gool::affine_t::scaling(bounds.width(), bounds.height()))
            .multiply(gool::affine_t::translation(bounds.left, bounds.top));
    }
    const element* source = find_referenced(*gradient);
    collect_stops(v, source ? *source : *gradient, opacity, *brush);
    return brush;
}

}  // namespace html::svg

#include "layout/svg/svg_paints.h"

#include "dom/document.h"
#include "foundation/text_convert.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_root.h"
#include "layout/svg/svg_shapes.h"
#include "style/computed_style.h"

namespace html::svg {

namespace {

// A gradient takes what it doesn't say itself from the one that it refers to, and that one from the next.
class gradient_chain {
public:
    gradient_chain(view& v, element& gradient) : view_(v) {
        constexpr int longest = 16;  // some go in a circle
        for (element* e = &gradient; e && links_.size() < longest; e = find_referenced(*e)) {
            e->ensure_layout(v);  // its changes come here
            links_.push(e);
        }
    }

    // The first that has the attribute, or the gradient itself.
    element& with(int attribute) const {
        return first([&](const element& e) { return e.has_attribute(attribute); });
    }
    element& with_stops() const {
        return first([](const element& e) { return e.has_child_with_tag(tag::stop); });
    }
    float length(int attribute, float share, float unit) const {
        const element& e = with(attribute);
        if (!e.has_attribute(attribute)) return share * unit;
        return attribute_lengths(view_, e, e.attributes(), {unit, unit}).x(attribute);
    }

private:
    template <class Test>
    element& first(Test&& test) const {
        for (element* e : links_) {
            if (test(*e)) return *e;
        }
        return *links_[0];
    }

    view& view_;
    tool::array<element*> links_;
};

tool::handle<gool::gradient_brush> place(const gradient_chain& g, int kind, gool::sizef unit) {
    auto x = [&](int attribute, float share) { return g.length(attribute, share, unit.width); };
    auto y = [&](int attribute, float share) { return g.length(attribute, share, unit.height); };
    if (kind == tag::radialgradient) {
        const float radius = x(attr::r, .5f);
        return new gool::radial_brush({x(attr::cx, .5f), y(attr::cy, .5f)}, radius, radius);
    }
    return new gool::linear_brush({x(attr::x1, 0), y(attr::y1, 0)}, {x(attr::x2, 1), y(attr::y2, 0)});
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
        stop->ensure_layout(v);
        const style& s = stop->used_style(v);
        const color_v color = s.svg->stop_color.is_current() ? s.color : s.svg->stop_color;
        const gool::color full = color.is_defined() ? color.to_color() : gool::color(0, 0, 0);
        brush.add_stop(read_offset(stop->get_attribute(attr::offset)),
                       full.with_opacity(s.svg->stop_opacity.or_opaque()).with_opacity(opacity.or_opaque()).to_argb());
    }
}

tool::handle<gool::brush> make_paint_server(view& v, element& shape, const tool::string& id, const gool::rectf& bounds,
                                            opacity_v opacity) {
    element* root = find_svg_root(shape);
    const document* page = shape.get_document();
    element* gradient = root && page ? page->find_by_id(tool::utf8::to_wide_string(id)) : nullptr;
    if (!gradient || (gradient->tag != tag::radialgradient && gradient->tag != tag::lineargradient)) return nullptr;

    const gradient_chain source(v, *gradient);
    const tool::ustring& units = source.with(attr::gradientunits).get_attribute(attr::gradientunits);
    const bool in_user_space = units.to_slice().equals_ignore_case(u"userspaceonuse");
    const gool::rectf& view_box = svg_root_of(v, *root).view_box;
    // In bounding-box units, the gradient is drawn in a square of 1 × 1, which is then stretched over the shape.
    tool::handle<gool::gradient_brush> brush =
        place(source, gradient->tag, in_user_space ? view_box.size() : gool::sizef{1, 1});
    brush->as_in_svg = true;
    brush->transform = transform_of(v, source.with(attr::gradienttransform));
    if (!in_user_space) {
        if (bounds.is_empty()) return nullptr;
        brush->transform.multiply(gool::affine_t::scaling(bounds.width(), bounds.height()))
            .multiply(gool::affine_t::translation(bounds.left, bounds.top));
    }
    collect_stops(v, source.with_stops(), opacity, *brush);
    return brush;
}

}  // namespace html::svg

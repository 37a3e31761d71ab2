#include "layout/paint/gradient_brushes.h"

#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "style/effects/gradient_image.h"
#include "style/length_resolution.h"
#include "view/view.h"

#include <numbers>

namespace html {

namespace {

constexpr float pi = std::numbers::pi_v<float>;

class gradient_placer {
public:
    gradient_placer(view& v, const element& e, const gool::rectf& box) : view_(v), element_(e), box_(box) {}

    tool::handle<gool::gradient_brush> place(const linear_gradient& g) const {
        const gool::pointf center{(box_.left + box_.right) / 2, (box_.top + box_.bottom) / 2};
        gool::pointf from, to;
        if (g.extent_x.is_defined() && g.extent_y.is_defined() && g.start_x.is_defined() && g.start_y.is_defined()) {
            from = {box_.left + x_of(g.start_x), box_.top + y_of(g.start_y)};
            to = {from.x + x_of(g.extent_x), from.y + y_of(g.extent_y)};
        } else if (g.start_x.is_defined() && g.start_y.is_defined()) {
            from = {box_.left + x_of(g.start_x), box_.top + y_of(g.start_y)};
            to = {2 * center.x - from.x, 2 * center.y - from.y};
        } else {
            // 0 points up, and the line is so long that the corners get the first and the last colour.
            const float angle = g.angle == gool::unset_float ? pi : g.angle;
            const float sine = std::sin(angle), cosine = std::cos(angle);
            const float half = (std::abs(box_.width() * sine) + std::abs(box_.height() * cosine)) / 2;
            from = {center.x - half * sine, center.y + half * cosine};
            to = {center.x + half * sine, center.y - half * cosine};
        }
        if (is_mirrored()) from.x = mirror(from.x), to.x = mirror(to.x);
        return new gool::linear_brush(from, to);
    }

    tool::handle<gool::gradient_brush> place(const radial_gradient& g) const {
        const gool::pointf at = center_of(g.center_x, g.center_y);
        if (g.radius_x.is_defined()) {
            const float rx = x_of(g.radius_x);
            return new gool::radial_brush(at, rx, g.form == radial_gradient::shape::circle ? rx : y_of(g.radius_y));
        }
        using extent = radial_gradient::extent;
        const bool is_close = g.size == extent::closest_side || g.size == extent::closest_corner;
        auto pick = [is_close](float a, float b) { return is_close ? std::min(a, b) : std::max(a, b); };
        float rx = pick(std::abs(at.x - box_.left), std::abs(box_.right - at.x));
        float ry = pick(std::abs(at.y - box_.top), std::abs(box_.bottom - at.y));
        const bool to_corner = g.size == extent::closest_corner || g.size == extent::farthest_corner;
        if (g.form == radial_gradient::shape::circle) {
            rx = ry = to_corner && !is_close ? std::hypot(rx, ry) / std::numbers::sqrt2_v<float> : pick(rx, ry);
        }
        const float scale = to_corner ? std::numbers::sqrt2_v<float> : 1;
        return new gool::radial_brush(at, rx * scale, ry * scale);
    }

    tool::handle<gool::gradient_brush> place(const conic_gradient& g) const {
        return new gool::conic_brush(center_of(g.center_x, g.center_y), g.angle == gool::unset_float ? 0 : g.angle);
    }

private:
    float x_of(const size_v& l) const { return resolve(l).x(); }
    float y_of(const size_v& l) const { return resolve(l).y(); }
    pixels resolve(const size_v& l) const {
        return {view_, element_, l, int(std::lround(box_.width())), int(std::lround(box_.height()))};
    }
    gool::pointf center_of(const size_v& x, const size_v& y) const {
        const float at = box_.left + x_of(x);
        return {is_mirrored() ? mirror(at) : at, box_.top + y_of(y)};
    }

    bool is_mirrored() const {
        constexpr int left_to_right = 3;
        return (element_.used_style().mapping & 7) == left_to_right;
    }
    float mirror(float x) const { return box_.left + box_.right - x; }

    view& view_;
    const element& element_;
    const gool::rectf box_;
};

}  // namespace

tool::handle<gool::gradient_brush> make_gradient_brush(view& v, const element& e, const gradient& g,
                                                       const gool::rectf& box) {
    const gradient_placer placer(v, e, box);
    tool::handle<gool::gradient_brush> brush;
    switch (g.get_kind()) {
        case gradient::kind::linear: brush = placer.place(static_cast<const linear_gradient&>(g)); break;
        case gradient::kind::radial: brush = placer.place(static_cast<const radial_gradient&>(g)); break;
        case gradient::kind::conic: brush = placer.place(static_cast<const conic_gradient&>(g)); break;
        case gradient::kind::none: return nullptr;
    }
    for (const color_stop& stop : g.stops) {
        const color_v color = stop.color.is_current() ? e.used_style().color : stop.color;
        brush->add_stop(stop.position, color.to_color().to_argb());
    }
    return brush;
}

// ---- Wherever an image is expected

void gradient_image::draw(gool::graphics& g, const gool::rectf& to, const gool::rect&, int opacity) {
    html::view* v = g.current_element ? g.current_element->view() : nullptr;
    if (!v) return;
    tool::handle<gool::gradient_brush> brush = make_gradient_brush(*v, *g.current_element, *gradient_, to);
    if (!brush) return;
    gool::state_guard state(g);
    if (opacity < 255) g.set_opacity(float(opacity) / 255);
    g.set_fill_brush(brush);
    g.rectangle(to, gool::paint_mode::fill);
}

tool::handle<gool::bitmap> gradient_image::get_bitmap(gool::graphics* g, gool::size size) {
    const element* shown_by = g ? g->current_element : nullptr;
    const tool::handle<const style> context = shown_by ? shown_by->used_style_handle() : nullptr;
    for (int i = 0; i < tiles_.size(); ++i) {
        const tile& known = tiles_.recent(i);
        if (known.picture->get_size() == size && known.shown_with == context) return known.picture;
    }
    tool::handle<gool::bitmap> picture = new gool::bitmap(size, true);
    tool::handle<gool::graphics> on = application::instance().create_graphics_for_image(*picture, gool::color());
    if (g) on->current_element = g->current_element;
    draw(*on, gool::rect::at({}, size).to_rectf(), gool::rect::at({}, size), 255);
    on->flush();
    tiles_.push({picture, context});
    return picture;
}

}  // namespace html

/*
 * Builds brushes for linear, radial and conic gradients fitted to a box, and lets a gradient serve
 * as an image. make_gradient_brush picks an overload of `place`, which finds the geometry;
 * place_stops turns the stops into shares of the gradient's line, and `finished` joins both. Brush
 * stops must lie between 0 and 1, so a line whose stops go further is lengthened by `reach`, and
 * the geometry has to take up the same factor. As an image, a gradient is painted straight into an
 * area, or into a bitmap kept for its size and style.
 */
#include "layout/paint/gradient_brushes.h"

#include "graphics/bitmap.h"
#include "graphics/decoded_image.h"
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

using brush_stops = tool::array<gool::gradient_stop>;

// Begins a repeated pattern at another place of it, where its colour is cut in two.
brush_stops begun_at(float place, const brush_stops& stops) {
    // Expects stops that already run from 0 to 1: the search below ends because the last one isn't
    // less than `place`.
    if (place <= 0 || place >= 1) return stops;
    int next = 0;
    while (stops[next].position < place) ++next;
    const gool::gradient_stop &before = stops[std::max(0, next - 1)], &after = stops[next];
    const float way = after.position - before.position;
    const gool::color cut =
        gool::mix(gool::color(before.color), gool::color(after.color), way > 0 ? (place - before.position) / way : 0);
    brush_stops all;
    all.push({cut.to_argb(), 0});
    // The part after the cut comes first and the part before it is moved on by one period. Red at
    // 0 and blue at 1, begun at 0.25, give the cut colour at 0, blue and red both at 0.75, and the
    // cut colour again at 1.
    for (int i = next; i < stops.size(); ++i) all.push({stops[i].color, stops[i].position - place});
    for (int i = 0; i < next; ++i) all.push({stops[i].color, stops[i].position + 1 - place});
    all.push({cut.to_argb(), 1});
    return all;
}

class gradient_placer {
public:
    gradient_placer(view& v, const element& e, const gool::rectf& box) : view_(v), element_(e), box_(box) {}

    tool::handle<gool::gradient_brush> place(const linear_gradient& g) const {
        const gool::pointf center{(box_.left + box_.right) / 2, (box_.top + box_.bottom) / 2};
        gool::pointf from, to;
        // With a start and an extent, the line is taken as given. A start alone is reflected
        // through the centre to find the end, and without either the angle decides.
        if (g.extent_x.is_defined() && g.extent_y.is_defined() && g.start_x.is_defined() && g.start_y.is_defined()) {
            from = {box_.left + x_of(g.start_x), box_.top + y_of(g.start_y)};
            to = {from.x + x_of(g.extent_x), from.y + y_of(g.extent_y)};
        } else if (g.start_x.is_defined() && g.start_y.is_defined()) {
            from = {box_.left + x_of(g.start_x), box_.top + y_of(g.start_y)};
            // Between two corners, the others have the colour of the middle.
            if (const gool::pointf way{center.x - from.x, center.y - from.y}; way.x && way.y) {
                // Turns the line until it is perpendicular to the other diagonal. In a box of 200
                // by 100 with the start at the top left, `way` is (100, 50) and `part` 0.8, so the
                // line runs from (60, -30) to (140, 130), and the start corner still lies level
                // with its beginning.
                const float part = 2 * way.x * way.y / (way.x * way.x + way.y * way.y);
                from = {center.x - part * way.y, center.y - part * way.x};
            }
            to = {2 * center.x - from.x, 2 * center.y - from.y};
        } else {
            // 0 points up, and the line is so long that the corners get the first and the last colour.
            const float angle = g.angle == gool::unset_float ? pi : g.angle;
            const float sine = std::sin(angle), cosine = std::cos(angle);
            // Half the box's extent in the direction of the line: at a quarter turn, a box of 200
            // by 100 gives 100, and the line runs from the left edge to the right one.
            const float half = (std::abs(box_.width() * sine) + std::abs(box_.height() * cosine)) / 2;
            from = {center.x - half * sine, center.y + half * cosine};
            to = {center.x + half * sine, center.y - half * cosine};
        }
        // Done once the line is complete, so that all three ways of giving it are mirrored alike;
        // its length doesn't change.
        if (is_mirrored()) from.x = mirror(from.x), to.x = mirror(to.x);
        const gool::pointf way{to.x - from.x, to.y - from.y};
        // Stops given as distances need the real length of the line to become shares of it.
        const stops_on_line on = place_stops(g, std::hypot(way.x, way.y));
        return finished(new gool::linear_brush(from, {from.x + way.x * on.reach, from.y + way.y * on.reach}), g, on);
    }

    tool::handle<gool::gradient_brush> place(const radial_gradient& g) const {
        const gool::pointf at = center_of(g);
        if (g.radius_x.is_defined()) {
            const float rx = x_of(g.radius_x);
            return radial(g, at, rx, g.form == radial_gradient::shape::circle ? rx : y_of(g.radius_y));
        }
        using extent = radial_gradient::extent;
        const bool is_close = g.size == extent::closest_side || g.size == extent::closest_corner;
        // Chooses between the two opposite sides, and for a circle also between the axes.
        auto pick = [is_close](float a, float b) { return is_close ? std::min(a, b) : std::max(a, b); };
        float rx = pick(std::abs(at.x - box_.left), std::abs(box_.right - at.x));
        float ry = pick(std::abs(at.y - box_.top), std::abs(box_.bottom - at.y));
        const bool to_corner = g.size == extent::closest_corner || g.size == extent::farthest_corner;
        if (g.form == radial_gradient::shape::circle) {
            // A circle to the farthest corner needs the plain diagonal. It is divided by the root
            // of 2 because `scale` multiplies by it again: distances of 30 and 40 end as a radius
            // of 50.
            rx = ry = to_corner && !is_close ? std::hypot(rx, ry) / std::numbers::sqrt2_v<float> : pick(rx, ry);
        }
        // An ellipse that keeps the ratio of the side distances goes through the corner when both
        // radii grow by the root of 2, since each axis then adds one half to the ellipse's
        // equation.
        const float scale = to_corner ? std::numbers::sqrt2_v<float> : 1;
        return radial(g, at, rx * scale, ry * scale);
    }

    tool::handle<gool::gradient_brush> place(const conic_gradient& g) const {
        // There is no line to measure here, so the length is 0 and place_stops doesn't divide by
        // it.
        const stops_on_line on = place_stops(g, 0);
        const float start = g.angle == gool::unset_float ? 0 : g.angle;
        return finished(new gool::conic_brush(center_of(g), start, on.reach), g, on);
    }

private:
    struct stops_on_line {
        brush_stops stops;
        float reach;  // as a share of the line
    };

    // The current colour is looked up in the element's style, so one gradient can look different
    // on two elements.
    color_v color_of(const color_stop& stop) const {
        return stop.color.is_current() ? element_.used_style().color : stop.color;
    }

    // Brushes know stops from 0 to 1 only: their lines reach as far as the last stop, or as what is repeated.
    stops_on_line place_stops(const gradient& g, float line_length) const {
        // Positions depend on the box, so they are written into a copy and the style's gradient
        // stays as it was.
        tool::handle<gradient> placed = g.clone();
        for (color_stop& stop : placed->stops) {
            if (!stop.distance.is_defined()) continue;
            const pixels along(view_, element_, stop.distance, int(std::lround(line_length)));
            stop.position = line_length > 0 ? along.x() / line_length : 0;
        }
        // Has to come after the distances have become positions, as it works from the positions
        // known by then.
        placed->resolve_stop_positions();
        stops_on_line on{{}, 1};
        for (int i = 0; i < placed->stops.size(); ++i) {
            const color_stop& stop = placed->stops[i];
            // A hint isn't a colour of its own. It reads the stops on both sides of it, so it must
            // be neither first nor last in the list.
            if (stop.is_hint)
                add_way(on.stops, placed->stops[i - 1], stop.position, placed->stops[i + 1]);
            else
                on.stops.push({color_of(stop).to_color().to_argb(), stop.position});
        }
        if (on.stops.is_empty()) return on;
        // Steps come before the cut, so that the cut mixes between two near colours and hardly
        // strays from the chosen way of mixing.
        if (g.space != gool::mixing_space::srgb) add_steps(on.stops, g);
        if (!g.is_repeating) cut_at_start(on.stops);
        const float first = g.is_repeating ? on.stops.front().position : 0, last = on.stops.back().position;
        // A pattern without length can't be repeated: it becomes one colour, the last, and the
        // division by `reach` is avoided.
        if (g.is_repeating && last <= first) return {{{on.stops.back().color, 0}}, 1};
        // A last stop at 1.5 makes the line half as long again and is then moved to 1. If the last
        // stop lies before 1, `reach` stays 1 and the last colour fills the rest.
        on.reach = g.is_repeating ? last - first : std::max(1.0f, last);
        for (gool::gradient_stop& stop : on.stops) stop.position = (stop.position - first) / on.reach;
        // The brush starts where the line does, which may be in the middle of a period. Stops from
        // 0.2 to 0.6 have a `reach` of 0.4, so `periods` is 0.5 and the pattern begins half-way
        // through.
        const float periods = first / on.reach;
        if (g.is_repeating) on.stops = begun_at(std::ceil(periods) - periods, on.stops);
        return on;
    }

    // Between two colours that meet half-way elsewhere than in the middle: some steps of a curve.
    void add_way(brush_stops& stops, const color_stop& from, float middle, const color_stop& to) const {
        const float way = to.position - from.position, share = way > 0 ? (middle - from.position) / way : 0;
        const gool::color a = color_of(from).to_color(), b = color_of(to).to_color();
        // With the middle at one end, the change is a hard edge: the missing colour is put at the
        // same place as its neighbour.
        if (share <= 0) return void(stops.push({b.to_argb(), middle}));
        if (share >= 1) return void(stops.push({a.to_argb(), middle}));
        constexpr int steps = 16;
        // Chosen so that `share` raised to it is one half. With a share of 0.25 the exponent is
        // 0.5, and a quarter of the way along the colours are mixed evenly.
        const float exponent = std::log(0.5f) / std::log(share);
        // Near one half the curve is a straight line, which the brush mixes by itself, so no steps
        // are added.
        for (int i = 1; i < steps && std::abs(share - 0.5f) > 1e-3f; ++i) {
            const float at = float(i) / steps;
            stops.push({gool::mix(a, b, std::pow(at, exponent)).to_argb(), from.position + way * at});
        }
    }

    // Brushes mix as srgb does: for other ways, they need steps.
    static void add_steps(brush_stops& stops, const gradient& g) {
        constexpr int steps = 64;
        brush_stops all;
        for (int i = 0; i < stops.size(); ++i) {
            all.push(stops[i]);
            // Two stops at one place are a hard edge, which steps would have no room to soften.
            if (i + 1 == stops.size() || stops[i + 1].position <= stops[i].position) continue;
            const gool::color from(stops[i].color), to(stops[i + 1].color);
            for (int k = 1; k < steps; ++k) {
                const float share = float(k) / steps;
                all.push({gool::mix_in(g.space, from, to, share, g.hues).to_argb(),
                          stops[i].position + share * (stops[i + 1].position - stops[i].position)});
            }
        }
        stops = std::move(all);
    }

    // What lies before the line's start isn't seen.
    static void cut_at_start(brush_stops& stops) {
        int hidden = 0;
        while (hidden < stops.size() && stops[hidden].position < 0) ++hidden;
        if (!hidden) return;
        // If the whole list lies before the start, its last colour is what remains, so the list
        // doesn't become empty.
        gool::gradient_stop first{stops[hidden - 1].color, 0};
        if (hidden < stops.size()) {
            const gool::gradient_stop &a = stops[hidden - 1], &b = stops[hidden];
            // The share of the way at which position 0 is crossed: between stops at -0.5 and 0.5
            // it is 0.5, an even mix.
            const float share = -a.position / (b.position - a.position);
            first.color = gool::mix(gool::color(a.color), gool::color(b.color), share).to_argb();
        }
        brush_stops seen;
        seen.push(first);
        for (int i = hidden; i < stops.size(); ++i) seen.push(stops[i]);
        stops = std::move(seen);
    }

    static tool::handle<gool::gradient_brush> finished(tool::handle<gool::gradient_brush> brush, const gradient& g,
                                                       const stops_on_line& on) {
        using spread = gool::gradient_brush::spread;
        brush->stops = on.stops;
        brush->beyond = g.is_repeating ? spread::repeated : spread::last_color;
        return brush;
    }

    tool::handle<gool::gradient_brush> radial(const gradient& g, gool::pointf center, float rx, float ry) const {
        // Stops are measured along the horizontal radius; multiplying both radii by `reach` keeps
        // the shape of the ellipse.
        const stops_on_line on = place_stops(g, rx);
        return finished(new gool::radial_brush(center, rx * on.reach, ry * on.reach), g, on);
    }

    float x_of(const size_v& l) const { return resolve(l).x(); }
    float y_of(const size_v& l) const { return resolve(l).y(); }
    pixels resolve(const size_v& l) const {
        return {view_, element_, l, int(std::lround(box_.width())), int(std::lround(box_.height()))};
    }
    template <class Round>
    gool::pointf center_of(const Round& g) const {
        // Distances from the right or bottom are turned into places first and mirrored after that.
        // In a box from 0 to 200, 30 from the right is 170, and mirrored it is 30.
        const float at = g.from_right ? box_.right - x_of(g.center_x) : box_.left + x_of(g.center_x);
        return {is_mirrored() ? mirror(at) : at,
                g.from_bottom ? box_.bottom - y_of(g.center_y) : box_.top + y_of(g.center_y)};
    }

    bool is_mirrored() const {
        constexpr int left_to_right = 3;
        // The lowest three bits of `mapping` are the background's variant, for which
        // image_layers.cpp also takes 3 to mean mirrored.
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
    // The casts below rely on get_kind agreeing with the class of the gradient.
    const gradient_placer placer(v, e, box);
    switch (g.get_kind()) {
        case gradient::kind::linear: return placer.place(static_cast<const linear_gradient&>(g));
        case gradient::kind::radial: return placer.place(static_cast<const radial_gradient&>(g));
        case gradient::kind::conic: return placer.place(static_cast<const conic_gradient&>(g));
        case gradient::kind::none: break;
    }
    return nullptr;
}

// ---- Wherever an image is expected

void gradient_image::draw(gool::graphics& g, const gool::rectf& to, const gool::rect&, int opacity) {
    fill_area(g, to, to, opacity);
}

// The gradient is laid out over `box` but painted over `area`, which may be larger: the colours
// then go on past the box. Opacity and brush are undone by the guard.
void gradient_image::fill_area(gool::graphics& g, const gool::rectf& area, const gool::rectf& box, int opacity) const {
    html::view* v = g.current_element ? g.current_element->view() : nullptr;
    // Lengths and the current colour need an element, so without one nothing is painted.
    if (!v) return;
    tool::handle<gool::gradient_brush> brush = make_gradient_brush(*v, *g.current_element, *gradient_, box);
    if (!brush) return;
    gool::state_guard state(g);
    if (opacity < 255) g.set_opacity(float(opacity) / 255);
    g.set_fill_brush(brush);
    g.rectangle(area, gool::paint_mode::fill);
}

int64_t gradient_image::memory_size() const {
    int64_t size = gool::image::memory_size();
    for (int i = 0; i < tiles_.size(); ++i) size += tiles_.recent(i).picture->memory_size();
    return size;
}

// A kept picture fits when size, style and the style's hash agree. The hash is compared as well
// because the same style object may have other contents by now.
tool::handle<gool::bitmap> gradient_image::get_bitmap(gool::graphics* g, gool::size size) {
    const element* shown_by = g ? g->current_element : nullptr;
    const style* context = shown_by ? &shown_by->used_style() : nullptr;
    const uint32_t hash = context ? context->hash() : 0;
    for (int i = 0; i < tiles_.size(); ++i) {
        const tile& known = tiles_.recent(i);
        if (known.picture->get_size() == size && known.shown_with == context && known.style_hash == hash)
            return known.picture;
    }
    if (!gool::is_possible_size(size.width, size.height)) return nullptr;  // then it is painted where it shows
    tool::handle<gool::bitmap> picture = new gool::bitmap(size, true);
    tool::handle<gool::graphics> on = application::instance().create_graphics_for_image(*picture, gool::color());
    // Without this, fill_area would find no element and leave the picture empty.
    if (g) on->current_element = g->current_element;
    draw(*on, gool::rect::at({}, size).to_rectf(), gool::rect::at({}, size), 255);
    // Drawing must have reached the bitmap before it is kept and handed out.
    on->flush();
    tiles_.push({picture, context, hash});
    return picture;
}

}  // namespace html

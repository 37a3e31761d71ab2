/*
 * Feeds figures given in script coordinates to a target path. Points of lines and curves are
 * mapped one by one and go straight to the target. Arcs are first built unmapped in a piece of
 * their own and then appended through the transform, since a mapped circle may no longer have a
 * single radius. Numbers are checked before the target changes, so a refused call leaves no half
 * figure.
 */
#include "script/graphics/path_building.h"

#include "graphics/path_mapping.h"
#include "platform/application.h"

#include <numbers>

namespace qjs {

using gool::affine_t, gool::pointf;

namespace {

bool is_finite(std::initializer_list<pointf> points) {
    return std::all_of(points.begin(), points.end(), [](pointf p) { return std::isfinite(p.x) && std::isfinite(p.y); });
}

}  // namespace

template <class Build>
void path_builder::add_mapped(const affine_t& transform, Build&& build) {
    const tool::handle<gool::path> piece = gool::application::instance().create_path();
    build(*piece);
    gool::append_path(target_, *piece, transform);
}

// Takes a point that is already mapped. A curve on an empty path thus begins at its first control
// point.
void path_builder::need_start(pointf p) {
    if (target_.is_empty()) target_.move_to(p.x, p.y);
}

void path_builder::move_to(pointf p) {
    if (!is_finite({p})) return;
    p = transform_.map(p);
    target_.move_to(p.x, p.y);
}

void path_builder::line_to(pointf p) {
    if (!is_finite({p})) return;
    p = transform_.map(p);
    if (target_.is_empty())
        target_.move_to(p.x, p.y);
    else
        target_.line_to(p.x, p.y);
}

void path_builder::quadratic_to(pointf control, pointf end) {
    if (!is_finite({control, end})) return;
    control = transform_.map(control), end = transform_.map(end);
    need_start(control);
    target_.quadratic_to(end.x, end.y, control.x, control.y);
}

void path_builder::cubic_to(pointf control1, pointf control2, pointf end) {
    if (!is_finite({control1, control2, end})) return;
    control1 = transform_.map(control1), control2 = transform_.map(control2), end = transform_.map(end);
    need_start(control1);
    target_.bezier_to(end.x, end.y, control1.x, control1.y, control2.x, control2.y);
}

void path_builder::arc_to_tangent(pointf corner, pointf ahead, float radius) {
    affine_t back;
    // The target holds mapped points but the piece needs script coordinates, so the current point
    // goes back through the inverse. A transform without one, such as a scale of 0, adds nothing.
    if (!is_finite({corner, ahead, {radius, 0}}) || !transform_.invert(back)) return;
    need_start(transform_.map(corner));
    add_mapped(transform_, [&](gool::path& piece) {
        const pointf start = back.map(target_.current_point());
        piece.move_to(start.x, start.y);
        piece.arc_to_tangent(corner.x, corner.y, ahead.x, ahead.y, radius);
    });
}

void path_builder::arc(const ellipse& e, float start, float sweep) {
    if (!is_finite({e.center, {e.rx, e.ry}, {e.rotation, start}, {sweep, 0}})) return;
    // The ellipse is built around (0, 0), so it is turned first and moved to its center
    // afterwards. The other way round, the center itself would swing about the origin.
    affine_t turned = affine_t::rotation(e.rotation);
    turned.multiply(affine_t::translation(e.center.x, e.center.y)).multiply(transform_);
    add_mapped(turned, [&](gool::path& piece) { piece.add_arc_by_quarters(start, 0, 0, e.rx, e.ry, sweep); });
}

void path_builder::rect(const gool::rectf& r) {
    // Each step below drops only its own bad point, so without this check an infinite right edge
    // would lose two corners and still draw the rest.
    if (!is_finite({r.origin(), {r.right, r.bottom}})) return;
    move_to(r.origin());
    line_to({r.right, r.top});
    line_to({r.right, r.bottom});
    line_to({r.left, r.bottom});
    close();
}

void path_builder::close() {
    if (!target_.is_empty()) target_.close();
}

float arc_sweep(float start, float end, bool anticlockwise) {
    constexpr float round = 2 * std::numbers::pi_v<float>;
    const float sweep = end - start;
    if (std::abs(sweep) >= round && (anticlockwise || sweep > 0)) return std::copysign(round, sweep);
    if (anticlockwise) return sweep > 0 ? sweep - round : sweep;
    // fmod keeps the sign, so a turn is added: from 0 to -5π/2 it leaves -π/2, which becomes 3π/2.
    return sweep > 0 ? sweep : round + std::fmod(sweep, round);
}

}  // namespace qjs

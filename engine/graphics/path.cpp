/*
 * Builds polygons, boxes, rounded boxes and arcs out of the primitives that a back end supplies,
 * such as move_to, line_to, arc and close. The helpers keep no state of their own: they append to
 * the path, and some ask is_empty or current_point where it stands. So the order of calls matters,
 * as a line or an arc goes on from where the last piece ended.
 */
#include "graphics/path.h"

#include <numbers>

namespace gool {

namespace {

constexpr float pi = std::numbers::pi_v<float>;

float length_of(pointf v) { return std::hypot(v.x, v.y); }

}  // namespace

corner_radii corner_radii::fitted(float width, float height) const {
    // The tightest side sets one factor for all radii, so the corners keep their shape: 80 and 80
    // along a top 100 wide give 0.625 and come out as 50 each. It starts at 1, so radii never
    // grow.
    float factor = 1;
    auto fit = [&factor](float room, float sum) {
        // A side without radii sets no limit, and would divide by zero.
        if (sum != 0) factor = std::min(factor, room / sum);
    };
    fit(width, top_left.x + top_right.x);
    fit(width, bottom_right.x + bottom_left.x);
    fit(height, top_left.y + bottom_left.y);
    fit(height, top_right.y + bottom_right.y);
    if (factor >= 1) return *this;
    auto scaled = [factor](pointf r) { return pointf{r.x * factor, r.y * factor}; };
    return {scaled(top_left), scaled(top_right), scaled(bottom_right), scaled(bottom_left)};
}

bool path::query_interface(std::string_view name, void** out) {
    if (name == "gool.path" || name == "path.gool") {
        if (out) *out = this;
        return true;
    }
    if (name != interface_name) return false;
    // The second base lies at another address than the path itself, so the pointer is cast before
    // it becomes a void pointer.
    if (out) *out = static_cast<script_expando_interface*>(this);
    return true;
}

int path::stroke_contains(float, float, float) const { return 255; }

// A relative line moves by 0 along the other axis; an absolute one has to repeat the present
// coordinate.
void path::horizontal_line_to(float x, bool relative) { line_to(x, relative ? 0 : current_point().y, relative); }
void path::vertical_line_to(float y, bool relative) { line_to(relative ? 0 : current_point().x, y, relative); }

void path::add_polygon(tool::slice<pointf> points, bool even_odd) {
    set_fill_rule(even_odd);
    if (points.is_empty()) return;
    start_figure(points[0].x, points[0].y);
    for (pointf p : points.skip(1)) line_to(p.x, p.y);
    close();
}

void path::add_polygon_with_hole(tool::slice<pointf> outer, tool::slice<pointf> inner) {
    if (outer.is_empty()) return;
    // By the even-odd rule the inner contour is a hole whichever way its points run.
    add_polygon(outer, true);
    if (inner.is_empty()) return;
    move_to(inner[0].x, inner[0].y);
    for (pointf p : inner.skip(1)) line_to(p.x, p.y);
    close();
}

void path::add_rect(const rectf& r) {
    start_figure(r.left, r.top);
    line_to(r.right, r.top);
    line_to(r.right, r.bottom);
    line_to(r.left, r.bottom);
    close();
}

void path::add_rounded_rect(const rectf& r, const corner_radii& radii) {
    // The radii are taken as they come; ones too large for the box have to go through fitted
    // first.
    auto [tl, tr, br, bl] = radii;
    auto corner = [this](float x, float y, pointf radius) { arc_to(x, y, radius.x, radius.y, 0, false, false); };
    move_to(r.left, r.top + tl.y);
    line_to(r.left, r.bottom - bl.y);
    corner(r.left + bl.x, r.bottom, bl);
    line_to(r.right - br.x, r.bottom);
    corner(r.right, r.bottom - br.y, br);
    line_to(r.right, r.top + tr.y);
    corner(r.right - tr.x, r.top, tr);
    line_to(r.left + tl.x, r.top);
    corner(r.left, r.top + tl.y, tl);
    close();
}

void path::add_arc_by_quarters(float start, float cx, float cy, float rx, float ry, float sweep) {
    bool is_point = rx < 1e-5f || ry < 1e-5f;
    pointf first = is_point ? pointf{cx, cy} : pointf{cx + std::cos(start) * rx, cy + std::sin(start) * ry};
    if (is_empty())
        move_to(first.x, first.y);
    else
        line_to(first.x, first.y);
    if (is_point) return;

    // The step has the sign of the sweep, so turns is never negative: a sweep of 200 degrees makes
    // two quarters and a rest of 20.
    float quarter = sweep < 0 ? -pi / 2 : pi / 2;
    float turns = std::trunc(sweep / quarter);
    float rest = sweep - turns * quarter;
    // Four quarters fill the ellipse. The limit comes before the conversion, so a huge sweep still
    // fits an int.
    for (int i = int(std::min(turns, 4.0f)); i > 0; --i, start += quarter) arc(cx, cy, rx, ry, start, quarter);
    arc(cx, cy, rx, ry, start, rest);
}

void path::arc_to_tangent(float x1, float y1, float x2, float y2, float radius) {
    if (is_empty()) start_figure(0, 0);
    const pointf corner{x1, y1};
    pointf back = current_point() - corner, ahead = pointf{x2, y2} - corner;
    float back_length = length_of(back), ahead_length = length_of(ahead);
    // Without two directions there is no angle to round, and dividing by a length of 0 must not
    // happen below.
    if (back_length == 0 || ahead_length == 0 || radius == 0) return line_to(x1, y1);
    back = {back.x / back_length, back.y / back_length};
    ahead = {ahead.x / ahead_length, ahead.y / ahead_length};

    // Angles this flat or this sharp have no tangent points within the range of a float.
    constexpr float straight = 1 - 1e-6f;
    float cosine = back.x * ahead.x + back.y * ahead.y;
    if (cosine <= -straight) return line_to(x1, y1);
    if (cosine >= straight) {
        constexpr float far_away = 65535;
        pointf from = current_point();
        return line_to(from.x + back.x * far_away, from.y + back.y * far_away);
    }

    float half_angle = std::acos(cosine) / 2;
    // From (0, 0) round (100, 0) towards (100, 100) with radius 10, half the angle is 45 degrees:
    // the arc touches the lines at (90, 0) and (100, 10), and its centre is (90, 10).
    float distance = radius / std::tan(half_angle);
    pointf first{x1 + back.x * distance, y1 + back.y * distance};
    pointf last{x1 + ahead.x * distance, y1 + ahead.y * distance};
    pointf middle{back.x + ahead.x, back.y + ahead.y};
    float to_center = radius / std::sin(half_angle) / length_of(middle);
    pointf center{x1 + middle.x * to_center, y1 + middle.y * to_center};

    float start = std::atan2(first.y - center.y, first.x - center.x);
    // Brings the difference within half a turn either way, so the arc takes the short side: from
    // 170 to -170 degrees it is 20, not -340.
    float sweep = std::remainder(std::atan2(last.y - center.y, last.x - center.x) - start, 2 * pi);
    line_to(first.x, first.y);
    arc(center.x, center.y, radius, radius, start, sweep);
}

}  // namespace gool

#include "graphics/path.h"

#include <cmath>
#include <numbers>

namespace gool {

namespace {

constexpr float pi = std::numbers::pi_v<float>;

}  // namespace

corner_radii corner_radii::fitted(float width, float height) const {
    float factor = 1;
    auto fit = [&](float side, float sum) {
        if (sum > side && sum > 0) factor = std::min(factor, side / sum);
    };
    fit(width, top_left.x + top_right.x);
    fit(width, bottom_left.x + bottom_right.x);
    fit(height, top_left.y + bottom_left.y);
    fit(height, top_right.y + bottom_right.y);
    auto scaled = [factor](pointf r) { return pointf{r.x * factor, r.y * factor}; };
    return {scaled(top_left), scaled(top_right), scaled(bottom_right), scaled(bottom_left)};
}

bool path::query_interface(std::string_view name, void** out) {
    if (name != "path.gool") return resource::query_interface(name, out);
    if (out) *out = this;
    return true;
}

int path::stroke_contains(float, float, float) const { return 255; }

// The elliptical arc of SVG, by way of its centre.
void path::arc_to(float x, float y, float rx, float ry, float rotation, bool large, bool clockwise, bool relative) {
    pointf from = current_point();
    if (relative) x += from.x, y += from.y;
    rx = std::abs(rx), ry = std::abs(ry);
    if (rx == 0 || ry == 0 || (from.x == x && from.y == y)) return line_to(x, y);
    float sine = std::sin(rotation), cosine = std::cos(rotation);
    float dx = (from.x - x) / 2, dy = (from.y - y) / 2;
    float px = cosine * dx + sine * dy, py = -sine * dx + cosine * dy;
    float excess = px * px / (rx * rx) + py * py / (ry * ry);
    if (excess > 1) rx *= std::sqrt(excess), ry *= std::sqrt(excess);
    float numerator = rx * rx * ry * ry - rx * rx * py * py - ry * ry * px * px;
    float k =
        std::sqrt(std::max(0.0f, numerator / (rx * rx * py * py + ry * ry * px * px))) * (large == clockwise ? -1 : 1);
    float cx = k * rx * py / ry, cy = -k * ry * px / rx;
    float center_x = cosine * cx - sine * cy + (from.x + x) / 2, center_y = sine * cx + cosine * cy + (from.y + y) / 2;
    float start = std::atan2((py - cy) / ry, (px - cx) / rx), end = std::atan2((-py - cy) / ry, (-px - cx) / rx);
    float sweep = end - start;
    if (clockwise && sweep < 0) sweep += 2 * pi;
    if (!clockwise && sweep > 0) sweep -= 2 * pi;

    int parts = std::max(1, int(std::ceil(std::abs(sweep) / (pi / 2) - 0.001f)));
    float step = sweep / float(parts), handle = 4.0f / 3 * std::tan(step / 4);
    for (int i = 0; i < parts; ++i) {
        float a = start + step * float(i), b = a + step;
        auto place = [&](float u, float v) {
            return pointf{center_x + cosine * rx * u - sine * ry * v, center_y + sine * rx * u + cosine * ry * v};
        };
        pointf c1 = place(std::cos(a) - handle * std::sin(a), std::sin(a) + handle * std::cos(a));
        pointf c2 = place(std::cos(b) + handle * std::sin(b), std::sin(b) - handle * std::cos(b));
        pointf to = i + 1 == parts ? pointf{x, y} : place(std::cos(b), std::sin(b));
        bezier_to(to.x, to.y, c1.x, c1.y, c2.x, c2.y);
    }
}

void path::horizontal_line_to(float x, bool relative) {
    pointf at = current_point();
    line_to(relative ? at.x + x : x, at.y);
}
void path::vertical_line_to(float y, bool relative) {
    pointf at = current_point();
    line_to(at.x, relative ? at.y + y : y);
}

void path::add_polygon(tool::slice<pointf> points, bool even_odd) {
    if (points.is_empty()) return;
    set_fill_rule(even_odd);
    move_to(points[0].x, points[0].y);
    for (const pointf& p : points.skip(1)) line_to(p.x, p.y);
    close();
}

void path::add_polygon_with_hole(tool::slice<pointf> outer, tool::slice<pointf> inner) {
    add_polygon(outer, true);
    add_polygon(inner, true);
}

void path::add_rect(const rectf& r) {
    const pointf corners[] = {{r.left, r.top}, {r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom}};
    move_to(corners[0].x, corners[0].y);
    for (int i = 1; i < 4; ++i) line_to(corners[i].x, corners[i].y);
    close();
}

void path::add_rounded_rect(const rectf& r, const corner_radii& radii) {
    corner_radii c = radii.fitted(r.width(), r.height());
    if (c.is_zero()) return add_rect(r);
    // How far the controls of a quarter of a circle lie from its corner.
    constexpr float k = 1 - 0.5522848f;
    move_to(r.left, r.top + c.top_left.y);
    line_to(r.left, r.bottom - c.bottom_left.y);
    bezier_to(r.left + c.bottom_left.x, r.bottom, r.left, r.bottom - k * c.bottom_left.y, r.left + k * c.bottom_left.x,
              r.bottom);
    line_to(r.right - c.bottom_right.x, r.bottom);
    bezier_to(r.right, r.bottom - c.bottom_right.y, r.right - k * c.bottom_right.x, r.bottom, r.right,
              r.bottom - k * c.bottom_right.y);
    line_to(r.right, r.top + c.top_right.y);
    bezier_to(r.right - c.top_right.x, r.top, r.right, r.top + k * c.top_right.y, r.right - k * c.top_right.x, r.top);
    line_to(r.left + c.top_left.x, r.top);
    bezier_to(r.left, r.top + c.top_left.y, r.left + k * c.top_left.x, r.top, r.left, r.top + k * c.top_left.y);
    close();
}

void path::add_arc_by_quarters(float start, float cx, float cy, float rx, float ry, float sweep) {
    sweep = std::clamp(sweep, -2 * pi, 2 * pi);
    start_figure(cx + rx * std::cos(start), cy + ry * std::sin(start));
    while (std::abs(sweep) > 1e-4f) {
        float part = std::clamp(sweep, -pi / 2, pi / 2);
        arc(cx, cy, rx, ry, start, part);
        start += part;
        sweep -= part;
    }
}

void path::arc_to_tangent(float x1, float y1, float x2, float y2, float radius) {
    pointf from = current_point();
    float ax = from.x - x1, ay = from.y - y1, bx = x2 - x1, by = y2 - y1;
    float la = std::hypot(ax, ay), lb = std::hypot(bx, by), cross = ax * by - ay * bx;
    if (la == 0 || lb == 0 || radius <= 0 || std::abs(cross) < 1e-6f) return line_to(x1, y1);
    float half = std::acos(std::clamp((ax * bx + ay * by) / (la * lb), -1.0f, 1.0f)) / 2,
          distance = radius / std::tan(half);
    pointf start{x1 + ax / la * distance, y1 + ay / la * distance},
        end{x1 + bx / lb * distance, y1 + by / lb * distance};
    line_to(start.x, start.y);
    arc_to(end.x, end.y, radius, radius, 0, false, cross < 0);
}

}  // namespace gool

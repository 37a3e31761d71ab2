/*
 * Turns a path into an X region and gives it to a window as its outline. Curves are halved until
 * they are flat enough to pass for lines, and each contour becomes a polygon that is combined with
 * the region so far. apply_shape() sets the result on the server, or takes the shape away when the
 * path is empty.
 */
#include "platform/x11/shapes.h"

#include "graphics/path.h"
#include "platform/x11/windows.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace x11 {
namespace {

using gool::pointf;

constexpr float tolerance = 0.5f;  // pixels

pointf middle(pointf a, pointf b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2}; }

// How far a point lies off the line between two others, times the length of that.
float deviation(pointf a, pointf b, pointf p) {
    return std::abs((b.y - a.y) * (p.x - b.x) - (b.x - a.x) * (p.y - b.y));
}

// Far out, coordinates are too coarse for the tolerance: there the levels come to an end.
void add_curve(std::vector<pointf>& polygon, pointf a, pointf b, pointf c, pointf d, int levels = 10) {
    const pointf ab = middle(a, b), bc = middle(b, c), cd = middle(c, d), abc = middle(ab, bc), bcd = middle(bc, cd),
                 half = middle(abc, bcd);
    const float length = std::hypot(d.x - a.x, d.y - a.y);
    // deviation() is already multiplied by the length, so the tolerance is too, which saves a
    // division. From (0, 0) to (10, 0) with a control point at (5, 2), 20 is more than 0.5 * 10,
    // and the curve is split.
    if (levels && length > 1 && std::max(deviation(a, d, b), deviation(a, d, c)) > tolerance * length) {
        add_curve(polygon, a, ab, abc, half, levels - 1);
        add_curve(polygon, half, bcd, cd, d, levels - 1);
    } else {
        // Only the end is added, as the start is already there.
        polygon.push_back(d);
    }
}

// Contours lie within each other by turns: what two of them hold is a hole.
void add_contour(Region region, std::vector<pointf>& polygon) {
    std::vector<XPoint> points;
    auto place = [](float n) { return short(std::clamp(n, float(SHRT_MIN), float(SHRT_MAX))); };  // all that X knows
    for (pointf p : polygon) points.push_back({place(std::round(p.x)), place(std::round(p.y))});
    polygon.clear();
    if (points.size() < 3) return;
    Region contour = x().XPolygonRegion(points.data(), int(points.size()), EvenOddRule);
    x().XXorRegion(region, contour, region);
    x().XDestroyRegion(contour);
}

}  // namespace

Region path_to_region(const gool::path& path) {
    using kind = gool::path::segment_kind;
    if (path.is_empty()) return nullptr;
    Region region = x().XCreateRegion();
    std::vector<pointf> polygon;
    for (const gool::path::segment& s : path.segments()) {
        const pointf from = polygon.empty() ? pointf() : polygon.back();
        const pointf* p = s.points;
        switch (s.kind) {
            case kind::move:
                add_contour(region, polygon);
                polygon.push_back(p[0]);
                break;
            case kind::line: polygon.push_back(p[0]); break;
            case kind::quadratic: {
                // A quadratic curve is a cubic one whose control points lie two thirds of the way
                // from each end to its own: from 0 toward 30, that is 20.
                auto toward = [&p](pointf end) {
                    return pointf{end.x + (p[0].x - end.x) * 2 / 3, end.y + (p[0].y - end.y) * 2 / 3};
                };
                add_curve(polygon, from, toward(from), toward(p[1]), p[1]);
                break;
            }
            case kind::cubic: add_curve(polygon, from, p[0], p[1], p[2]); break;
            case kind::close: add_contour(region, polygon); break;
        }
    }
    // The last contour may not have been closed; after a close the polygon is empty, and this adds
    // nothing.
    add_contour(region, polygon);
    return region;
}

void window::apply_shape(const gool::path& path) {
    if (!connection_.can_shape()) return;
    if (Region region = path_to_region(path)) {
        x().XShapeCombineRegion(server(), id_, ShapeBounding, 0, 0, region, ShapeSet);
        x().XDestroyRegion(region);
    } else {
        // No mask at all gives the window back its rectangle.
        x().XShapeCombineMask(server(), id_, ShapeBounding, 0, 0, none, ShapeSet);
    }
}

}  // namespace x11

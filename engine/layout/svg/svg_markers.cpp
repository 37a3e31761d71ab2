/*
 * Paints marker elements at the corners of paths, lines, polylines and polygons. paint_markers()
 * finds the markers that the style names, has corners_of() break the outline into points with
 * directions, and calls paint_marker() for each point in order. That one turns the directions into
 * an angle and sets up the plane in which the marker's children are painted. Markers may contain
 * lines with markers, so the nesting is limited.
 */
#include "layout/svg/svg_markers.h"

#include "dom/document.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "graphics/fit_transform.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_root.h"
#include "style/computed_style.h"
#include "style/style_codes.h"

#include <numbers>

namespace html::svg {

namespace {

constexpr float pi = std::numbers::pi_v<float>;

// A corner of a path, and where the line comes from and leads to; without a direction at its ends.
struct corner {
    // The directions aren't normalised, as only their angle is used. A zero vector means that
    // there is none.
    gool::pointf at, from, to;
};

// Each segment adds the corner where it ends and fills in how the line leaves the corner before.
// For (0, 0), (10, 0), (10, 10) the middle corner gets from = (10, 0) and to = (0, 10).
tool::array<corner> corners_of(const gool::path& path) {
    using kind = gool::path::segment_kind;
    tool::array<corner> corners;
    gool::pointf start, now;
    auto direction = [](gool::pointf a, gool::pointf b) { return b - a; };
    auto go = [&](gool::pointf leaving, gool::pointf arriving, gool::pointf end) {
        // A move has no leaving direction, so it doesn't come through here, and the last corner of
        // the figure before it keeps an empty "to".
        if (!corners.is_empty()) corners.back().to = leaving;
        corners.push({end, arriving, {}});
        now = end;
    };
    for (const gool::path::segment& s : path.segments()) {
        const gool::pointf* p = s.points;
        switch (s.kind) {
            case kind::move:
                start = now = p[0];
                corners.push({now, {}, {}});
                break;
            case kind::line: go(direction(now, p[0]), direction(now, p[0]), p[0]); break;
            case kind::quadratic: go(direction(now, p[0]), direction(p[0], p[1]), p[1]); break;
            case kind::cubic:
                // A control point that lies on its end of the curve gives no direction, so the
                // other control point is used.
                go(p[0] == now ? direction(now, p[1]) : direction(now, p[0]),
                   p[1] == p[2] ? direction(p[0], p[2]) : direction(p[1], p[2]), p[2]);
                break;
            case kind::close:
                // Closing adds a corner only if a line is really needed to get back to the start.
                if (!(now == start)) go(direction(now, start), direction(now, start), start);
                break;
        }
    }
    return corners;
}

// Half-way between the directions before and behind the corner.
float angle_at(const corner& c) {
    // At the end of a line just one direction is known, and it is taken as it is. Without any, the
    // angle is 0.
    const bool has_from = !(c.from == gool::pointf()), has_to = !(c.to == gool::pointf());
    const float in = std::atan2(c.from.y, c.from.x), out = std::atan2(c.to.y, c.to.x);
    if (!has_from || !has_to) return has_to ? out : has_from ? in : 0;
    // Brought into half a turn either way, so that the middle lies on the shorter side. Coming in
    // at 170 degrees and leaving at -170 gives -340, then 20, and so 180; without this it would be
    // 0.
    float turn = out - in;
    while (turn > pi) turn -= 2 * pi;
    while (turn < -pi) turn += 2 * pi;
    return in + turn / 2;
}

// Null for an empty id, for one that isn't found, and for an element of another kind;
// paint_markers() skips that marker then.
element* find_marker(const element& shape, const tool::string& id) {
    static const int marker = tag::id_of_name("marker");
    const document* page = id.is_empty() ? nullptr : shape.get_document();
    element* found = page ? page->find_by_id(tool::utf8::to_wide_string(id), &shape) : nullptr;
    return found && found->tag == marker ? found : nullptr;
}

void paint_marker(view& v, element& marker, const corner& c, bool is_first, float stroke_width, gool::graphics& g) {
    static const int ref_x = attr::id_of_name("refx"), ref_y = attr::id_of_name("refy"),
                     marker_width = attr::id_of_name("markerwidth"), marker_height = attr::id_of_name("markerheight"),
                     marker_units = attr::id_of_name("markerunits"), orient = attr::id_of_name("orient");
    element* root = find_svg_root(marker);
    if (!root) return;
    marker.ensure_layout(v);
    constexpr float usual_size = 3;
    // Percentages in the marker's attributes are shares of the view box of the drawing that holds
    // the marker, not of the marker's own.
    const attribute_lengths lengths(v, marker, marker.attributes(), svg_root_of(v, *root).view_box.size());
    const gool::sizef size{marker.has_attribute(marker_width) ? lengths.x(marker_width) : usual_size,
                           marker.has_attribute(marker_height) ? lengths.y(marker_height) : usual_size};
    if (size.width <= 0 || size.height <= 0) return;

    const tool::wchars turn = marker.get_attribute(orient);
    float angle = 0;
    if (turn.starts_with(u"auto")) {
        // Only the first corner is reversed, so one arrowhead can point outwards at both ends of a
        // line.
        angle = angle_at(c) + (is_first && turn == u"auto-start-reverse" ? pi : 0);
    } else {
        double degrees = 0;
        tool::wchars rest = turn;
        tool::parse_double(rest, degrees);
        angle = float(degrees) * pi / 180;
    }
    const bool in_user_space = marker.get_attribute(marker_units).to_slice().equals_ignore_case(u"userspaceonuse");
    // By default the marker grows with the line: 3 units wide on a stroke of 2 is 6 wide in the
    // plane of the shape.
    const float scale = in_user_space ? 1 : stroke_width;

    const gool::rectf shown = read_view_box(marker.get_attribute(attr::viewbox));
    const gool::affine_t content =
        gool::geom::fit_transform(read_aspect_mode(marker), shown, gool::rectf::at({}, size));
    // The reference point is given in the units of the content, but the shift below happens in
    // those of the marker's size. With a view box of 10 by 10 in a size of 3 by 3, (5, 5) becomes
    // (1.5, 1.5).
    const gool::pointf reference = content.map({lengths.x(ref_x), lengths.y(ref_y)});
    gool::state_guard state(g);
    // The steps act on the content in reverse: it is fitted to the marker's size, shifted so that
    // the reference point lies at the origin, scaled, turned, and put on the corner. Changing
    // their order moves the marker off its corner.
    g.translate(c.at.x, c.at.y);
    g.rotate(angle);
    g.scale(scale, scale);
    g.translate(-reference.x, -reference.y);
    // The clip has to come before the content transform, as it is measured in the marker's size
    // and not in its view box. An overflow that isn't set counts as hidden.
    if (marker.used_style(v).overflow_x.or_default(overflow::hidden) != overflow::visible)
        g.clip_rect(gool::rectf::at({}, size));
    g.multiply_transform(content);
    paint_children(v, marker, g);
}

}  // namespace

void paint_markers(view& v, element& shape, const svg_element_data& data, gool::graphics& g) {
    const svg_paint_style& paint = *shape.used_style().svg;
    if (paint.marker_start.is_empty() && paint.marker_mid.is_empty() && paint.marker_end.is_empty()) return;
    const int tag = shape.tag;
    if (tag != tag::path && tag != tag::line && tag != tag::polyline && tag != tag::polygon) return;
    static thread_local int depth = 0;  // lines in markers may have some
    constexpr int deepest = 4;
    if (depth == deepest) return;
    tool::auto_state deeper(depth, depth + 1);

    element *start = find_marker(shape, paint.marker_start), *mid = find_marker(shape, paint.marker_mid),
            *end = find_marker(shape, paint.marker_end);
    if (!start && !mid && !end) return;
    // The outline is used without a check, so the data of these four kinds of elements has to have
    // one.
    const tool::array<corner> corners = corners_of(*data.outline);
    for (int i = 0; i < corners.size(); ++i) {
        // A path with a single corner is first and last at once: it gets the start and the end
        // marker, but none for the middle.
        const bool is_first = i == 0, is_last = i == corners.size() - 1;
        auto paint_one = [&](element* marker) {
            if (marker) paint_marker(v, *marker, corners[i], is_first, data.stroke_width, g);
        };
        if (is_first) paint_one(start);
        if (!is_first && !is_last) paint_one(mid);
        if (is_last) paint_one(end);
    }
}

}  // namespace html::svg

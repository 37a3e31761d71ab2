// Drawing that is made of simpler drawing: the same for every back end.
#include "graphics/drawing_interface.h"

#include <array>
#include <numbers>

namespace gool {

namespace {

// The margins that fit: those on the left and at the top come first.
insets fitted_margins(insets m, gool::size size) {
    // Margins of 8 and 6 in an extent of 10 become 8 and 2, which leaves nothing for the middle.
    auto fit = [](int& first, int& last, int extent) {
        if (extent >= first + last) return;
        first = std::clamp(first, 0, extent);
        last = extent - first;
    };
    // The extent must not be negative, since clamp needs its lower bound to be no greater than its
    // upper one.
    fit(m.left, m.right, std::max(size.width, 0));
    fit(m.top, m.bottom, std::max(size.height, 0));
    return m;
}

// Row by row, from the top-left corner to the bottom-right one; the centre is number 4.
std::array<rect, 9> cut_in_nine(const rect& r, const insets& margins) {
    // Fitted to this rectangle alone, so source and target may end up with different margins.
    insets m = fitted_margins(margins, r.size());
    const int x[] = {r.left, r.left + m.left, r.right - m.right, r.right};
    const int y[] = {r.top, r.top + m.top, r.bottom - m.bottom, r.bottom};
    std::array<rect, 9> parts;
    // The column is i % 3 and the row i / 3: part 5 is column 2 of row 1, the middle of the right
    // edge.
    for (int i = 0; i < 9; ++i) parts[size_t(i)] = {x[i % 3], y[i / 3], x[i % 3 + 1], y[i / 3 + 1]};
    return parts;
}

}  // namespace

void graphics::rounded_rectangle(const rectf& r, const corner_radii& radii, paint_mode mode) {
    tool::handle<path> p = create_path();
    p->add_rounded_rect(r, radii.fitted(r.width(), r.height()));
    draw_path(*p, mode);
}

void graphics::arc(float cx, float cy, float rx, float ry, float start, float sweep, paint_mode mode) {
    tool::handle<path> p = create_path();
    p->add_arc_by_quarters(start, cx, cy, rx, ry, sweep);
    draw_path(*p, mode);
}

// Corners alternate between the two radii, beginning with r2 at the start angle. Five rays give
// ten corners, 36 degrees apart. With no rays the loop doesn't run, so nothing is divided by zero
// or drawn.
void graphics::star(pointf center, pointf r1, pointf r2, float start, int rays, paint_mode mode) {
    tool::array<pointf> points;
    for (int i = 0; i < 2 * rays; ++i) {
        pointf r = i % 2 ? r1 : r2;
        float angle = start + float(i) * std::numbers::pi_v<float> / float(rays);
        points.push({center.x + std::cos(angle) * r.x, center.y + std::sin(angle) * r.y});
    }
    if (!points.is_empty()) polygon(points, mode);
}

void graphics::line_with_end_markers(pointf from, pointf to, marker_shape start, marker_shape end) {
    bool has_markers = start.kind != line_marker::none || end.kind != line_marker::none;
    // Without a length there is no direction for the markers, and the division below would be by
    // zero.
    if (!has_markers || from == to) return line(from.x, from.y, to.x, to.y);

    float length = std::hypot(to.x - from.x, to.y - from.y);
    pointf ahead{(to.x - from.x) / length, (to.y - from.y) / length};
    // Draws the marker on a tip of the line; answers where the line itself ends.
    auto draw_marker = [this](pointf tip, pointf inwards, const marker_shape& m) -> pointf {
        if (m.kind == line_marker::none) return tip;
        if (m.kind == line_marker::circle) {
            ellipse(tip.x, tip.y, m.width, m.length, paint_mode::both);
            return {tip.x + inwards.x * m.length / 2, tip.y + inwards.y * m.length / 2};
        }
        // With the tip at (10, 0), inwards (-1, 0), length 4 and width 2, the base is (6, 0) and
        // the corners are (6, -2) and (6, 2). The triangle is only stroked, so the line has to end
        // at its base or it would show inside.
        pointf base{tip.x + inwards.x * m.length, tip.y + inwards.y * m.length};
        pointf side{-inwards.y * m.width, inwards.x * m.width};
        polygon({{tip, base + side, base - side}}, paint_mode::stroke);
        return base;
    };
    // Inwards is against the line's direction at its end and along it at its start.
    pointf last = draw_marker(to, pointf{} - ahead, end);
    pointf first = draw_marker(from, ahead, start);
    line(first.x, first.y, last.x, last.y);
}

void graphics::draw_image(image& i, pointf at, int opacity) {
    // The natural size decides how large it is drawn; the overload below takes the source from
    // get_size, so the two may differ and the image is scaled.
    gool::size size = i.get_natural_size();
    draw_image(i, {at.x, at.y, at.x + float(size.width), at.y + float(size.height)}, opacity);
}
void graphics::draw_image(image& i, const rectf& to, int opacity) {
    draw_image(i, to, rect::at({}, i.get_size()), opacity);
}
void graphics::draw_image(image& i, const rectf& to, const rect& from, int opacity) {
    i.draw(*this, to, from, opacity);
}

void graphics::tile_image(image& i, const rect& to, const rect& from, point offset, gool::size tile) {
    if (tile.width <= 0 || tile.height <= 0) tile = from.size();
    // Steps of zero would divide by zero below and never end the loops.
    if (tile.width <= 0 || tile.height <= 0) return;
    // Also narrows clip_box, which bounds the loops below.
    clip_guard clip(*this, to);
    // Only those that are seen: the background of a long page may have millions.
    auto first = [](int start, int offset, int step, int seen) {
        // A positive offset is brought back to a tile that begins before the start; then whole
        // tiles are skipped, which keeps the grid. With start 0, offset 30 and step 20 the first
        // tile is at -10; if 95 is the first pixel seen, drawing begins at 90.
        const int at = start + (offset > 0 ? offset % step - step : offset);
        return seen > at ? at + (seen - at) / step * step : at;
    };
    const int left = first(to.left, offset.x, tile.width, clip_box.left);
    for (int y = first(to.top, offset.y, tile.height, clip_box.top); y < clip_box.bottom; y += tile.height) {
        for (int x = left; x < clip_box.right; x += tile.width) draw_image(i, rect::at({x, y}, tile).to_rectf(), from);
    }
}

void graphics::draw_image_expanded(image& i, const rect& to, const image_expansion& expansion, rect from) {
    if (from.is_empty()) from = rect::at({}, i.get_size());
    std::array<rect, 9> sources = cut_in_nine(from, expansion.margins), targets = cut_in_nine(to, expansion.margins);
    auto draw_part = [&](size_t part, image_expansion::mode mode, insets overlap) {
        rect source = sources[part], target = targets[part];
        if (source.is_empty() || target.is_empty()) return;
        if (needs_seam_overlap()) target = target.inflated(overlap);
        if (mode == image_expansion::mode::stretch) return draw_image(i, target.to_rectf(), source);
        // Edges whose pattern is longer than they are show its middle.
        point offset;
        if (part != 4) {
            // A source 30 wide in a target 10 wide gets the offset -10 and shows its pixels 10 to
            // 20. Where the target is longer, the offset is 0 and the pattern starts at the edge's
            // beginning.
            offset = {std::min(0, (target.width() - source.width()) / 2),
                      std::min(0, (target.height() - source.height()) / 2)};
            (part == 1 || part == 7 ? offset.y : offset.x) = 0;
        }
        tile_image(i, target, source, offset, source.size());
    };
    constexpr auto stretch = image_expansion::mode::stretch;
    // The centre comes first, then the edges, then the corners, so that where parts are enlarged
    // to hide seams, the later ones cover the overlap.
    draw_part(4, expansion.center, {1, 1, 1, 1});
    draw_part(1, expansion.horizontal, {1, 0, 1, 0});
    draw_part(3, expansion.vertical, {0, 1, 0, 1});
    draw_part(5, expansion.vertical, {0, 1, 0, 1});
    draw_part(7, expansion.horizontal, {1, 0, 1, 0});
    // Source and target corners have the same size unless the margins had to be fitted, so
    // stretching usually changes nothing.
    for (size_t corner : {0, 2, 6, 8}) draw_part(corner, stretch, {});
}

}  // namespace gool

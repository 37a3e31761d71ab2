/*
 * Paints one box shadow straight onto the target and limits the work to what lies in the clip box.
 * The outline is drawn into a reduced alpha picture, blurred, turned into colors through a table
 * and stretched back over the target. Early returns skip this when nothing of the shadow can show.
 * The picture extends past the seen part by the blur's reach, so the blur finds true values at the
 * seen edges. Outer and inset shadows take the same route and differ in the clip and in inverted
 * coverage.
 */
#include "layout/paint/large_shadows.h"

#include "layout/paint/box_shadows.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/shadow_blur.h"
#include "platform/application.h"

#include <algorithm>
#include <vector>

namespace html {

namespace {

// Enough for a soft edge to look even.
constexpr int pixels_of_edge = 32;
// Somebody may see a very large shadow from far away.
constexpr int64_t most_pixels = 4 << 20;

// Whether a shape without hollows hides all of an area.
bool hides(const gool::path& shape, const gool::rect& area) {
    const gool::rectf a = area.to_rectf();
    return shape.fill_contains(a.left, a.top) && shape.fill_contains(a.right, a.top) &&
           shape.fill_contains(a.left, a.bottom) && shape.fill_contains(a.right, a.bottom);
}

struct window {
    gool::point at;
    gool::size size;  // in grains
    int grain;        // pixels of the target, for one of the picture
};

// The margin lets what is just out of sight blur into view, and the added 1 makes up for the
// rounded-down division. With a reach of 100 and 1000 by 500 pixels seen, the grain is 3 and the
// picture 403 by 236. While the picture is too large, the grain doubles.
window find_window(const gool::rect& seen, int reach) {
    for (int grain = std::max(1, reach / pixels_of_edge);; grain *= 2) {
        const gool::rect around = seen.inflated(reach + grain);
        const gool::size size{around.width() / grain + 1, around.height() / grain + 1};
        if (int64_t(size.width) * size.height <= most_pixels) return {around.origin(), size, grain};
    }
}

std::vector<uint8_t> coverage(const window& w, const gool::path& shape) {
    tool::handle<gool::bitmap> picture = new gool::bitmap(w.size, true);
    tool::handle<gool::graphics> g = application::instance().create_graphics_for_image(*picture, gool::color());
    const float scale = 1 / float(w.grain);
    g->scale(scale, scale);
    g->translate(float(-w.at.x), float(-w.at.y));
    g->fill_path(gool::argb::white, shape);
    g->flush();
    std::vector<uint8_t> values;
    values.reserve(size_t(w.size.width) * size_t(w.size.height));
    for (uint32_t pixel : picture->pixels()) values.push_back(uint8_t(pixel >> 24));
    return values;
}

}  // namespace

void paint_large_shadow(gool::graphics& g, const shadow_shape& shape, const gool::rect& box) {
    const int reach = std::max(shape.blur + shape.spread, 0);
    const gool::insets cut = shape.inset ? shape.borders : gool::insets();
    const gool::rect own = box.deflated(cut), cast = own.translated(shape.x, shape.y);
    const gool::corner_radii radii = inner_radii(shape.radii, cut);
    const gool::rect seen = g.clip_box.intersect(shape.inset ? own : cast.inflated(reach));
    if (seen.is_empty()) return;

    // An outer shadow stops at the box, an inset one at the borders.
    const gool::insets edge = shape.soft_edge();
    tool::handle<gool::path> shows = rounded_path(own.deflated(edge).to_rectf(), inner_radii(radii, edge));
    if (!shape.inset) {
        // Tested on the plain outline, since looking at corners proves nothing once the box is cut
        // out of the area.
        if (hides(*shows, seen)) return;
        shows = rounded_path(seen.to_rectf(), {})->combine(gool::path::boolean_operation::subtract, *shows);
    }
    const gool::insets inwards{reach, reach, reach, reach};
    if (shape.inset && hides(*rounded_path(cast.deflated(inwards).to_rectf(), inner_radii(radii, inwards)), seen))
        return;

    const window w = find_window(seen, reach);
    std::vector<uint8_t> values = coverage(w, *rounded_path(cast.to_rectf(), radii));
    if (shape.inset) {
        // An inset shadow is cast by what surrounds the shape, so coverage is inverted before the
        // blur.
        for (uint8_t& value : values) value = uint8_t(255 - value);
    }
    blur(values.data(), w.size, reach / w.grain, reach / w.grain);
    uint32_t colors[256];
    for (int value = 0; value < 256; ++value) colors[value] = shape.pixel(value);
    const tool::handle<gool::bitmap> picture = new gool::bitmap(w.size, true);
    std::transform(values.begin(), values.end(), picture->mutable_pixels(),
                   [&](uint8_t value) { return colors[value]; });

    const gool::state_guard state(g);
    g.clip_path(*shows);
    const gool::size size{w.size.width * w.grain, w.size.height * w.grain};
    g.draw_image(*picture, gool::rect::at(w.at, size).to_rectf());
}

}  // namespace html

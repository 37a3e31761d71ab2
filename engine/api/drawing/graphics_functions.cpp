// Drawing on what a callback lends: shapes, brushes, transformations, clips.
#include "api/drawing/drawing_objects.h"
#include "api/drawing/lent_graphics.h"
#include "graphics/opacity.h"
#include "layout/text/text_layout.h"

#include <cmath>

using namespace api;

namespace {

constexpr fenlow_value_result ok = FENLOW_VALUE_OK, bad_parameter = FENLOW_VALUE_BAD_PARAMETER,
                              nothing_done = FENLOW_VALUE_INCOMPATIBLE;

// All drawing calls go through here: a null name is a bad parameter, a name that isn't lent on
// this thread gives nothing_done without running `on`, and otherwise `on` gets the real target.
// The target is taken from the lent_graphics that was found, not from the host's pointer, so a
// pointer kept from an earlier callback isn't dereferenced. ok means that `on` has run, not that
// something became visible.
template <class Draw>
fenlow_value_result draw(const fenlow_graphics* name, Draw&& on) {
    if (!name) return bad_parameter;
    const lent_graphics* lent = lent_graphics::find(name);
    if (!lent) return nothing_done;
    on(lent->target);
    return ok;
}

// `pairs` must hold 2 * count floats, x before y: a count of 3 reads six floats and gives three
// points.
tool::array<gool::pointf> read_points(const float* pairs, uint32_t count) {
    tool::array<gool::pointf> points;
    for (uint32_t i = 0; i < count; ++i) points.push({pairs[2 * i], pairs[2 * i + 1]});
    return points;
}

// Adds the stops in the order of the array, with offsets passed on as they come, and returns the
// same gradient as a plain brush handle, ready for a stroke or fill setter.
template <class Brush>
tool::handle<gool::brush> with_stops(tool::handle<Brush> gradient, const fenlow_color_stop* stops, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) gradient->add_stop(stops[i].offset, own_color(stops[i].color).to_argb());
    return gradient;
}

}  // namespace

// Red lands in the lowest byte and alpha in the highest: (255, 128, 0, 255) gives 0xFF0080FF. Each
// part is cut to its low eight bits rather than clamped, so 256 counts as 0.
uint32_t RGBAImp(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha) {
    return (red & 255) | (green & 255) << 8 | (blue & 255) << 16 | (alpha & 255) << 24;
}

// Graphics come only from callbacks here; neither argument is read, and the out pointer stays
// unwritten.
fenlow_value_result GraphicsCreateImp(fenlow_image*, fenlow_graphics**) { return FENLOW_VALUE_UNSUPPORTED; }
fenlow_value_result GraphicsAddRefImp(fenlow_graphics* g) { return add_reference(g); }
fenlow_value_result GraphicsReleaseImp(fenlow_graphics* g) { return release_reference(g); }
fenlow_value_result GraphicsFlushImp(fenlow_graphics* g) {
    return draw(g, [](gool::graphics& g) { g.flush(); });
}
// Checks its pointers but leaves `out` unwritten, so a host must go by the result and not by what
// its variable holds.
fenlow_value_result GraphicsGetNativeDCImp(fenlow_graphics* g, uint32_t, void** out) {
    return g && out ? nothing_done : bad_parameter;
}

// ---- Shapes

fenlow_value_result GraphicsLineImp(fenlow_graphics* g, float x1, float y1, float x2, float y2) {
    return draw(g, [&](gool::graphics& g) { g.line(x1, y1, x2, y2); });
}
fenlow_value_result GraphicsRectangleImp(fenlow_graphics* g, float x1, float y1, float x2, float y2) {
    return draw(g, [&](gool::graphics& g) { g.rectangle({x1, y1, x2, y2}, gool::paint_mode::both); });
}
// `r` must point to eight floats, one pair of radii for each corner. They are read before the
// graphics are looked up, hence the null check up front.
fenlow_value_result GraphicsRoundedRectangleImp(fenlow_graphics* g, float x1, float y1, float x2, float y2,
                                                const float* r) {
    if (!r) return bad_parameter;
    const gool::corner_radii radii{{r[0], r[1]}, {r[2], r[3]}, {r[4], r[5]}, {r[6], r[7]}};
    return draw(g, [&](gool::graphics& g) { g.rounded_rectangle({x1, y1, x2, y2}, radii, gool::paint_mode::both); });
}
fenlow_value_result GraphicsEllipseImp(fenlow_graphics* g, float x, float y, float rx, float ry) {
    return draw(g, [&](gool::graphics& g) { g.ellipse(x, y, rx, ry, gool::paint_mode::both); });
}
fenlow_value_result GraphicsArcImp(fenlow_graphics* g, float x, float y, float rx, float ry, float start, float sweep) {
    return draw(g, [&](gool::graphics& g) { g.arc(x, y, rx, ry, start, sweep, gool::paint_mode::both); });
}
// The same radius serves both axes, so rays end on circles. The cap of 10,000 rays bounds the work
// and also keeps the unsigned count within int.
fenlow_value_result GraphicsStarImp(fenlow_graphics* g, float x, float y, float outer, float inner, float start,
                                    uint32_t rays) {
    return draw(g, [&](gool::graphics& g) {
        g.star({x, y}, {outer, outer}, {inner, inner}, start, int(std::min(rays, 10'000u)), gool::paint_mode::both);
    });
}
// Null points are fine with a count of zero: nothing is drawn then, but the graphics are still
// looked up, so a stale name gets its usual answer.
fenlow_value_result GraphicsPolygonImp(fenlow_graphics* g, const float* points, uint32_t count) {
    if (!points && count) return bad_parameter;
    return draw(g, [&](gool::graphics& g) {
        if (count) g.polygon(read_points(points, count), gool::paint_mode::both);
    });
}
// The first point starts the path and each later one adds a segment. The path isn't closed and is
// only stroked, which sets it apart from the polygon above.
fenlow_value_result GraphicsPolylineImp(fenlow_graphics* g, const float* points, uint32_t count) {
    if (!points && count) return bad_parameter;
    return draw(g, [&](gool::graphics& g) {
        const tool::handle<gool::path> line = g.create_path();
        for (uint32_t i = 0; i < count; ++i)
            i ? line->line_to(points[2 * i], points[2 * i + 1]) : line->move_to(points[0], points[1]);
        g.draw_path(*line, gool::paint_mode::stroke);
    });
}
fenlow_value_result GraphicsDrawPathImp(fenlow_graphics* g, fenlow_path* path, uint32_t mode) {
    if (!path) return bad_parameter;
    constexpr uint32_t fill = 1, stroke = 2;
    // Bit 1 asks for filling and bit 2 for stroking, so mode 3 does both. Higher bits are ignored:
    // mode 5 paints like mode 1.
    const int paint =
        (mode & fill ? int(gool::paint_mode::fill) : 0) | (mode & stroke ? int(gool::paint_mode::stroke) : 0);
    return draw(g, [&](gool::graphics& g) { g.draw_path(own(path), gool::paint_mode(paint)); });
}

// ---- Transformations

fenlow_value_result GraphicsRotateImp(fenlow_graphics* g, float radians, const float* x, const float* y) {
    // The pivot counts only when both coordinates are given; with just one of them, the rotation
    // uses the default point as if neither had been passed.
    return draw(g, [&](gool::graphics& g) { g.rotate(radians, x && y ? gool::pointf{*x, *y} : gool::pointf()); });
}
fenlow_value_result GraphicsTranslateImp(fenlow_graphics* g, float x, float y) {
    return draw(g, [&](gool::graphics& g) { g.translate(x, y); });
}
fenlow_value_result GraphicsScaleImp(fenlow_graphics* g, float x, float y) {
    return draw(g, [&](gool::graphics& g) { g.scale(x, y); });
}
fenlow_value_result GraphicsSkewImp(fenlow_graphics* g, float x, float y) {
    return draw(g, [&](gool::graphics& g) { g.skew(x, y); });
}
fenlow_value_result GraphicsTransformImp(fenlow_graphics* g, float m11, float m12, float m21, float m22, float dx,
                                         float dy) {
    return draw(g, [&](gool::graphics& g) { g.multiply_transform({m11, m12, m21, m22, dx, dy}); });
}
// With `y` null, `*x` is converted as a length; with both, they are converted together as a point.
// The results replace the input in place, and both inputs are read before either is overwritten.
// When the graphics aren't lent, the values stay as they were.
fenlow_value_result GraphicsWorldToScreenImp(fenlow_graphics* g, float* x, float* y) {
    if (!x) return bad_parameter;
    return draw(g, [&](gool::graphics& g) {
        if (!y) return void(*x = g.world_to_screen_length(*x));
        const gool::pointf at = g.world_to_screen({*x, *y});
        *x = at.x, *y = at.y;
    });
}
// The way back from GraphicsWorldToScreenImp, with the same convention: without `y`, `*x` is a
// length, not a position.
fenlow_value_result GraphicsScreenToWorldImp(fenlow_graphics* g, float* x, float* y) {
    if (!x) return bad_parameter;
    return draw(g, [&](gool::graphics& g) {
        if (!y) return void(*x = g.screen_to_world_length(*x));
        const gool::pointf at = g.screen_to_world({*x, *y});
        *x = at.x, *y = at.y;
    });
}

// ---- State and clips

fenlow_value_result GraphicsStateSaveImp(fenlow_graphics* g) {
    return draw(g, [](gool::graphics& g) { g.save_state(); });
}
// A host may not restore past the depth at which the graphics were lent, or it would undo the
// state of the engine's own painting. Lent at depth 3, a restore goes through at depth 4 and is
// refused at 3. An unknown or null name skips this check, and draw() gives the fitting error.
fenlow_value_result GraphicsStateRestoreImp(fenlow_graphics* g) {
    const lent_graphics* lent = lent_graphics::find(g);
    if (lent && !lent->has_own_state()) return nothing_done;
    return draw(g, [](gool::graphics& g) { g.restore_state(); });
}
// The clip is a layer, so it must be undone with GraphicsPopClipImp and not with a state restore.
// An opacity that converts to zero and a box without area are refused before anything is pushed;
// after such an error the host must not pop.
fenlow_value_result GraphicsPushClipBoxImp(fenlow_graphics* g, float x1, float y1, float x2, float y2, float opacity) {
    if (!gool::opacity_of(opacity) || x1 >= x2 || y1 >= y2) return bad_parameter;
    return draw(g, [&](gool::graphics& g) { g.push_layer({x1, y1, x2, y2}, gool::opacity_of(opacity)); });
}
// Pushes the same kind of layer as the box variant, bounded by a path, and needs the same matching
// pop.
fenlow_value_result GraphicsPushClipPathImp(fenlow_graphics* g, fenlow_path* path, float opacity) {
    if (!gool::opacity_of(opacity) || !path) return bad_parameter;
    return draw(g, [&](gool::graphics& g) { g.push_layer(own(path), gool::opacity_of(opacity)); });
}
// Pops only layers above the count at lending time, for the same reason as
// GraphicsStateRestoreImp: a surplus pop would take away a layer that belongs to the caller of the
// callback.
fenlow_value_result GraphicsPopClipImp(fenlow_graphics* g) {
    const lent_graphics* lent = lent_graphics::find(g);
    if (lent && !lent->has_own_layer()) return nothing_done;
    return draw(g, [](gool::graphics& g) { g.pop_layer(); });
}

// ---- Brushes

fenlow_value_result GraphicsLineWidthImp(fenlow_graphics* g, float width) {
    return draw(g, [&](gool::graphics& g) { g.set_stroke_width(width); });
}
// The range check comes before the cast, so a host's number can't become an enum value beyond
// `round`. An enumerator added after `round` would be refused until this check changes; the same
// goes for the caps below.
fenlow_value_result GraphicsLineJoinImp(fenlow_graphics* g, uint32_t join) {
    if (join > uint32_t(gool::line_join::round)) return bad_parameter;
    return draw(g, [&](gool::graphics& g) { g.set_line_join(gool::line_join(join), 4); });
}
fenlow_value_result GraphicsLineCapImp(fenlow_graphics* g, uint32_t cap) {
    if (cap > uint32_t(gool::line_cap::round)) return bad_parameter;
    return draw(g, [&](gool::graphics& g) { g.set_line_cap(gool::line_cap(cap)); });
}
fenlow_value_result GraphicsLineColorImp(fenlow_graphics* g, uint32_t color) {
    return draw(g, [&](gool::graphics& g) { g.set_stroke_color(own_color(color).to_argb()); });
}
fenlow_value_result GraphicsFillColorImp(fenlow_graphics* g, uint32_t color) {
    return draw(g, [&](gool::graphics& g) { g.set_fill_color(own_color(color).to_argb()); });
}
// There is no choice of fill rule: any non-null pointer gets the unsupported answer, without a
// check whether it is still lent.
fenlow_value_result GraphicsFillModeImp(fenlow_graphics* g, fenlow_bool) {
    return g ? FENLOW_VALUE_UNSUPPORTED : bad_parameter;
}

namespace {

// Shared by stroke and fill: `set` is the member function that takes the finished brush. At least
// one stop is required. The brush is made inside the callback to draw(), so nothing is allocated
// when the graphics aren't lent.
fenlow_value_result set_linear(fenlow_graphics* g, void (gool::graphics::*set)(tool::handle<gool::brush>),
                               gool::pointf from, gool::pointf to, const fenlow_color_stop* stops, uint32_t count) {
    if (!stops || !count) return bad_parameter;
    return draw(g, [&](gool::graphics& g) {
        (g.*set)(with_stops(tool::make_handle<gool::linear_brush>(from, to), stops, count));
    });
}

// Works like set_linear, with a centre and one radius for each axis in place of the two end
// points.
fenlow_value_result set_radial(fenlow_graphics* g, void (gool::graphics::*set)(tool::handle<gool::brush>),
                               gool::pointf center, float rx, float ry, const fenlow_color_stop* stops,
                               uint32_t count) {
    if (!stops || !count) return bad_parameter;
    return draw(g, [&](gool::graphics& g) {
        (g.*set)(with_stops(tool::make_handle<gool::radial_brush>(center, rx, ry), stops, count));
    });
}

}  // namespace

fenlow_value_result GraphicsLineGradientLinearImp(fenlow_graphics* g, float x1, float y1, float x2, float y2,
                                                  const fenlow_color_stop* stops, uint32_t count) {
    return set_linear(g, &gool::graphics::set_stroke_brush, {x1, y1}, {x2, y2}, stops, count);
}
fenlow_value_result GraphicsFillGradientLinearImp(fenlow_graphics* g, float x1, float y1, float x2, float y2,
                                                  const fenlow_color_stop* stops, uint32_t count) {
    return set_linear(g, &gool::graphics::set_fill_brush, {x1, y1}, {x2, y2}, stops, count);
}
fenlow_value_result GraphicsLineGradientRadialImp(fenlow_graphics* g, float x, float y, float rx, float ry,
                                                  const fenlow_color_stop* stops, uint32_t count) {
    return set_radial(g, &gool::graphics::set_stroke_brush, {x, y}, rx, ry, stops, count);
}
fenlow_value_result GraphicsFillGradientRadialImp(fenlow_graphics* g, float x, float y, float rx, float ry,
                                                  const fenlow_color_stop* stops, uint32_t count) {
    return set_radial(g, &gool::graphics::set_fill_brush, {x, y}, rx, ry, stops, count);
}

// ---- Texts and images

fenlow_value_result GraphicsDrawTextImp(fenlow_graphics* g, fenlow_text* text, float x, float y, uint32_t alignment) {
    // Alignments 1 to 9 say which point of the text box lies at (x, y); 0 is accepted too and
    // means the same as 7, the top left corner.
    if (!text || alignment > 9) return bad_parameter;
    return draw(g, [&](gool::graphics& g) {
        const gool::size box = own(text).get_size();
        // The places of a numeric keypad: 7 8 9 on top, 1 2 3 at the bottom.
        const uint32_t place = alignment ? alignment - 1 : 6;
        // Both are shares of the box size by which the text moves left and up. Alignment 5 gives
        // place 4, so across and down are 0.5 and the text is centred on the point. Alignment 3
        // gives place 2, so both are 1 and the box ends at the point with its bottom right corner.
        // The division by 3 is on whole numbers and yields the row.
        const float across = float(place % 3) / 2, down = float(2 - place / 3) / 2;
        own(text).draw(g, {x - across * float(box.width), y - down * float(box.height)});
    });
}

fenlow_value_result GraphicsDrawImageImp(fenlow_graphics* g, fenlow_image* image, float x, float y, const float* width,
                                         const float* height, const uint32_t* from_x, const uint32_t* from_y,
                                         const uint32_t* from_width, const uint32_t* from_height,
                                         const float* opacity) {
    if (!image) return bad_parameter;
    const gool::size size = own(image).get_size();
    // The source is the whole image unless all four values of the part are given; a partial set is
    // ignored without an error.
    gool::rect from = gool::rect::at({}, size);
    if (from_x && from_y && from_width && from_height)
        from = gool::rect::at({int(*from_x), int(*from_y)}, {int(*from_width), int(*from_height)});
    // A missing width or height falls back to the size of the whole image, not of the chosen part:
    // a 20 by 10 part of a 100 by 50 image is stretched to 100 by 50 unless the host gives a size.
    const gool::rectf to{x, y, x + (width ? *width : float(size.width)), y + (height ? *height : float(size.height))};
    return draw(
        g, [&](gool::graphics& g) { g.draw_image(own(image), to, from, opacity ? gool::opacity_of(*opacity) : 255); });
}

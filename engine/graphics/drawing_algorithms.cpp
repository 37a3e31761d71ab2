// What every drawing does the same way, on top of what its back end can do.
#include "graphics/drawing_interface.h"

#include <atomic>
#include <cmath>
#include <numbers>

namespace gool {

namespace {

int next_serial() {
    static std::atomic<int> last = 0;
    return ++last;
}

}  // namespace

graphics::graphics(bool transparent_target) : serial(next_serial()), transparent_target_(transparent_target) {}

void graphics::begin_drawing() {}
void graphics::end_drawing() {}
void graphics::set_device_scale(pointf s) {
    device_scale_ = s;
    scale(s.x, s.y);
}

// ---- State

int graphics::save_state() {
    int level = push_state();
    state_layers() = 0;
    return level;
}

bool graphics::restore_state() {
    while (state_layers() && pop_layer()) {
    }
    return pop_state();
}

void graphics::restore_state_to(int depth) {
    while (state_depth() > depth) restore_state();
}

void graphics::set_fill_color(argb c) { set_fill_brush(c == argb::none ? nullptr : new solid_brush(c)); }
void graphics::set_stroke_color(argb c) { set_stroke_brush(c == argb::none ? nullptr : new solid_brush(c)); }

namespace {

argb color_of(const tool::handle<brush>& b) {
    return b && b->get_kind() == brush::kind::solid ? static_cast<const solid_brush&>(*b).color : argb::none;
}

}  // namespace

argb graphics::fill_color() const { return color_of(fill_brush()); }
argb graphics::stroke_color() const { return color_of(stroke_brush()); }

void graphics::set_stroke(tool::handle<brush> b, float width, line_cap cap, line_join join, float miter_limit) {
    if (!b) return set_stroke_color(argb::none);
    set_stroke_brush(std::move(b));
    set_stroke_width(width);
    set_line_cap(cap);
    set_line_join(join, miter_limit);
    set_dash_style(dash_style::solid);
}

// ---- Transforms

namespace {

affine_t around(const affine_t& m, pointf center) {
    affine_t all = affine_t::translation(-center.x, -center.y);
    return all.multiply(m).multiply(affine_t::translation(center.x, center.y));
}

}  // namespace

void graphics::rotate(float radians, pointf about) { multiply_transform(around(affine_t::rotation(radians), about)); }
void graphics::scale(float sx, float sy, pointf about) { multiply_transform(around(affine_t::scaling(sx, sy), about)); }
void graphics::skew(float sx, float sy, pointf about) { multiply_transform(around({1, sy, sx, 1, 0, 0}, about)); }
pointf graphics::world_to_screen(pointf p) const { return transform().map(p); }
pointf graphics::screen_to_world(pointf p) const {
    affine_t inverse;
    return transform().invert(inverse) ? inverse.map(p) : p;
}

namespace {

float mapped_length(pointf a, pointf b) { return std::hypot(b.x - a.x, b.y - a.y) / std::numbers::sqrt2_v<float>; }

}  // namespace

float graphics::world_to_screen_length(float n) const {
    return mapped_length(world_to_screen({0, 0}), world_to_screen({n, n}));
}
float graphics::screen_to_world_length(float n) const {
    return mapped_length(screen_to_world({0, 0}), screen_to_world({n, n}));
}

// ---- Layers, counted in the state that they belong to

bool graphics::push_layer(const path& area, int opacity, filter_graph_builder* filter) {
    bool opened = open_layer(area, opacity, filter);
    state_layers() += opened;
    return opened;
}

bool graphics::push_layer(const rectf& area, int opacity, filter_graph_builder* filter) {
    tool::handle<path> p = create_path();
    p->add_rect(area);
    return push_layer(*p, opacity, filter);
}

bool graphics::push_backdrop_layer(const path& area, filter_graph_builder& filter) {
    bool opened = open_backdrop_layer(area, filter);
    state_layers() += opened;
    return opened;
}

bool graphics::push_mask_layer(image& mask, mask_mode mode, int opacity) {
    bool opened = open_mask_layer(mask, mode, opacity);
    state_layers() += opened;
    return opened;
}

bool graphics::pop_layer() {
    bool closed = close_layer();
    if (closed) --state_layers();
    return closed;
}

// ---- Shapes

void graphics::rounded_rectangle(const rectf& r, const corner_radii& radii, paint_mode mode) {
    if (radii.is_zero()) return rectangle(r, mode);
    tool::handle<path> p = create_path();
    p->add_rounded_rect(r, radii);
    draw_path(*p, mode);
}

void graphics::arc(float cx, float cy, float rx, float ry, float start, float sweep, paint_mode mode) {
    tool::handle<path> p = create_path();
    p->add_arc_by_quarters(start, cx, cy, rx, ry, sweep);
    draw_path(*p, mode);
}

void graphics::star(pointf center, pointf r1, pointf r2, float start, int rays, paint_mode mode) {
    if (rays < 1) return;
    tool::array<pointf> points;
    float step = std::numbers::pi_v<float> / float(rays);
    for (int i = 0; i < 2 * rays; ++i) {
        float angle = start + step * float(i);
        const pointf& r = i % 2 ? r2 : r1;
        points.push({center.x + r.x * std::cos(angle), center.y + r.y * std::sin(angle)});
    }
    polygon(points, mode);
}

void graphics::line_with_end_markers(pointf from, pointf to, marker_shape start, marker_shape end) {
    float length = std::hypot(to.x - from.x, to.y - from.y);
    if (length <= 0) return;
    pointf way{(to.x - from.x) / length, (to.y - from.y) / length};
    tool::handle<brush> fill = fill_brush();
    set_fill_brush(stroke_brush());
    auto draw_marker = [&](pointf& at, marker_shape m, float sign) {
        if (m.kind == line_marker::none) return;
        pointf back{at.x + way.x * m.length * sign, at.y + way.y * m.length * sign};
        if (m.kind == line_marker::circle) {
            ellipse((at.x + back.x) / 2, (at.y + back.y) / 2, m.length / 2, m.width / 2, paint_mode::fill);
        } else {
            pointf aside{-way.y * m.width / 2, way.x * m.width / 2};
            const pointf corners[] = {at, {back.x + aside.x, back.y + aside.y}, {back.x - aside.x, back.y - aside.y}};
            polygon(corners, paint_mode::fill);
        }
        at = back;  // the line ends where its marker begins
    };
    draw_marker(from, start, 1);
    draw_marker(to, end, -1);
    set_fill_brush(fill);
    line(from.x, from.y, to.x, to.y);
}

// ---- Images

void graphics::draw_image(image& i, pointf at, int opacity) {
    gool::size s = i.get_size();
    draw_image(i, rectf{at.x, at.y, at.x + float(s.width), at.y + float(s.height)}, opacity);
}

void graphics::draw_image(image& i, const rectf& to, int opacity) {
    gool::size s = i.get_size();
    i.draw(*this, to, {0, 0, s.width, s.height}, opacity);
}

void graphics::draw_image(image& i, const rectf& to, const rect& from, int opacity) {
    i.draw(*this, to, from, opacity);
}

void graphics::tile_image(image& i, const rect& to, const rect& from, point offset, gool::size tile) {
    if (tile.width <= 0) tile.width = from.width();
    if (tile.height <= 0) tile.height = from.height();
    if (tile.width <= 0 || tile.height <= 0 || !push_clip_rect(to)) return;
    auto first = [](int offset, int step) {
        int start = offset % step;
        return start > 0 ? start - step : start;
    };
    for (int y = to.top + first(offset.y, tile.height); y < to.bottom; y += tile.height) {
        for (int x = to.left + first(offset.x, tile.width); x < to.right; x += tile.width)
            i.draw(*this, rect{x, y, x + tile.width, y + tile.height}.to_rectf(), from);
    }
    pop_clip();
}

// Nine parts: the corners keep their size.
void graphics::draw_image_expanded(image& i, const rect& to, const image_expansion& how, rect from) {
    if (from.is_empty()) from = {0, 0, i.get_size().width, i.get_size().height};
    insets m = how.margins;
    int from_x[] = {from.left, from.left + m.left, from.right - m.right, from.right};
    int from_y[] = {from.top, from.top + m.top, from.bottom - m.bottom, from.bottom};
    int to_x[] = {to.left, std::min(to.left + m.left, to.right), std::max(to.right - m.right, to.left), to.right};
    int to_y[] = {to.top, std::min(to.top + m.top, to.bottom), std::max(to.bottom - m.bottom, to.top), to.bottom};
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            rect source{from_x[column], from_y[row], from_x[column + 1], from_y[row + 1]};
            rect target{to_x[column], to_y[row], to_x[column + 1], to_y[row + 1]};
            if (source.is_empty() || target.is_empty()) continue;
            bool is_edge_x = column == 1 && row != 1, is_edge_y = row == 1 && column != 1,
                 is_center = row == 1 && column == 1;
            auto mode = is_center   ? how.center
                        : is_edge_x ? how.horizontal
                        : is_edge_y ? how.vertical
                                    : image_expansion::mode::stretch;
            if (mode == image_expansion::mode::stretch)
                i.draw(*this, target.to_rectf(), source);
            else
                tile_image(i, target, source, {}, source.size());
        }
    }
}

clip_guard::clip_guard(graphics& g, const rect& area, bool clip, bool opaque_background)
    : graphics_(g), saved_clip_(g.clip_box) {
    clipped_ = clip && g.push_clip_rect(area);
    g.clip_box = g.clip_box.is_empty() ? area : g.clip_box.intersect(area);
    started_opaque_area_ = opaque_background && !g.opaque_area_;
    if (started_opaque_area_) g.opaque_area_ = true;
}

clip_guard::~clip_guard() {
    if (clipped_) graphics_.pop_clip();
    if (started_opaque_area_) graphics_.opaque_area_ = false;
    graphics_.clip_box = saved_clip_;
}

}  // namespace gool

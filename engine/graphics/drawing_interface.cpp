// What every drawing has in common: nested states, clips and layers, and the measures between them.
#include "graphics/drawing_interface.h"

namespace gool {

namespace {

// Atomic, as graphics may be created on several threads at once; the first serial is 1.
std::atomic<int> last_serial{0};

// The change takes place about a point that stays where it is.
affine_t about(pointf center, const affine_t& change) {
    // Scaling by 2 about (10, 0) takes (12, 0) to 2, then 4, then 14, while (10, 0) stays.
    affine_t result = affine_t::translation(-center.x, -center.y);
    result.multiply(change);
    return result.multiply(affine_t::translation(center.x, center.y));
}

float distance(pointf a, pointf b) { return std::hypot(b.x - a.x, b.y - a.y); }

constexpr float diagonal = 0.70710678f;  // of a square of 1 × 1 about its centre, halved: 1/√2

}  // namespace

graphics::graphics(bool transparent_target) : serial(++last_serial), transparent_target_(transparent_target) {}

void graphics::begin_drawing() {}

void graphics::end_drawing() {
    // Saved states go first, each with its own layers; what remains are layers pushed outside of
    // them. A layer that can't be closed ends the loop instead of repeating it forever.
    while (restore_state()) {
    }
    while (layer_count() && pop_layer()) {
    }
}

int graphics::save_state() {
    int level = push_state();
    // The count belongs to the new state now, and must start at 0 or restoring would pop layers of
    // the state around it.
    state_layers() = 0;
    return level;
}

bool graphics::restore_state() {
    // Before the state is popped, since afterwards state_layers speaks of the outer state.
    while (state_layers() && pop_layer()) {
    }
    return pop_state();
}

void graphics::restore_state_to(int depth) {
    while (state_depth() > depth && restore_state()) {
    }
}

void graphics::set_stroke(tool::handle<brush> b, float width, line_cap cap, line_join join, float miter_limit) {
    // Without a brush the width, caps, joins and dashes stay as they were.
    if (!b) return set_stroke_brush(nullptr);
    set_stroke_brush(std::move(b));
    set_stroke_width(width);
    set_line_cap(cap);
    set_line_join(join, miter_limit);
    // Dashes are reset, so a caller that wants them sets them afterwards.
    set_dash_style(dash_style::solid);
}

void graphics::rotate(float radians, pointf center) { multiply_transform(about(center, affine_t::rotation(radians))); }
void graphics::scale(float sx, float sy, pointf center) {
    multiply_transform(about(center, affine_t::scaling(sx, sy)));
}
void graphics::skew(float sx, float sy, pointf center) { multiply_transform(about(center, {1, sy, sx, 1, 0, 0})); }

void graphics::set_device_scale(pointf s) {
    // The scale also multiplies the current transform, so a second call adds to the first.
    device_scale_ = s;
    scale(s.x, s.y);
}

pointf graphics::world_to_screen(pointf p) const { return transform().map(p); }
pointf graphics::screen_to_world(pointf p) const {
    affine_t back;
    // A transform that can't be inverted, such as a scale of 0, gives the point back unchanged.
    return transform().invert(back) ? back.map(p) : p;
}
float graphics::world_to_screen_length(float length) const {
    // The difference of two mapped points leaves out any translation. Uneven scales are averaged:
    // at 2 by 1, a length of 10 spans (20, 10) and comes to about 15.8.
    return distance(world_to_screen({}), world_to_screen({length, length})) * diagonal;
}
float graphics::screen_to_world_length(float length) const {
    return distance(screen_to_world({}), screen_to_world({length, length})) * diagonal;
}

bool graphics::push_layer(const path& area, int opacity, filter_graph_builder* filter, composite how) {
    if (!open_layer(area, opacity, filter, how)) return false;
    // Counted only once it is open, so that restoring the state pops no more than was pushed.
    ++state_layers();
    return true;
}

bool graphics::push_layer(const rectf& area, int opacity, filter_graph_builder* filter, composite how) {
    tool::handle<path> p = create_path();
    p->add_rect(area);
    return push_layer(*p, opacity, filter, how);
}

bool graphics::push_backdrop_layer(const path& area, filter_graph_builder& filter) {
    if (!open_backdrop_layer(area, filter)) return false;
    ++state_layers();
    return true;
}

bool graphics::push_mask_layer(image& mask, mask_mode mode, int opacity) {
    if (!open_mask_layer(mask, mode, opacity)) return false;
    ++state_layers();
    return true;
}

bool graphics::pop_layer() {
    if (!close_layer()) return false;
    // Lowers the count of the current state, so a layer has to be popped in the state that pushed
    // it.
    --state_layers();
    return true;
}

clip_guard::clip_guard(graphics& g, const rect& area, bool clip, bool opaque_background)
    : graphics_(g), saved_clip_(g.clip_box) {
    if (clip) {
        g.clip_box = g.clip_box.intersect(area);
        clipped_ = g.push_clip_rect(area);
    }
    // Only the guard that sets the mark clears it; nested ones leave it to the outer guard. An
    // opaque target needs no mark.
    if (opaque_background && !g.is_opaque_area()) started_opaque_area_ = g.opaque_area_ = true;
}

clip_guard::~clip_guard() {
    if (started_opaque_area_) graphics_.opaque_area_ = false;
    if (clipped_) graphics_.pop_clip();
    graphics_.clip_box = saved_clip_;
}

}  // namespace gool

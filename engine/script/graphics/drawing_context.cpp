/*
 * Lends a graphics to scripts for a turn and takes it back as it was. begin() notes the outer
 * depth, scale and clip, then sets the element's style; end() undoes all that, together with
 * whatever states are still open. In between, the graphics keeps its own stack of states and
 * saved_ keeps the settings that it doesn't tell, so both have to be pushed and popped together.
 */
#include "script/graphics/drawing_context.h"

#include "css/keyword_tables.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "view/view.h"

namespace qjs {

using gool::affine_t, gool::pointf;

namespace {

constexpr float miter_limit = 4;
// Nobody knows where a script draws.
constexpr gool::rect everywhere{-(1 << 28), -(1 << 28), 1 << 28, 1 << 28};

}  // namespace

drawing_context::drawing_context(html::view& v, html::element* e) : view_(&v), element_(e) {}
drawing_context::~drawing_context() = default;
tool::handle<html::view> drawing_context::view() const { return view_.lock(); }
tool::handle<html::element> drawing_context::element() const { return element_.lock(); }

gool::graphics* drawing_context::surface() {
    if (!surface_ || is_resting_) open_surface();
    return surface_;
}

path_builder path_of(drawing_context& c) {
    const gool::graphics* g = c.surface();
    // Without a surface the points are still added, as they are given.
    return c.path.add(g ? g->transform() : affine_t());
}

// ---- Turns

void drawing_context::begin(gool::graphics& g, pointf pixels_per_unit, const affine_t& ground) {
    // Closes a turn that is still open, before its outer values are overwritten.
    end();
    surface_ = &g;
    is_resting_ = false;
    // Noted before save_state() below, so that going back to this depth drops that state, too.
    depth_ = g.state_depth();
    outer_scale_ = g.device_scale();
    outer_clip_ = std::exchange(g.clip_box, everywhere);
    ground_ = ground;
    now = {};
    g.save_state();
    g.set_antialiasing(true);
    g.set_image_rendering(html::image_rendering::smooth);
    g.set_device_scale(pixels_per_unit);
    const tool::handle<html::view> v = view();
    // take_style() uses the view and the element without checking them, so both must be there.
    if (const tool::handle<html::element> e = element(); v && e) take_style(e->used_style(*v));
}

void drawing_context::end() {
    // Emptied at once, so a second call finds nothing to do.
    gool::graphics* g = std::exchange(surface_, nullptr);
    if (!g) return;
    g->set_device_scale(outer_scale_);
    g->restore_state_to(depth_);
    g->clip_box = outer_clip_;
    saved_.clear();
    path.clear();
}

// What the style doesn't say is as on the web: black, and one unit wide.
void drawing_context::take_style(const html::style& s) {
    gool::graphics& g = *surface_;
    const html::svg_paint_style& paint = *s.svg;
    auto color_of = [&](const html::color_v& c) {
        return !c.is_defined() ? gool::argb::black : (c.is_current() ? s.color : c).to_color().to_argb();
    };
    auto units = [&](const html::size_v& length) { return html::dips(*view(), *element(), length).x(); };

    g.set_fill_color(color_of(paint.fill));
    g.set_stroke_color(color_of(paint.stroke));
    g.set_stroke_width(paint.stroke_width.is_defined() ? units(paint.stroke_width) : 1);
    now.line_cap = int(paint.stroke_linecap.or_default());
    now.line_join = int(paint.stroke_linejoin.or_default());
    g.set_line_cap(gool::line_cap(now.line_cap));
    g.set_line_join(gool::line_join(now.line_join), miter_limit);
    if (paint.stroke_dasharray.get_array()) {
        tool::array<float> dashes;
        for (const tool::value& dash : paint.stroke_dasharray.style_items()) dashes.push(float(dash.get_double()));
        const html::size_v& offset = paint.stroke_dashoffset;
        if (!dashes.is_empty()) g.set_dash_pattern(dashes, offset.is_defined() ? units(offset) : 0);
    }
}

// ---- States

void drawing_context::save() {
    gool::graphics* g = surface();
    if (!g) return;
    saved_.push_back(now);
    // Layers are counted per state, so pop_layer() can't close one that was opened before the
    // save. With two open, the count is 0 after save() and 2 again after restore().
    now.layers = 0;
    g->save_state();
}

void drawing_context::restore() {
    // The empty list also protects the state that begin() saved, which belongs to end().
    if (!surface_ || saved_.empty()) return;
    surface_->restore_state();
    now = saved_.back();
    saved_.pop_back();
}

void drawing_context::pop_layer() {
    if (!surface_ || !now.layers) return;
    surface_->pop_layer();
    --now.layers;
}

void drawing_context::set_transform(const affine_t& m) {
    affine_t whole = m;
    // The identity leaves the ground: on a canvas with 1.5 pixels to a unit, that scale.
    if (gool::graphics* g = surface()) g->set_transform(whole.multiply(ground_));
}

}  // namespace qjs

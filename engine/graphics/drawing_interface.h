// gool::graphics, the one interface through which everything is drawn.
#pragma once

#include "foundation/array.h"
#include "foundation/color.h"
#include "foundation/weak_handle.h"
#include "graphics/brush.h"
#include "graphics/geometry.h"
#include "graphics/image.h"
#include "graphics/path.h"

namespace html {
class element;
class style;
}  // namespace html

namespace gool {

class application;
class filter_graph_builder;
class text_layout;

enum class line_cap { butt, square, round };
enum class line_join { miter, bevel, round };
enum class dash_style { solid, dash, dot };
enum class composite {
    normal,
    multiply,
    screen,
    overlay,
    darken,
    lighten,
    color_dodge,
    color_burn,
    hard_light,
    soft_light,
    difference,
    exclusion,
    hue,
    saturation,
    color,
    luminosity,
    clear,
    copy,
    source_over,
    destination_over,
    source_in,
    destination_in,
    source_out,
    destination_out,
    source_atop,
    destination_atop,
    exclusive_or,
    plus
};
enum class line_marker { none, arrow, circle };

struct marker_shape {
    line_marker kind = line_marker::none;
    float width = 0, length = 0;
};

// Shapes end with what is painted of them; the fill comes first, the stroke over it.
enum class paint_mode { stroke = 1, fill = 2, both = 3 };
constexpr bool strokes(paint_mode m) { return int(m) & 1; }
constexpr bool fills(paint_mode m) { return int(m) & 2; }

// Belongs to the thread that draws. Every saved state counts the layers pushed in it, and restoring it pops them.
class graphics : public tool::resource_x<graphics>, public tool::weakable {
public:
    explicit graphics(bool transparent_target);

    virtual void begin_drawing();
    virtual void end_drawing();
    virtual void flush() {}
    virtual gool::application* application() const = 0;
    virtual tool::handle<path> create_path() = 0;
    virtual tool::handle<filter_graph_builder> create_filter_graph() = 0;

    // State.
    virtual int push_state() = 0;
    virtual bool pop_state() = 0;
    virtual int state_depth() const = 0;
    int save_state();
    bool restore_state();
    void restore_state_to(int depth);
    virtual void set_opacity(float) = 0;
    virtual void set_composite(composite) = 0;
    virtual bool set_antialiasing(bool) { return false; }
    virtual int image_rendering() const { return 0; }
    virtual void set_image_rendering(int) {}

    virtual void set_fill_brush(tool::handle<brush>) = 0;
    virtual void set_stroke_brush(tool::handle<brush>) = 0;
    virtual tool::handle<brush> fill_brush() const = 0;
    virtual tool::handle<brush> stroke_brush() const = 0;
    // No colour removes the brush; a brush that isn't plain has none.
    virtual void set_fill_color(argb) = 0;
    virtual void set_stroke_color(argb) = 0;
    virtual argb fill_color() const = 0;
    virtual argb stroke_color() const = 0;
    virtual void set_stroke_width(float) = 0;
    virtual float stroke_width() const = 0;
    virtual void set_line_cap(line_cap) = 0;
    virtual void set_line_join(line_join, float miter_limit = -1) = 0;
    virtual void set_dash_style(dash_style) = 0;
    virtual void set_dash_pattern(tool::slice<float> lengths, float offset) = 0;
    void set_stroke(tool::handle<brush>, float width, line_cap, line_join, float miter_limit);
    virtual void set_text_style(tool::handle<const html::style>) = 0;
    virtual tool::handle<const html::style> text_style() const = 0;

    // Transforms: the matrix given applies before the current one.
    virtual affine_t transform() const = 0;
    virtual void set_transform(const affine_t&) = 0;
    virtual void multiply_transform(const affine_t&) = 0;
    void translate(float dx, float dy) { multiply_transform(affine_t::translation(dx, dy)); }
    void rotate(float radians, pointf about = {});
    void scale(float sx, float sy, pointf about = {});
    void skew(float sx, float sy, pointf about = {});
    pointf world_to_screen(pointf) const;
    pointf screen_to_world(pointf) const;
    float world_to_screen_length(float) const;
    float screen_to_world_length(float) const;
    virtual void set_device_scale(pointf);
    pointf device_scale() const { return device_scale_; }
    // Moves the drawing's origin once, on a fresh graphics; answers the offset before.
    virtual point set_offset(point) = 0;

    // Clips and layers. Edges of clip paths are smooth.
    virtual bool push_clip_rect(const rect&) = 0;
    virtual bool push_clip_path(const path&) = 0;
    virtual void pop_clip() = 0;
    virtual void clip_rect(const rectf&) = 0;
    virtual void clip_path(const path&) = 0;
    // The composite says how the layer meets what lies under it.
    bool push_layer(const path&, int opacity = 255, filter_graph_builder* = nullptr, composite = composite::normal);
    bool push_layer(const rectf&, int opacity = 255, filter_graph_builder* = nullptr, composite = composite::normal);
    // Whatever lies under the area already, filtered, becomes the layer's first content.
    bool push_backdrop_layer(const path&, filter_graph_builder&);
    enum class mask_mode { remove_masked = 0, keep_masked = 1 };
    bool push_mask_layer(image&, mask_mode, int opacity = 255);
    bool pop_layer();
    virtual int layer_count() const = 0;

    // Shapes, with the state's brushes.
    virtual void line(float x1, float y1, float x2, float y2) = 0;
    void line_with_end_markers(pointf from, pointf to, marker_shape start, marker_shape end);
    virtual void rectangle(const rectf&, paint_mode) = 0;
    void rounded_rectangle(const rectf&, const corner_radii&, paint_mode);
    virtual void ellipse(float cx, float cy, float rx, float ry, paint_mode) = 0;
    void arc(float cx, float cy, float rx, float ry, float start, float sweep, paint_mode);
    void star(pointf center, pointf r1, pointf r2, float start, int rays, paint_mode);
    virtual void polygon(tool::slice<pointf>, paint_mode) = 0;
    virtual void draw_path(const path&, paint_mode) = 0;

    // Shapes of one colour or brush, without touching the state.
    virtual void fill_rect(argb, const rect&) = 0;
    virtual void fill_rect(const brush&, const rect&) = 0;
    virtual void fill_rounded_rect(argb, const rect&, gool::size radii) = 0;
    virtual void fill_path(argb, const path&) = 0;
    virtual void fill_path(const brush&, const path&) = 0;
    virtual void fill_path(image&, const path&) = 0;
    virtual void stroke_path(argb, const path&, float width) = 0;
    virtual void line(argb, pointf from, pointf to, float width = 1) = 0;
    virtual void draw_dashed_hline(argb, const rect&, int dash, int period, int offset) = 0;
    virtual void draw_dashed_vline(argb, const rect&, int dash, int period, int offset) = 0;
    virtual void clear_rect(const rect&) {}

    // Images. All of them come back to blit_image.
    virtual void blit_image(bitmap&, const rectf& to, const rect& from, int opacity) = 0;
    void draw_image(image&, pointf at, int opacity = 255);
    void draw_image(image&, const rectf& to, int opacity = 255);
    void draw_image(image&, const rectf& to, const rect& from, int opacity = 255);
    virtual void tile_image(image&, const rect& to, const rect& from, point offset, gool::size tile);
    void draw_image_expanded(image&, const rect& to, const image_expansion&, rect from);
    virtual bool needs_seam_overlap() const { return false; }

    void draw_text(text_layout&, float x, float y, argb);

    // What is being drawn where.
    rect clip_box;
    bool has_transparent_target() const { return transparent_target_; }
    bool is_opaque_area() const { return opaque_area_ || !transparent_target_; }
    virtual bool is_bitmap_graphics() const { return false; }
    // Painters shift coordinates by half a pixel on such a device.
    virtual bool offsets_half_pixel() const { return false; }

    // Set by element painting while an element draws its content.
    html::element* current_element = nullptr;
    const html::style* current_style = nullptr;
    argb ground = argb::none;         // what the target shows all over before the page is painted
    bool draws_only_letters = false;  // in opaque black: what is painted already is cut to them
    const int serial;

protected:
    virtual bool open_layer(const path&, int opacity, filter_graph_builder*, composite) = 0;
    virtual bool open_backdrop_layer(const path&, filter_graph_builder&) = 0;
    virtual bool open_mask_layer(image&, mask_mode, int opacity) = 0;
    virtual bool close_layer() = 0;
    virtual int& state_layers() = 0;  // those pushed in the current state

private:
    friend class clip_guard;

    pointf device_scale_{1, 1};
    const bool transparent_target_;
    bool opaque_area_ = false;
};

// Clips to a rectangle for a scope, and may mark the area as opaque.
class clip_guard {
public:
    clip_guard(graphics&, const rect&, bool clip = true, bool opaque_background = false);
    ~clip_guard();
    clip_guard(const clip_guard&) = delete;

private:
    graphics& graphics_;
    rect saved_clip_;
    bool clipped_ = false, started_opaque_area_ = false;
};

class state_guard {
public:
    explicit state_guard(graphics& g) : graphics_(g), depth_(g.state_depth()) { g.save_state(); }
    ~state_guard() { graphics_.restore_state_to(depth_); }
    state_guard(const state_guard&) = delete;

private:
    graphics& graphics_;
    int depth_;
};

class layer {
public:
    template <class Area>
    layer(graphics& g, const Area& area, int opacity = 255, filter_graph_builder* filter = nullptr,
          composite how = composite::normal)
        : graphics_(g), pushed_(g.push_layer(area, opacity, filter, how)) {}
    ~layer() {
        if (pushed_) graphics_.pop_layer();
    }
    layer(const layer&) = delete;

private:
    graphics& graphics_;
    bool pushed_;
};

}  // namespace gool

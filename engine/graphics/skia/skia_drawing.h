// The drawing interface on a Skia canvas: of a bitmap, a window, a recording or a page.
#pragma once

#include "graphics/drawing_interface.h"
#include "graphics/filter_work.h"
#include "graphics/skia/skia_brushes.h"
#include "graphics/skia/waiting_fills.h"
#include "style/computed_style.h"

#include "include/core/SkCanvas.h"
#include "include/core/SkPaint.h"
#include "include/core/SkPathEffect.h"

#include <memory>
#include <vector>

namespace xskia {

// The owner of the canvas outlives the drawing. Every saved state, clip and layer is a save of the canvas, and they
// are undone in reverse order.
class graphics : public tool::resource_x<graphics, gool::graphics> {
public:
    graphics(SkCanvas& canvas, bool transparent_target) : resource_x(transparent_target), canvas_(&canvas) {}
    ~graphics() override;

    // To draw on: what waits comes before. Ask again when others may have drawn meanwhile.
    SkCanvas& canvas() const {
        if (waiting_) waiting_->fill();
        return *canvas_;
    }
    // Edges of what is turned or slanted lie between the pixels; all others are sharp. What is recorded may be turned
    // when it is played.
    bool is_turned() const { return is_recorded_ || !canvas_->getTotalMatrix().isScaleTranslate(); }

    void flush() override;
    gool::application* application() const override;
    tool::handle<gool::path> create_path() override;
    tool::handle<gool::filter_graph_builder> create_filter_graph() override;

    int push_state() override;
    bool pop_state() override;
    int state_depth() const override { return int(saved_.size()); }
    void set_opacity(float) override;
    void set_composite(gool::composite) override;
    bool set_antialiasing(bool) override;
    int image_rendering() const override { return state_.image_rendering; }
    void set_image_rendering(int) override;

    void set_fill_brush(tool::handle<gool::brush>) override;
    void set_stroke_brush(tool::handle<gool::brush>) override;
    tool::handle<gool::brush> fill_brush() const override { return state_.fill.get(); }
    tool::handle<gool::brush> stroke_brush() const override { return state_.stroke.get(); }
    void set_fill_color(gool::argb c) override { set_fill({nullptr, c}); }
    void set_stroke_color(gool::argb c) override { set_stroke_source({nullptr, c}); }
    gool::argb fill_color() const override { return state_.fill.color; }
    gool::argb stroke_color() const override { return state_.stroke.color; }
    void set_stroke_width(float) override;
    float stroke_width() const override { return state_.stroke_width; }
    void set_line_cap(gool::line_cap) override;
    void set_line_join(gool::line_join, float miter_limit) override;
    void set_dash_style(gool::dash_style) override;
    void set_dash_pattern(tool::slice<float> lengths, float offset) override;
    void set_text_style(tool::handle<const html::style>) override;
    tool::handle<const html::style> text_style() const override { return state_.text_style; }

    gool::affine_t transform() const override;
    void set_transform(const gool::affine_t&) override;
    void multiply_transform(const gool::affine_t&) override;
    void set_device_scale(gool::pointf) override;
    gool::point set_offset(gool::point) override;

    bool push_clip_rect(const gool::rect&) override;
    bool push_clip_path(const gool::path&) override;
    void pop_clip() override;
    void clip_rect(const gool::rectf&) override;
    void clip_path(const gool::path&) override;
    int layer_count() const override { return int(layers_.size()); }

    void line(float x1, float y1, float x2, float y2) override;
    void rectangle(const gool::rectf&, gool::paint_mode) override;
    void ellipse(float cx, float cy, float rx, float ry, gool::paint_mode) override;
    void polygon(tool::slice<gool::pointf>, gool::paint_mode) override;
    void draw_path(const gool::path&, gool::paint_mode) override;

    void fill_rect(gool::argb, const gool::rect&) override;
    void fill_rect(const gool::brush&, const gool::rect&) override;
    void fill_rounded_rect(gool::argb, const gool::rect&, gool::size radii) override;
    void fill_path(gool::argb, const gool::path&) override;
    void fill_path(const gool::brush&, const gool::path&) override;
    void fill_path(gool::image&, const gool::path&) override;
    void stroke_path(gool::argb, const gool::path&, float width) override;
    void line(gool::argb, gool::pointf from, gool::pointf to, float width) override;
    void draw_dashed_hline(gool::argb, const gool::rect&, int dash, int period, int offset) override;
    void draw_dashed_vline(gool::argb, const gool::rect&, int dash, int period, int offset) override;
    void clear_rect(const gool::rect&) override;

    void blit_image(gool::bitmap&, const gool::rectf& to, const gool::rect& from, int opacity) override;
    void tile_image(gool::image&, const gool::rect& to, const gool::rect& from, gool::point offset,
                    gool::size tile) override;

    // The paint of an image that is drawn whole: with its own opacity, and blended as the state says.
    SkPaint image_paint(int opacity) const;
    // Draws, blended as the state says. Within that, all are painted plainly where their surroundings change with them.
    template <class Draw>
    void blend(Draw&& draw) {
        const SkAutoCanvasRestore end(&canvas(), false);
        if (blends_all()) open_whole_layer();
        draw();
    }
    SkSamplingOptions sampling() const;
    // Nobody else draws there: masks also clear what lies around their shape.
    bool is_own_picture = false;

protected:
    bool open_layer(const gool::path&, int opacity, gool::filter_graph_builder*, gool::composite) override;
    bool open_backdrop_layer(const gool::path&, gool::filter_graph_builder&) override;
    bool open_mask_layer(gool::image&, mask_mode, int opacity) override;
    bool close_layer() override;
    int& state_layers() override { return state_.layers; }

    bool is_recorded_ = false;
    std::unique_ptr<waiting_fills> waiting_;

private:
    SkRect cut_to_clip(const SkRect&) const;  // only what reaches far out
    bool shows_pixels(const gool::rect& from, const SkRect& to) const;

    // Plain colours need no brush.
    struct paint_source {
        tool::handle<gool::brush> brush;
        gool::argb color = gool::argb::none;
        tool::handle<gool::brush> get() const;
    };
    struct drawing_state {
        int layers = 0;
        int image_rendering = 0;
        float opacity = 1;
        gool::composite composite = gool::composite::normal;
        bool antialiasing = true;
        paint_source fill, stroke;
        float stroke_width = 0, miter_limit = 4;
        SkPaint::Cap cap = SkPaint::kButt_Cap;
        SkPaint::Join join = SkPaint::kMiter_Join;
        sk_sp<SkPathEffect> dashes;
        tool::handle<const html::style> text_style;
    };
    // What a source gives in the current state. Made when a shape is drawn with it, for those that follow too.
    struct ready_paint {
        SkPaint paint;
        bool is_ready = false, paints = false;
    };
    struct open_mask {
        tool::handle<gool::image> image;  // none: a plain layer
        mask_mode mode = mask_mode::remove_masked;
        int64_t pixels = 0;
    };

    // None where it would take too long. It works within the clip.
    sk_sp<SkImageFilter> affordable(const gool::filter_graph_builder&);
    bool blends_all() const { return is_own_picture && blends_surroundings(state_.composite); }
    void open_whole_layer();
    SkBlendMode shape_blending() const { return blends_all() ? SkBlendMode::kSrcOver : blend_mode(state_.composite); }
    static paint_source source_of(tool::handle<gool::brush>);
    void set_fill(paint_source);
    void set_stroke_source(paint_source);
    void state_changed() { fill_.is_ready = stroke_.is_ready = false; }
    bool prepare(ready_paint&, const paint_source&);
    bool prepare_stroke();
    template <class Draw>
    void paint_shape(gool::paint_mode, Draw&&);
    void draw_dashed_line(gool::argb, SkPoint from, SkPoint to, int thickness, int dash, int period, float phase);

    SkCanvas* canvas_;
    gool::point offset_;
    drawing_state state_;
    ready_paint fill_, stroke_;
    std::vector<drawing_state> saved_;
    // Of a layer within the clip. Too many, one in the other, would fill the memory: nothing shows in those.
    int64_t make_room();
    std::vector<open_mask> layers_;
    int64_t open_pixels_ = 0;
    gool::filtered_places filtered_;
};

}  // namespace xskia

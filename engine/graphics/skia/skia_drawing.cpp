#include "graphics/skia/skia_drawing.h"

#include "graphics/skia/filter_graph.h"
#include "graphics/skia/skia_access.h"
#include "graphics/skia/skia_brushes.h"
#include "graphics/skia/skia_path.h"
#include "platform/application.h"

#include "include/core/SkPathBuilder.h"
#include "include/core/SkRRect.h"
#include "include/core/SkShader.h"
#include "include/effects/SkDashPathEffect.h"
#include "include/gpu/ganesh/GrDirectContext.h"

namespace xskia {

namespace {

SkBlendMode blend_mode(gool::composite c) {
    using enum gool::composite;
    switch (c) {
        case multiply: return SkBlendMode::kMultiply;
        case screen: return SkBlendMode::kScreen;
        case overlay: return SkBlendMode::kOverlay;
        case darken: return SkBlendMode::kDarken;
        case lighten: return SkBlendMode::kLighten;
        case color_dodge: return SkBlendMode::kColorDodge;
        case color_burn: return SkBlendMode::kColorBurn;
        case hard_light: return SkBlendMode::kHardLight;
        case soft_light: return SkBlendMode::kSoftLight;
        case difference: return SkBlendMode::kDifference;
        case exclusion: return SkBlendMode::kExclusion;
        case hue: return SkBlendMode::kHue;
        case saturation: return SkBlendMode::kSaturation;
        case color: return SkBlendMode::kColor;
        case luminosity: return SkBlendMode::kLuminosity;
        case clear: return SkBlendMode::kClear;
        case copy: return SkBlendMode::kSrc;
        case destination_over: return SkBlendMode::kDstOver;
        case source_in: return SkBlendMode::kSrcIn;
        case destination_in: return SkBlendMode::kDstIn;
        case source_out: return SkBlendMode::kSrcOut;
        case destination_out: return SkBlendMode::kDstOut;
        case source_atop: return SkBlendMode::kSrcATop;
        case destination_atop: return SkBlendMode::kDstATop;
        case exclusive_or: return SkBlendMode::kXor;
        default: return SkBlendMode::kSrcOver;
    }
}

SkPaint color_paint(gool::argb color, bool smooth) {
    SkPaint paint;
    paint.setColor(to_sk(color));
    paint.setAntiAlias(smooth);
    return paint;
}

SkPaint stroke_paint(gool::argb color, float width, bool smooth) {
    SkPaint paint = color_paint(color, smooth);
    paint.setStyle(SkPaint::kStroke_Style);
    paint.setStrokeWidth(std::max(width, 0.0f));
    return paint;
}

// Negative codes mean that no opacity was given.
U8CPU alpha_of(int opacity) { return opacity < 0 ? 255 : U8CPU(std::min(opacity, 255)); }

void save_layer(SkCanvas& canvas, const SkRect& bounds, int opacity, sk_sp<SkImageFilter> filter) {
    if (alpha_of(opacity) == 255 && !filter) {
        canvas.saveLayer(&bounds, nullptr);
        return;
    }
    SkPaint paint;
    paint.setAlpha(alpha_of(opacity));
    paint.setImageFilter(std::move(filter));
    canvas.saveLayer(&bounds, &paint);
}

}  // namespace

graphics::~graphics() {
    while (restore_state()) {
    }
}

void graphics::flush() {
    if (GrDirectContext* gpu = GrAsDirectContext(canvas_->recordingContext())) gpu->flushAndSubmit();
}

gool::application* graphics::application() const { return &gool::application::instance(); }
tool::handle<gool::path> graphics::create_path() { return new path; }
tool::handle<gool::filter_graph_builder> graphics::create_filter_graph() { return new filter_graph_builder; }

int graphics::push_state() {
    canvas_->save();
    saved_.push_back(state_);
    return int(saved_.size()) - 1;
}

bool graphics::pop_state() {
    if (saved_.empty()) return false;
    state_ = std::move(saved_.back());
    saved_.pop_back();
    state_changed();
    canvas_->restore();
    return true;
}

void graphics::set_opacity(float opacity) {
    state_.opacity = std::clamp(opacity, 0.0f, 1.0f);
    state_changed();
}
void graphics::set_composite(gool::composite c) {
    state_.composite = c;
    state_changed();
}
void graphics::set_image_rendering(int mode) {
    state_.image_rendering = mode;
    state_changed();
}
bool graphics::set_antialiasing(bool on) {
    state_.antialiasing = on;
    state_changed();
    return true;
}

tool::handle<gool::brush> graphics::paint_source::get() const {
    return color == gool::argb::none ? brush : tool::handle<gool::brush>(new gool::solid_brush(color));
}
graphics::paint_source graphics::source_of(tool::handle<gool::brush> b) {
    if (b && b->get_kind() == gool::brush::kind::solid)
        return {nullptr, static_cast<const gool::solid_brush&>(*b).color};
    return {std::move(b)};
}
void graphics::set_fill(paint_source source) {
    state_.fill = std::move(source);
    fill_.is_ready = false;
}
void graphics::set_stroke_source(paint_source source) {
    state_.stroke = std::move(source);
    stroke_.is_ready = false;
}
void graphics::set_fill_brush(tool::handle<gool::brush> b) { set_fill(source_of(std::move(b))); }
void graphics::set_stroke_brush(tool::handle<gool::brush> b) { set_stroke_source(source_of(std::move(b))); }

void graphics::set_stroke_width(float width) {
    if (width < 0) return;
    state_.stroke_width = width;
    stroke_.is_ready = false;
}

void graphics::set_line_cap(gool::line_cap cap) {
    state_.cap = cap == gool::line_cap::square  ? SkPaint::kSquare_Cap
                 : cap == gool::line_cap::round ? SkPaint::kRound_Cap
                                                : SkPaint::kButt_Cap;
    stroke_.is_ready = false;
}

void graphics::set_line_join(gool::line_join join, float miter_limit) {
    state_.join = join == gool::line_join::bevel   ? SkPaint::kBevel_Join
                  : join == gool::line_join::round ? SkPaint::kRound_Join
                                                   : SkPaint::kMiter_Join;
    if (join == gool::line_join::miter && miter_limit >= 0) state_.miter_limit = miter_limit;
    stroke_.is_ready = false;
}

void graphics::set_dash_style(gool::dash_style style) {
    float w = stroke_width() * (style == gool::dash_style::dash ? 2 : 1);
    const float intervals[] = {w, w};
    state_.dashes = style == gool::dash_style::solid ? nullptr : SkDashPathEffect::Make(intervals, 0);
    stroke_.is_ready = false;
}

void graphics::set_dash_pattern(tool::slice<float> lengths, float offset) {
    if (stroke_width() <= 0) return;
    // Dashes and gaps come in pairs: an odd list is repeated once.
    std::vector<float> intervals(lengths.begin(), lengths.end());
    if (lengths.size() % 2) intervals.insert(intervals.end(), lengths.begin(), lengths.end());
    state_.dashes = SkDashPathEffect::Make(intervals, offset);
    stroke_.is_ready = false;
}

void graphics::set_text_style(tool::handle<const html::style> style) { state_.text_style = std::move(style); }

gool::affine_t graphics::transform() const {
    SkMatrix m = canvas_->getTotalMatrix();
    return {m.getScaleX(), m.getSkewY(), m.getSkewX(), m.getScaleY(), m.getTranslateX(), m.getTranslateY()};
}
void graphics::set_transform(const gool::affine_t& m) { canvas_->setMatrix(to_sk(m)); }
void graphics::multiply_transform(const gool::affine_t& m) {
    if (m.a == 1 && m.b == 0 && m.c == 0 && m.d == 1)
        canvas_->translate(m.tx, m.ty);  // takes far less time, and is what most callers want
    else
        canvas_->concat(to_sk(m));
}

void graphics::set_device_scale(gool::pointf scale) {
    gool::graphics::set_device_scale(scale);
    state_changed();
}

gool::point graphics::set_offset(gool::point offset) {
    clip_box = clip_box.translated(-offset.x, -offset.y);
    canvas_->translate(float(offset.x), float(offset.y));
    return std::exchange(offset_, offset);
}

bool graphics::push_clip_rect(const gool::rect& r) {
    canvas_->save();
    canvas_->clipRect(to_sk(r));
    return true;
}
bool graphics::push_clip_path(const gool::path& p) {
    canvas_->save();
    clip_path(p);
    return true;
}
void graphics::pop_clip() { canvas_->restore(); }
void graphics::clip_rect(const gool::rectf& r) { canvas_->clipRect(to_sk(r.to_rectf())); }
void graphics::clip_path(const gool::path& p) { canvas_->clipPath(sk_path(p), true); }

bool graphics::open_layer(const gool::path& area, int opacity, gool::filter_graph_builder* filter) {
    canvas_->save();
    clip_path(area);
    save_layer(*canvas_, sk_path(area).getBounds(), opacity,
               filter ? static_cast<filter_graph_builder*>(filter)->filter() : nullptr);
    layers_.push_back({});
    return true;
}

bool graphics::open_backdrop_layer(const gool::path& area, gool::filter_graph_builder& filter) {
    canvas_->save();
    clip_path(area);
    sk_sp<SkImageFilter> backdrop = static_cast<filter_graph_builder&>(filter).filter();
    canvas_->saveLayer({&sk_path(area).getBounds(), nullptr, backdrop.get(), 0});
    layers_.push_back({});
    return true;
}

bool graphics::open_mask_layer(gool::image& mask, mask_mode mode, int opacity) {
    SkRect bounds = SkRect::MakeWH(float(mask.get_size().width), float(mask.get_size().height));
    canvas_->save();
    canvas_->clipRect(bounds, true);
    save_layer(*canvas_, bounds, opacity, nullptr);
    layers_.push_back({&mask, mode});
    return true;
}

bool graphics::close_layer() {
    if (layers_.empty()) return false;
    open_mask top = std::move(layers_.back());
    layers_.pop_back();
    tool::handle<gool::bitmap> mask = top.image ? top.image->get_bitmap(this, top.image->get_size()) : nullptr;
    if (mask) {
        SkPaint paint;
        paint.setBlendMode(top.mode == mask_mode::keep_masked ? SkBlendMode::kDstIn : SkBlendMode::kDstOut);
        canvas_->drawImage(image_of(*mask), 0, 0, sampling(), &paint);
    }
    canvas_->restore();
    canvas_->restore();
    return true;
}

bool graphics::prepare(ready_paint& p, const paint_source& source) {
    // The pixels of an image may change between two shapes.
    if (p.is_ready && !(source.brush && source.brush->get_kind() == gool::brush::kind::image)) return p.paints;
    p.is_ready = true;
    p.paint.setAntiAlias(state_.antialiasing);
    p.paint.setBlendMode(blend_mode(state_.composite));
    if (source.color == gool::argb::none)
        return p.paints = source.brush && apply_brush(*source.brush, *this, sampling(), state_.opacity, p.paint);
    apply_color(source.color, state_.opacity, p.paint);
    return p.paints = true;
}

bool graphics::prepare_stroke() {
    if (!stroke_.is_ready) {
        stroke_.paint.setStyle(SkPaint::kStroke_Style);
        stroke_.paint.setStrokeWidth(state_.stroke_width);
        stroke_.paint.setStrokeMiter(state_.miter_limit);
        stroke_.paint.setStrokeCap(state_.cap);
        stroke_.paint.setStrokeJoin(state_.join);
        stroke_.paint.setPathEffect(state_.dashes);
    }
    return prepare(stroke_, state_.stroke);
}

template <class Draw>
void graphics::paint_shape(gool::paint_mode mode, Draw&& draw) {
    if (fills(mode) && prepare(fill_, state_.fill)) draw(fill_.paint);
    if (strokes(mode) && prepare_stroke()) draw(stroke_.paint);
}

void graphics::line(float x1, float y1, float x2, float y2) {
    paint_shape(gool::paint_mode::stroke, [&](const SkPaint& p) { canvas_->drawLine(x1, y1, x2, y2, p); });
}
void graphics::rectangle(const gool::rectf& r, gool::paint_mode mode) {
    paint_shape(mode, [&, box = to_sk(r.to_rectf())](const SkPaint& p) { canvas_->drawRect(box, p); });
}
void graphics::ellipse(float cx, float cy, float rx, float ry, gool::paint_mode mode) {
    paint_shape(mode, [&](const SkPaint& p) { canvas_->drawOval({cx - rx, cy - ry, cx + rx, cy + ry}, p); });
}
void graphics::polygon(tool::slice<gool::pointf> points, gool::paint_mode mode) {
    if (points.is_empty()) return;
    SkPathBuilder builder;
    builder.moveTo(to_sk(points[0]));
    for (gool::pointf p : points.skip(1)) builder.lineTo(to_sk(p));
    SkPath shape = builder.close().detach();
    paint_shape(mode, [&](const SkPaint& p) { canvas_->drawPath(shape, p); });
}
void graphics::draw_path(const gool::path& shape, gool::paint_mode mode) {
    paint_shape(mode, [&](const SkPaint& p) { canvas_->drawPath(sk_path(shape), p); });
}

void graphics::fill_rect(gool::argb color, const gool::rect& r) {
    canvas_->drawRect(to_sk(r), color_paint(color, false));
}
void graphics::fill_rect(const gool::brush& brush, const gool::rect& r) {
    SkPaint paint;
    if (apply_brush(brush, *this, sampling(), 1, paint)) canvas_->drawRect(to_sk(r), paint);
}
void graphics::fill_rounded_rect(gool::argb color, const gool::rect& r, gool::size radii) {
    canvas_->drawRRect(SkRRect::MakeRectXY(to_sk(r), float(radii.width), float(radii.height)),
                       color_paint(color, false));
}
void graphics::fill_path(gool::argb color, const gool::path& p) {
    canvas_->drawPath(sk_path(p), color_paint(color, true));
}
void graphics::fill_path(const gool::brush& brush, const gool::path& p) {
    SkPaint paint;
    paint.setAntiAlias(true);
    if (apply_brush(brush, *this, sampling(), 1, paint)) canvas_->drawPath(sk_path(p), paint);
}
void graphics::fill_path(gool::image& image, const gool::path& p) {
    tool::handle<gool::bitmap> pixels = image.get_bitmap(this, image.get_natural_size());
    sk_sp<SkImage> picture = pixels ? image_of(*pixels) : nullptr;
    if (!picture) return;
    const SkRect& bounds = sk_path(p).getBounds();
    SkMatrix matrix = SkMatrix::Translate(bounds.left(), bounds.top());
    SkPaint paint;
    paint.setAntiAlias(true);
    paint.setShader(picture->makeShader(SkTileMode::kRepeat, SkTileMode::kRepeat, sampling(), &matrix));
    canvas_->drawPath(sk_path(p), paint);
}
void graphics::stroke_path(gool::argb color, const gool::path& p, float width) {
    canvas_->drawPath(sk_path(p), stroke_paint(color, width, true));
}
void graphics::line(gool::argb color, gool::pointf from, gool::pointf to, float width) {
    // As a hairline, a line of one pixel lies in the pixels of its coordinates and not between two rows.
    canvas_->drawLine(to_sk(from), to_sk(to), stroke_paint(color, width > 1 ? width : 0, false));
}

void graphics::draw_dashed_line(gool::argb color, SkPoint from, SkPoint to, int thickness, int dash, int period,
                                float phase) {
    if (!gool::color(color).alpha() || period <= 0) return;
    SkPaint paint = stroke_paint(color, float(thickness), true);
    // Caps reach half the thickness beyond both ends of a dash.
    paint.setStrokeCap(thickness == 1 ? SkPaint::kSquare_Cap : SkPaint::kRound_Cap);
    const float intervals[] = {float(std::max(0, dash - thickness)), float(period - dash + thickness)};
    paint.setPathEffect(SkDashPathEffect::Make(intervals, phase));
    canvas_->drawLine(from, to, paint);
}
void graphics::draw_dashed_hline(gool::argb color, const gool::rect& r, int dash, int period, int offset) {
    int thickness = std::abs(r.height());
    float middle = float(thickness) / 2, y = float(r.top) + middle;
    float phase = period > 0 ? float(std::abs(r.width()) / period) * 0.5f + float(gool::or_zero(offset)) : 0;
    draw_dashed_line(color, {float(r.left) + middle, y}, {float(r.right) - middle, y}, thickness, dash, period, phase);
}
void graphics::draw_dashed_vline(gool::argb color, const gool::rect& r, int dash, int period, int offset) {
    int thickness = std::abs(r.width());
    float middle = float(thickness) / 2, x = float(r.left) + middle;
    float phase = period > 0 ? float(std::abs(r.height()) / period) * 0.5f + float(gool::or_zero(offset)) : 0;
    draw_dashed_line(color, {x, float(r.top) + middle}, {x, float(r.bottom) - middle}, thickness, dash, period, phase);
}

void graphics::clear_rect(const gool::rect& r) {
    push_clip_rect(r);
    canvas_->clear(SK_ColorTRANSPARENT);
    pop_clip();
}

SkSamplingOptions graphics::sampling() const {
    return state_.image_rendering == 2 ? SkSamplingOptions(SkFilterMode::kLinear, SkMipmapMode::kNearest)
                                       : SkSamplingOptions();
}

SkPaint graphics::image_paint(int opacity) const {
    SkPaint paint;
    paint.setAntiAlias(state_.antialiasing);
    paint.setAlpha(alpha_of(opacity));
    paint.setBlendMode(blend_mode(state_.composite));
    return paint;
}

void graphics::blit_image(gool::bitmap& pixels, const gool::rectf& to, const gool::rect& from, int opacity) {
    SkPaint paint = image_paint(opacity);
    if (const sk_sp<SkImage>& picture = image_of(pixels))
        canvas_->drawImageRect(picture.get(), to_sk(from), to_sk(to.to_rectf()), sampling(), &paint,
                               SkCanvas::kFast_SrcRectConstraint);
}

void graphics::tile_image(gool::image& image, const gool::rect& to, const gool::rect& from, gool::point offset,
                          gool::size tile) {
    if (to.is_empty() || from.is_empty()) return;
    if (tile.width <= 0 || tile.height <= 0) tile = from.size();
    // Narrow strips are how sheets paint flat areas.
    gool::color color;
    if ((tile.width <= 8 || tile.height <= 8) && image.is_uniform_color(from, color))
        return fill_rect(color.unpremultiplied().to_argb(), to);

    tool::handle<gool::bitmap> pixels = image.get_bitmap(this, from.size());
    if (!pixels) return gool::graphics::tile_image(image, to, from, offset, tile);
    gool::rect part = from.intersect(gool::rect::at({}, pixels->get_size()));
    sk_sp<SkImage> picture = part.size() == pixels->get_size() ? image_of(*pixels) : image_of(*pixels, part);
    if (!picture) return;
    SkMatrix matrix = SkMatrix::Translate(float(to.left + offset.x), float(to.top + offset.y));
    matrix.preScale(float(tile.width) / float(from.width()), float(tile.height) / float(from.height()));
    SkPaint paint;
    paint.setShader(picture->makeShader(SkTileMode::kRepeat, SkTileMode::kRepeat, sampling(), &matrix));
    canvas_->drawRect(to_sk(to), paint);
}

}  // namespace xskia

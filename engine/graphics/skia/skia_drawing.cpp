/*
 * Keeps the drawing state and turns states, clips, transforms and layers into calls on the Skia
 * canvas. Setters that affect painting only store the value and mark the fill or stroke paint as
 * stale; no Skia paint is built here for them. A state or clip is one save of the canvas and a
 * layer is two, which the matching pop or close has to restore. Layers also add their pixels to
 * open_pixels_ and to the counted memory until they close.
 */
#include "graphics/skia/skia_drawing.h"

#include "foundation/patience.h"
#include "foundation/taken_memory.h"
#include "graphics/skia/filter_graph.h"
#include "graphics/skia/long_lines.h"
#include "graphics/skia/skia_access.h"
#include "graphics/skia/skia_path.h"
#include "platform/application.h"

#include "include/effects/SkDashPathEffect.h"
#include "include/gpu/ganesh/GrDirectContext.h"

namespace xskia {

static constexpr int64_t bytes_of_pixel = sizeof(uint32_t);

static void save_layer(SkCanvas& canvas, const SkRect& bounds, int opacity, sk_sp<SkImageFilter> filter,
                       gool::composite how = gool::composite::normal) {
    // Opacity 255, or a negative code, without filter or special blending needs no paint.
    // Otherwise the paint takes effect when the layer is restored. To Skia the bounds are only a
    // hint, so callers set the clip first.
    if (alpha_of(opacity) == 255 && !filter && how == gool::composite::normal) {
        canvas.saveLayer(&bounds, nullptr);
        return;
    }
    SkPaint paint;
    paint.setAlpha(alpha_of(opacity));
    paint.setImageFilter(std::move(filter));
    paint.setBlendMode(blend_mode(how));
    canvas.saveLayer(&bounds, &paint);
}

graphics::~graphics() {
    // Undone here since virtual calls from the base's destructor would no longer reach this
    // class's overrides. The canvas lives on, and open saves would stay with it.
    while (restore_state()) {
    }
}

void graphics::flush() {
    // A canvas without a GPU context has nothing to submit.
    if (GrDirectContext* gpu = GrAsDirectContext(canvas_->recordingContext())) gpu->flushAndSubmit();
}

gool::application* graphics::application() const { return &gool::application::instance(); }
tool::handle<gool::path> graphics::create_path() { return new path; }
tool::handle<gool::filter_graph_builder> graphics::create_filter_graph() { return new filter_graph_builder; }

int graphics::push_state() {
    canvas_->save();
    saved_.push_back(state_);
    // The depth before this push: the first one returns 0.
    return int(saved_.size()) - 1;
}

bool graphics::pop_state() {
    if (saved_.empty()) return false;
    state_ = std::move(saved_.back());
    saved_.pop_back();
    // The ready paints were made for the inner state and don't fit the one that returns.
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
    // Only the colour of a solid brush is kept, so later changes to that brush don't show. A
    // colour of none means that the brush counts.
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
    // Other joins, and negative limits, leave the former limit in place.
    if (join == gool::line_join::miter && miter_limit >= 0) state_.miter_limit = miter_limit;
    stroke_.is_ready = false;
}

void graphics::set_dash_style(gool::dash_style style) {
    // The lengths are fixed by the width of this moment, so the width has to be set first: at 3,
    // dash gives 6 on and 6 off, other broken styles 3 and 3.
    float w = stroke_width() * (style == gool::dash_style::dash ? 2 : 1);
    const float intervals[] = {w, w};
    state_.dashes = style == gool::dash_style::solid ? nullptr : SkDashPathEffect::Make(intervals, 0);
    stroke_.is_ready = false;
}

void graphics::set_dash_pattern(tool::slice<float> lengths, float offset) {
    if (stroke_width() <= 0) return;
    // Dashes and gaps come in pairs: an odd list is repeated once.
    std::vector<float> intervals(lengths.begin(), lengths.end());
    // Skia takes only even counts. 5, 3, 2 becomes 5, 3, 2, 5, 3, 2: dashes of 5, 2 and 3 with
    // gaps of 3, 5 and 2.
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
    // The box is in local coordinates: when the origin moves right by 10, the same pixels lie 10
    // further left.
    clip_box = clip_box.translated(-offset.x, -offset.y);
    canvas_->translate(float(offset.x), float(offset.y));
    return std::exchange(offset_, offset);
}

// What two areas have in common may be nothing, and then nothing is seen.
template <class Rect>
static SkRect to_clip(const Rect& r) {
    // to_sk would take a negative extent as positive: an intersection from 10 to 5 would become a
    // clip 5 wide.
    return r.is_empty() ? SkRect::MakeEmpty() : to_sk(r);
}

bool graphics::push_clip_rect(const gool::rect& r) {
    canvas_->save();
    canvas_->clipRect(to_clip(r));
    return true;
}
bool graphics::push_clip_path(const gool::path& p) {
    canvas_->save();
    clip_path(p);
    return true;
}
void graphics::pop_clip() { canvas_->restore(); }
void graphics::clip_rect(const gool::rectf& r) { canvas_->clipRect(to_clip(r), is_turned()); }
void graphics::clip_path(const gool::path& p) {
    // A path that would take too long is left out, and the clip set before stays as it is.
    if (!takes_too_long(sk_path(p))) canvas_->clipPath(sk_path(p), true);
}

// Weighs a filter by its steps and by the area it has to read for the current clip, so the clip
// must be set before. The steps are checked before the filter is built. On null, open_layer goes
// on without a filter, while open_backdrop_layer gives up. The builder has to be one from
// create_filter_graph.
sk_sp<SkImageFilter> graphics::affordable(const gool::filter_graph_builder& asked) {
    const auto& graph = static_cast<const filter_graph_builder&>(asked);
    constexpr double endless = 1e4;  // Skia couldn't even tell what such a filter reads
    if (graph.steps() > endless) return nullptr;
    sk_sp<SkImageFilter> filter = graph.filter();
    if (!filter || !graph.steps()) return filter;
    // Also what lies far from what is seen: shadows of shadows are drawn all the way.
    const SkIRect read = filter->filterBounds(canvas_->getDeviceClipBounds(), canvas_->getTotalMatrix(),
                                              SkImageFilter::kReverse_MapDirection, nullptr);
    const SkISize target = canvas_->getBaseLayerSize();
    const bool fits = filtered_.take({read.left(), read.top(), read.right(), read.bottom()}, graph.steps(),
                                     {target.width(), target.height()});
    return fits ? filter : nullptr;
}

// Needs a save and the layer's clip beforehand: it measures that clip, and the empty clip of a
// refusal has to be undone by the restore. Up to 16,777,216 open pixels are let through. Beyond
// that, a 1920 by 1080 target allows 32 times 2,073,600, or 66,355,200, as long as patience lasts:
// 20,000,000 pixels count as 100 ms. A refused layer is taken off the memory count and returns 0,
// so that closing it subtracts nothing.
int64_t graphics::make_room() {
    constexpr int64_t always = 16 << 20, most_screens = 32, done_in_ms = 200'000;
    const SkISize target = canvas_->getBaseLayerSize();
    const SkIRect clip = canvas_->getDeviceClipBounds();
    const int64_t pixels = int64_t(clip.width()) * clip.height();
    // All that are open have to be put together at the end, which nobody can stop then.
    const int64_t open = open_pixels_ + pixels;
    tool::count_memory(pixels * bytes_of_pixel);
    if (open > always && (open > most_screens * target.width() * target.height() ||
                          tool::patience::is_over_by_now(int(open / done_in_ms)))) {
        tool::count_memory(-pixels * bytes_of_pixel);
        canvas_->clipRect(SkRect::MakeEmpty());
        return 0;
    }
    open_pixels_ = open;
    return pixels;
}

bool graphics::open_layer(const gool::path& area, int opacity, gool::filter_graph_builder* filter,
                          gool::composite how) {
    canvas_->save();
    clip_path(area);
    // Comes before the filter is weighed: after a refusal the clip is empty, and the filter is
    // measured against that.
    const int64_t pixels = make_room();
    save_layer(canvas(), sk_path(area).getBounds(), opacity, filter ? affordable(*filter) : nullptr, how);
    layers_.push_back({.pixels = pixels});
    return true;
}

bool graphics::open_backdrop_layer(const gool::path& area, gool::filter_graph_builder& filter) {
    canvas_->save();
    clip_path(area);
    const sk_sp<SkImageFilter> backdrop = affordable(filter);
    // Nothing was added to layers_, so after false the caller must not close a layer.
    if (!backdrop) return canvas_->restore(), false;
    // The filter is applied to what is already drawn beneath, which becomes the layer's first
    // content.
    canvas().saveLayer({&sk_path(area).getBounds(), nullptr, backdrop.get(), 0});
    layers_.push_back({});
    return true;
}

bool graphics::open_mask_layer(gool::image& mask, mask_mode mode, int opacity) {
    SkRect bounds = SkRect::MakeWH(float(mask.get_size().width), float(mask.get_size().height));
    canvas_->save();
    canvas_->clipRect(bounds, true);
    const int64_t pixels = make_room();
    save_layer(canvas(), bounds, opacity, nullptr);
    layers_.push_back({&mask, mode, pixels});
    return true;
}

void graphics::open_whole_layer() {
    SkPaint paint;
    paint.setBlendMode(blend_mode(state_.composite));
    // Without bounds the layer covers the whole clip, so the blend mode also reaches pixels that
    // no shape touched. It isn't in layers_; blend() restores it.
    canvas().saveLayer(nullptr, &paint);
}

bool graphics::close_layer() {
    if (layers_.empty()) return false;
    open_mask top = std::move(layers_.back());
    layers_.pop_back();
    open_pixels_ -= top.pixels;
    tool::count_memory(-top.pixels * bytes_of_pixel);
    tool::handle<gool::bitmap> mask = top.image ? top.image->get_bitmap(this, top.image->get_size()) : nullptr;
    if (mask) {
        SkPaint paint;
        // Drawn while the layer is still open, so that it cuts only the layer's content. Where the
        // mask's alpha is 0.25, keep_masked leaves a quarter of it, the other mode three quarters.
        paint.setBlendMode(top.mode == mask_mode::keep_masked ? SkBlendMode::kDstIn : SkBlendMode::kDstOut);
        canvas().drawImage(image_of(*mask), 0, 0, sampling(), &paint);
    }
    // First the layer, which is put onto what lies below, then the save that holds its clip.
    canvas_->restore();
    canvas_->restore();
    return true;
}

void graphics::clear_rect(const gool::rect& r) {
    push_clip_rect(r);
    // Clearing replaces pixels regardless of blend mode and opacity, and only the clip bounds it.
    canvas().clear(SK_ColorTRANSPARENT);
    pop_clip();
}

}  // namespace xskia

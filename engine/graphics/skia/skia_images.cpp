// Pictures: drawn once, repeated, or as the filling of a path.
#include "graphics/skia/skia_access.h"
#include "graphics/skia/skia_drawing.h"
#include "graphics/skia/skia_path.h"

#include "include/core/SkShader.h"

namespace xskia {

// Pictures are smoothed only for the value 2; Skia's default options take the nearest pixel,
// without mipmaps.
SkSamplingOptions graphics::sampling() const {
    return state_.image_rendering == 2 ? SkSamplingOptions(SkFilterMode::kLinear, SkMipmapMode::kNearest)
                                       : SkSamplingOptions();
}

// A turned picture gets smooth edges even if the state asks for none.
SkPaint graphics::image_paint(int opacity) const {
    SkPaint paint;
    paint.setAntiAlias(state_.antialiasing || is_turned());
    paint.setAlpha(alpha_of(opacity));
    paint.setBlendMode(shape_blending());
    return paint;
}

void graphics::blit_image(gool::bitmap& pixels, const gool::rectf& to, const gool::rect& from, int opacity) {
    const sk_sp<SkImage>& picture = image_of(pixels);
    if (!picture) return;
    SkPaint paint = image_paint(opacity);
    SkRect target = to_sk(to.to_rectf());
    // A single row or column looks the same wherever it is cut.
    const SkRect seen = cut_to_clip(target);
    if (seen.isEmpty()) return;
    // Cutting a wider part would change its scale, so only a single column is cut: 100,000 units
    // over a clip of 800 become about 800.
    if (from.width() == 1) target.fLeft = seen.fLeft, target.fRight = seen.fRight;
    if (from.height() == 1) target.fTop = seen.fTop, target.fBottom = seen.fBottom;
    // What lies beside a part doesn't mix with it.
    const bool is_whole = from.size() == pixels.get_size();
    const SkSamplingOptions smoothing = shows_pixels(from, target) ? SkSamplingOptions() : sampling();
    blend([&] {
        canvas().drawImageRect(picture.get(), to_sk(from), target, smoothing, &paint,
                               is_whole ? SkCanvas::kFast_SrcRectConstraint : SkCanvas::kStrict_SrcRectConstraint);
    });
}

// Whether each pixel stays one, or becomes an even stripe, so that there is nothing to smooth.
bool graphics::shows_pixels(const gool::rect& from, const SkRect& to) const {
    // A rotated or skewed matrix answers no before mapRect, which would give merely the box around
    // the result.
    const SkMatrix& m = canvas_->getTotalMatrix();
    if (is_recorded_ || !m.isScaleTranslate()) return false;
    const SkRect shown = m.mapRect(to);
    // 16 pixels shown 16 long from 10.0 are exact; from 10.5, or 20 long, they are not. One pixel
    // has no neighbour to mix with.
    auto is_exact = [](int pixels, float start, float length) {
        return pixels == 1 || (length == float(pixels) && start == std::floor(start));
    };
    return is_exact(from.width(), shown.left(), shown.width()) && is_exact(from.height(), shown.top(), shown.height());
}

void graphics::tile_image(gool::image& image, const gool::rect& to, const gool::rect& from, gool::point offset,
                          gool::size tile) {
    if (to.is_empty() || from.is_empty()) return;
    // A tile without a size takes that of the part, which also keeps the scale below above zero.
    if (tile.width <= 0 || tile.height <= 0) tile = from.size();
    // Narrow strips are how sheets paint flat areas.
    gool::color color;
    if ((tile.width <= 8 || tile.height <= 8) && image.is_uniform_color(from, color))
        return fill_rect(color.unpremultiplied().to_argb(), to);

    tool::handle<gool::bitmap> pixels = image.get_bitmap(this, from.size());
    // An image that gives no bitmap is left to the general tiling of the base class.
    if (!pixels) return gool::graphics::tile_image(image, to, from, offset, tile);
    gool::rect part = from.intersect(gool::rect::at({}, pixels->get_size()));
    // The shader repeats its whole image, so a smaller part has to become an image of its own.
    sk_sp<SkImage> picture = part.size() == pixels->get_size() ? image_of(*pixels) : image_of(*pixels, part);
    if (!picture) return;
    SkMatrix matrix = SkMatrix::Translate(float(to.left + offset.x), float(to.top + offset.y));
    // Scaling comes before the shift, so the offset stays in units of the target: a tile of 20
    // from a part of 10 scales by 2 and still starts at to.left + offset.x.
    matrix.preScale(float(tile.width) / float(from.width()), float(tile.height) / float(from.height()));
    SkPaint paint;
    paint.setShader(picture->makeShader(SkTileMode::kRepeat, SkTileMode::kRepeat, sampling(), &matrix));
    paint.setAntiAlias(is_turned());
    canvas().drawRect(to_sk(to), paint);
}

void graphics::fill_path(gool::image& image, const gool::path& p) {
    tool::handle<gool::bitmap> pixels = image.get_bitmap(this, image.get_natural_size());
    sk_sp<SkImage> picture = pixels ? image_of(*pixels) : nullptr;
    if (!picture) return;
    // The first tile begins at the corner of these bounds, which take in the control points of
    // curves too.
    const SkRect& bounds = sk_path(p).getBounds();
    SkMatrix matrix = SkMatrix::Translate(bounds.left(), bounds.top());
    SkPaint paint;
    paint.setAntiAlias(true);
    paint.setShader(picture->makeShader(SkTileMode::kRepeat, SkTileMode::kRepeat, sampling(), &matrix));
    canvas().drawPath(sk_path(p), paint);
}

}  // namespace xskia

#include "layout/text/wide_shadows.h"

#include "layout/paint/shadow_blur.h"

#include "include/core/SkCanvas.h"
#include "include/core/SkImage.h"
#include "include/core/SkMatrix.h"
#include "include/core/SkSurface.h"
#include "include/core/SkTextBlob.h"

#include <cmath>
#include <vector>

namespace html {

namespace {

// Beyond that, nothing is left.
constexpr float deviations_reached = 3;

struct window {
    SkPoint at;
    SkISize size;  // in grains
    float grain;   // pixels of the target, for one of the picture
};

// Each part of it has the grains that the whole would have: nobody sees where a part was painted anew.
window find_window(const SkRect& area, SkPoint origin, float sigma) {
    // Enough for a soft edge to look even. Somebody may see a very large text from far away.
    constexpr float grains_in_deviation = 8, most_grains = 4 << 20;
    for (float grain = std::max(1.0f, sigma / grains_in_deviation);; grain *= 2) {
        const SkPoint at{origin.x() + std::floor((area.left() - origin.x()) / grain) * grain,
                         origin.y() + std::floor((area.top() - origin.y()) / grain) * grain};
        const float width = std::ceil((area.right() - at.x()) / grain);
        const float height = std::ceil((area.bottom() - at.y()) / grain);
        if (width * height <= most_grains) return {at, {int(width), int(height)}, grain};
    }
}

}  // namespace

bool is_wide_shadow(const SkTextBlob& letters, float sigma) {
    constexpr float widest = 50, most_pixels = 1e8f;
    if (sigma <= 0) return false;
    if (sigma > widest) return true;
    SkTextBlob::Iter runs(letters);
    float count = 0;
    for (SkTextBlob::Iter::Run run; runs.next(&run);) count += float(run.fGlyphCount);
    const float side = 2 * deviations_reached * sigma;
    return count * side * side > most_pixels;
}

void draw_wide_shadow(SkCanvas& canvas, const SkTextBlob& letters, SkPoint at, const SkPaint& paint, float sigma) {
    const SkMatrix matrix = canvas.getTotalMatrix();
    SkMatrix back;
    if (!matrix.invert(&back)) return;
    const float reach = deviations_reached * sigma;
    const SkRect text = matrix.mapRect(letters.bounds().makeOffset(at));
    SkRect seen = SkRect::Make(canvas.getDeviceClipBounds());
    if (!seen.intersect(text.makeOutset(reach, reach))) return;
    const window w = find_window(seen.makeOutset(reach, reach), text.TL(), sigma);

    const SkImageInfo only_alpha = SkImageInfo::MakeA8(w.size);
    std::vector<uint8_t> values(only_alpha.computeMinByteSize());
    const sk_sp<SkSurface> picture = SkSurfaces::WrapPixels(only_alpha, values.data(), only_alpha.minRowBytes());
    if (!picture) return;
    SkCanvas& small = *picture->getCanvas();
    small.scale(1 / w.grain, 1 / w.grain);
    small.translate(-w.at.x(), -w.at.y());
    small.concat(matrix);
    SkPaint opaque;
    opaque.setAntiAlias(true);
    small.drawTextBlob(&letters, at.x(), at.y(), opaque);
    // A triangle deviates by its radius / √6.
    const int radius = int(std::lround(sigma / w.grain * std::sqrt(6.0f)));
    blur(values.data(), {w.size.width(), w.size.height()}, radius, radius);

    const SkAutoCanvasRestore restore(&canvas, true);
    canvas.concat(back);
    const sk_sp<SkImage> shadow = SkImages::RasterFromPixmapCopy({only_alpha, values.data(), only_alpha.minRowBytes()});
    const SkRect to =
        SkRect::MakeXYWH(w.at.x(), w.at.y(), float(w.size.width()) * w.grain, float(w.size.height()) * w.grain);
    canvas.drawImageRect(shadow, to, SkSamplingOptions(SkFilterMode::kLinear), &paint);
}

}  // namespace html

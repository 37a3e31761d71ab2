// Between the engine's types and Skia's.
#pragma once

#include "graphics/bitmap.h"
#include "graphics/geometry.h"

#include "include/core/SkColor.h"
#include "include/core/SkImage.h"
#include "include/core/SkMatrix.h"
#include "include/core/SkRect.h"

class SkCanvas;

namespace gool {
class graphics;
}

namespace xskia {

inline SkRect to_sk(const gool::rectf& r) { return SkRect::MakeLTRB(r.left, r.top, r.right, r.bottom); }
inline SkRect to_sk(const gool::rect& r) { return to_sk(r.to_rectf()); }
inline SkColor to_sk(gool::argb c) { return SkColor(c); }
inline SkColor to_sk(gool::color c) { return SkColor(c.to_argb()); }
inline SkMatrix to_sk(const gool::affine_t& m) { return SkMatrix::MakeAll(m.a, m.c, m.tx, m.b, m.d, m.ty, 0, 0, 1); }

// The pixels as an image, without a copy; kept with the bitmap until it changes.
sk_sp<SkImage> image_of(const gool::bitmap&);

// The canvas behind a drawing; null when it isn't one of ours.
SkCanvas* canvas_of(gool::graphics&);

}  // namespace xskia

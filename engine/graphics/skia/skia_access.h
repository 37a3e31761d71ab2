// Between the engine's types and Skia's.
#pragma once

#include "graphics/bitmap.h"
#include "graphics/geometry.h"

#include "include/core/SkColor.h"
#include "include/core/SkImage.h"
#include "include/core/SkMatrix.h"
#include "include/core/SkPixmap.h"
#include "include/core/SkRect.h"
#include "include/core/SkSurfaceProps.h"

class SkCanvas;

namespace xskia {

inline SkPoint to_sk(gool::pointf p) { return {p.x, p.y}; }
inline SkRect to_sk(const gool::rectf& r) { return {r.left, r.top, r.right, r.bottom}; }
// A negative extent counts as positive.
inline SkRect to_sk(const gool::rect& r) { return to_sk(r.to_rectf()); }
inline SkColor to_sk(gool::argb c) { return SkColor(c); }
inline SkColor to_sk(gool::color c) { return SkColor(c.to_argb()); }
inline SkMatrix to_sk(const gool::affine_t& m) { return SkMatrix::MakeAll(m.a, m.c, m.tx, m.b, m.d, m.ty, 0, 0, 1); }

// Negative codes mean that no opacity was given.
inline U8CPU alpha_of(int opacity) { return opacity < 0 ? 255 : U8CPU(std::min(opacity, 255)); }

// A shadow's blur radius spans √3 standard deviations.
inline float shadow_sigma(float blur_radius) { return blur_radius > 0 ? 0.57735f * blur_radius + 0.5f : 0; }

// Every surface draws text with the same weight, light on dark as dark on light.
inline SkSurfaceProps surface_props() { return {0, kUnknown_SkPixelGeometry, 0.2f, 1.2f}; }

// The pixels as an image, without a copy; kept with the bitmap until it changes. What was drawn with it before keeps
// the old pixels.
const sk_sp<SkImage>& image_of(const gool::bitmap&);
sk_sp<SkImage> image_of(const gool::bitmap&, const gool::rect& part);
// For drawing into the bitmap; valid until its pixels are taken for writing again.
SkPixmap writable_pixels(gool::bitmap&);

// The canvas behind a drawing; null when it isn't one of ours.
SkCanvas* canvas_of(gool::graphics&);

}  // namespace xskia

// Brushes as Skia paints.
#pragma once

#include "graphics/drawing_interface.h"

#include "include/core/SkPaint.h"
#include "include/core/SkSamplingOptions.h"

namespace xskia {

SkBlendMode blend_mode(gool::composite);
// Whether it changes what lies outside of a shape, too: nothing is painted there.
bool blends_surroundings(gool::composite);

// As a colour shader, fills would take several times as long on the CPU.
void apply_color(gool::argb, float opacity, SkPaint&);
// Sets the paint's colour or shader. False when the brush paints nothing: a gradient without stops, an image without
// pixels.
bool apply_brush(const gool::brush&, gool::graphics&, const SkSamplingOptions&, float opacity, SkPaint&);

}  // namespace xskia

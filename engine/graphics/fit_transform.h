// Fitting one rectangle into another, as SVG's preserveAspectRatio says it.
#pragma once

#include "graphics/geometry.h"

namespace gool {

struct fit {
    enum : int {
        x_min = 1,
        x_max = 2,
        x_mid = 4,
        y_min = 8,
        y_max = 16,
        y_mid = 32,
        none = 64,           // each axis by itself
        slice = 128,         // covers the target instead of lying inside
        never_larger = 256,  // than the source
        never_smaller = 512,
        centered = x_mid | y_mid
    };
};

namespace geom {

// Where points of the source go; the identity for an empty source.
inline affine_t fit_transform(int mode, const rectf& from, const rectf& to) {
    if (from.is_empty()) return {};
    const float width = std::abs(to.width()), height = std::abs(to.height());
    float sx = width / from.width(), sy = height / from.height();
    pointf at{to.left, to.top};
    if (!(mode & fit::none)) {
        float scale = mode & fit::slice ? std::max(sx, sy) : std::min(sx, sy);
        if (mode & fit::never_larger) scale = std::min(scale, 1.0f);
        if (mode & fit::never_smaller) scale = std::max(scale, 1.0f);
        sx = sy = scale;
        auto place = [mode](int start, int end, float room) { return mode & end ? room : mode & start ? 0 : room / 2; };
        at.x += place(fit::x_min, fit::x_max, width - from.width() * scale);
        at.y += place(fit::y_min, fit::y_max, height - from.height() * scale);
    }
    return {sx, 0, 0, sy, at.x - from.left * sx, at.y - from.top * sy};
}

}  // namespace geom

}  // namespace gool

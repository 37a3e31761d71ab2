/*
 * Translates colours, brushes and blend modes into what an SkPaint takes. apply_brush goes three
 * ways: a solid brush becomes a plain colour, an image a pattern made at each call, and a gradient
 * a shader that stays in the brush. In each case the opacity ends up in the paint's alpha. The
 * paint's blend mode is left to the caller, who gets it from blend_mode.
 */
#include "graphics/skia/skia_brushes.h"

#include "graphics/bitmap.h"
#include "graphics/skia/recorded_drawing.h"
#include "graphics/skia/skia_access.h"

#include "include/core/SkBlendMode.h"
#include "include/core/SkImage.h"
#include "include/core/SkShader.h"
#include "include/effects/SkGradient.h"

#include <numbers>
#include <vector>

namespace xskia {

namespace {

constexpr float degrees = 180 / std::numbers::pi_v<float>;

class kept_shader final : public tool::resource_x<kept_shader> {
public:
    explicit kept_shader(sk_sp<SkShader> shader) : shader(std::move(shader)) {}
    const sk_sp<SkShader> shader;
};

sk_sp<SkShader> radial_gradient(const gool::radial_brush& brush, const SkGradient& gradient, SkMatrix matrix) {
    float radius = std::max(brush.rx, brush.ry);
    // A focus off the centre, or with a radius of its own, needs a gradient between two circles:
    // the focal one at position 0, the outer one at 1.
    if (brush.focus != brush.center || brush.focal_radius > 0)
        return SkShaders::TwoPointConicalGradient(to_sk(brush.focus), brush.focal_radius, to_sk(brush.center), radius,
                                                  gradient, &matrix);
    // Skia's gradient is round, so an ellipse is that circle squeezed about its centre: rx 50 and
    // ry 100 give a radius of 100 and scales of 0.5 and 1. A radius of 0 would divide by zero.
    if (brush.rx != brush.ry && radius > 0)
        matrix.preScale(brush.rx / radius, brush.ry / radius, brush.center.x, brush.center.y);
    return SkShaders::RadialGradient(to_sk(brush.center), radius, gradient, &matrix);
}

sk_sp<SkShader> make_gradient(const gool::gradient_brush& brush) {
    std::vector<SkColor4f> colors;
    std::vector<float> positions;
    for (const gool::gradient_stop& stop : brush.stops) {
        colors.push_back(SkColor4f::FromColor(to_sk(stop.color)));
        positions.push_back(stop.position == gool::unset_float ? 0 : stop.position);
    }
    if (colors.empty()) return nullptr;
    using spread = gool::gradient_brush::spread;
    // Left at usual, linear gradients outside SVG run back and forth beyond their ends; radial,
    // conic and SVG ones hold their end colours.
    const bool is_mirrored =
        brush.beyond == spread::mirrored ||
        (brush.beyond == spread::usual && brush.get_kind() == gool::brush::kind::linear && !brush.as_in_svg);
    SkTileMode tiling = is_mirrored                        ? SkTileMode::kMirror
                        : brush.beyond == spread::repeated ? SkTileMode::kRepeat
                                                           : SkTileMode::kClamp;
    // Flag 1 makes Skia mix premultiplied colours, so that a fully transparent stop adds no hue of
    // its own; for SVG the plain components are mixed.
    SkGradient gradient({colors, positions, tiling}, SkGradient::Interpolation::FromFlags(brush.as_in_svg ? 0 : 1));
    SkMatrix matrix = brush.transform.is_identity() ? SkMatrix::I() : to_sk(brush.transform);
    switch (brush.get_kind()) {
        case gool::brush::kind::linear: {
            const auto& linear = static_cast<const gool::linear_brush&>(brush);
            const SkPoint ends[] = {to_sk(linear.from), to_sk(linear.to)};
            return SkShaders::LinearGradient(ends, gradient, &matrix);
        }
        case gool::brush::kind::radial:
            return radial_gradient(static_cast<const gool::radial_brush&>(brush), gradient, matrix);
        default: {
            const auto& conic = static_cast<const gool::conic_brush&>(brush);
            // Skia's sweep begins at the right, while a start of 0 here means the top, hence 90
            // degrees less. A start of π/2 gives 90 - 90 = 0, the right; with 0.5 turns the
            // colours then span 180 degrees.
            matrix.preRotate(conic.start * degrees - 90, conic.center.x, conic.center.y);
            return SkShaders::SweepGradient(to_sk(conic.center), 0, 360 * conic.turns, gradient, &matrix);
        }
    }
}

// One pixel of the image covers one of the device, whatever its scale. Not kept with the brush: scale, sampling and
// the image's pixels change.
sk_sp<SkShader> make_pattern(const gool::image_brush& brush, gool::graphics& g, const SkSamplingOptions& sampling) {
    if (!brush.image) return nullptr;
    gool::image& image = *brush.image;
    // A recording is repeated as a picture in the brush's tile size and needs no bitmap; without a
    // tile width it becomes pixels like other images.
    if (const auto* recording = tool::as<command_list>(&image); recording && brush.tile.width > 0) {
        const SkMatrix place = to_sk(brush.transform);
        const SkRect tile = SkRect::MakeWH(brush.tile.width, brush.tile.height);
        return recording->picture() ? recording->picture()->makeShader(SkTileMode::kRepeat, SkTileMode::kRepeat,
                                                                       SkFilterMode::kLinear, &place, &tile)
                                    : nullptr;
    }
    tool::handle<gool::bitmap> pixels = image.get_bitmap(&g, image.get_natural_size());
    sk_sp<SkImage> picture = pixels ? image_of(*pixels) : nullptr;
    if (!picture) return nullptr;
    // At a device scale of 2 the image is shrunk to 0.5, so that two of its pixels fill one unit.
    SkMatrix matrix = SkMatrix::Scale(1 / g.device_scale().x, 1 / g.device_scale().y);
    return picture->makeShader(SkTileMode::kRepeat, SkTileMode::kRepeat, sampling, &matrix);
}

}  // namespace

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
        case plus: return SkBlendMode::kPlus;
        default: return SkBlendMode::kSrcOver;
    }
}

bool blends_surroundings(gool::composite c) {
    using enum gool::composite;
    // Where the source is empty, each of these leaves transparent pixels: destination_in, for one,
    // multiplies the target by a source alpha of 0.
    return c == copy || c == source_in || c == source_out || c == destination_in || c == destination_atop;
}

void apply_color(gool::argb color, float opacity, SkPaint& paint) {
    // A shader left from earlier use would win over the colour. Below, the opacity multiplies the
    // colour's own alpha: 0.5 at an opacity of 0.5 gives 0.25.
    if (paint.getShader()) paint.setShader(nullptr);
    paint.setColor(to_sk(color));
    if (opacity < 1) paint.setAlphaf(paint.getAlphaf() * opacity);
}

bool apply_brush(const gool::brush& brush, gool::graphics& g, const SkSamplingOptions& sampling, float opacity,
                 SkPaint& paint) {
    if (brush.get_kind() == gool::brush::kind::solid) {
        apply_color(static_cast<const gool::solid_brush&>(brush).color, opacity, paint);
        return true;
    }
    sk_sp<SkShader> shader;
    if (brush.get_kind() == gool::brush::kind::image) {
        shader = make_pattern(static_cast<const gool::image_brush&>(brush), g, sampling);
    } else {
        // The shader depends on the brush alone, not on the graphics or the sampling, so one
        // serves all drawings. A null one is kept too, so a gradient without stops isn't built
        // again.
        if (!brush.backend_shader)
            brush.backend_shader = new kept_shader(make_gradient(static_cast<const gool::gradient_brush&>(brush)));
        shader = static_cast<const kept_shader&>(*brush.backend_shader).shader;
    }
    // The paint still has its former colour or shader here, so callers must not draw with it.
    if (!shader) return false;
    paint.setShader(std::move(shader));
    paint.setColor(SK_ColorBLACK);
    paint.setAlphaf(opacity);
    return true;
}

}  // namespace xskia

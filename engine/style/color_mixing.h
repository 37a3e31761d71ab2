// Colours between two others, as "in oklch" and its kin ask for them.
#pragma once

#include "style/color_value.h"

#include <array>
#include <optional>

namespace gool {

enum class mixing_space : uint8_t { srgb, srgb_linear, oklab, oklch, lab, lch, hsl, hwb, xyz };

// By the name that style sheets give it.
std::optional<mixing_space> mixing_space_named(std::u16string_view);
// Red, green and blue (to 255 in srgb), a lightness with two others, a hue last, or white, black and a hue.
std::array<double, 3> parts_in(mixing_space, color);
// Around the hues of such a space.
enum class hue_way : uint8_t { shorter, longer, increasing, decreasing };
std::optional<hue_way> hue_way_named(std::u16string_view);
// The share is that of the second colour.
color mix_in(mixing_space, color from, color to, float share, hue_way = hue_way::shorter);

}  // namespace gool

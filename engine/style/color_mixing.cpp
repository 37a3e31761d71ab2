/*
 * Mixes two colours in a chosen space. Both are taken apart into three numbers there, the numbers
 * are mixed with regard to alpha, and the result is turned back into bytes. Taking apart mostly
 * goes through linear light, and from there to XYZ, Oklab or Lab, while srgb, hsl and hwb work on
 * the encoded channels. Where a space has a hue, it is kept as the third number, and the mixing
 * relies on that place to treat it as an angle.
 */
#include "style/color_mixing.h"

#include <cmath>

namespace gool {

namespace {

using parts = std::array<double, 3>;

constexpr double degrees = 3.14159265358979 / 180;

// Undoes the sRGB curve. Its straight piece near black ends between the bytes 10 (0.0392) and 11
// (0.0431).
double linear(uint8_t c) {
    const double n = c / 255.0;
    return n <= 0.04045 ? n / 12.92 : std::pow((n + 0.055) / 1.055, 2.4);
}
parts linear(color c) { return {linear(c.red()), linear(c.green()), linear(c.blue())}; }

parts to_xyz(const parts& c) {
    return {0.41239079926595934 * c[0] + 0.357584339383878 * c[1] + 0.1804807884018343 * c[2],
            0.21263900587151027 * c[0] + 0.715168678767756 * c[1] + 0.07219231536073371 * c[2],
            0.01933081871559182 * c[0] + 0.11919477979462598 * c[1] + 0.9505321522496607 * c[2]};
}

// The factors of each of the first three rows add up to 1, so a grey gives three equal roots, and
// the second and third part come out as almost 0. Almost, for rounding leaves a tiny rest, whose
// angle means nothing.
parts to_oklab(const parts& c) {
    const double l = std::cbrt(0.4122214708 * c[0] + 0.5363325363 * c[1] + 0.0514459929 * c[2]);
    const double m = std::cbrt(0.2119034982 * c[0] + 0.6806995451 * c[1] + 0.1073969566 * c[2]);
    const double s = std::cbrt(0.0883024619 * c[0] + 0.2817188376 * c[1] + 0.6299787005 * c[2]);
    return {0.2104542553 * l + 0.7936177850 * m - 0.0040720468 * s,
            1.9779984951 * l - 2.4285922050 * m + 0.4505937099 * s,
            0.0259040371 * l + 0.7827717662 * m - 0.8086757660 * s};
}

parts to_lab(const parts& c) {
    const parts d65 = to_xyz(c);
    // Under the light D50, as shares of its white.
    const double xyz[] = {
        (1.0479298208405488 * d65[0] + 0.022946793341019088 * d65[1] - 0.05019222954313557 * d65[2]) /
            0.9642956764295677,
        0.029627815688159344 * d65[0] + 0.990434484573249 * d65[1] - 0.01707382502938514 * d65[2],
        (-0.009243058152591178 * d65[0] + 0.015055144896577895 * d65[1] + 0.7518742899580008 * d65[2]) /
            0.8251046025104602};
    // Both pieces meet at 216/24389, where each gives 24/116. White has 1 for all three shares and
    // so a lightness of 116 - 16 = 100.
    auto f = [](double t) { return t > 216.0 / 24389 ? std::cbrt(t) : (24389.0 / 27 * t + 16) / 116; };
    return {116 * f(xyz[1]) - 16, 500 * (f(xyz[0]) - f(xyz[1])), 200 * (f(xyz[1]) - f(xyz[2]))};
}

// The second and third part as a distance from grey, and a hue.
parts polar(const parts& c) { return {c[0], std::hypot(c[1], c[2]), std::atan2(c[2], c[1]) / degrees}; }

// The way back from parts_in, so both must agree on the order and range of the parts for every
// space. Alpha comes separately, from 0 to 1.
color color_of(mixing_space space, const parts& c, float alpha) {
    const float first = float(c[0]), second = float(c[1]), third = float(c[2]);
    const float numbers[] = {first, second, third};
    color result;
    // Clamped before the cast, which would turn 256 into 0.
    auto byte = [](double n) { return uint8_t(std::clamp(std::lround(n), 0l, 255l)); };
    switch (space) {
        case mixing_space::srgb: return {byte(c[0]), byte(c[1]), byte(c[2]), byte(double(alpha) * 255)};
        case mixing_space::srgb_linear: color_in_space(u"srgb-linear", numbers, alpha, result); return result;
        case mixing_space::xyz: color_in_space(u"xyz", numbers, alpha, result); return result;
        case mixing_space::oklab: return color_from_oklab(first, second, third, alpha);
        case mixing_space::oklch: return color_from_oklch(first, second, third, alpha);
        case mixing_space::lab: return color_from_lab(first, second, third, alpha);
        case mixing_space::lch: return color_from_lch(first, second, third, alpha);
        // The constructor wants the hue first, but the parts have it last, hence the reversed
        // order.
        case mixing_space::hsl: return hsl(third, second, first).to_color().with_alpha(byte(double(alpha) * 255));
        case mixing_space::hwb: {
            const color pure = hsl(third, 1, 0.5f).to_color();
            // Squeezes each channel of the pure hue between white and black. With 0.2 of white and
            // 0.4 of black, 255 becomes 255 * 0.4 + 51 = 153, and 0 becomes 51.
            auto part = [&](uint8_t n) { return byte(n * (1 - c[0] - c[1]) + c[0] * 255); };
            return {part(pure.red()), part(pure.green()), part(pure.blue()), byte(double(alpha) * 255)};
        }
    }
    return result;
}

// A space whose third part is an angle has to be named here, or mix_in would mix its hue like a
// plain number.
bool has_hue(mixing_space s) {
    return s == mixing_space::oklch || s == mixing_space::lch || s == mixing_space::hsl || s == mixing_space::hwb;
}

bool is_grey(color c) { return c.red() == c.green() && c.green() == c.blue(); }

}  // namespace

// Alpha has no place in the parts, so a caller that needs it must take it from the colour.
parts parts_in(mixing_space space, color c) {
    switch (space) {
        case mixing_space::srgb: return {double(c.red()), double(c.green()), double(c.blue())};
        case mixing_space::srgb_linear: return linear(c);
        case mixing_space::xyz: return to_xyz(linear(c));
        case mixing_space::oklab: return to_oklab(linear(c));
        case mixing_space::oklch: return polar(to_oklab(linear(c)));
        case mixing_space::lab: return to_lab(linear(c));
        case mixing_space::lch: return polar(to_lab(linear(c)));
        case mixing_space::hsl: {
            const hsl h(c);
            return {double(h.lightness), double(h.saturation), double(h.hue)};
        }
        case mixing_space::hwb:
            return {std::min({c.red(), c.green(), c.blue()}) / 255.0,
                    1 - std::max({c.red(), c.green(), c.blue()}) / 255.0, double(hsl(c).hue)};
    }
    return {};
}

// All the names of XYZ share one space. Going from one white to another is a matrix, and mixing
// before or after a matrix gives the same colour.
std::optional<mixing_space> mixing_space_named(std::u16string_view name) {
    constexpr struct {
        std::u16string_view name;
        mixing_space space;
    } all[] = {{u"srgb", mixing_space::srgb},   {u"srgb-linear", mixing_space::srgb_linear},
               {u"oklab", mixing_space::oklab}, {u"oklch", mixing_space::oklch},
               {u"lab", mixing_space::lab},     {u"lch", mixing_space::lch},
               {u"hsl", mixing_space::hsl},     {u"hwb", mixing_space::hwb},
               {u"xyz", mixing_space::xyz},     {u"xyz-d65", mixing_space::xyz},
               {u"xyz-d50", mixing_space::xyz}};
    for (const auto& known : all) {
        if (known.name == name) return known.space;
    }
    return std::nullopt;
}

std::optional<hue_way> hue_way_named(std::u16string_view name) {
    constexpr std::u16string_view all[] = {u"shorter", u"longer", u"increasing", u"decreasing"};
    const auto* found = std::ranges::find(all, name);
    if (found == std::end(all)) return std::nullopt;
    // The place in the list is the value, so the names must stay in the order of the enumeration.
    return hue_way(found - all);
}

color mix_in(mixing_space space, color from, color to, float share, hue_way hues) {
    parts a = parts_in(space, from), b = parts_in(space, to);
    // What can't be seen has no colour of its own, and what is grey no hue.
    if (!from.alpha()) a = b;
    // If both are transparent, both now have the parts of the second, and the alpha of the result
    // is 0.
    if (!to.alpha()) b = a;
    const double alpha_a = from.alpha() / 255.0, alpha_b = to.alpha() / 255.0, t = double(share);
    const double alpha = alpha_a + (alpha_b - alpha_a) * t;
    parts mixed{};
    for (size_t i = 0; i < 3; ++i) {
        if (i == 2 && has_hue(space)) {
            // Asked of the bytes and not of the parts, where the hue of a grey is left over from
            // rounding. Two greys end up with one hue between them.
            if (is_grey(from)) a[i] = b[i];
            if (is_grey(to)) b[i] = a[i];
            // The shorter way, from -180 to 180: from 350 to 10 it is 20 and not -340.
            double way = std::remainder(b[i] - a[i], 360.0);
            const bool is_other_way = hues == hue_way::longer || (hues == hue_way::increasing && way < 0) ||
                                      (hues == hue_way::decreasing && way > 0);
            // Turns 20 into -340. Equal hues stay where they are instead of going all the way
            // round.
            if (is_other_way && way != 0) way -= std::copysign(360.0, way);
            // A hue isn't weighted by alpha. Adding two turns keeps the number positive for fmod,
            // as a hue may start at -180 and the way may be nearly -360.
            mixed[i] = std::fmod(a[i] + way * t + 720, 360.0);
        } else if (alpha > 0) {
            // Weighted by alpha, so that the fainter colour counts for less. Halfway from an
            // opaque 200 to a half transparent 0, it is 200 * 0.5 / 0.75, about 133. At alpha 0
            // the part stays 0 and nothing is divided by it.
            mixed[i] = (a[i] * alpha_a * (1 - t) + b[i] * alpha_b * t) / alpha;
        }
    }
    return color_of(space, mixed, float(alpha));
}

}  // namespace gool

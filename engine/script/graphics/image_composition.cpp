/*
 * Mixes rows of 32-bit pixels, with the alpha in the top byte, by operators that are chosen by
 * name. find_pixel_mixer() looks a name up in a table of row functions; compose() clips the two
 * pictures against each other and runs the function it is given once for each row that is left.
 * Operators that treat the channels apart are integer formulas wrapped by mix(), while those that
 * need the three colours together work on floats and are wrapped by blend(). Neither wrapper keeps
 * state between pixels, so an operator is a formula and its line in the table.
 */
#include "script/graphics/image_composition.h"

#include <algorithm>
#include <cmath>

namespace qjs {

namespace {

// ---- One channel: s and d of the source and the destination, sa and da their alphas. All colours are multiplied by
// alpha, and 255 is full.

// Integers as the results are described: the quotient cut off here, rounded in rounded().
constexpr int cut(int product) { return product / 255; }
// Divides by 255 to the nearest without a division, for products from 0 to 255 * 255. 100 * 150 =
// 15000 gives (15128 + 59) >> 8 = 59, where cut() gives 58.
constexpr int rounded(int product) { return (product + 128 + ((product + 128) >> 8)) >> 8; }
constexpr int limited(int product) { return product <= 0 ? 0 : product >= 255 * 255 ? 255 : rounded(product); }

int src_over(int s, int d, int sa, int) { return cut(d * (255 - sa)) + s; }
int dst_over(int s, int d, int, int da) { return cut(s * (255 - da)) + d; }
int src_in(int s, int, int, int da) { return cut(s * da); }
int dst_in(int, int d, int sa, int) { return cut(d * sa); }
int src_out(int s, int, int, int da) { return cut(s * (255 - da)); }
int dst_out(int, int d, int sa, int) { return cut(d * (255 - sa)); }
int src_atop(int s, int d, int sa, int da) { return cut(d * (255 - sa)) + cut(s * da); }
int dst_atop(int s, int d, int sa, int da) { return cut(s * (255 - da)) + cut(d * sa); }
int exclusive(int s, int d, int sa, int da) { return cut(s * (255 - da)) + cut(d * (255 - sa)); }

// What the two have apart from each other, and their blended colours where they meet.
int apart(int s, int d, int sa, int da) { return s * (255 - da) + d * (255 - sa); }

int multiply(int s, int d, int sa, int da) { return limited(apart(s, d, sa, da) + s * d); }
int screen(int s, int d, int, int) { return s + d - rounded(s * d); }
// Twice the product in the dark half, and the same on inverted colours in the light one. The
// caller says which colour picks the half: for opaque s 200 and d 100, overlay() looks at d and
// gets 40000 / 255 = 157, while hard_light() looks at s and gets 65025 - 2 * 55 * 155 = 47975, so
// 188.
int contrast(int s, int d, int sa, int da, bool is_dark) {
    return limited(apart(s, d, sa, da) + (is_dark ? 2 * s * d : sa * da - 2 * (sa - s) * (da - d)));
}
int overlay(int s, int d, int sa, int da) { return contrast(s, d, sa, da, 2 * d <= da); }
int hard_light(int s, int d, int sa, int da) { return contrast(s, d, sa, da, 2 * s <= sa); }
// Comparing s * da with d * sa compares the colours as they are without their alphas, and needs no
// division. For opaque 200 and 100 the sum less the greater leaves the smaller, 100.
int darken(int s, int d, int sa, int da) { return s + d - rounded(std::max(s * da, d * sa)); }
int lighten(int s, int d, int sa, int da) { return s + d - rounded(std::min(s * da, d * sa)); }
int difference(int s, int d, int sa, int da) { return s + d - 2 * rounded(std::min(s * da, d * sa)); }
int exclusion(int s, int d, int, int) { return limited(255 * d + (255 - 2 * d) * s); }

// A destination of 0 stays dark even under a full source, so it is tested first; s >= sa then
// keeps the divisor sa - s above 0. Opaque s 200 and d 40 give 40 * 255 / 55 = 185.
int color_dodge(int s, int d, int sa, int da) {
    if (!d) return rounded(s * (255 - da));
    const int blended = s >= sa ? sa * da : sa * std::min(da, d * sa / (sa - s));
    return limited(blended + apart(s, d, sa, da));
}
// A full destination stays full even where s is 0, so that test comes first; the next one keeps s
// from being a divisor of 0.
int color_burn(int s, int d, int sa, int da) {
    if (d == da) return limited(sa * da + apart(s, d, sa, da));
    if (!s) return rounded(d * (255 - sa));
    return limited(sa * (da - std::min(da, (da - d) * sa / s)) + apart(s, d, sa, da));
}

int soft_light(int s, int d, int sa, int da) {
    // m is the destination without its alpha, on a scale to 256, and the sign of lift tells
    // whether the source darkens or lightens. Opaque s 64 and d 128 give m 128 and lift -127, so
    // the factor is 255 - 64 = 191 and the result 128 * 191 / 255 = 96.
    const int m = da ? d * 256 / da : 0, lift = 2 * s - sa;
    auto lightened = [&](int by) { return d * sa + ((da * lift * by) >> 8); };
    int blended;
    if (lift <= 0)
        blended = d * (sa + ((lift * (256 - m)) >> 8));
    else if (4 * d <= da)
        blended = lightened(((16 * m * (m + 64) * (m - 256)) >> 16) + 7 * m);
    else
        blended = lightened(int(std::sqrt(float(256 * m))) - m);
    return limited(blended + apart(s, d, sa, da));
}

int joint_alpha(int sa, int da) { return sa + da - cut(sa * da); }
int blended_alpha(int sa, int da) { return sa + da - rounded(sa * da); }
int exclusive_alpha(int sa, int da) { return sa + da - 2 * cut(sa * da); }
// Sent through src_atop() like a colour, the alpha could lose one to the two cuts: 128 and 128
// would give 63 + 64 = 127.
int kept_alpha(int, int da) { return da; }
// Most operators treat the alpha as one more colour.
template <auto Color>
int same_as_color(int sa, int da) {
    return Color(sa, da, sa, da);
}

template <auto Color, auto Alpha = same_as_color<Color>>
void mix(uint32_t* to, const uint32_t* from, int count) {
    for (int i = 0; i < count; ++i) {
        const uint32_t source = from[i], target = to[i];
        const int sa = int(source >> 24), da = int(target >> 24);
        // Pixels that aren't multiplied by their alpha could give more than there is.
        auto channel = [&](int shift) {
            const int mixed = Color(int(source >> shift & 255), int(target >> shift & 255), sa, da);
            return uint32_t(std::clamp(mixed, 0, 255)) << shift;
        };
        // The alpha isn't clamped as the channels are: an Alpha function must stay within 0 to 255
        // by itself, or its upper bits are lost in the shift.
        to[i] = uint32_t(Alpha(sa, da)) << 24 | channel(16) | channel(8) | channel(0);
    }
}

void copy(uint32_t* to, const uint32_t* from, int count) { std::copy_n(from, count, to); }

// ---- All three colours together, 0 to 1

struct rgb {
    float r, g, b;

    float least() const { return std::min({r, g, b}); }
    float most() const { return std::max({r, g, b}); }
    float luminosity() const { return 0.3f * r + 0.59f * g + 0.11f * b; }
    float saturation() const { return most() - least(); }

    template <class Change>
    rgb each(Change&& change) const {
        return {change(r), change(g), change(b)};
    }
    rgb times(float factor) const {
        return each([=](float c) { return c * factor; });
    }
    rgb with_saturation(float wanted) const {
        const float low = least(), range = saturation();
        return each([=](float c) { return range > 0 ? (c - low) * wanted / range : 0; });
    }
    // Brought back between 0 and the alpha, with the same luminosity.
    rgb with_luminosity(float wanted, float alpha) const {
        // The weights in luminosity() add up to 1, so the same amount added to the three colours
        // moves the luminosity by just that amount.
        const float more = wanted - luminosity();
        rgb c = each([=](float c) { return c + more; });
        const float l = c.luminosity(), low = c.least(), high = c.most();
        if (low < 0 && l > low) c = c.each([=](float c) { return l + (c - l) * l / (l - low); });
        // Shrinks the distances from l, which leaves the luminosity as it is; high > l keeps the
        // divisor above 0. Colours 1.2, 0.6, 0.6 have l 0.78, so with alpha 1 the factor is 0.22 /
        // 0.42 and they become 1, 0.69, 0.69.
        if (high > alpha && high > l) c = c.each([=](float c) { return l + (c - l) * (alpha - l) / (high - l); });
        return c.each([](float c) { return std::max(c, 0.0f); });
    }
};

// Colours come multiplied by their own alpha. Multiplying by the other's brings saturation and
// luminosity to the scale of sa * da, the share where both pictures meet, which is also the upper
// limit for the result.
rgb hue(const rgb& s, const rgb& d, float sa, float da) {
    return s.times(sa).with_saturation(d.saturation() * sa).with_luminosity(d.luminosity() * sa, sa * da);
}
rgb saturation(const rgb& s, const rgb& d, float sa, float da) {
    return d.times(sa).with_saturation(s.saturation() * da).with_luminosity(d.luminosity() * sa, sa * da);
}
rgb color(const rgb& s, const rgb& d, float sa, float da) {
    return s.times(da).with_luminosity(d.luminosity() * sa, sa * da);
}
rgb luminosity(const rgb& s, const rgb& d, float sa, float da) {
    return d.times(sa).with_luminosity(s.luminosity() * da, sa * da);
}

template <auto Blend>
void blend(uint32_t* to, const uint32_t* from, int count) {
    auto part = [](uint32_t pixel, int shift) { return float(pixel >> shift & 255) / 255; };
    auto colors = [part](uint32_t pixel) { return rgb{part(pixel, 16), part(pixel, 8), part(pixel, 0)}; };
    auto whole = [](float part) { return uint32_t(std::clamp(part * 255, 0.0f, 255.0f)); };
    for (int i = 0; i < count; ++i) {
        const rgb s = colors(from[i]), d = colors(to[i]);
        const float sa = part(from[i], 24), da = part(to[i], 24);
        const rgb mixed = Blend(s, d, sa, da);
        auto over = [=](float s, float d, float mixed) { return (1 - da) * s + (1 - sa) * d + mixed; };
        to[i] = whole(sa + (1 - sa) * da) << 24 | whole(over(s.r, d.r, mixed.r)) << 16 |
                whole(over(s.g, d.g, mixed.g)) << 8 | whole(over(s.b, d.b, mixed.b));
    }
}

constexpr struct {
    std::string_view name;
    pixel_mixer* run;
} mixers[] = {
    {"src-over", mix<src_over, joint_alpha>},
    {"dst-over", mix<dst_over, joint_alpha>},
    {"src-in", mix<src_in>},
    {"dst-in", mix<dst_in>},
    {"src-out", mix<src_out>},
    {"dst-out", mix<dst_out>},
    {"src-atop", mix<src_atop, kept_alpha>},
    {"dst-atop", mix<dst_atop>},
    {"xor", mix<exclusive, exclusive_alpha>},
    {"copy", copy},
    {"multiply", mix<multiply, blended_alpha>},
    {"screen", mix<screen, blended_alpha>},
    {"overlay", mix<overlay, blended_alpha>},
    {"darken", mix<darken, blended_alpha>},
    {"lighten", mix<lighten, blended_alpha>},
    {"difference", mix<difference, blended_alpha>},
    {"exclusion", mix<exclusion, blended_alpha>},
    {"hue", blend<hue>},
    {"saturation", blend<saturation>},
    {"luminosity", blend<luminosity>},
    {"color", blend<color>},
    {"soft-light", mix<soft_light, blended_alpha>},
    {"hard-light", mix<hard_light, blended_alpha>},
    {"color-burn", mix<color_burn, blended_alpha>},
    {"color-dodge", mix<color_dodge, blended_alpha>},
};

}  // namespace

// Names must match exactly. Test for null before calling compose(), which takes a reference.
pixel_mixer* find_pixel_mixer(std::string_view name) {
    const auto* found = std::ranges::find(mixers, name, [](const auto& m) { return m.name; });
    return found != std::end(mixers) ? found->run : nullptr;
}

void compose(gool::bitmap& to, gool::point at, const gool::bitmap& from, gool::rect part, pixel_mixer& run) {
    part = part.intersect(gool::rect::at({}, from.get_size()));
    const gool::rect area = gool::rect::at(at, part.size()).intersect(gool::rect::at({}, to.get_size()));
    if (area.is_empty()) return;
    // Added to a place in the target, this gives the place in the source: with at.x -5 and a part
    // that begins at 10, shift.x is 15, and target column 0 takes source column 15.
    const gool::point shift = part.origin() - at;
    // Taken before mutable_pixels() is called, so that the source pointer stays valid whatever
    // that call does to a store both pictures share.
    const tool::handle<tool::blob> kept = from.get_store();  // a picture may be mixed into itself
    const uint32_t* source = from.pixels().data();
    uint32_t* pixels = to.mutable_pixels();
    to.set_has_alpha(true);
    for (int y = area.top; y < area.bottom; ++y)
        run(pixels + ptrdiff_t(y) * to.get_size().width + area.left,
            source + ptrdiff_t(y + shift.y) * from.get_size().width + area.left + shift.x, area.width());
}

}  // namespace qjs

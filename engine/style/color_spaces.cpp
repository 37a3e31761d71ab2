// Colours between the ways to describe them. The Lab ones follow CSS Color Module Level 4.
#include "style/color_channels.h"

#include <array>
#include <cmath>

namespace gool {

namespace {

constexpr float degrees = 3.14159265f / 180;

// Channels beyond the range of sRGB end here: 1.2 becomes 306 and then 255, and what is negative
// becomes 0. A half is rounded up to 128.
uint8_t to_byte(double n) { return uint8_t(std::clamp(std::lround(n * 255), 0l, 255l)); }

// Expects max to be one of the three channels, unchanged, since it is found again by comparing.
// Without a range there is no hue, and 0 avoids the division.
float hue_of(float r, float g, float b, float max, float range) {
    if (range <= 0) return 0;
    // The greatest channel picks the third of the wheel, and the other two the place in it. Red 1,
    // green 0 and blue 0.5 give 60 * -0.5 = -30, which the next line turns into 330.
    float hue = 60 * (max == r ? (g - b) / range : max == g ? (b - r) / range + 2 : (r - g) / range + 4);
    return hue < 0 ? hue + 360 : hue;
}

// The colour on the wheel, between a low and a high channel.
color_channels on_wheel(float hue, float low, float high, float alpha) {
    // Written as a negation so that a NaN is caught too. What is outside, 360 included, becomes 0,
    // which keeps the sector a valid index.
    if (!(hue >= 0 && hue < 360)) hue = 0;
    int sector = int(hue / 60);
    // In each sector one channel is high, one low, and one on its way between them. Hue 90 between
    // 0 and 1 is halfway through sector 1, so red is falling at 0.5, green is 1 and blue 0.
    float part = hue / 60 - float(sector), rising = low + (high - low) * part, falling = high - (high - low) * part;
    const float all[6][3] = {{high, rising, low},  {falling, high, low}, {low, high, rising},
                             {low, falling, high}, {rising, low, high},  {high, low, falling}};
    const float* c = all[sector % 6];
    return {c[0], c[1], c[2], alpha};
}

color to_bytes(const color_channels& c) {
    return {to_byte(double(c.red)), to_byte(double(c.green)), to_byte(double(c.blue)), to_byte(double(c.alpha))};
}
color_channels channels_of(color c) {
    return {c.red() / 255.0f, c.green() / 255.0f, c.blue() / 255.0f, c.alpha() / 255.0f};
}

color from_linear(double r, double g, double b, float alpha) {
    auto encode = [](double x) {
        double n = std::abs(x), encoded = n <= 0.0031308 ? 12.92 * n : 1.055 * std::pow(n, 1 / 2.4) - 0.055;
        // The curve is worked out for the absolute value, since a fractional power of a negative
        // number is NaN. With its sign back, the channel is clamped to 0.
        return to_byte(x < 0 ? -encoded : encoded);
    };
    return {encode(r), encode(g), encode(b), to_byte(double(alpha))};
}

}  // namespace

hsl::hsl(color c) {
    float r = c.red() / 255.0f, g = c.green() / 255.0f, b = c.blue() / 255.0f;
    float max = std::max({r, g, b}), min = std::min({r, g, b}), range = max - min;
    lightness = (max + min) / 2;
    // The range as a share of the widest one possible at this lightness. For channels from 0.6 to
    // 1, lightness is 0.8 and 0.4 / (2 - 1.6) gives a saturation of 1. Black and white have no
    // range, and the first test spares them a division by 0.
    saturation = range <= 0 ? 0 : lightness < 0.5f ? range / (max + min) : range / (2 - max - min);
    hue = hue_of(r, g, b, max, range);
    alpha = c.alpha() / 255.0f;
}

color hsl::to_color() const {
    // Finds the highest channel, and the lowest lies as far below the lightness as this lies
    // above. Lightness 0.8 with saturation 1 gives back 1 and 0.6.
    float high = lightness <= 0.5f ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
    return to_bytes(on_wheel(hue, 2 * lightness - high, high, alpha));
}

// By way of channels as floats, so the bytes are not rounded a second time before the hue is
// taken.
hsv::hsv(color c) : hsv(to_hsv(channels_of(c))) {}

color hsv::to_color() const { return to_bytes(to_channels(*this)); }

hsv to_hsv(const color_channels& c) {
    float max = std::max({c.red, c.green, c.blue}), range = max - std::min({c.red, c.green, c.blue});
    // Black has no highest channel to divide by and gets a saturation of 0.
    return {hue_of(c.red, c.green, c.blue, max, range), max > 0 ? range / max : 0, max, c.alpha};
}

// The value is the highest channel and the saturation says how far the lowest lies below it: value
// 0.8 with saturation 0.25 gives 0.6.
color_channels to_channels(const hsv& c) { return on_wheel(c.hue, c.value * (1 - c.saturation), c.value, c.alpha); }

color color_from_lab(float l, float a, float b, float alpha) {
    // The inverse of a cube root with a straight piece near black. The two pieces meet at 6/29.
    auto inverse = [](double t) { return t > 6.0 / 29 ? t * t * t : (t - 4.0 / 29) * 3 * (6.0 / 29) * (6.0 / 29); };
    double fy = (double(l) + 16) / 116;
    double x = 0.9642956764295677 * inverse(fy + double(a) / 500), y = inverse(fy),
           z = 0.8251046025104602 * inverse(fy - double(b) / 200);
    // Goes from XYZ under D50 to linear sRGB in one step, with the change of white already in the
    // factors. Lightness 100 without a and b gives 1 for all three channels.
    return from_linear(3.134135852900119 * x - 1.617385998018044 * y - 0.4906622179110974 * z,
                       -0.9787954765557776 * x + 1.916254377395988 * y + 0.03344287339036688 * z,
                       0.07195539255794736 * x - 0.2289767598151819 * y + 1.405386035113117 * z, alpha);
}

color color_from_lch(float l, float c, float h, float alpha) {
    // A negative chroma would point to the opposite hue, so it counts as grey. The hue itself may
    // be any angle, as sine and cosine repeat.
    c = std::max(c, 0.0f);
    return color_from_lab(l, c * std::cos(h * degrees), c * std::sin(h * degrees), alpha);
}

color color_from_oklab(float lightness, float a, float b, float alpha) {
    auto cube = [](double n) { return n * n * n; };
    // These cubes undo cube roots. Without a and b all three are equal, which gives a grey:
    // lightness 0.5 is 0.125 in linear light and ends as the byte 99.
    double l = cube(double(lightness) + 0.3963377774 * double(a) + 0.2158037573 * double(b));
    double m = cube(double(lightness) - 0.1055613458 * double(a) - 0.0638541728 * double(b));
    double s = cube(double(lightness) - 0.0894841775 * double(a) - 1.2914855480 * double(b));
    return from_linear(4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
                       -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
                       -0.0041960863 * l - 0.7034186147 * m + 1.7076147010 * s, alpha);
}

color color_from_oklch(float l, float c, float h, float alpha) {
    c = std::max(c, 0.0f);
    return color_from_oklab(l, c * std::cos(h * degrees), c * std::sin(h * degrees), alpha);
}

namespace {

using triple = std::array<double, 3>;
using matrix = std::array<triple, 3>;

triple multiplied(const matrix& m, const triple& c) {
    triple out{};
    for (size_t i = 0; i < 3; ++i) out[i] = m[i][0] * c[0] + m[i][1] * c[1] + m[i][2] * c[2];
    return out;
}

// Keeps the sign, so that channels below 0, which wide colours may have, pass through the power
// without becoming NaN.
double powered(double n, double exponent) { return std::copysign(std::pow(std::abs(n), exponent), n); }
double from_srgb_curve(double n) {
    return std::abs(n) <= 0.04045 ? n / 12.92 : std::copysign(std::pow((std::abs(n) + 0.055) / 1.055, 2.4), n);
}
double from_rec2020_curve(double n) {
    constexpr double alpha = 1.09929682680944, beta = 0.018053968510807;
    // The number is still encoded, while beta is a limit in linear light. Times 4.5 it is the same
    // limit on the encoded side, about 0.081.
    return std::abs(n) < beta * 4.5 ? n / 4.5 : std::copysign(std::pow((std::abs(n) + alpha - 1) / alpha, 1 / 0.45), n);
}
// Both pieces meet at 1/32, where each gives 1/512.
double from_prophoto_curve(double n) { return std::abs(n) <= 16.0 / 512 ? n / 16 : powered(n, 1.8); }

// To XYZ under the light D65.
constexpr matrix unchanged = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
// Each row makes one of X, Y and Z from the three channels. The middle row adds up to 1, so that
// white has a Y of 1.
constexpr matrix of_srgb = {{{0.41239079926595934, 0.357584339383878, 0.1804807884018343},
                             {0.21263900587151027, 0.715168678767756, 0.07219231536073371},
                             {0.01933081871559182, 0.11919477979462598, 0.9505321522496607}}};
constexpr matrix of_display_p3 = {{{0.4865709486482162, 0.26566769316909306, 0.1982172852343625},
                                   {0.2289745640697488, 0.6917385218365064, 0.079286914093745},
                                   {0, 0.04511338185890264, 1.043944368900976}}};
constexpr matrix of_a98 = {{{0.5766690429101305, 0.1855582379065463, 0.1882286462349947},
                            {0.29734497525053605, 0.6273635662554661, 0.07529145849399788},
                            {0.02703136138641234, 0.07068885253582723, 0.9913375368376388}}};
constexpr matrix of_rec2020 = {{{0.6369580483012914, 0.14461690358620832, 0.1688809751641721},
                                {0.2627002120112671, 0.6779980715188708, 0.05930171646986196},
                                {0, 0.028072693049087428, 1.060985057710791}}};
// Under the light D50.
constexpr matrix of_prophoto = {{{0.7977604896723027, 0.13518583717574031, 0.0313493495815248},
                                 {0.2880711282292934, 0.7118432178101014, 0.00008565396060525902},
                                 {0, 0, 0.8251046025104601}}};
constexpr matrix d50_to_d65 = {{{0.9554734527042182, -0.023098536874261423, 0.0632593086610217},
                                {-0.028369706963208136, 1.0099954580058226, 0.021041398966943008},
                                {0.012314001688319899, -0.020507696433477912, 1.3303659366080753}}};
// The inverse of of_srgb. It expects the light D65, so whatever is under D50 has to be converted
// first.
constexpr matrix to_srgb = {{{3.2409699419045226, -1.537383177570094, -0.4986107602930034},
                             {-0.9692436362808796, 1.8759675015077202, 0.04155505740717559},
                             {0.05563007969699366, -0.20397695888897652, 1.0569715142428786}}};

struct color_space {
    std::u16string_view name;
    double (*to_linear)(double);
    // A reference, so the matrix must live as long as the table, as the constants above do.
    const matrix& to_xyz;
    bool is_d50 = false;
};
constexpr double as_it_is(double n) { return n; }
// Holds for each name its curve, its matrix and its light. An entry is all that another space of
// this kind needs here.
constexpr color_space spaces[] = {
    {u"srgb", from_srgb_curve, of_srgb},
    {u"srgb-linear", as_it_is, of_srgb},
    {u"display-p3", from_srgb_curve, of_display_p3},
    {u"a98-rgb", [](double n) { return powered(n, 563.0 / 256); }, of_a98},
    {u"rec2020", from_rec2020_curve, of_rec2020},
    {u"prophoto-rgb", from_prophoto_curve, of_prophoto, true},
    {u"xyz", as_it_is, unchanged},
    {u"xyz-d65", as_it_is, unchanged},
    {u"xyz-d50", as_it_is, unchanged, true},
};

}  // namespace

// Returns false for a name that isn't in the table, compared letter by letter, and leaves out as
// it was.
bool color_in_space(std::u16string_view name, const float (&parts)[3], float alpha, color& out) {
    for (const color_space& space : spaces) {
        if (space.name != name) continue;
        triple c{};
        // The curve has to come off before the matrices, which hold for linear light alone.
        for (size_t i = 0; i < 3; ++i) c[i] = space.to_linear(double(parts[i]));
        c = multiplied(space.to_xyz, c);
        if (space.is_d50) c = multiplied(d50_to_d65, c);
        c = multiplied(to_srgb, c);
        // What sRGB can't show is clipped in here. The pure green of display-p3 comes as about
        // -0.22, 1.04 and -0.08, and leaves as 0, 255 and 0.
        out = from_linear(c[0], c[1], c[2], alpha);
        return true;
    }
    return false;
}

color mix(color from, color to, float t) {
    // Cuts the fraction off instead of rounding: halfway from 0 to 255 is 127. The share is
    // expected from 0 to 1, which keeps the number within a byte.
    auto between = [t](int a, int b) { return uint8_t(float(a) + float(b - a) * t); };
    auto channels = [&](color a, color b) {
        return color(between(a.red(), b.red()), between(a.green(), b.green()), between(a.blue(), b.blue()),
                     between(a.alpha(), b.alpha()));
    };
    bool same_color = from.with_alpha(255) == to.with_alpha(255);
    // With equal alphas the weights would cancel out, and a colour that just fades must keep its
    // channels, so neither takes the way through premultiplied bytes, which loses precision.
    // Otherwise premultiplying keeps a transparent end from tinting the mix.
    if (from.alpha() == to.alpha() || same_color) return channels(from, to);
    return channels(from.premultiplied(), to.premultiplied()).unpremultiplied();
}

}  // namespace gool

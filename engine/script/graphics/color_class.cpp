/*
 * Defines the script class Graphics.Color: how colours are made from texts, levels, bytes or hue
 * wheels, and how they are read, compared and written out. Native functions pass color_v, which
 * may be undefined, and turn it into a plain colour of byte channels for reading. The two tables
 * bind these functions to their script names, and the class entry joins them with the constructor.
 * declare_color_class() publishes the class and registers make_object(), which wraps colour values
 * from native code in the same class.
 */
#include "script/graphics/color_class.h"

#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "script/style_conversion.h"
#include "style/color_channels.h"

#include <cmath>

namespace qjs {

namespace {

using gool::color, gool::color_channels, gool::hsl, gool::hsv, html::color_v;

using numbers = std::vector<float>;

// NaN and negative levels fail the comparison and give 0. The cap comes before the cast, which is
// undefined for values that don't fit. Fractions are cut: 127.5 gives 127.
uint8_t to_byte(double level) { return uint8_t(level > 0 ? std::min(level, 255.0) : 0); }

// ---- Making one

// A number that isn't there, or isn't one, leaves the colour opaque.
float alpha_or_opaque(std::optional<float> alpha) { return std::isnan(alpha.value_or(NAN)) ? 1 : *alpha; }

color_v make(call& c) {
    // A single argument is converted as a whole. Counts other than 1, 3 and 4 give an undefined
    // colour.
    if (c.count == 1) return to_color(c.context, c.arguments[0]);
    if (c.count != 3 && c.count != 4) return {};
    uint8_t channels[4] = {0, 0, 0, 255};
    // Rounds, unlike of_levels(): a level of 0.5 becomes 128 here and 127 there.
    for (int i = 0; i < c.count; ++i) channels[i] = to_byte(to_double(c.context, c.arguments[i]) * 255 + 0.5);
    return color(channels[0], channels[1], channels[2], channels[3]);
}

color_v of_levels(float r, float g, float b, std::optional<float> a) {  // as ever, these are cut
    return color(to_byte(r * 255), to_byte(g * 255), to_byte(b * 255), to_byte(alpha_or_opaque(a) * 255));
}
color_v of_bytes(int r, int g, int b, std::optional<float> a) {
    // Alpha is a byte here, like the other channels, so 1 is almost transparent. Missing, NaN and
    // exactly -1 mean opaque; other negative numbers give 0.
    const float alpha = a.value_or(-1);
    return color(to_byte(r), to_byte(g), to_byte(b), std::isnan(alpha) || alpha == -1 ? 255 : to_byte(alpha));
}

// NaN gives 0, as it fails the comparison.
float unit(float n) { return n > 0 ? std::min(n, 1.0f) : 0; }

template <class Wheel>
color_v on_wheel(float hue, float saturation, float third, std::optional<float> alpha) {
    // The hue is held, not wrapped: 370 becomes 359.99 and -10 becomes 0.
    return Wheel(hue > 0 ? std::min(hue, 359.99f) : 0, unit(saturation), unit(third), unit(alpha_or_opaque(alpha)))
        .to_color();
}

color_v between(const color_v& from, const color_v& to, float progress) {
    // Progress beyond either end stays at that end.
    return gool::mix(from.to_color(), to.to_color(), unit(progress));
}

numbers hsv_to_rgb(float h, float s, float v, std::optional<float> a) {
    // Works on bare numbers and makes no colour. Only a negative saturation is corrected; alpha is
    // passed through as it came, or is 1 when missing.
    const color_channels c = gool::to_channels(hsv(h, std::max(s, 0.0f), v));
    return {c.red, c.green, c.blue, a.value_or(1)};
}
numbers rgb_to_hsv(float r, float g, float b, std::optional<float> a) {
    const hsv c = gool::to_hsv({r, g, b});
    return {c.hue, c.saturation, c.value, a.value_or(1)};
}

// ---- Reading it

template <uint8_t (color::*Channel)() const>
int byte_of(const color_v& c) {
    return (c.to_color().*Channel)();
}
template <uint8_t (color::*Channel)() const>
double level_of(const color_v& c) {
    // The same channel from 0 to 1: a byte of 51 reads as 0.2.
    return byte_of<Channel>(c) / 255.0;
}

numbers as_hsv(const color_v& c) {
    const hsv on(c.to_color());
    return {on.hue, on.saturation, on.value, on.alpha};
}
numbers as_hsl(const color_v& c) {
    const hsl on(c.to_color());
    return {on.hue, on.saturation, on.lightness, on.alpha};
}

uint32_t packed(const color_v& c) { return c.to_color().packed_bgr(); }

// The case of the form matters. For red 255, green 128, blue 0 and alpha 128, "RGBA" gives
// #ff800080 and "rgba" gives rgba(255,128,0,0.502). An empty or unknown form falls through to the
// colour's own text.
tool::string text(const color_v& value, const tool::string& form) {
    const color c = value.to_color();
    const int r = c.red(), g = c.green(), b = c.blue(), a = c.alpha();
    if (form == "RGB") return tool::format("#%02x%02x%02x", r, g, b);
    if (form == "RGBA") return tool::format("#%02x%02x%02x%02x", r, g, b, a);
    if (form == "rgb") return tool::format("rgb(%d,%d,%d)", r, g, b);
    if (form == "rgba") return tool::format("rgba(%d,%d,%d,%.3g)", r, g, b, a / 255.0);
    return tool::utf8::from_wchars(value.to_string());
}

// In sums with texts it is one: "1px solid " + color.
JSValue primitive(call& c, const color_v& value, const tool::string& wanted) {
    // The language passes "number", "string" or "default"; a sum passes "default" and so gets the
    // text.
    return wanted == "number" ? to_script(c, packed(value)) : to_script(c, text(value, {}));
}

// Also with a text: color == "red".
std::optional<bool> equal(const xcontext& c, JSValueConst a, JSValueConst b) {
    const color_v x = to_color(c, a), y = to_color(c, b);
    // No answer, rather than false, when either side isn't a colour.
    return x.is_defined() && y.is_defined() ? std::optional(x.to_color() == y.to_color()) : std::nullopt;
}

color_v self(call& c, JSValueConst v) { return to_color(c.context, v); }

// Small letters read levels from 0 to 1, capitals read bytes.
constinit const auto color_members = members<self_converted<self>>(
    tag("Graphics.Color"), method<text>("toString", 1), method<packed>("valueOf", 0),
    method<primitive>("[Symbol.toPrimitive]", 1), getter<level_of<&color::red>>("r", listed),
    getter<level_of<&color::green>>("g", listed), getter<level_of<&color::blue>>("b", listed),
    getter<level_of<&color::alpha>>("a", listed), getter<byte_of<&color::red>>("R", listed),
    getter<byte_of<&color::green>>("G", listed), getter<byte_of<&color::blue>>("B", listed),
    getter<byte_of<&color::alpha>>("A", listed), getter<as_hsv>("hsv", listed), getter<as_hsl>("hsl", listed),
    operation<equal>("=="));

// The same goes for making them: "rgb" takes levels and "RGB" bytes. "hsv2rgb" and "rgb2hsv"
// return lists of numbers, not colours.
constinit const auto color_statics =
    functions(method<of_levels>("rgb", 4), method<of_bytes>("RGB", 4), method<on_wheel<hsv>>("hsv", 4),
              method<on_wheel<hsl>>("hsl", 4), method<hsv_to_rgb>("hsv2rgb", 4), method<rgb_to_hsv>("rgb2hsv", 4),
              method<between>("morph", 3));

JSValue make_object(JSContext* c, const tool::value& v) {
    return guarded(c, [&] {
        color_v color;
        color.from_value(v);
        return wrap(c, color);
    });
}

}  // namespace

// Here to_value unpacks a script object into a native value, and make_object() goes the other way.
constinit const script_class color_class{
    .name = "Color",
    .published_on = "Graphics",
    .holds = holds<color_v>,
    .constructor = made_by_or_called<make>,
    .constructor_length = 4,
    .members = color_members,
    .statics = color_statics,
    .to_value = [](JSContext*, JSValueConst v) { return unpack<color_v>(native_in(v)).to_value(); }};

void declare_color_class(JSContext* c) {
    declare(c, color_class);
    publish(c, color_class, "", "Color");
    set_object_maker(tool::value::kind::color, make_object);
}

argument<color_v>::argument(call& c, JSValueConst v) : value(to_color(c.context, v)) {}

}  // namespace qjs

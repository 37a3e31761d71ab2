/*
 * Turns CSS colour functions such as rgb(), color-mix() and morph() into colour values.
 * evaluate_color_function() branches on the lowercased name: morph() and color-mix() read the call
 * itself, since they need its keys or its comma groups, while the branches after them read the
 * flat list that arguments_of() makes. Colours inside morph(), tint() and color-mix() pass through
 * to_color(), which evaluates them first, so calls can be nested. Input that a branch refuses
 * yields an empty value instead of an error. parse_color_text() is the way in for plain text that
 * belongs to no element.
 */
#include "css/css_parser.h"
#include "css/values/property_rule.h"
#include "css/values/value_evaluation.h"
#include "dom/element.h"
#include "style/color_mixing.h"
#include "style/computed_style.h"

#include <cmath>

namespace html {

using tool::value;

namespace {

using arguments = tool::array<value>;

// One list of three numbers, or a list and an alpha behind a slash, are arguments too.
arguments arguments_of(const tool::function_value& call) {
    arguments all;
    if (call.params.size() == 1 && call.param(0).is(value::kind::array)) {
        const value& list = call.param(0);
        if (list.units() != value::slash_list) return arguments(list.style_items());
        // For rgb(255 0 0 / 50%) the first element is the list 255 0 0 and the second is 50%, so
        // the alpha lands in fourth place, where alpha_of() looks for it.
        all = arguments(list.get_element(0).style_items());
        all.push(list.get_element(1));
        return all;
    }
    for (const auto& param : call.params) all.push(param.value);
    return all;
}

// NaN has to be caught first: std::clamp would hand it through, and converting it to uint8_t is
// undefined.
float clamped(float n, float low, float high) { return std::isnan(n) ? low : std::clamp(n, low, high); }

float degrees(const value& v) {
    return v.is(value::kind::angle) ? float(v.get_angle() * 180 / 3.14159265358979) : float(v.get_double());
}

bool is_above_one(const value& v) { return v.is_number() && v.get_double() > 1; }

// Integers count to 255, fractions and percentages to 1. Fractions beside larger numbers count to 255, too.
uint8_t channel(const arguments& all, size_t i) {
    const value& v = all[int(i)];
    // The first three arguments are judged together, so callers must have checked that there are
    // three. With 0.5 0.2 0.1 the first channel becomes 127.5 and rounds to 128; with 0.5 200 0 it
    // isn't scaled, because 200 is above one.
    const bool is_share = v.is(value::kind::real) && std::none_of(all.begin(), all.begin() + 3, is_above_one);
    const float n = is_share ? float(v.get_double()) * 255 : number_or_share(v, 255, 0);
    return uint8_t(clamped(std::round(n), 0, 255));
}

uint8_t alpha_of(const arguments& all) {
    return all.size() > 3 ? uint8_t(clamped(number_or_share(all[3], 1, 1), 0, 1) * 255) : 255;
}

value to_value(gool::color c) { return color_v(c).to_value(); }

// False means that the value names no colour, and out is then untouched. currentcolor is replaced
// by the colour of the context's style, as the callers compute with actual channels; without a
// style it is converted as it stands.
bool to_color(const value& v, element_context& context, gool::color& out) {
    value evaluated = evaluate_value(v, context);
    color_v color;
    if (!color.from_value(evaluated) || !color.is_defined()) return false;
    const style* s = context.style();
    out = (color.is_current() && s ? s->color : color).to_color();
    return true;
}

// Moves a share that lies between 0 and 1 towards 1, or towards 0 when the change is negative.
float shifted(float n, float change) { return change < 0 ? n * (1 + change) : n + change * (1 - n); }

value tint(const arguments& all, element_context& context) {
    gool::color base;
    if (all.size() < 2 || !to_color(all[0], context, base)) return {};
    gool::hsl c(base);
    // A lightness of 0.4 becomes 0.7 with a change of 0.5, and 0.2 with −0.5. As the change is
    // held between −1 and 1, the result can't leave the range from 0 to 1.
    c.lightness = shifted(c.lightness, clamped(number_or_share(all[1], 1, 1), -1, 1));
    if (all.size() > 2) c.saturation = shifted(c.saturation, clamped(number_or_share(all[2], 1, 0), -1, 1));
    // The result is opaque, whatever alpha the base colour had.
    c.alpha = 1;
    return to_value(c.to_color());
}

float wrapped_hue(float hue) {
    // fmod keeps the sign, hence the second step: 750 becomes 30, but −30 stays −30 and needs a
    // full turn added to become 330.
    hue = std::fmod(hue, 360.0f);
    return hue < 0 ? hue + 360 : hue;
}

// morph(color, lighten: 20%, rotate: 30deg, …): one change after the other.
value morph(const tool::function_value& call, element_context& context) {
    gool::color c;
    if (call.params.size() < 2 || !to_color(call.param(0), context, c)) return {};
    // Each round starts from the colour that the round before left, so the order of the parameters
    // matters. Parameters without a key are passed over here; the other colour for "mix" is one of
    // them.
    for (int i = 1; i < call.params.size(); ++i) {
        const value &key = call.params.at(i).key, &v = call.param(i);
        if (key.is_undefined() || v.is_undefined()) continue;
        tool::wchars name = key.get_chars();
        float amount = number_or_share(v, 1, 1);
        uint8_t alpha = c.alpha();
        gool::hsl hsl(c);
        // Adding and subtracting may push the shares out of range, so they are clamped before the
        // way back. The alpha saved at the start of the round is put on again.
        auto from_hsl = [&] {
            hsl.saturation = clamped(hsl.saturation, 0, 1);
            hsl.lightness = clamped(hsl.lightness, 0, 1);
            c = hsl.to_color().with_alpha(alpha);
        };
        if (name == u"hue" || name == u"rotate") {
            // Anything but an angle is a part of the full circle: 0.25 turns by 90 degrees.
            float turn = v.is(value::kind::angle) ? degrees(v) : amount * 360;
            hsl.hue = wrapped_hue(name == u"hue" ? turn : hsl.hue + turn);
            from_hsl();
        } else if (name == u"lightness")
            hsl.lightness = amount, from_hsl();
        else if (name == u"lighten")
            hsl.lightness += amount, from_hsl();
        else if (name == u"darken")
            hsl.lightness -= amount, from_hsl();
        else if (name == u"saturation")
            hsl.saturation = amount, from_hsl();
        else if (name == u"saturate")
            hsl.saturation += amount, from_hsl();
        else if (name == u"desaturate")
            hsl.saturation -= amount, from_hsl();
        else if (name == u"value") {
            gool::hsv hsv(c);
            hsv.value = clamped(amount, 0, 1);
            c = hsv.to_color().with_alpha(alpha);
        } else if (name == u"opacity")
            c = c.with_alpha(uint8_t(clamped(amount * 255, 0, 255)));
        else if (name == u"opacify")
            c = c.with_alpha(uint8_t(clamped(float(alpha) + amount * 255, 0, 255)));
        else if (name == u"mix") {
            gool::color other;
            // The other colour is always the second parameter, wherever "mix" stands, which is why
            // at least three parameters are needed.
            if (call.params.size() < 3 || !to_color(call.param(1), context, other)) return {};
            c = gool::mix(c, other, clamped(amount, 0, 1));
        } else if (name == u"grayscale") {
            // The weights add up to 256, so white stays at 255 and the sum divided by 256 always
            // fits a byte.
            uint8_t gray = uint8_t((77 * c.red() + 151 * c.green() + 28 * c.blue()) / 256);
            c = gool::mix(c, gool::color(gray, gray, gray, alpha), clamped(amount, 0, 1));
        } else if (name == u"sepia") {
            // The weights for red add up to 1.351, so bright colours overflow and must be clamped:
            // white gives 255, 255, 238.
            auto mixed = [&](float r, float g, float b) {
                return uint8_t(clamped(r * float(c.red()) + g * float(c.green()) + b * float(c.blue()), 0, 255));
            };
            gool::color sepia(mixed(0.393f, 0.769f, 0.189f), mixed(0.349f, 0.686f, 0.168f),
                              mixed(0.272f, 0.534f, 0.131f), alpha);
            c = gool::mix(c, sepia, clamped(amount, 0, 1));
        } else {
            return {};
        }
    }
    return to_value(c);
}

// color-mix(in srgb, red 30%, blue): what one colour leaves open of the whole is the other's.
value mix(const tool::function_value& call, element_context& context) {
    gool::color colors[2];
    // −1 marks a share that wasn't written, which must stay distinct from a written 0%.
    float shares[2] = {-1, -1};
    if (call.params.size() != 3) return {};
    for (int i = 0; i < 2; ++i) {
        // The share may stand before or after its colour, as the items are told apart by kind and
        // not by place.
        for (const value& item : call.param(i + 1).style_items()) {
            const bool is_share = item.is(value::kind::length);
            if (is_share)
                shares[i] = clamped(number_or_share(item, 1, 0), 0, 1);
            else if (!to_color(item, context, colors[i]))
                return {};
        }
    }
    const tool::slice<value> in = call.param(0).style_items();
    if (!in.front().is_string() || in.front().get_chars() != u"in") return {};
    const std::optional<gool::mixing_space> space =
        in.size() > 1 ? gool::mixing_space_named(in[1].get_chars().view()) : std::nullopt;
    const gool::hue_way hues =
        (in.size() > 2 && in[2].is_string() ? gool::hue_way_named(in[2].get_chars().view()) : std::nullopt)
            .value_or(gool::hue_way::shorter);
    // The order of these two lines matters. With neither share given, the first becomes 0.5 and
    // the second then takes the remaining 0.5; with only the second given as 30%, the first
    // becomes 0.7.
    if (shares[0] < 0) shares[0] = shares[1] < 0 ? 0.5f : 1 - shares[1];
    if (shares[1] < 0) shares[1] = 1 - shares[0];
    const float sum = shares[0] + shares[1];
    // Two shares of 0% leave nothing to mix, and the divisions by the sum below would fail.
    if (sum <= 0) return {};
    // Where no space was found, the sRGB way below is taken. In both ways the shares are scaled to
    // a whole, and a sum below 1 thins the alpha: 20% and 20% of opaque colours mix evenly, with
    // an alpha of 102.
    if (space && space != gool::mixing_space::srgb) {
        const gool::color c = gool::mix_in(*space, colors[0], colors[1], shares[1] / sum, hues);
        return to_value(c.with_alpha(uint8_t(float(c.alpha()) * std::min(sum, 1.0f) + 0.5f)));
    }
    // Each counts by what can be seen of it.
    const float seen[] = {shares[0] / sum * float(colors[0].alpha()), shares[1] / sum * float(colors[1].alpha())};
    const float alpha = seen[0] + seen[1];
    auto mixed = [&](uint8_t a, uint8_t b) {
        // Opaque red mixed evenly with a fully transparent colour stays pure red, with an alpha of
        // 128, because the other one has no weight. When neither can be seen, the check avoids a
        // division by zero.
        return uint8_t(alpha > 0 ? (float(a) * seen[0] + float(b) * seen[1]) / alpha + 0.5f : 0);
    };
    return to_value({mixed(colors[0].red(), colors[1].red()), mixed(colors[0].green(), colors[1].green()),
                     mixed(colors[0].blue(), colors[1].blue()), uint8_t(alpha * std::min(sum, 1.0f) + 0.5f)});
}

// A pure colour with some white and some black in it.
gool::color hwb(float hue, float white, float black) {
    // Too much of both is scaled down to a whole, which leaves no room for the hue: 0.8 and 0.8
    // become 0.5 and 0.5, a grey of 128.
    if (white + black > 1) white /= white + black, black = 1 - white;
    const gool::color pure = gool::hsl(hue, 1, 0.5f).to_color();
    auto mixed = [&](uint8_t c) { return uint8_t(float(c) * (1 - white - black) + white * 255 + 0.5f); };
    return {mixed(pure.red()), mixed(pure.green()), mixed(pure.blue())};
}

// color(display-p3 0.2 1 30%), and perhaps an alpha behind a slash.
value in_named_space(const arguments& all) {
    gool::color c;
    // A name and three parts are required, and a fifth argument is the alpha.
    if (all.size() < 4 || all.size() > 5 || !all[0].is_string()) return {};
    const float alpha = all.size() > 4 ? clamped(number_or_share(all[4], 1, 1), 0, 1) : 1;
    const float parts[] = {number_or_share(all[1], 1, 0), number_or_share(all[2], 1, 0), number_or_share(all[3], 1, 0)};
    return gool::color_in_space(all[0].get_chars().view(), parts, alpha, c) ? to_value(c) : value();
}

}  // namespace

value evaluate_color_function(const value& v, element_context& context) {
    const tool::function_value* call = v.get_function();
    // Values that aren't function calls are handed back unchanged.
    if (!call) return v;
    tool::ustring name = call->name.to_lower();
    // The colour that the element ends up with, whoever names it later.
    if (name == u"currentcolor") return color_v::current().to_value();
    if (name == u"morph") return morph(*call, context);
    if (name == u"color-mix") return mix(*call, context);
    arguments all = arguments_of(*call);
    if (name == u"tint") return tint(all, context);
    if (name == u"light-dark") return all.is_empty() ? value() : all[0];
    if (name == u"color") return in_named_space(all);  // or a variable that isn't there
    // From here on at least three arguments are certain, which channel() and the lambdas below
    // rely on.
    if (all.size() != 3 && all.size() != 4) return {};
    // The newer functions know no commas, and between commas stand numbers only.
    const bool has_commas = call->params.size() > 1,
               is_old = name.to_slice().starts_with(u"rgb") || name.to_slice().starts_with(u"hs");
    // Both "none" and nested lists rule out the comma form. A call with a single list parameter
    // has no commas and skips this test.
    const bool is_plain = std::none_of(
        all.begin(), all.end(), [](const value& v) { return v.is(value::kind::array) || v.is_null(value::none); });
    if (has_commas && !(is_old && is_plain)) return {};

    uint8_t alpha = alpha_of(all);
    float opacity = alpha / 255.0f;
    if (name == u"rgb" || name == u"rgba") return to_value({channel(all, 0), channel(all, 1), channel(all, 2), alpha});
    if (name == u"hsl" || name == u"hsla" || name == u"hsv" || name == u"hwb") {
        const float hue = wrapped_hue(degrees(all[0]));
        // Numbers are shares, or percentages where one is larger than that.
        const float unit = is_above_one(all[1]) || is_above_one(all[2]) ? 100 : 1;
        // hsl(120 100 50) has numbers above one, so the unit is 100 and the shares are 1 and 0.5;
        // hsl(120 1 0.5) gives the same with a unit of 1. For hwb these two are white and black,
        // for hsv saturation and value.
        const float s = clamped(number_or_share(all[1], unit, 0) / unit, 0, 1);
        const float l = clamped(number_or_share(all[2], unit, 0) / unit, 0, 1);
        gool::color c = name == u"hsv"   ? gool::hsv(hue, s, l).to_color()
                        : name == u"hwb" ? hwb(hue, s, l)
                                         : gool::hsl(hue, s, l).to_color();
        return to_value(c.with_alpha(alpha));
    }
    // The whole is what a percentage is taken of, and the bounds may lie beyond it: the chroma of
    // lch() has a whole of 150, but plain numbers may go up to 230.
    auto part = [&](int i, float whole, float low, float high) {
        return clamped(number_or_share(all[i], whole, 0), low, high);
    };
    auto hue = [&] { return wrapped_hue(degrees(all[2])); };
    if (name == u"oklch")
        return to_value(gool::color_from_oklch(part(0, 1, 0, 1), part(1, 0.4f, 0, 0.5f), hue(), opacity));
    if (name == u"lch")
        return to_value(gool::color_from_lch(part(0, 100, 0, 100), part(1, 150, 0, 230), hue(), opacity));
    if (name == u"oklab")
        return to_value(
            gool::color_from_oklab(part(0, 1, 0, 1), part(1, 0.4f, -0.4f, 0.4f), part(2, 0.4f, -0.4f, 0.4f), opacity));
    if (name == u"lab")
        return to_value(
            gool::color_from_lab(part(0, 100, 0, 100), part(1, 125, -125, 125), part(2, 125, -125, 125), opacity));
    return {};
}

color_v parse_color_text(tool::wchars text) {
    value read = parse_css_variable(nullptr, {}, text);
    if (needs_evaluation(read)) {
        // A context needs an element even if there is none to speak of, so an empty div stands in.
        // The handle keeps it alive until the evaluation is done.
        const auto nobody = tool::make_handle<element>(tag::div);
        element_context context(nullptr, nullptr, *nobody);
        read = evaluate_value(read, context);
    }
    color_v color;
    set_color(color, read);
    return color;
}

}  // namespace html

/*
 * Rewrites a relative colour such as rgb(from red r g 128) into an ordinary call with numbers.
 * without_origin() reads the colour after "from", offers its parts by name through parts_of_color,
 * and puts numbers in place of single names and calculations alike. The result is shaped for
 * evaluate_color_function(), so the scale of each number has to fit what that function expects.
 */
#include "css/values/color_references.h"

#include "css/expression_vm.h"
#include "css/values/value_evaluation.h"
#include "style/color_mixing.h"
#include "style/computed_style.h"

#include <cmath>

namespace html {

using tool::value;

namespace {

// The parts of the first colour by their names.
class parts_of_color final : public tool::eval::environment {
public:
    // The function, or the space in the case of color(), decides which letters exist and how they
    // are scaled. For hwb the smallest channel is the white and the largest determines the black,
    // both in percent: a smallest channel of 51 gives 20.
    parts_of_color(const tool::ustring& function, gool::color c) {
        const gool::hsl hsl(c);
        const std::optional<gool::mixing_space> space = gool::mixing_space_named(function.view());
        auto set = [this](std::u16string_view names, double a, double b, double c) {
            names_ = names;
            numbers_ = {a, b, c};
        };
        if (function == u"hwb")
            set(u"hwb", double(hsl.hue), std::min({c.red(), c.green(), c.blue()}) / 2.55,
                100 - std::max({c.red(), c.green(), c.blue()}) / 2.55);
        else if (function.to_slice().starts_with(u"hsl"))
            set(u"hsl", double(hsl.hue), double(hsl.saturation) * 100, double(hsl.lightness) * 100);
        else if (space) {
            const std::array<double, 3> parts = gool::parts_in(*space, c);
            const double whole = space == gool::mixing_space::srgb ? 255 : 1;
            const std::u16string_view names = function.view().ends_with(u"lch")   ? u"lch"
                                              : function.view().ends_with(u"lab") ? u"lab"
                                              : space == gool::mixing_space::xyz  ? u"xyz"
                                                                                  : u"rgb";
            set(names, parts[0] / whole, parts[1] / whole, parts[2] / whole);
        } else
            set(u"rgb", c.red(), c.green(), c.blue());
        alpha_ = c.alpha() / 255.0;
    }
    bool get_name(const tool::ustring& name, value& out) override {
        if (name == u"alpha") return out = alpha_, true;
        // Only single letters are looked up; otherwise "rg" would be found as a piece of "rgb".
        // For an unknown name out keeps its value, so without_origin() passes such a word on
        // unchanged.
        const size_t at = name.length() == 1 ? names_.find(name.view()[0]) : names_.npos;
        if (at != names_.npos) out = numbers_[at];
        return at != names_.npos;
    }

private:
    // The views point to literals, so they outlive the object. The place of a letter is also the
    // index of its number.
    std::u16string_view names_;  // a letter for each
    std::array<double, 3> numbers_{};
    double alpha_ = 1;
};

}  // namespace

tool::handle<tool::function_value> without_origin(const tool::ustring& name, tool::slice<value> arguments) {
    color_v origin;
    // The least is "from", a colour and three parts; color() needs its space as a sixth.
    if (arguments.size() < 5 || !arguments[0].is_string() || !(arguments[0].get_chars() == u"from") ||
        !origin.from_value(arguments[1]))
        return nullptr;
    tool::array<value> plain;
    // color() names its space first.
    const bool has_space = name == u"color";
    if (has_space && (arguments.size() < 6 || !arguments[2].is_string())) return nullptr;
    if (has_space) plain.push(arguments[2]);
    parts_of_color parts(has_space ? arguments[2].get_string() : name, origin.to_color());
    const bool counts_to_255 = name.to_slice().starts_with(u"rgb");
    const bool counts_to_100 = name.to_slice().starts_with(u"hsl") || name == u"hwb";
    const size_t first = has_space ? 3 : 2;
    for (size_t i = first; i < arguments.size(); ++i) {
        value v = arguments[i];
        if (v.is_string()) parts.get_name(v.get_chars(), v);
        try {
            // Calculations see the same names as the plain words do. One that fails makes the
            // whole call null.
            if (const auto* program = tool::as<tool::eval::program>(v.get_resource()))
                v = tool::eval::run(*program, parts);
        } catch (const tool::eval::error&) {
            return nullptr;
        }
        // The alpha comes after the three parts and keeps its own scale. Channels become integers
        // because a fraction of 1.0 could be read as a full share instead of 1 of 255. Saturation
        // and the like become percentages for a similar reason, while the hue at index 2 stays a
        // number.
        if (v.is_number() && i < first + 3) {
            if (counts_to_255)
                v = int(std::lround(v.get_double()));
            else if (counts_to_100 && i > 2)
                v = value::make_length(int(length_unit::percent), v.get_double());
        }
        plain.push(v);
    }
    // Without an alpha of its own, the new colour inherits that of the origin.
    if (arguments.size() == first + 3) plain.push(origin.to_color().alpha() / 255.0);
    tool::handle<tool::function_value> call = new tool::function_value(name.view());
    // A single space list is read as the form without commas, the one that every colour function
    // accepts.
    call->add_param(value::make_array(plain, value::space_list));
    return call;
}

}  // namespace html

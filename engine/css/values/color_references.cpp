#include "css/values/color_references.h"

#include "css/expression_vm.h"
#include "css/values/value_evaluation.h"
#include "style/color_value.h"
#include "style/computed_style.h"

#include <cmath>

namespace html {

using tool::value;

namespace {

// The parts of the first colour by their names.
class parts_of_color final : public tool::eval::environment {
public:
    parts_of_color(const tool::ustring& function, gool::color c) {
        const gool::hsl hsl(c);
        auto set = [this](std::u16string_view names, double a, double b, double c) {
            names_ = names;
            numbers_ = {a, b, c};
        };
        if (function == u"hwb")
            set(u"hwb", double(hsl.hue), std::min({c.red(), c.green(), c.blue()}) / 2.55,
                100 - std::max({c.red(), c.green(), c.blue()}) / 2.55);
        else if (function.to_slice().starts_with(u"hsl"))
            set(u"hsl", double(hsl.hue), double(hsl.saturation) * 100, double(hsl.lightness) * 100);
        else
            set(u"rgb", c.red(), c.green(), c.blue());
        alpha_ = c.alpha() / 255.0;
    }
    bool get_name(const tool::ustring& name, value& out) override {
        if (name == u"alpha") return out = alpha_, true;
        const size_t at = name.length() == 1 ? names_.find(name.view()[0]) : names_.npos;
        if (at != names_.npos) out = numbers_[at];
        return at != names_.npos;
    }

private:
    std::u16string_view names_;  // a letter for each
    std::array<double, 3> numbers_{};
    double alpha_ = 1;
};

}  // namespace

tool::handle<tool::function_value> without_origin(const tool::ustring& name, tool::slice<value> arguments) {
    color_v origin;
    if (arguments.size() < 5 || !arguments[0].is_string() || !(arguments[0].get_chars() == u"from") ||
        !origin.from_value(arguments[1]))
        return nullptr;
    parts_of_color parts(name, origin.to_color());
    tool::handle<tool::function_value> plain = new tool::function_value(name.view());
    const bool counts_to_255 = name.to_slice().starts_with(u"rgb");
    for (size_t i = 2; i < arguments.size(); ++i) {
        value v = arguments[i];
        if (v.is_string()) parts.get_name(v.get_chars(), v);
        try {
            if (const auto* program = tool::as<tool::eval::program>(v.get_resource()))
                v = tool::eval::run(*program, parts);
        } catch (const tool::eval::error&) {
            return nullptr;
        }
        if (v.is_number() && i < 5) {
            if (counts_to_255)
                v = int(std::lround(v.get_double()));
            else if (i > 2)
                v = value::make_length(int(length_unit::percent), v.get_double());
        }
        plain->add_param(v);
    }
    if (arguments.size() == 5) plain->add_param(origin.to_color().alpha() / 255.0);
    return plain;
}

}  // namespace html

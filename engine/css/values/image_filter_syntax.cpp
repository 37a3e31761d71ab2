/*
 * Builds the chain of image filters of a layer from a list of values. Each item but "~" goes
 * through parse_filter, which makes one filter or gives null, and parse_image_transformation links
 * the results through their next pointers in the order written. Null stands for failure
 * throughout, which is why "none" has to make a filter object of its own. One bad item drops the
 * whole chain.
 */
#include "css/values/image_filter_syntax.h"

#include "css/css_parser.h"
#include "css/values/value_evaluation.h"
#include "foundation/debug_output.h"
#include "graphics/image_filters.h"
#include "platform/system_services.h"

namespace html {

using tool::value;

namespace {

// Logs the reason and gives the null handle that means failure, so a caller can refuse a value in
// one return statement.
template <class... Arguments>
tool::handle<gool::image_filter> reject(const char* format, const Arguments&... arguments) {
    debug_printf(debug_subsystem::css, debug_severity::rejected, format, arguments...);
    return nullptr;
}

// Text goes through the colour parser, other kinds of value through set_color. The result tells
// whether a colour was found; out is written either way and counts only when it is true.
bool read_color(const value& v, gool::color& out) {
    color_v color;
    if (v.is_string())
        color = parse_color_text(v.get_chars());
    else
        set_color(color, v);
    out = color.to_color();
    return color.is_defined();
}

tool::handle<gool::image_filter> color_schema(const tool::function_value& call) {
    if (call.params.size() != 1 && call.params.size() != 5)
        return reject("image-transformation, color-schema() function: wrong number of arguments - either 1 or 5\n");
    std::array<gool::color, 5> colors;
    // Tested before the colours are read, since "system" is not meant as a colour name. When it
    // comes first of five arguments, the other four are not looked at.
    if (call.param(0).is_string() && call.param(0).get_chars() == u"system") {
        constexpr int shades[] = {21, 16, 15, 22, 20};  // from the darkest to the lightest of a button
        for (size_t i = 0; i < 5; ++i) colors[i] = platform::system().system_color(shades[i]);
        return gool::make_color_schema(colors);
    }
    for (int i = 0; i < call.params.size(); ++i) {
        if (!read_color(call.param(i), colors[size_t(i)]))
            return reject("image-transformation, color-schema() function: bad color value\n");
    }
    return call.params.size() == 1 ? gool::make_color_schema(colors[0]) : gool::make_color_schema(colors);
}

tool::handle<gool::image_filter> parse_filter(const value& v) {
    if (v.is_null(value::none)) return gool::make_no_filter();
    const tool::function_value* call = v.is_function_call() ? v.get_function() : nullptr;
    if (!call) return nullptr;
    const tool::ustring& name = call->name;
    if (name == u"color-schema") return color_schema(*call);
    if (name == u"flip-x" || name == u"flip-y") return gool::make_flip(name == u"flip-x");

    // Out-of-range arguments are pulled to the nearest limit, not refused: contrast(1.5) works as
    // contrast(1). Both helpers index the parameters directly, so the count has to be checked
    // before they are called.
    auto share = [&](int i) { return std::clamp(float(call->param(i).get_double()), 0.0f, 1.0f); };
    auto gamma = [&](int i) { return std::clamp(float(call->param(i).get_double()), 0.0f, 4.0f); };
    if (name == u"contrast-brightness-gamma") {
        if (call->params.size() != 3)
            return reject(
                "image-transformation, contrast-brightness-gamma() function: wrong number of arguments - 3\n");
        return gool::make_contrast_brightness_gamma(share(0), share(1), gamma(2));
    }
    constexpr std::u16string_view single[] = {u"contrast", u"brightness", u"gamma",  u"colorize",
                                              u"hue",      u"saturation", u"opacity"};
    if (std::find(std::begin(single), std::end(single), name.to_slice().view()) == std::end(single))
        return reject("image-transformation, function '%S' is not supported\n", name);
    if (call->params.size() != 1)
        return reject("image-transformation, %S() function: wrong number of arguments - 1\n", name);
    // The parts not named get 0.5 for contrast or brightness and 1 for gamma: contrast(0.8) equals
    // contrast-brightness-gamma(0.8, 0.5, 1).
    if (name == u"contrast") return gool::make_contrast_brightness_gamma(share(0), 0.5f, 1);
    if (name == u"brightness") return gool::make_contrast_brightness_gamma(0.5f, share(0), 1);
    if (name == u"gamma") return gool::make_contrast_brightness_gamma(0.5f, 0.5f, gamma(0));

    const value& argument = call->param(0);
    gool::color color;
    // Read once for the functions below that accept a colour; where is_color is false, color must
    // not be used.
    bool is_color = read_color(argument, color);
    if (name == u"colorize") {
        if (is_color) return gool::make_colorize(color);
        return reject("image-transformation, colorize() function: bad color value: %S\n", argument.to_string());
    }
    if (name == u"hue") {
        if (is_color) return gool::make_hue(gool::hsl(color).hue);
        // The filter takes degrees, so an angle is converted from radians: a quarter turn of about
        // 1.5708 becomes 90. A bare number is passed on as degrees already.
        if (argument.is(value::kind::angle))
            return gool::make_hue(float(argument.get_angle() * 180 / 3.141592653589793));
        if (argument.is_number()) return gool::make_hue(float(argument.get_double()));
        return reject("image-transformation, hue() function: bad hue value: %S\n", argument.to_string());
    }
    if (name == u"saturation") {
        if (is_color) return gool::make_saturation(gool::hsl(color).saturation);
        if (argument.is_number()) return gool::make_saturation(float(argument.get_double()));
        return reject("image-transformation, saturation() function: bad color value: %S\n", argument.to_string());
    }
    if (!argument.is_number()) return reject("image-transformation, opacity() function: bad opacity value\n");
    // An integer counts in 255ths and other numbers are fractions: 128 gives about 0.502, while
    // 0.5 stays 0.5.
    return gool::make_opacity(float(argument.get_double()) / (argument.is(value::kind::integer) ? 255 : 1));
}

}  // namespace

bool parse_image_transformation(image_layer& layer, element_context&, tool::slice<value> items) {
    // The end of the chain so far. While it is null, the next filter becomes the head in the
    // layer; afterwards it goes into the next pointer of the one before. The chain holds the
    // filters, so a plain pointer is enough here.
    gool::image_filter* last = nullptr;
    for (const value& item : items) {
        if (item.is_string() && item.get_chars() == u"~") {
            layer.transformation_mode = 1;
            continue;
        }
        tool::handle<gool::image_filter> filter = parse_filter(item);
        if (!filter) {
            // Filters linked before the bad item go too, so the layer is left with no chain and
            // mode 0, not with its first half.
            layer.transformation = nullptr;
            layer.transformation_mode = 0;
            return false;
        }
        (last ? last->next : layer.transformation) = filter;
        last = filter.get();
    }
    return true;
}

}  // namespace html

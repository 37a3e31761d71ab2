/*
 * Translates a CSS filter list into calls on a filter_graph_builder, in the order of the list.
 * Function calls are matched by name, and lengths and colours are resolved against the element;
 * items of other kinds go to add_drawn, if there is one. A drop-shadow with unfitting arguments
 * ends the work with false, and the filters before it are in the builder by then.
 */
#include "style/effects/filter_list.h"

#include "css/values/value_evaluation.h"
#include "dom/element.h"
#include "foundation/hashes.h"
#include "graphics/filter_graph_builder.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"

namespace html {

using tool::value;

uint32_t filter_list::hash() const {
    uint32_t h = uint32_t(items.size());
    for (const value& item : items) h = tool::hash_combine(h, item.hash());
    return h;
}

bool apply_css_filters(gool::filter_graph_builder& builder, view& v, element& e, bool in_device_pixels,
                       const filter_list& list, const std::function<void(const value& url)>& add_drawn) {
    element_context context(e);
    auto extent = [&](const size_v& length) {
        // An undefined length counts as 0, which lets a drop-shadow leave out its last lengths.
        return !length.is_defined() ? 0 : in_device_pixels ? pixels(v, e, length).x() : dips(v, e, length).x();
    };
    // The filters that take a single plain amount; the others are matched one by one further down.
    struct {
        std::u16string_view name;
        void (gool::filter_graph_builder::*apply)(float);
    } const amounts[] = {
        {u"brightness", &gool::filter_graph_builder::brightness}, {u"contrast", &gool::filter_graph_builder::contrast},
        {u"grayscale", &gool::filter_graph_builder::grayscale},   {u"opacity", &gool::filter_graph_builder::opacity},
        {u"saturate", &gool::filter_graph_builder::saturate},     {u"sepia", &gool::filter_graph_builder::sepia}};
    for (const value& item : list.items) {
        const tool::function_value* call = item.is_function_call() ? item.get_function() : nullptr;
        if (!call && add_drawn) add_drawn(item);
        if (!call) continue;
        const value& first = call->param(0);
        // "invert" and "sepia" are whole or nothing.
        const bool is_nothing = number_or_share(first, 1, 1) <= 0;
        for (const auto& amount : amounts) {
            if (call->name.to_slice().view() == amount.name && !(is_nothing && call->name == u"sepia"))
                (builder.*amount.apply)(number_or_share(first, 1, 0));
        }
        if (call->name == u"blur") builder.blur(extent(resolve_length_value(first, context)));
        if (call->name == u"hue-rotate") builder.hue_rotate(float(first.get_angle()));
        if (call->name == u"invert" && !is_nothing) builder.invert();
        // Only drop-shadow gets past this line.
        if (call->name != u"drop-shadow") continue;

        // "red 2px 3px" is one argument or three.
        tool::array<value> arguments;
        for (const auto& param : call->params) arguments.push_range(param.value.style_items());
        // Lengths and colour are told apart by kind, not by place. "red 2px 3px" puts 2px into
        // lengths[0] and 3px into lengths[1]; the other two stay undefined.
        size_v lengths[4];
        int count = 0;
        // The element's own text colour holds unless an argument names another; of several, the
        // last wins.
        gool::color color = e.used_style().color.to_color();
        for (const value& argument : arguments) {
            if (argument.is(value::kind::length) || argument.is_number()) {
                // A fifth length would be written past the end of the array.
                if (count == 4) return false;
                lengths[count++] = resolve_length_value(argument, context);
            } else if (argument.is(value::kind::color) || argument.is_function_call()) {
                color = resolve_color_value(argument, context);
            } else {
                return false;
            }
        }
        builder.drop_shadow(extent(lengths[0]), extent(lengths[1]), extent(lengths[2]), extent(lengths[3]), color);
    }
    return true;
}

}  // namespace html

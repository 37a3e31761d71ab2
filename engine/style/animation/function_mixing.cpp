/*
 * Computes the value between two lists of functions by walking both in step, down to single
 * numbers, lengths, angles and colors. mix() picks the way for a pair of values and calls itself
 * through mix_lists() and mix_calls() for what is nested. An empty result anywhere is handed up
 * and makes the whole mix empty, so that no half mixed list gets out. An empty list is first
 * replaced by neutral copies of the functions on the other side.
 */
#include "style/animation/function_mixing.h"

#include "style/color_value.h"
#include "style/length.h"

#include <algorithm>
#include <iterator>

namespace html {

namespace {

using tool::value;
using mixed = std::optional<value>;

double between(double from, double to, double progress) { return from + (to - from) * progress; }

mixed mix_lengths(const value& from, const value& to, double progress) {
    const size_v a(from), b(to);
    auto is_plain = [](const size_v& l) {
        return l.is_defined() && l.unit() != length_unit::keyword && l.unit() != length_unit::expression;
    };
    // Units may differ only where one side is zero, as nothing is converted here.
    if (!is_plain(a) || !is_plain(b) || (a.unit() != b.unit() && !a.is_zero() && !b.is_zero())) return {};
    // The unit comes from the side that isn't zero: from 0px to 2em at 0.25 gives 0.5em. The raw
    // number is cut to an integer.
    return value::make_length_raw(int((a.is_zero() ? b : a).unit()), int(between(a.value(), b.value(), progress)));
}

mixed mix(const value& from, const value& to, double progress);

mixed mix_lists(tool::slice<value> from, tool::slice<value> to, uint32_t units, double progress) {
    if (from.size() != to.size()) return {};
    tool::array<value> all;
    for (size_t i = 0; i < from.size(); ++i) {
        mixed one = mix(from[i], to[i], progress);
        if (!one) return {};
        all.push(std::move(*one));
    }
    return value::make_array(all, units);
}

mixed mix_calls(const tool::function_value& from, const tool::function_value& to, double progress) {
    // Names and number of arguments have to agree; the keys of the arguments are taken from the
    // first call without a comparison.
    if (from.name != to.name || from.params.size() != to.params.size()) return {};
    tool::handle<tool::function_value> call = new tool::function_value(from.name.view());
    for (int i = 0; i < from.params.size(); ++i) {
        mixed one = mix(from.param(i), to.param(i), progress);
        if (!one) return {};
        call->add_param(from.params.at(i).key, std::move(*one));
    }
    return value::make_function(call.get());
}

mixed mix(const value& from, const value& to, double progress) {
    using kind = value::kind;
    // Lets equal values through whatever their kind, so that two like keywords don't spoil a list
    // that could be mixed otherwise.
    if (from == to) return from;
    if (from.is_number() && to.is_number()) return value(between(from.get_double(), to.get_double(), progress));
    if (from.is(kind::length) || to.is(kind::length)) return mix_lengths(from, to, progress);
    if (from.is(kind::angle) || to.is(kind::angle)) {
        constexpr double degrees = 57.29577951308232;  // a plain number counts as those
        // The angles are mixed in radians and handed on as a plain number of degrees: halfway from
        // 0 to π/2 is 45.
        return value(between(from.get_angle(), to.get_angle(), progress) * degrees);
    }
    if (from.is(kind::color) && to.is(kind::color)) {
        color_v a, b;
        a.from_value(from), b.from_value(to);
        return color_v(gool::mix(a.to_color(), b.to_color(), float(progress))).to_value();
    }
    // Equal units mean the same separator; a comma list and a space list have nothing between
    // them.
    if (from.is_array() && to.is_array() && from.units() == to.units())
        return mix_lists(from.style_items(), to.style_items(), from.units(), progress);
    if (from.is_function_call() && to.is_function_call())
        return mix_calls(*from.get_function(), *to.get_function(), progress);
    return {};
}

// An argument with which the function changes nothing.
value neutral(const value& argument, bool is_whole) {
    // Keeps the unit of the argument, so that brightness(50%) gets 100% as its counterpart and
    // blur(4px) gets 0px.
    if (argument.is(value::kind::length)) return value::make_length(int(argument.units()), is_whole ? 100 : 0);
    if (argument.is(value::kind::color)) return color_v::transparent().to_value();
    if (!argument.is_array()) return value(double(is_whole));
    tool::array<value> all;
    for (const value& item : argument.style_items()) all.push(neutral(item, is_whole));
    return value::make_array(all, argument.units());
}

tool::array<value> make_neutral(tool::slice<value> functions) {
    // For these 1 is the value without effect; the other functions get 0.
    constexpr std::u16string_view shares[] = {u"brightness", u"contrast", u"opacity", u"saturate"};
    tool::array<value> all;
    for (const value& one : functions) {
        const tool::function_value* call = one.is_function_call() ? one.get_function() : nullptr;
        // What isn't a call has no neutral form. The list gets shorter by it, and mix_lists() then
        // refuses the pair because of the sizes.
        if (!call) continue;
        const bool is_whole = std::ranges::find(shares, call->name.view()) != std::end(shares);
        tool::handle<tool::function_value> other = new tool::function_value(call->name.view());
        for (const auto& param : call->params) other->add_param(param.key, neutral(param.value, is_whole));
        all.push(value::make_function(other.get()));
    }
    return all;
}

}  // namespace

std::optional<value> mix_functions(tool::slice<value> from, tool::slice<value> to, double progress) {
    const tool::array<value> none = make_neutral(from.is_empty() ? to : from);
    // From nothing to "blur(10px) opacity(0.5)" at 0.5 the start is taken as "blur(0px)
    // opacity(1)", which gives blur(5px) and opacity(0.75). Two empty lists give an empty one.
    return mix_lists(from.is_empty() ? none.to_slice() : from, to.is_empty() ? none.to_slice() : to, value::space_list,
                     progress);
}

}  // namespace html

// What the classes of quantities have in common.
#pragma once

#include "script/language/quantity_classes.h"

#include <algorithm>
#include <cmath>

namespace qjs {

// A number counts in that unit.
template <class Measure, tool::value::kind Kind, auto UnitOfNumbers>
std::optional<Measure> read_measure(JSContext* c, JSValueConst v) {
    if (const auto* held = find_native<Measure>(native_in(v))) return *held;
    if (JS_IsNumber(v)) return Measure::of(to_double(c, v), UnitOfNumbers);
    if (!JS_IsString(v)) return {};
    const tool::value read = tool::value::parse_number(held_text(c, v).characters());
    return read.is(Kind) ? Measure{read.get_double(), decltype(UnitOfNumbers)(read.units())} : Measure();
}

template <class Measure>
Measure self_as(call& c, JSValueConst self) {
    return argument<Measure>(c, self).get();
}

inline void expect_number_and_unit(const call& c) {
    if (c.count != 2) throw om::type_error("a number and the name of a unit expected");
}

// For `new`; the message goes on with the unit.
template <class Measure>
Measure with_named_unit(call& c, std::span<const char* const> names, const char* unknown_unit) {
    expect_number_and_unit(c);
    const double number = to_double(c.context, c.argument(0));
    const tool::string name = to_string(c.context, c.argument(1));
    const auto found = std::ranges::find(names, std::string_view(name.c_str()));
    if (found == names.end()) throw om::type_error(tool::string(unknown_unit) + name);
    return Measure::of(number, decltype(Measure::unit)(found - names.begin()));
}

// The unit is the number of the member's row.
template <class Measure>
Measure of_unit(call& c, double number) {
    return Measure::of(number, decltype(Measure::unit)(c.number));
}

inline double checked_divisor(double divisor, double least) {
    if (std::abs(divisor) < least) throw om::range_error("divisor is too small");
    return divisor;
}

}  // namespace qjs

/*
 * Declares the three quantity classes and registers the functions that make their objects. Values
 * from native code reach scripts through one maker for each kind, while literals go through a
 * single function kept in the runtime.
 */
#include "script/language/quantity_classes.h"

#include "script/script_runtime.h"

#include <algorithm>

namespace qjs {

namespace {

using tool::angle, tool::angle_unit, tool::duration, tool::time_unit;

// One integer holds both class and unit, each class starting at its own offset. The highest range
// must be tested first, or a duration would pass as an angle. SCRIPT_ANGLE_UNIT + 1 gives the
// angle unit 1.
JSValue make_literal(JSContext* c, double number, int unit) {
    return guarded(c, [&] {
        if (unit >= SCRIPT_DURATION_UNIT) return wrap(c, duration::of(number, time_unit(unit - SCRIPT_DURATION_UNIT)));
        if (unit >= SCRIPT_ANGLE_UNIT) return wrap(c, angle::of(number, angle_unit(unit - SCRIPT_ANGLE_UNIT)));
        return wrap(c, html::size_v::of(number, html::length_unit(unit)));
    });
}

JSValue make_length(JSContext* c, const tool::value& v) {
    return guarded(c, [&] { return wrap(c, html::size_v(v)); });
}
JSValue make_angle(JSContext* c, const tool::value& v) {
    // Unit numbers above 3 are taken as 3, so the cast stays in range.
    return guarded(c, [&] { return wrap(c, angle{v.get_double(), angle_unit(std::min(v.units(), 3u))}); });
}
JSValue make_duration(JSContext* c, const tool::value& v) {
    return guarded(c, [&] { return wrap(c, duration{v.get_double(), time_unit(std::min(v.units(), 4u))}); });
}

}  // namespace

void declare_quantity_classes(JSContext* c) {
    declare(c, length_class);
    declare(c, angle_class);
    declare(c, duration_class);
    set_object_maker(tool::value::kind::length, make_length);
    set_object_maker(tool::value::kind::angle, make_angle);
    set_object_maker(tool::value::kind::duration, make_duration);
    runtime::of(c).make_quantity = make_literal;
}

}  // namespace qjs

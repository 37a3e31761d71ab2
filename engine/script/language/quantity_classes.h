// Angle and Duration, the script classes of what 45deg and 2s stand for, and the literals themselves.
//
// Where a native function takes one of the two, a script may also pass a number (of radians, of seconds) or a text such
// as "45deg". Other texts give an unset quantity.
#pragma once

#include "foundation/measures.h"
#include "script/binding/class_table.h"

namespace qjs {

extern const script_class angle_class, duration_class;

void declare_quantity_classes(JSContext*);

// None for what can't be read as one.
std::optional<tool::angle> read_angle(JSContext*, JSValueConst);
std::optional<tool::duration> read_duration(JSContext*, JSValueConst);

template <>
struct argument<tool::angle> {
    tool::angle value;
    argument(call& c, JSValueConst v);  // "Cannot coerce the value to angle"
    tool::angle get() const { return value; }
};
template <>
struct argument<tool::duration> {
    tool::duration value;
    argument(call& c, JSValueConst v);  // "Cannot coerce the value to duration"
    tool::duration get() const { return value; }
};

}  // namespace qjs

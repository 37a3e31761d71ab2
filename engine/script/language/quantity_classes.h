// Length, Angle and Duration, the script classes of what 10px, 45deg and 2s stand for, and the literals themselves.
//
// Where a native function takes one of them, a script may also pass a number (of px, of radians, of seconds) or a text
// such as "45deg". Other texts give an unset quantity. Only "+" isn't asked about texts: it joins them, as with any
// object.
#pragma once

#include "foundation/measures.h"
#include "script/binding/class_table.h"
#include "style/length.h"

namespace qjs {

extern const script_class length_class, angle_class, duration_class;

void declare_quantity_classes(JSContext*);

// None for what can't be read as one.
std::optional<html::size_v> read_length(JSContext*, JSValueConst);
std::optional<tool::angle> read_angle(JSContext*, JSValueConst);
std::optional<tool::duration> read_duration(JSContext*, JSValueConst);

template <>
struct argument<html::size_v> {
    html::size_v value;
    argument(call& c, JSValueConst v);  // "Cannot coerce the value to length"
    const html::size_v& get() const { return value; }
};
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

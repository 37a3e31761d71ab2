// Color, the script class of colours. Where a native function takes one, scripts also write it as style sheets do.
#pragma once

#include "script/binding/class_table.h"
#include "style/color_value.h"

namespace qjs {

extern const script_class color_class;

void declare_color_class(JSContext*);

// Undefined for what is no colour.
template <>
struct argument<html::color_v> {
    html::color_v value;
    argument(call& c, JSValueConst v);
    const html::color_v& get() const { return value; }
};

}  // namespace qjs

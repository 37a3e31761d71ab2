// Variables, colour functions and lengths in a declared value are resolved for the element that gets it.
#pragma once

#include "graphics/geometry.h"
#include "style/color_value.h"
#include "style/evaluation_context.h"
#include "style/length.h"

namespace html {

// Whether the value holds a call that means something else to another element, or is no plain value yet.
bool needs_evaluation(const tool::value&);
// Undefined when it refers to what isn't there and names no other value.
tool::value evaluate_value(const tool::value&, element_context&);

// What calc() gives, and whether variables count: anybody may have set those, who is to name no programs.
enum class asked_value { number, length, program };

struct declared_list {
    tool::array<tool::value> items;
    uint32_t kind = tool::value::space_list;  // with commas and slashes, each item is a list of its own
};
// All values of a declaration. What variables hold counts as if it had been written there, commas and slashes
// included. False when the declaration makes no sense for this element. The calc() of a length may have to wait for the
// boxes; any other has to be a number.
bool evaluate_declaration(tool::slice<tool::value> items, uint32_t list_kind, asked_value, element_context&,
                          declared_list& out);
bool is_slash(const tool::value&);  // among the values of a comma list, a slash is one of them

// rgb(…), hsl(…), oklch(…), tint(…), morph(…) and their like; undefined when the arguments make no sense.
tool::value evaluate_color_function(const tool::value&, element_context&);
gool::color resolve_color_value(const tool::value&, element_context&);
size_v resolve_length_value(const tool::value&, element_context&);

// A number, or a percentage of the whole.
float number_or_share(const tool::value&, float whole, float otherwise);

}  // namespace html

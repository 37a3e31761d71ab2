// Declarations that give programs to elements: classes, functions and behaviors.
#pragma once

#include "style/declared_properties.h"

namespace html {

bool is_program_property(int);
// Takes them out of a text that isn't the page's own.
void leave_out_programs(tool::array<declaration>&);
void leave_out_programs(style_prop_list&);
// Behaviors of the engine change nothing but the element that the text is about. Answers whether there was another one.
bool leave_out_foreign_programs(style_prop_list&);

}  // namespace html

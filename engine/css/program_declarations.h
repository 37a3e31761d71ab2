// Declarations that give programs to elements: classes, functions and behaviors. So may what frames say of their pages:
// the sheet that these get, and whether they are kept away from the program.
#pragma once

#include "style/declared_properties.h"

namespace html {

bool names_program(int property);
// As keep_text() has it: variables and settings have no property of their own, and stand in the text with their names.
bool is_program_text(int property, tool::wchars text);
// Takes them out of a text that isn't the page's own. A rule would also make something else of the program's frames.
void leave_out_programs(tool::array<declaration>&);
void leave_out_programs(style_prop_list&);
// Behaviors of the engine and menus of the page change nothing but the element that the text is about. Answers whether
// there was anything else.
bool leave_out_foreign_programs(style_prop_list&);
void leave_out_behaviors(style_prop_map&);  // in a record that may be anybody's

}  // namespace html

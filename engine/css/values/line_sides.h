#pragma once

#include "css/values/property_rule.h"

namespace html {

// "inline-size" and its kin do what "width" does where lines run across the page.
void add_rules_of_lines(property_rules&);
bool is_named_by_lines(int property);

}  // namespace html

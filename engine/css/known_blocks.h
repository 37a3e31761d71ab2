// Declarations that have been read before: sheets repeat them, and programs open pages with the same sheets again.
#pragma once

#include "style/declared_properties.h"

namespace html::known_blocks {

// What stands from here to the "}" of a rule. Empty where it may mean something else the next time, as constants,
// addresses and rules within do.
tool::wchars find_text(tool::wchars rest);

// Of the thread; null for a new text. Who gets one makes a copy, for a list belongs to a bag.
const style_prop_list* find(tool::wchars text);
void add(tool::wchars text, const style_prop_list&);

}  // namespace html::known_blocks

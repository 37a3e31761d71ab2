// Intl: numbers, money, dates and the order of texts, as the user's country has them.
#pragma once

#include "script/binding/class_table.h"

namespace qjs {

extern const script_class number_format_class, date_time_format_class, collator_class;

// The object itself, and the methods of numbers and dates that write for people.
void declare_intl(JSContext*);

}  // namespace qjs

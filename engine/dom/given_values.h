// What programs give controls to show. All of it passes here, whoever gives it: scripts and hosts, attributes, forms,
// signals and components.
//
// - What a control has already changes nothing there, neither its caret nor what can be undone.
// - Who has just told a value isn't given it back.
// - What is the same as the last time isn't shown again.
// - What was there, and is missing now, empties the control; but it never takes what people have begun.
#pragma once

#include "dom/element.h"

namespace html {

// Also an empty text, which stands for a missing number or date.
bool is_nothing(const tool::value&);

// As a field shows it: a missing value is an empty text.
tool::ustring shown_text(const tool::value&);
// Whether the control has that already, and stays as it is.
bool has_given_value(view&, element&, const tool::value&);

// What people have filled in, for a copy of the field: its markup says what it began with, and its states only whether it
// is ticked.
void copy_held_value(const element& from, element& to);

// For those who describe an element again and again: whether they give it another value than the last time, or none any
// more. Lists and records count by what they hold. Undefined, when they give none.
bool is_given_anew(element&, tool::value);
// The same for a state, as people change it themselves: they tick boxes and open folders.
bool is_given_anew(element&, uint64_t state, bool is_on);

}  // namespace html

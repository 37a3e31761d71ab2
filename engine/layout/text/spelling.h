// Marks the words of an element's texts that a spell checker rejects.
#pragma once

#include "dom/element.h"

#include <functional>

namespace html {

// Tells of every wrong word of a text where it starts, and how long it is.
using spell_check = std::function<void(tool::wchars text, const std::function<void(int start, int length)>& wrong)>;

// Only texts that have changed since the last time; the mark is "misspell".
void check_spelling(view&, element&, const spell_check&);

}  // namespace html

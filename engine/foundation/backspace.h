// What the Backspace key takes.
#pragma once

#include "foundation/text.h"

namespace tool {

// How much of a sign, over which the caret goes in one step: what was typed last. Accents and vowels may be signs of
// their own on the keyboard, as in Thai, Hindi and Arabic; emoji are chosen whole.
int length_to_erase(wchars sign);

}  // namespace tool

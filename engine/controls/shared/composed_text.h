// How the text looks that an input method composes.
#pragma once

#include "dom/bookmark.h"

namespace html {

class view;

namespace behavior {

// It is underlined, and the part for which people are choosing signs is more so.
void mark_composition(view&, const bookmark& from, int length);

}  // namespace behavior
}  // namespace html

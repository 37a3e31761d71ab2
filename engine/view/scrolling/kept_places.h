// What people read stays where they see it, whatever grows, comes or goes above it.
#pragma once

#include "dom/element.h"

namespace html {

// It may have another size now, or other content. Until the end of the update, scripts can scroll it themselves.
void note_place(element& scrolled);
// People have scrolled it, and listeners may now bring more of the list: that moves nothing, unless they scroll, too.
void keep_from_here(view&, element& scrolled, int by);
// Somebody begins to write in it: from now on it counts more than what is seen first.
void note_field(element&);
// Once everything has its size.
void keep_places(view&);

}  // namespace html

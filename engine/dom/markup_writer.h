// The parts of an element's markup, for those who write it in pieces.
#pragma once

#include "dom/markup.h"

namespace html {

void write_start_tag(ostream&, const element&);
void write_end_tag(ostream&, const element&);  // nothing for elements that never have a content

}  // namespace html

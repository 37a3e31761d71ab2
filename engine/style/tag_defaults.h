// What each tag looks like before any style sheet has a say.
#pragma once

#include "style/declared_properties.h"

namespace html {

// Made once, for all threads. Unknown tags have the look of a SPAN, but none in an SVG document, where
// only a TSPAN has it.
const style_prop_list* default_style_of(int tag, bool in_svg_document);

}  // namespace html

// The declarations that HTML and SVG markup writes as attributes: align, bgcolor, width, fill, …
#pragma once

#include "style/declared_properties.h"

namespace html {

class document;
class element;

// Null when the element has none.
tool::handle<style_prop_list> presentational_style(element&, document&);
// Whether it may be one of them.
bool is_presentational(int attribute);
// States and the style set that attributes give: "dir", "styleset", and whether an OPTION is open.
void apply_state_attributes(element&);

}  // namespace html

// What drawings write as attributes, and style sheets as properties: fill, stroke-width, transform …
#pragma once

namespace html {

class attribute_bag;
class attribute_styles;
class document;

void add_drawing_styles(attribute_styles&, const attribute_bag&, document&);
bool is_drawing_attribute(int);

}  // namespace html

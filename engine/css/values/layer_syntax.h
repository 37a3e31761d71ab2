// Images, and the layers that backgrounds, foregrounds and masks are made of.
#pragma once

#include "css/values/property_rule.h"

namespace html {

// An address, a path, an icon, a cell of an image map, a gradient, or none.
bool parse_image_value(gool::image_ref&, element_context&, const tool::value&);
// One to four values that say where a picture lies in its area.
bool parse_position(side_lengths&, tool::slice<tool::value>);
// A place along one axis, as "10px", "center" or "right 5px"; the sides are 0 left, 1 top, 2 right, 3 bottom.
bool parse_place(side_lengths&, int first_side, tool::slice<tool::value>);

// The box that a mask or a cut refers to. Drawings have no margins and paddings: what they fill is as good as the
// border's.
bool read_reference_box(enum_v<css_keywords::clip>&, tool::wchars word);

// The values of one layer, read from the front.
class value_stream {
public:
    explicit value_stream(tool::slice<tool::value> items) : rest_(items) {}
    size_t size() const { return rest_.size(); }
    const tool::value& operator[](size_t i) const { return rest_[i]; }
    void advance(size_t count = 1) { rest_ = rest_.skip(count); }

private:
    tool::slice<tool::value> rest_;
};

// What a shorthand leaves out of a layer isn't taken from those before it.
void complete_layer(image_layer&, int repeat, int clip_code, int origin_code);

// One to four values: a point, or distances from edges.
bool read_position(value_stream&, side_lengths&);
bool read_size(value_stream&, size_v& width, size_v& height);

bool read_repeat(value_stream&, int_v&);
tool::value repeat_to_value(int_v);

}  // namespace html

// Lengths and transforms of drawings, in the units of their plane.
#pragma once

#include "dom/element.h"
#include "graphics/geometry.h"
#include "style/length.h"

namespace html::svg {

// The lengths that attributes name; percentages measure a box. Missing ones count 0.
class attribute_lengths {
public:
    attribute_lengths(view& v, const element& e, const attribute_bag& attributes, gool::sizef box)
        : view_(v), element_(e), attributes_(attributes), box_(box) {}

    float x(int attribute) const { return read(attributes_.get(attribute), box_.width); }
    float y(int attribute) const { return read(attributes_.get(attribute), box_.height); }
    // A number, with a unit or without, and a comma or white space behind it at the front of a list.
    float read(tool::wchars text, float base) const;

private:
    view& view_;
    const element& element_;
    const attribute_bag& attributes_;
    gool::sizef box_;
};

// A length of the style; bare numbers are units already.
float to_units(view&, const element&, const size_v&);
// Rounded down, and within what layout can count, whatever a drawing claims.
int to_whole(float);
// Four numbers, as "viewBox" has them; those that can't be read are 0.
gool::rectf read_view_box(tool::wchars);
// The bits of gool::fit that "preserveAspectRatio" asks for.
int read_aspect_mode(const element&);
// The transform that the style gives an element, without an origin of its own; percentages are those of the box.
gool::affine_t transform_of(view&, const element&, gool::sizef box = {});

}  // namespace html::svg

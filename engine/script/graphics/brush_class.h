// Brush: what shapes are painted with where one colour won't do.
#pragma once

#include "graphics/brush.h"
#include "script/binding/class_table.h"

namespace qjs {

extern const script_class brush_class;

tool::handle<gool::brush> make_linear_gradient(float x1, float y1, float x2, float y2);
// Around a point, or from one circle to another, as on the web.
tool::handle<gool::brush> make_radial_gradient(float x, float y, float radius, std::optional<float> end_x,
                                               std::optional<float> end_y, std::optional<float> end_radius);

}  // namespace qjs

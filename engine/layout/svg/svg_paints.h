// What shapes are filled and stroked with: colours, gradients of style sheets, and the gradient elements of the
// drawing.
#pragma once

#include "dom/element.h"
#include "graphics/brush.h"
#include "style/style_fields.h"

namespace html::svg {

// The gradient or pattern of that id, laid over the bounds of a shape or over the root's view box. Null for any other
// id.
tool::handle<gool::brush> make_paint_server(view&, element& shape, const tool::string& id, const gool::rectf& bounds,
                                            opacity_v);
void collect_stops(view&, const element& gradient, opacity_v, gool::gradient_brush&);

}  // namespace html::svg

// Gradients of style sheets, laid over a box.
#pragma once

#include "dom/element.h"
#include "graphics/brush.h"
#include "style/effects/gradient.h"

namespace html {

// Null for "none".
tool::handle<gool::gradient_brush> make_gradient_brush(view&, const element&, const gradient&, const gool::rectf& box);

}  // namespace html

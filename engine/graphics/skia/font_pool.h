// Fonts by what is asked for; equal requests share one.
#pragma once

#include "graphics/skia/skia_font.h"

namespace xskia {

// From any thread. The family may be a list as in CSS: the first that is there counts.
tool::handle<gool::font> pooled_font(const gool::font_description&);

}  // namespace xskia

// Fonts by what is asked for; equal requests share one.
#pragma once

#include "graphics/skia/skia_font.h"

namespace xskia {

// From any thread. Families are a list as in CSS: the first that is there counts, or else the desktop's own font.
sk_sp<SkTypeface> find_typeface(tool::wchars families, const SkFontStyle&);
tool::handle<gool::font> pooled_font(const gool::font_description&);

}  // namespace xskia

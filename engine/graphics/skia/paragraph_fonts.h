// What the paragraph library shapes text with.
#pragma once

#include "graphics/skia/font_assets.h"

#include "modules/skparagraph/include/FontCollection.h"
#include "modules/skunicode/include/SkUnicode.h"

namespace xskia {

font_assets& assets();
// The calling thread's own; the library's caches aren't made for several.
const sk_sp<skia::textlayout::FontCollection>& paragraph_fonts();
const sk_sp<SkUnicode>& unicode_service();

}  // namespace xskia

// The fonts of the system, and which of them stands for the generic families of CSS.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

#include "include/core/SkFontMgr.h"
#include "include/core/SkTypeface.h"

namespace xskia {

// Begins to read the system's list of fonts on a thread of its own, and finds those of the usual generic families. A
// question that comes earlier waits.
void read_system_fonts_ahead();
const sk_sp<SkFontMgr>& system_fonts();  // serves all threads
const tool::string& default_ui_family();

// The families that a CSS list names, generic ones replaced by those that may stand for them.
tool::array<tool::string> font_family_list(tool::wchars css);

}  // namespace xskia

// All pages share their fonts. Those that a page apart has brought are known by names that no other page uses.
#pragma once

#include "foundation/text.h"

namespace html {

class document;

inline constexpr char16_t mark_of_own_font = 1;
tool::ustring own_name_of_font(const document&, tool::wchars family);
// A list of families, as styles have it: there, those that the page itself has brought come before others of that name.
tool::ustring with_own_fonts(const document*, const tool::ustring& families);
tool::ustring without_own_fonts(const tool::ustring& families);

}  // namespace html

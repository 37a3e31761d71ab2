// The pages of a program share their fonts. Those that any other page has brought are known by names that no other one
// uses, and strangers' pages name those of the system by a mark, as they know none of the program's.
#pragma once

#include "foundation/text.h"

namespace html {

class document;

inline constexpr char16_t mark_of_own_font = 1;
inline constexpr std::u16string_view mark_of_system_font = u"\1s";
tool::ustring own_name_of_font(const document&, tool::wchars family);
// A list of families, as styles have it: there, those that the page itself has brought come before others of that name.
tool::ustring with_own_fonts(const document*, const tool::ustring& families);
tool::ustring without_own_fonts(const tool::ustring& families);
tool::ustring of_system(const tool::ustring& families);

}  // namespace html

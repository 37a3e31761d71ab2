// Which characters a field takes.
#pragma once

#include "foundation/text.h"

namespace html::behavior {

// Line breaks become one character each, or none. All else stays as somebody wrote it.
tool::ustring with_own_line_ends(tool::wchars, bool has_lines);
// What people put into it. In a single line, those of a list stay apart.
tool::ustring with_pasted_lines(tool::wchars, bool has_lines);

// As its page says: "0~9" digits, "^a~z" all but these letters. A range has a tilde between its ends. A backslash makes
// the character behind it an ordinary one, and so does the very beginning a tilde.
bool passes_filter(tool::wchars filter, char16_t);

}  // namespace html::behavior

// Plain text as files have it: encoded in one way or another, with line ends of one kind or another.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

namespace html::behavior {

// A text that is written in the form in which it was read is the same file.
struct text_file_form {
    enum class encoding { utf8, latin1, utf16_le, utf16_be };
    encoding encoded = encoding::utf8;
    bool has_mark = false;  // the byte-order mark at its start
    tool::ustring line_end = u"\n";
};

// Whatever isn't UTF-8 and has no byte-order mark is taken as ISO 8859-1, in which every byte means something.
tool::array<char16_t> read_text_file(tool::bytes, text_file_form&);
// In UTF-8 when the form's encoding lacks one of the characters.
tool::array<tool::byte> write_text_file(tool::wchars, const text_file_form&);

}  // namespace html::behavior

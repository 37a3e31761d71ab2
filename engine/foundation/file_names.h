// Names of files as texts. They are bytes, and those from old disks and archives need not be UTF-8: a byte that means
// nothing becomes a lone surrogate, U+DC80 to U+DCFF, by which the name leads back to its file.
#pragma once

#include "foundation/text.h"

namespace tool {

ustring text_of_file_name(chars);
string file_name_of_text(wchars);  // empty for a text with a zero, where the system would read the name of another file

// Files have paths, "file:" addresses, and beside the program "home:" addresses, which only the engine knows.
bool names_file(chars address);
string file_at(chars path_or_url);      // what it leads to
string known_to_others(chars address);  // "home:" becomes "file:"

}  // namespace tool

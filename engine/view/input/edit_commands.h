// The keys that edit: each stands for a command, which whoever holds the text carries out.
#pragma once

#include "foundation/text.h"

namespace html {

// "edit:copy" for Ctrl+C; null for keys that aren't for editing.
const char16_t* find_edit_command(int key, unsigned modifiers);
// By deleting, cutting or pasting. Copying doesn't, and what was changed may be taken back elsewhere.
bool changes_text(const tool::ustring& command);

}  // namespace html

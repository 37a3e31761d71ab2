// Corrections for a misspelt word, at the top of a context menu.
#pragma once

#include "controls/selection/selection_model.h"

namespace tool {
class spell_checker;
}

namespace html::behavior {

// As its "spellcheck" says, where it says anything.
bool wants_spelling(const element&, bool otherwise);
// Of the element's language, or else the user's. Null without a dictionary for it.
tool::handle<tool::spell_checker> find_spell_checker(view&, const element&);

// What the engine itself puts into a menu.
tool::handle<element> new_menu_part(int tag, const tool::ustring& class_name);
// For the word around the caret, which is selected then. False when there are none.
bool offer_corrections(view&, selection_model&, element& in_menu);
bool is_correction(const event_behavior&);  // somebody has chosen one

// A menu that no mouse has opened comes to the caret.
void place_menu_at_caret(view&, const selection_model&, event_behavior& setup);

}  // namespace html::behavior

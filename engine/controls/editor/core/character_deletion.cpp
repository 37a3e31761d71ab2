/*
 * Deletes from the caret to its next or previous stop, as one step of the history.
 */
#include "controls/editor/core/character_deletion.h"

#include "controls/editor/core/range_deletion.h"
#include "view/view.h"

namespace html::behavior {

bool delete_character(view& v, editing_ctx& editor, undo_history& history, bool forwards) {
    const bookmark caret = editor.get_caret();
    bookmark other = caret;
    if (!caret.is_valid() || !editor.move_position(v, other, forwards ? caret_move::next : caret_move::previous, {}))
        return false;
    // Both ends in one text mean that only characters go; otherwise the step is named as a range,
    // such as when two paragraphs are joined.
    const bool is_letter = caret.node == other.node && caret.node->is_text();
    return history.run_transaction(v, is_letter ? u"delete character" : u"delete range", [&](range_action& entry) {
        entry.caret = delete_range(v, editor, entry, caret, other);
        return entry.caret.is_valid();
    });
}

}  // namespace html::behavior

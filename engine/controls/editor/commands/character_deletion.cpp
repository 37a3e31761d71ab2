#include "controls/editor/commands/character_deletion.h"

#include "controls/editor/commands/leaving_lists.h"
#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/range_deletion.h"
#include "view/view.h"

namespace html::behavior {

bool delete_character(view& v, editing_ctx& editor, undo_history& history, bool forwards) {
    const bookmark caret = editor.get_caret();
    bookmark other = caret;
    if (!caret.is_valid()) return false;
    const bool is_edge = !editor.move_position(v, other, forwards ? caret_move::next : caret_move::previous, {});
    const element& root = *editor.root();
    const tool::handle<element> block = editor.block_of_position(v, caret), item = find_item_around(*block, root);
    const bool begins_list = !forwards && item && (is_edge || is_between_blocks(v, name_from_outside(other, root)));
    if (begins_list && !other.is_inside(*item)) {
        return history.run_transaction(v, u"remove list", [&](range_action& entry) {
            entry.keep_selection(editor);
            return lift_block(v, entry, *item, root);
        });
    }
    if (is_edge) return false;
    // A line or a picture that the caret comes to stand beside.
    if (other.node->is_atomic() && !caret.is_inside(*other.node->as_element()))
        other = forwards ? other.node->end_position() : other.node->start_position();
    // An empty paragraph beside a table can't go on in a cell.
    if (is_empty_paragraph(*block) && find_cell_within(*other.node, root) && !find_cell_within(*block, root)) {
        return history.run_transaction(v, u"delete range", [&](range_action& entry) {
            delete_empty_ancestors(v, entry, *block, root);
            entry.caret = other;
            return true;
        });
    }
    const bool is_letter = caret.node == other.node && caret.node->is_text();
    return history.run_transaction(v, is_letter ? u"delete character" : u"delete range", [&](range_action& entry) {
        entry.caret = delete_range(v, editor, entry, caret, other);
        return entry.caret.is_valid();
    });
}

}  // namespace html::behavior

#include "controls/editor/commands/character_deletion.h"

#include "controls/editor/commands/leaving_lists.h"
#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/range_deletion.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// What the caret stands in, when no text comes before its list.
tool::handle<element> find_first_item(view& v, editing_ctx& editor, const bookmark& caret, const bookmark& before) {
    const element& root = *editor.root();
    const tool::handle<element> item = find_item_around(*editor.block_of_position(v, caret), root);
    const bool is_first = before == caret || is_between_blocks(v, name_from_outside(before, root));
    return item && is_first && (before == caret || !before.is_inside(*item)) ? item : nullptr;
}

// It can't go on in the cell beside it.
bool is_empty_beside_table(const element& block, const bookmark& other, const element& root) {
    return is_empty_paragraph(block) && !find_cell_within(block, root) && find_cell_within(*other.node, root);
}

}  // namespace

bool delete_character(view& v, editing_ctx& editor, undo_history& history, bool forwards) {
    const bookmark caret = editor.get_caret();
    if (!caret.is_valid()) return false;
    bookmark other = caret;
    const bool is_there = editor.move_position(v, other, forwards ? caret_move::next : caret_move::previous, {});
    const element& root = *editor.root();
    if (const tool::handle<element> item = forwards ? nullptr : find_first_item(v, editor, caret, other)) {
        return history.run_transaction(v, u"remove list", [&](range_action& entry) {
            entry.keep_selection(editor);
            return lift_block(v, entry, *item, root);
        });
    }
    if (!is_there) return false;
    // A line or a picture that the caret comes to stand beside goes whole.
    if (other.node->is_atomic() && !caret.is_inside(*other.node->as_element()))
        other = forwards ? other.node->end_position() : other.node->start_position();
    // From beside a list or a table, the caret goes into it.
    if (!other.node->is_atomic() && is_between_blocks(v, name_from_outside(caret, root)))
        return editor.select(v, other, {});
    const tool::handle<element> block = editor.block_of_position(v, caret);
    const bool is_letter = caret.node == other.node && caret.node->is_text();
    return history.run_transaction(v, is_letter ? u"delete character" : u"delete range", [&](range_action& entry) {
        if (is_empty_beside_table(*block, other, root)) {
            delete_empty_ancestors(v, entry, *block, root);
            entry.caret = other;
        } else {
            entry.caret = delete_range(v, editor, entry, caret, other);
        }
        return entry.caret.is_valid();
    });
}

}  // namespace html::behavior

/*
 * Deletes what lies between the caret and a place found from it, as transactions of the undo
 * history. delete_character looks up the neighbour of the caret, then tries in turn to lift an
 * item out of its list, to only move the caret, to drop an empty paragraph beside a cell, and at
 * last to delete the range. delete_up_to finds its end by two moves and hands over to
 * delete_character where the first would leave the cell. Deleting a range counts as done only if
 * it yields a valid caret.
 */
#include "controls/editor/commands/character_deletion.h"

#include "controls/editor/commands/leaving_lists.h"
#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/caret_place.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/range_deletion.h"
#include "foundation/backspace.h"
#include "view/view.h"

namespace html::behavior {

// Nobody who holds the key down gets from one cell into another. An empty paragraph beside a table goes, though.
static bool delete_towards_cell(view& v, editing_ctx& editor, undo_history& history, const caret_place& from,
                                const bookmark& to) {
    const tool::handle<element> block = editor.block_of_position(v, from.at);
    if (from.cell || !is_empty_paragraph(*block)) return false;
    return history.run_transaction(v, u"delete range", [&](range_action& entry) {
        delete_empty_ancestors(v, entry, *block, *editor.root());
        // The old caret stood in the block that goes, so the neighbour's place takes over.
        entry.caret = to;
        return true;
    });
}

bool delete_character(view& v, editing_ctx& editor, undo_history& history, bool forwards) {
    const bookmark caret = editor.get_caret();
    if (!caret.is_valid()) return false;
    const element& root = *editor.root();
    const caret_place here(v, caret, root);
    bookmark other = find_neighbour(v, editor, caret, forwards);
    const bool is_reached = other.is_valid() && are_in_one_cell(v, caret, other, root);

    const tool::handle<element> item = find_item_around(*editor.block_of_position(v, caret), root);
    // Backspace at the start of an item with nothing before it in the same cell or text. This must
    // come before the test for a valid neighbour, because having none is one of its cases.
    if (item && !forwards && !is_reached && !other.is_inside(*item)) {
        return history.run_transaction(v, u"remove list", [&](range_action& entry) {
            entry.keep_selection(editor);
            return lift_block(v, entry, *item, root);
        });
    }
    if (!other.is_valid()) return false;
    // From between blocks, the caret goes into the text.
    if (!here.has_line && !other.node->is_atomic()) return editor.select(v, other, {});
    if (!is_reached) return delete_towards_cell(v, editor, history, here, other);
    // A line or a picture that the caret comes to stand beside goes whole.
    if (other.node->is_atomic() && !caret.is_inside(*other.node->as_element()))
        other = forwards ? other.node->end_position() : other.node->start_position();
    const bool is_letter = caret.node == other.node && caret.node->is_text();
    if (is_letter && !forwards) {
        const tool::wchars sign = caret.node->chars().sub_range(other.linear(), caret.linear());
        // Backwards, only part of the sign may go. With the caret at 5, the neighbour at 3 and a
        // length of 1, just 4 to 5 is deleted; forwards, the whole way to the neighbour goes.
        other = {caret.node.get(), caret.linear() - tool::length_to_erase(sign)};
    }
    return history.run_transaction(v, is_letter ? u"delete character" : u"delete range", [&](range_action& entry) {
        return (entry.caret = delete_range(v, editor, entry, caret, other)).is_valid();
    });
}

bool delete_up_to(view& v, editing_ctx& editor, undo_history& history, caret_move first, caret_move then) {
    const bookmark caret = editor.get_caret();
    if (!caret.is_valid()) return false;
    bookmark to = caret;
    if (first == caret_move::next || first == caret_move::previous) {
        const bool forwards = first == caret_move::next;
        to = find_neighbour(v, editor, caret, forwards);
        // Where a cell begins or ends, it does what the key does alone.
        const bool is_within = to.is_valid() && are_in_one_cell(v, caret, to, *editor.root());
        if (!is_within) return delete_character(v, editor, history, forwards);
    } else if (!editor.move_position(v, to, first, {})) {
        return false;
    }
    editor.move_position(v, to, then, {});
    // What counts is whether the caret would have moved. At the end of a line, line_end leads
    // nowhere, so the result is false and no transaction runs.
    return !(to == caret) && history.run_transaction(v, u"delete range", [&](range_action& entry) {
        return (entry.caret = delete_range(v, editor, entry, caret, to)).is_valid();
    });
}

}  // namespace html::behavior

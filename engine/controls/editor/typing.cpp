// What people write and delete in an editor.
#include "controls/editor/commands/character_deletion.h"
#include "controls/editor/commands/paragraph_breaks.h"
#include "controls/editor/commands/text_insertion.h"
#include "controls/editor/core/caret_place.h"
#include "controls/editor/core/range_deletion.h"
#include "controls/editor/core/tree_actions.h"
#include "controls/editor/rich_text_editor.h"
#include "controls/shared/keys.h"
#include "view/document_events.h"
#include "view/focus/focus.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/view.h"

namespace html::behavior {

// ---- Steps of the history

bool htmlarea_ctl::edit(view& v, const char16_t* step, const change& what) {
    // Holds the control until the step is over, should anything on the way let go of it.
    const tool::handle<ctl> keep(this);
    // An editor that can't be edited is left before end_word is called. If end_word answers false,
    // nothing is changed.
    if (!is_editable() || !end_word(v)) return false;
    end_lost_selection(v, *root_element());
    // Without a caret the step happens at the first place there is. If that gives none either, no
    // transaction is run and the answer is false.
    if (!caret.is_valid()) select(v, find_first_place(v));
    return caret.is_valid() &&
           history.run_transaction(v, step, [&](range_action& entry) { return what(entry, ordered_range()); });
}

// The kind of selection is read before edit, which may end the selection or move the caret. For
// cells, the step gets an empty range in the first of them instead of the range between the ends,
// so a step that deletes its range finds nothing more to delete.
bool htmlarea_ctl::replace(view& v, const char16_t* step, const change& what) {
    const bool are_cells = kind(v) == selection_kind::cells;
    return edit(v, step, [&](range_action& entry, const bookmark_range& range) {
        return what(entry, are_cells ? empty_selected_cells(v, entry) : range);
    });
}

// Only those between the corners, whatever stands between the two ends in the markup. Answers the first one.
bookmark_range htmlarea_ctl::empty_selected_cells(view& v, range_action& entry) {
    // Handles, so that the cells outlast the changes to the tree.
    const tool::array<tool::handle<element>> selected = selected_elements();
    for (const tool::handle<element>& cell : selected) {
        delete_nodes_range(v, entry, *cell, 0, cell->child_count());
        // Each cell gets an empty text back, so that a caret can stand in it.
        insert_node(v, entry, *cell, 0, new text);
    }
    // Needs at least one selected cell. Its first child is the text put in above.
    const bookmark first = selected[0]->children()[0]->start_position();
    return {first, first};
}

// The word being typed is ended first. If that fails, the history isn't touched, and the same
// holds for redo.
bool htmlarea_ctl::undo(view& v) { return end_word(v) && history.undo(v); }

bool htmlarea_ctl::redo(view& v) { return end_word(v) && history.redo(v); }

// ---- Writing

bool htmlarea_ctl::write(view& v, tool::wchars text) {
    const bool is_done = replace(v, u"insert text", [&](range_action& entry, const bookmark_range& range) {
        return put_text(v, entry, range, text);
    });
    // What is typed next at the edge of a link then isn't cut off from it by put_text. A failed
    // write leaves the flag as it was.
    pending.goes_on_in_link |= is_done;
    return is_done;
}

bool htmlarea_ctl::put_text(view& v, range_action& entry, const bookmark_range& range, tool::wchars text) {
    // A copy, since what is removed from it below counts for this text alone.
    pending_spans spans = pending;
    constexpr int link = tag::a;
    // Text at the edge of a link goes outside it, unless the writing goes on from a step before.
    // Text that replaces a range isn't treated so.
    if (range.start == range.end && !spans.goes_on_in_link && is_at_edge_of_link(range.start)) spans.remove({&link, 1});
    return insert_text_at(v, *this, entry, range, text, spans);
}

bool htmlarea_ctl::begin_paragraph(view& v) {
    return replace(v, u"insert break",
                   [&](range_action& entry, const bookmark_range& range) { return put_break(v, entry, range); });
}

bool htmlarea_ctl::put_break(view& v, range_action& entry, const bookmark_range& range) {
    return insert_break_at(v, *this, entry, range);
}

// ---- Deleting

bool htmlarea_ctl::delete_selected(view& v) {
    return replace(v, u"delete range", [&](range_action& entry, const bookmark_range& range) {
        // An empty range is a success without deletion: the cells may have been emptied already.
        // An invalid caret from delete_range makes the step fail.
        entry.caret = range.start == range.end ? range.start : delete_range(v, *this, entry, range.start, range.end);
        return entry.caret.is_valid();
    });
}

bool htmlarea_ctl::delete_next(view& v) { return delete_character(v, true); }
bool htmlarea_ctl::delete_previous(view& v) { return delete_character(v, false); }

bool htmlarea_ctl::delete_character(view& v, bool forwards) {
    if (!end_word(v)) return false;
    // Looked up before the deletion, to compare with where the caret is afterwards.
    const tool::handle<element> link = find_link(caret);
    const bool is_done =
        is_range() ? delete_selected(v) : is_editable() && behavior::delete_character(v, *this, history, forwards);
    // When the caret is still in the same link, the next text stays in it: people who delete the
    // last letter of a link and type another go on writing the link.
    pending.goes_on_in_link |= is_done && link && find_link(caret) == link;
    return is_done;
}

bool htmlarea_ctl::delete_up_to(view& v, caret_move first, caret_move then) {
    if (!end_word(v)) return false;
    // A selection is deleted as it is, and both moves are ignored.
    if (is_range()) return delete_selected(v);
    return is_editable() && behavior::delete_up_to(v, *this, history, first, then);
}

// ---- Keys

// All of the text, and it can be taken back: people press these keys to change their keyboard, too.
void htmlarea_ctl::turn(view& v, element& e, const char16_t* side) {
    // By edit and not by replace, so that selected cells aren't emptied. The range isn't needed,
    // as the attribute is set on the element given.
    edit(v, u"change direction", [&](range_action& entry, const bookmark_range&) {
        change_attr(v, entry, e, attr::dir, side);
        return true;
    });
}

namespace {

constexpr struct {
    int key;
    // Rows fill these by position, and what they leave out is null. The row of B has a command for
    // Ctrl alone, so a plain B finds none and can be written as a character.
    const char16_t *with_ctrl, *with_shift, *alone;
} bindings[] = {
    {'B', u"format:toggle-span:b|strong"},
    {'D', u"format:toggle-span:code"},
    {'E', u"format:toggle-span:del|s|strike"},
    {'I', u"format:toggle-span:i|em"},
    {'U', u"format:toggle-span:u"},
    {key::enter, u"edit:insert-block-break", u"edit:insert-soft-break", u"edit:insert-break"},
    {key::keypad_enter, u"edit:insert-block-break", u"edit:insert-soft-break", u"edit:insert-break"},
    {key::keypad_0, u"format:morph-block:p"},
    {key::keypad_0 + 1, u"format:morph-block:h1"},
    {key::keypad_0 + 2, u"format:morph-block:h2"},
    {key::keypad_0 + 3, u"format:morph-block:h3"},
    {key::keypad_0 + 4, u"format:morph-block:h4"},
    {key::keypad_0 + 5, u"format:morph-block:h5"},
    {key::keypad_0 + 6, u"format:morph-block:h6"},
    {key::keypad_0 + 7, u"format:morph-block:div"},
    {key::keypad_0 + 9, u"format:toggle-pre"},
    {key::keypad_decimal, u"format:toggle-list:ol"},
    {key::keypad_divide, u"format:toggle-list:dl"},
    {key::keypad_multiply, u"format:toggle-list:ul"},
    {key::keypad_subtract, u"format:unindent"},
    {key::keypad_add, u"format:indent"},
};

const char16_t* find_binding(const event_key& k) {
    for (const auto& row : bindings) {
        if (row.key != k.key_code) continue;
        // Shift goes before Ctrl where the row has a command for it: Ctrl+Shift+Enter inserts a
        // soft break, but Ctrl+Shift+B still toggles bold.
        if (row.with_shift && k.key_modifiers & key_modifier::shift) return row.with_shift;
        return k.key_modifiers & key_modifier::ctrl ? row.with_ctrl : row.alone;
    }
    return nullptr;
}

}  // namespace

// With Shift or Ctrl it leaves, as people without a mouse have to get out.
bool htmlarea_ctl::press_tab(view& v, unsigned modifiers) {
    if (!modifiers) return write(v, u"\t");
    // Shift is asked first, so Ctrl+Shift+Tab goes backwards. The key counts as handled wherever
    // the focus ends up.
    v.focus().move(modifiers & key_modifier::shift ? focus_step::previous : focus_step::next);
    return true;
}

bool htmlarea_ctl::handle_key_down(view& v, element& e, event_key& k) {
    // Other modifiers are masked out, so they don't keep Tab from writing.
    if (k.key_code == key::tab) return press_tab(v, k.key_modifiers & (key_modifier::shift | key_modifier::ctrl));
    // Before the bindings, which would otherwise take Ctrl+Enter for a block break even where it
    // is a shortcut.
    if ((k.key_code == key::enter || k.key_code == key::keypad_enter) && v.keyboard().is_shortcut(k)) return false;
    const char16_t* command = find_binding(k);
    return command ? exec_command(v, e, e, command, {}) : html_selection_ctl::handle_key(v, e, k);
}

bool htmlarea_ctl::handle_key(view& v, element& e, event_key& k) {
    const bool is_down = k.code_word == event_key::down;
    if ((is_down || k.code_word == event_key::up) && is_editable()) {
        // Needs the releases of keys as well as the presses. It doesn't use up the key, which goes
        // on to the handling below.
        if (const char16_t* side = direction_keys_.follow(v, e, k)) turn(v, e, side);
    }
    if (is_down) return handle_key_down(v, e, k);
    if (k.code_word == event_key::composition_update) return compose(v, k);
    constexpr int rubout = 127;
    // Control characters don't write: Enter comes as 13, below the space, and its break is made
    // when the key goes down. Just the left Alt is barred, as the right one, AltGr, types
    // characters such as @ on many keyboards.
    const bool writes = k.code_word == event_key::character && k.key_code >= ' ' && k.key_code != rubout &&
                        !(k.key_modifiers & (key_modifier::left_alt | key_modifier::meta));
    return writes && write(v, typed_character(k));
}

}  // namespace html::behavior

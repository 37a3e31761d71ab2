// What people write and delete in an editor.
#include "controls/editor/core/character_deletion.h"
#include "controls/editor/core/range_deletion.h"
#include "controls/editor/core/text_actions.h"
#include "controls/editor/core/tree_actions.h"
#include "controls/editor/rich_text_editor.h"
#include "controls/shared/keys.h"
#include "view/input/key_codes.h"
#include "view/view.h"

namespace html::behavior {

// ---- Steps of the history

bool htmlarea_ctl::edit(view& v, const char16_t* step, const change& what) {
    const tool::handle<ctl> keep(this);
    if (!is_editable()) return false;
    if (!caret.is_valid()) select(v, find_first_place(v));
    return caret.is_valid() &&
           history.run_transaction(v, step, [&](range_action& entry) { return what(entry, ordered_range()); });
}

// Of selected cells, those between the corners, and no others.
bool htmlarea_ctl::replace(view& v, const char16_t* step, const change& what) {
    if (kind(v) != selection_kind::cells) return edit(v, step, what);
    return edit(v, step, [&](range_action& entry, const bookmark_range&) {
        const tool::array<tool::handle<element>> selected = selected_elements();
        for (const tool::handle<element>& cell : selected) delete_nodes_range(v, entry, *cell, 0, cell->child_count());
        const bookmark first = selected[0]->start_position();
        return what(entry, {first, first});
    });
}

bool htmlarea_ctl::write(view& v, tool::wchars text) {
    return replace(v, u"insert text",
                   [&](range_action& entry, const bookmark_range& range) { return put_text(v, entry, range, text); });
}

bool htmlarea_ctl::put_text(view& v, range_action& entry, const bookmark_range& range, tool::wchars text) {
    const bookmark at = range.start == range.end ? range.start : delete_range(v, *this, entry, range.start, range.end);
    entry.caret = insert_text(v, entry, at, text);
    return entry.caret.is_valid();
}

bool htmlarea_ctl::delete_selected(view& v) {
    return replace(v, u"delete range", [&](range_action& entry, const bookmark_range& range) {
        entry.caret = range.start == range.end ? range.start : delete_range(v, *this, entry, range.start, range.end);
        return entry.caret.is_valid();
    });
}

bool htmlarea_ctl::delete_next(view& v) {
    if (kind(v) == selection_kind::cells) return false;
    if (is_range()) return delete_selected(v);
    return is_editable() && delete_character(v, *this, history, true);
}

bool htmlarea_ctl::delete_previous(view& v) {
    if (is_range()) return delete_selected(v);
    return is_editable() && delete_character(v, *this, history, false);
}

// ---- Keys

bool htmlarea_ctl::handle_key(view& v, element& e, event_key& k) {
    const bool is_down = k.code_word == event_key::down;
    if ((is_down || k.code_word == event_key::up) && is_editable()) direction_keys_.follow(v, e, k);
    if (k.code_word != event_key::character) return html_selection_ctl::handle_key(v, e, k);
    constexpr int rubout = 127;
    const bool writes =
        k.key_code >= ' ' && k.key_code != rubout && !(k.key_modifiers & (key_modifier::left_alt | key_modifier::meta));
    return writes && write(v, typed_character(k));
}

}  // namespace html::behavior

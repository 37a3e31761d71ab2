// Text that an input method composes in an editor.
#include "controls/editor/rich_text_editor.h"
#include "controls/shared/composed_text.h"
#include "controls/shared/settings.h"
#include "foundation/scope.h"
#include "view/input/keyboard.h"
#include "view/view.h"

namespace html::behavior {

bool htmlarea_ctl::uses_input_method() const { return is_editable() && !flag_setting(*root_element(), attr::noime); }

// What is composed stands in a step that stays open. It is taken back whole, with the selection that it replaces,
// before something else is shown or written.
void htmlarea_ctl::drop_composition(view& v) {
    // The flag is reset before anything else, so a second call does nothing and the saved
    // selection is put back once.
    if (!std::exchange(is_composing_, false)) return;
    history.close_transaction(v, false);
    const auto [anchor, caret] = std::exchange(before_composing_, {});
    set_selection(v, caret, anchor);
}

bool htmlarea_ctl::end_word(view& v) {
    const tool::handle<ctl> keep(this);
    if (is_composing_) v.keyboard().end_composition();
    drop_composition(v);
    return root_element();
}

// Each call takes back the step of the call before and writes the whole composed text anew, so "k"
// and then "ka" leave "ka" and not "kka".
bool htmlarea_ctl::compose(view& v, const event_key& k) {
    const composed_word word = v.keyboard().word();
    if (!uses_input_method() || word == composed_word::none) return true;
    const tool::handle<ctl> keep(this);
    const tool::ustring& composed = k.composition_text;
    const pending_spans formats = pending;  // whatever is composed next has them, too
    const bool had_word = is_composing_;
    const auto tell = [&] {
        constexpr int text_inserted = 1;
        v.post_event(event_behavior(root_element(), root_element(), behavior_code::change, text_inserted), true);
    };
    drop_composition(v);
    pending = formats;
    if (word != composed_word::goes_on) {
        // A word that was being composed has been told already when it is left, so writing it for
        // good stays silent. If nothing is written in its place, the shown text has gone, and that
        // is told below.
        const bool is_known = word == composed_word::is_left && had_word;
        const tool::auto_state tells(history.tells_changes, !is_known);
        if (is_known) check_spelling_soon();
        const bool is_written = !composed.is_empty() && write(v, composed);
        if (!is_written && had_word) tell();
        return true;
    }

    if (!caret.is_valid()) select(v, find_first_place(v));
    // Saved after the last word is dropped and before write moves the caret, or the wrong
    // selection would come back.
    before_composing_ = {anchor, caret};
    history.open_transaction(u"insert text");
    if (!write(v, composed)) return history.close_transaction(v, false), true;
    is_composing_ = true;
    v.flush_updates();
    bookmark at = caret;
    // With 5 composed characters and the cursor at 3, 2 are behind it. If the text ends at 8 in
    // its node, 3 to 8 is marked and the caret goes to 6.
    const int behind = gool::is_set(k.composition_cursor) ? std::max(0, composed.length() - k.composition_cursor) : 0;
    if (at.is_valid() && at.node->is_text()) {
        const int end = at.linear(), length = std::min(end, composed.length());
        mark_composition(v, {at.node.get(), end - length}, length);
        at = {at.node.get(), std::max(0, end - behind)};
    }
    select(v, at);
    pending = formats;
    tell();
    return true;
}

bool htmlarea_ctl::delete_around_caret(view& v, element& e, int before, int after) {
    // Counts from the start of the text. With 3 characters before the caret, a request for 5
    // begins at 0.
    const int at = text_before_caret(v, e, INT_MAX).length();
    return is_editable() && set_selection_range(v, e, at - std::min(at, before), at + after) && delete_selected(v);
}

}  // namespace html::behavior

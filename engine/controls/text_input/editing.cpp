// What the user changes in a field. Refused edits change nothing, and sound.
#include "controls/text_input/character_filter.h"
#include "controls/text_input/text_input.h"
#include "foundation/backspace.h"
#include "foundation/text_lines.h"
#include "foundation/typed_text.h"
#include "platform/system_services.h"
#include "view/view.h"

namespace html::behavior {

// ---- What may be typed

bool text_input::is_editable() const { return element_ && !element_->is_disabled() && !element_->is_read_only(); }

// A part of a larger control is told by that.
bool text_input::read_setting(int attribute, tool::ustring& out) const {
    const element* above = element_->tag == tag::caption ? element_->parent() : nullptr;
    return element_->resolve_attribute(attribute, out) || (above && above->resolve_attribute(attribute, out));
}

// A missing, zero or negative maxlength means no limit. INT_MAX stands for that, and insert()
// takes the text length from it before adding the selection, so the sum can't overflow.
int text_input::length_limit() const {
    tool::ustring text;
    const int limit = read_setting(attr::maxlength, text) ? tool::value::parse(text).get_int() : 0;
    return limit > 0 ? limit : INT_MAX;
}

// A filter for digits takes those of any script.
tool::ustring text_input::acceptable(tool::wchars typed, int room) const {
    static const int by_attribute = attr::id_of_name("filter"), by_style = attr::id_of_name("-filter");
    tool::ustring text = with_pasted_lines(typed, is_multiline()), filter;
    // The "filter" attribute goes before "-filter". Line breaks pass whatever the filter says. A
    // sign it refuses is tried once more in its plain form, and then the plain form is what gets
    // into the text.
    if (read_setting(by_attribute, filter) || read_setting(by_style, filter)) {
        tool::array<char16_t> passed;
        for (char16_t c : text.to_slice()) {
            if (c == '\n' || passes_filter(filter, c))
                passed.push(c);
            else if (const char16_t plain = tool::plain_sign(c); passes_filter(filter, plain))
                passed.push(plain);
        }
        text = tool::ustring(passed.to_slice());
    }
    if (text.length() <= room) return text;
    // A text already over its limit makes the room negative. A surrogate pair isn't cut in half:
    // with room for 5 and a high surrogate at index 4, only 4 units are kept.
    room = std::max(room, 0);
    if (room && tool::is_high_surrogate(text[size_t(room - 1)])) --room;
    return tool::ustring(text.to_slice().sub_range(0, room));
}

// ---- Edits, and who hears of them

// The text to come may be changed by whoever hears of it. False when the field is gone since.
bool text_input::ask(view& v, int reason, tool::ustring* text) {
    event_behavior changing(element_, element_, behavior_code::changing, reason);
    if (text) changing.data = *text;
    if (v.send_event(changing) && text && changing.data.is_string()) *text = changing.data.to_string();
    // Tells only whether the field is still there. A listener turns an insertion down by leaving
    // an empty text, which insert() checks for.
    return element_;
}

void text_input::tell(view& v, int reason) {
    event_behavior changed(element_, element_, behavior_code::change, reason);
    v.send_event(changed);
}

bool text_input::refuse() const {
    platform::system().beep();
    return false;
}

bool text_input::insert(view& v, tool::wchars typed, int reason, tool::wchars known) {
    // Listeners may let go of this control while an event is on its way; the handle keeps it alive
    // until the method returns.
    const tool::handle<ctl> keep(this);
    if (reason != edit_reason::composed && !end_word(v)) return false;
    if (!is_editable()) return refuse();
    const bool has_composed = drop_composition(v);
    // Counted after the composition is dropped. The selection is about to be replaced, so its
    // length is room too: a limit of 10 with 8 units, 3 of them selected, leaves 5.
    const int room = length_limit() - int(text().length()) + int(selected().length());
    tool::ustring accepted = acceptable(typed, room);
    if (accepted.is_empty()) {
        // Dropping the composition has already changed the text, so that is told although the new
        // text is refused.
        if (has_composed) tell(v, reason);
        return refuse();
    }
    // Only the sound matters here: the text takes up the last of the room, but still goes in.
    if (accepted.length() == room) refuse();

    // Whoever listens hears of both at once.
    const bool has_deleted =
        is_range() && remove_range(v, selection_start(), selection_end(), edit_reason::selection_deleted);
    const bool has_made_room = has_deleted || std::exchange(has_composed_over_, false);
    // The element is tested before ask(), since listeners of the deletion may have removed the
    // field.
    if (!element_ || !ask(v, reason, &accepted)) return false;
    // A listener has emptied the text. What was deleted or dropped before stays so, and is told
    // now.
    if (accepted.is_empty()) {
        if (has_deleted || has_composed) tell(v, has_deleted ? edit_reason::selection_deleted : reason);
        return true;
    }
    // Read only now, as the listeners may have changed the text and the selection.
    const int at = caret.is_valid() ? selection_end() : int(text().length());
    history_.add_insertion(at, accepted, has_made_room);
    replace_text(v, at, at, accepted);
    text_changed(v);
    show_selection(v, place(at + accepted.length()), {});
    if (text() != known) tell(v, reason);
    return true;
}

// A step of its own: what was written or pasted before it stays when it is taken back.
bool text_input::paste(view& v, tool::wchars text) {
    // The history is touched again after insert() has let go of its own handle, so one is needed
    // here too.
    const tool::handle<ctl> keep(this);
    history_.end_step();
    const bool is_done = insert(v, text, edit_reason::inserted);
    history_.end_step();
    return is_done;
}

// Doesn't tell of the change itself: insert() follows with its own text and tells once for both,
// and delete_range() tells for the others. An empty range gives false without a sound.
bool text_input::remove_range(view& v, int from, int to, int reason) {
    if (!is_editable() || from >= to || !ask(v, reason)) return false;
    // Listeners of ask() may have set a shorter text: 5 to 9 becomes 5 to 6 when only 6 units are
    // left.
    from = std::min(from, int(text().length())), to = std::min(to, int(text().length()));
    // Must come before replace_text(), as the removed text is read from the field.
    history_.add_removal(from, text().sub_range(from, to));
    replace_text(v, from, to, {});
    text_changed(v);
    show_selection(v, place(from), {});
    check_spelling_soon();
    return true;
}

bool text_input::delete_range(view& v, int from, int to, int reason) {
    const tool::handle<ctl> keep(this);
    if (!remove_range(v, from, to, reason)) return false;
    tell(v, reason);
    return true;
}

bool text_input::delete_selection(view& v) {
    if (!end_word(v)) return false;
    return delete_range(v, selection_start(), selection_end(), edit_reason::selection_deleted);
}

bool text_input::delete_character(view& v, bool forwards) {
    if (!end_word(v)) return false;
    if (is_range()) return delete_selection(v);
    bookmark other = caret;
    if (!other.is_valid()) return false;
    // A copy of the caret moves; the caret itself stays where it is until the range is removed.
    element_->move_position(v, other, forwards ? caret_move::next : caret_move::previous, {});
    const int here = position(caret);
    int there = position(other);
    // Backwards, less than a whole caret step may go: from 8 back to 5, with a length to erase of
    // 1, only 7 to 8 is removed.
    if (!forwards && there < here) there = here - tool::length_to_erase(text().sub_range(there, here));
    return delete_range(v, std::min(here, there), std::max(here, there), edit_reason::character_deleted);
}

bool text_input::delete_word(view& v, bool forwards) {
    if (!end_word(v)) return false;
    if (is_range()) return delete_selection(v);
    const bookmark other = next_word(v, forwards);
    const int here = position(caret), there = other.is_valid() ? position(other) : here;
    return delete_range(v, std::min(here, there), std::max(here, there), edit_reason::selection_deleted);
}

// Who hears of it may set another text, which has no history.
bool text_input::walk_history(view& v, bool back) {
    const tool::handle<ctl> keep(this);
    const auto can_walk = [&] { return is_editable() && (back ? history_.can_undo() : history_.can_redo()); };
    if (!end_word(v)) return false;
    if (!can_walk()) return false;
    // A turn changes the dir attribute and not the text, so nobody is asked or told. An empty side
    // means there was no attribute.
    if (history_.is_turn(back)) {
        bool is_last;
        const edit_step step = history_.walk(back, is_last);
        const tool::ustring& side = back ? step.removed : step.inserted;
        if (side.is_empty())
            element_->remove_attribute(attr::dir, &v);
        else
            element_->set_attribute(attr::dir, side, &v);
        return true;
    }
    // One step for the user may be several edits, walked until is_last. can_walk() is tested again
    // after ask(), because a listener may have changed the history or made the field read-only.
    for (bool is_last = false; !is_last && can_walk() && ask(v, edit_reason::undone) && can_walk();) {
        const edit_step step = history_.walk(back, is_last);
        // Undo swaps the two sides. For "cat" inserted at 4, undo replaces 4 to 7 with nothing;
        // redo replaces 4 to 4 with "cat" and puts the caret at 7. Undoing a removal selects what
        // has come back.
        const tool::ustring &before = back ? step.inserted : step.removed, &now = back ? step.removed : step.inserted;
        replace_text(v, step.at, step.at + before.length(), now);
        text_changed(v);
        select_range(v, back ? step.at : step.at + now.length(), step.at + now.length());
        check_spelling_soon();
        tell(v, edit_reason::undone);
    }
    return true;
}

}  // namespace html::behavior

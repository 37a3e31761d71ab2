// Selecting in a field with the mouse.
#include "controls/text_input/text_input.h"
#include "platform/exchange/system_clipboard.h"
#include "view/document_events.h"
#include "view/input/mouse.h"
#include "view/input/mouse_buttons.h"
#include "view/view.h"

namespace html::behavior {

// What people mark goes to whoever presses the middle button.
void text_input::mark_selection() const {
    // A mere caret leaves alone what was marked before, and a secret text is never given away.
    if (is_range() && !is_secret()) clipboard::mark_text(selected());
}

// In a larger control, that may refuse it.
void text_input::insert_from_outside(view& v, const tool::ustring& text) {
    // A caption belongs to a control such as the number field, which checks the pasted text or
    // swaps it on the event's way. A direct paste would pass that by.
    if (element_->tag != tag::caption) return void(paste(v, text));
    event_command pasted(element_, element_);
    pasted.command = u"edit:paste";
    pasted.data = text;
    v.send_event(pasted);
}

// The second press in a row selects a word, the third a line.
void text_input::press(view& v, const event_mouse& m, const bookmark& at) {
    const bool extends = m.key_modifiers & key_modifier::shift, whole_line = m.key_modifiers & key_modifier::ctrl;
    const int presses = v.mouse().press_count();
    pressed_ = pressed::selecting;
    if (presses > 1) {
        // In a secret field a double press takes the whole line, since the bounds of a word would
        // tell something about the text.
        const bool is_line = presses > 2 || whole_line || is_secret();
        bookmark from = at, to = at;
        element_->move_position(v, from, is_line ? caret_move::line_start : caret_move::word_start, {});
        element_->move_position(v, to, is_line ? caret_move::line_end : caret_move::word_end, {});
        select(v, to, from);
        mark_selection();
        // The selection is finished and marked, so moves before the release must not change it.
        pressed_ = pressed::none;
    } else if (can(action::copy) && !extends && at.is_between(anchor, caret)) {
        // The selection stays for now, because the press may begin a drag. If none follows, the
        // release puts the caret there.
        pressed_ = pressed::on_selection;
    } else {
        select(v, at, extends ? anchor : bookmark());
    }
}

bool text_input::handle_mouse(view& v, element& e, event_mouse& m) {
    const bool is_main = m.buttons & main_button;
    switch (m.code_word) {
        case mouse_code::down: {
            v.set_focus(&e, focus_cause::mouse);
            // Checked after the focus is set, which may have left the control without its element.
            if (!element_) return true;
            const bookmark at = e.position_at(v, m.local);
            if (is_main) {
                // With the capture, moves and the release still arrive when the mouse is outside.
                v.set_capture(&e, true);
                press(v, m, at);
            } else if (tool::ustring text; m.buttons == middle_button && is_editable() &&
                                           clipboard::get_marked_text(e.get_document(), text)) {
                if (select(v, at)) insert_from_outside(v, text);
            } else if (!at.is_between(anchor, caret)) {
                // A press of another button on the selection keeps it, so that a command can still
                // use it.
                select(v, at);
            }
            return true;
        }
        case mouse_code::move:
        case mouse_code::tick:  // the text runs along below a mouse that waits outside
            if (!is_main || pressed_ != pressed::selecting) return false;
            select(v, e.position_at(v, m.local), anchor);
            return true;
        case mouse_code::drag_request: return pressed_ == pressed::on_selection && (drag_selection(v), true);
        case mouse_code::up:
            if (!is_main || pressed_ == pressed::none) return false;
            // The state is reset before anything else, so a second release finds nothing to do.
            if (std::exchange(pressed_, pressed::none) == pressed::on_selection)
                select(v, e.position_at(v, m.local));
            else
                mark_selection();
            return false;
        default: return false;
    }
}

}  // namespace html::behavior

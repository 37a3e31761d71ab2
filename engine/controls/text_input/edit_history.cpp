/*
 * Keeps edits as a row of steps, with done_ as the border between those that stand and those taken
 * back. The add methods widen the last step or push a new one; walk() moves the border and hands
 * out a step for the caller to apply. The field's own text isn't touched here.
 */
#include "controls/text_input/edit_history.h"

namespace html::behavior {

tool::ustring edit_history::own_copy(tool::wchars text) const {
    tool::ustring copy(text);
    if (is_secret_) copy.make_secure();
    return copy;
}

edit_step edit_history::walk(bool back, bool& is_last) {
    is_open_ = false;
    // The index isn't checked: can_undo() or can_redo() must hold before the call.
    const edit_step step = steps_[back ? --done_ : done_++];
    // The link sits on the second step of a pair, so going back asks the step just taken, and
    // going forward the next one.
    is_last = back ? !step.goes_with_previous : !can_redo() || !steps_[done_].goes_with_previous;
    return step;
}

edit_step* edit_history::last_open() {
    const bool goes_on = pace_.goes_on() && is_open_ && !can_redo();
    return goes_on && can_undo() ? &steps_.back() : nullptr;
}

void edit_history::push(edit_step step) {
    // A new edit drops what could still be done again.
    steps_.resize(done_);
    steps_.push(std::move(step));
    done_ = steps_.size();
}

void edit_history::add_turn(const tool::ustring& before, const tool::ustring& now) {
    push({.removed = before, .inserted = now, .is_turn = true});
    is_open_ = false;
}

void edit_history::add_insertion(int at, tool::wchars text, bool replaces) {
    const bool ends_line = !text.is_empty() && text.back() == '\n';
    edit_step* last = last_open();
    // Whoever has heard of the removal may have set another text.
    if (replaces && can_undo() && !can_redo()) last = &steps_.back();
    // "ab" typed at 3 goes on with text at 5.
    const bool goes_on = last && !last->inserted.is_empty() && last->at + last->inserted.length() == at;
    if (goes_on)
        last->inserted.append(text);
    else if (replaces && last && last->inserted.is_empty() && last->at == at)
        last->inserted = own_copy(text);
    else
        push({at, {}, own_copy(text)});
    is_open_ = !ends_line;
}

void edit_history::add_removal(int at, tool::wchars text) {
    edit_step* last = last_open();
    const bool was_removal = last && last->inserted.is_empty();
    if (was_removal && last->at == at) {
        last->removed.append(text);
    } else if (was_removal && last->at == at + int(text.length())) {
        // Deleting backwards: "c" at 2, then "b" at 1, become "bc" at 1.
        tool::ustring all = own_copy(text);
        all.append(last->removed);
        *last = {at, all, {}};
    } else {
        push({at, own_copy(text), {}});
    }
    is_open_ = true;
}

}  // namespace html::behavior

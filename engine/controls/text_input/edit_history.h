// What was typed and deleted in a field, step by step, to be taken back and done again.
#pragma once

#include "controls/shared/typing_pace.h"
#include "foundation/array.h"
#include "foundation/text.h"

namespace html::behavior {

// Positions count UTF-16 units.
struct edit_step {
    int at = 0;
    tool::ustring removed, inserted;  // what stood there, and what stands there now
    bool goes_with_previous = false;  // of what was moved: it goes from one place, and comes to another
    bool is_turn = false;             // the text has stayed, and its "dir" is another; empty for none
};

class edit_history {
public:
    bool can_undo() const { return done_ > 0; }
    bool can_redo() const { return done_ < steps_.size(); }
    void clear() { steps_.clear(), done_ = 0; }
    // The step that is to be taken back, or done again. `is_last`: what goes with it has been done, too.
    edit_step walk(bool back, bool& is_last);
    bool is_turn(bool back) const { return steps_[back ? done_ - 1 : done_].is_turn; }

    // Typing and deleting go on with the last step where they continue at its place, until somebody pauses, begins a
    // new line, or goes elsewhere. With `replaces`, the last step has made room for what is inserted.
    void add_insertion(int at, tool::wchars, bool replaces);
    void add_removal(int at, tool::wchars);
    void add_turn(const tool::ustring& before, const tool::ustring& now);
    void end_step() { is_open_ = false; }
    void link_last_two() { steps_[done_ - 1].goes_with_previous = true; }
    // Of a password: nothing of it stays in memory.
    void keep_secret() { is_secret_ = true; }

private:
    tool::ustring own_copy(tool::wchars) const;
    edit_step* last_open();
    void push(edit_step);

    tool::array<edit_step> steps_;
    int done_ = 0;  // the others were taken back
    bool is_secret_ = false, is_open_ = false;
    typing_pace pace_;
};

}  // namespace html::behavior

// What was done in an editor, to be taken back and done again.
#pragma once

#include "controls/editor/core/transaction.h"
#include "controls/shared/typing_pace.h"

#include <functional>

namespace html::behavior {

// A part of its editor. Every change of the edited text goes through it.
class undo_history {
public:
    explicit undo_history(editing_ctx& editor) : editor_(editor) {}

    // Runs a command: all its changes are one step. The body answers whether they stand; if not, or when it throws,
    // they are taken back, and nobody hears of them. Within another command, they become a part of its step.
    using edit_body = std::function<bool(range_action&)>;
    bool run_transaction(view&, const tool::ustring& name, const edit_body&);

    // False when there is nothing to do, or when the text was changed past the history, so that it can't be done.
    bool undo(view&);
    bool redo(view&);
    bool can_undo() const { return position_ > 0; }
    bool can_redo() const { return position_ < entries_.size(); }

    bool is_modified() const { return revision() != saved_revision_; }
    void set_saved(view&);
    // Of another text, which is as much modified as the one before.
    void clear();

    range_action* current_history_entry() const { return position_ ? entries_[position_ - 1].action.get() : nullptr; }
    int size() const { return entries_.size(); }
    void end_step() { pace_.pause(); }  // whatever comes next doesn't go on with it
    bool tells_changes = true;          // off for a step whose text the page knows already

    // For those who fill a step over several calls. Until it is closed, all commands belong to it.
    range_action& open_transaction(const tool::ustring& name);
    void close_transaction(view&, bool stands);

private:
    void push_history(view&, tool::handle<range_action>);
    void truncate_history();
    bool walk(view&, bool back);
    int revision() const { return position_ ? entries_[position_ - 1].revision : base_revision_; }
    void tell_modified(view&, bool was_modified);
    void tell_changed(view&, int reason);

    struct entry {
        tool::handle<range_action> action;
        int revision;
    };
    editing_ctx& editor_;
    tool::array<entry> entries_;
    int position_ = 0;  // how many of them are done
    int last_revision_ = 0, base_revision_ = 0, saved_revision_ = 0;
    tool::handle<range_action> open_;
    typing_pace pace_;
};

}  // namespace html::behavior

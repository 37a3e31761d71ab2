/*
 * Keeps the steps done in an editor in a list, with position_ counting how many of them are in
 * effect; undo and redo walk along it. A command fills a range_action while open_ points to it,
 * and push_history then joins it to the last step or appends it. Each state of the text has a
 * revision number, and the text counts as modified while its number differs from the saved one.
 * Events go out only after the position has been moved.
 */
#include "controls/editor/core/undo_history.h"

#include "foundation/debug_output.h"
#include "foundation/error.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// The reasons of the event about a change, where a command gives none.
struct change_reason {
    enum : int {
        text_inserted = 1,
        character_deleted = 2,
        range_deleted = 3,
        undone = 4,
        typing_goes_on = 5,
        deleting_goes_on = 6,
        other = 7
    };
};

// The names are compared literally, so a command that is renamed falls back to the reason for
// other changes.
int reason_of(const tool::ustring& name, bool goes_on) {
    if (name == u"insert text" || name == u"insert plaintext")
        return goes_on ? change_reason::typing_goes_on : change_reason::text_inserted;
    if (name == u"delete character")
        return goes_on ? change_reason::deleting_goes_on : change_reason::character_deleted;
    return name == u"delete range" ? change_reason::range_deleted : change_reason::other;
}

}  // namespace

// ---- Commands

bool undo_history::run_transaction(view& v, const tool::ustring& name, const edit_body& body) {
    const tool::handle<range_action> outer = open_;
    const tool::handle<range_action> entry = outer ? outer : new range_action(editor_, name);
    // Within another command the entry is shared, so only what was added from here on may be taken
    // back.
    const int before = entry->size();
    const bookmark caret = editor_.get_caret(), anchor = editor_.get_anchor();
    auto take_back = [&] {
        open_ = outer;
        entry->revert_to(v, before);
        entry->caret = entry->anchor = {};
        // Commands within this one have shown theirs.
        if (!(editor_.get_caret() == caret) || !(editor_.get_anchor() == anchor)) editor_.select(v, caret, anchor);
    };
    open_ = entry;
    bool stands = false;
    try {
        stands = body(*entry);
    } catch (const tool::error& e) {
        debug_printf(debug_subsystem::markup, debug_severity::rejected, "%S failed: %s\n", name, e.what());
    } catch (...) {
        // Errors of other kinds go on to the caller, but the text and open_ are restored first.
        take_back();
        throw;
    }
    if (!stands) return take_back(), false;
    open_ = outer;
    if (outer) {
        v.flush_updates();
        entry->finish(v, editor_);  // the next command of the step begins there
    } else {
        push_history(v, entry);
    }
    return true;
}

range_action& undo_history::open_transaction(const tool::ustring& name) {
    // When a step is open already, it is the one to be filled, and the new name is ignored.
    if (!open_) open_ = new range_action(editor_, name);
    return *open_;
}

void undo_history::close_transaction(view& v, bool stands) {
    // Cleared before anything else, so that updates run by push_history find no open step.
    const tool::handle<range_action> entry = std::exchange(open_, nullptr);
    if (!entry) return;
    if (stands)
        push_history(v, entry);
    else
        entry->revert_to(v, 0);
}

// A step goes on only while nobody pauses, it is the last one, and nobody needs it as it is: to come back to what was
// saved, or to redo what was built on it.
void undo_history::push_history(view& v, tool::handle<range_action> entry) {
    if (!entry->size()) return;
    // All this is read before the flush, which may run code that changes it. Joining a saved state
    // would lose the point where the text is unmodified, hence was_modified.
    const bool was_modified = is_modified(), may_go_on = pace_.goes_on() && position_ && !can_redo() && was_modified;
    const int text = base_revision_;
    v.flush_updates();
    entry->finish(v, editor_);
    // clear() gives a new base revision, which is how a replaced text is noticed; the entry
    // belongs to the old one and is dropped.
    if (base_revision_ != text) return;  // the page has heard of scrolling, and given the editor another text
    const bool goes_on = may_go_on && current_history_entry()->join(*entry);
    if (!goes_on) {
        truncate_history();
        // Numbers are never used twice. After saving at 3, undoing to 2 and typing, the new state
        // is 4, so the text can't pass for the saved one.
        entries_.push({entry, ++last_revision_});
        position_ = entries_.size();
    }
    tell_modified(v, was_modified);
    // A reason given by the command counts only for a step of its own; one that was joined is
    // named by its command.
    tell_changed(v, entry->reason < 0 || goes_on ? reason_of(entry->name, goes_on) : entry->reason);
}

void undo_history::truncate_history() { entries_.resize(position_); }

void undo_history::set_saved(view& v) {
    const bool was_modified = is_modified();
    saved_revision_ = revision();
    tell_modified(v, was_modified);
}

void undo_history::clear() {
    const bool was_modified = is_modified();
    entries_.clear();
    position_ = 0;
    base_revision_ = ++last_revision_;
    // No state ever has the number -1, so the new text stays modified until it is saved.
    saved_revision_ = was_modified ? -1 : base_revision_;
}

// ---- Back and forth

bool undo_history::undo(view& v) { return can_undo() && walk(v, true); }
bool undo_history::redo(view& v) { return can_redo() && walk(v, false); }

bool undo_history::walk(view& v, bool back) {
    // An open step isn't in the list yet, and walking beneath it would change the text it builds
    // on.
    if (open_) return false;
    const bool was_modified = is_modified();
    // With two of three steps done, undo takes entry 1 and redo entry 2. The position moves only
    // if the step succeeds.
    const tool::handle<range_action> step = entries_[back ? position_ - 1 : position_].action;
    if (!(back ? step->undo(v, editor_) : step->redo(v, editor_))) return false;
    position_ += back ? -1 : 1;
    tell_modified(v, was_modified);
    tell_changed(v, change_reason::undone);
    return true;
}

// ---- Who hears of it

void undo_history::tell_modified(view& v, bool was_modified) {
    constexpr int content_modification = 26;
    if (is_modified() != was_modified)
        v.post_event(event_behavior(editor_.control(), editor_.control(), content_modification, is_modified()));
}

void undo_history::tell_changed(view& v, int reason) {
    if (!tells_changes) return;
    v.post_event(event_behavior(editor_.control(), editor_.control(), behavior_code::change, reason), true);
}

}  // namespace html::behavior

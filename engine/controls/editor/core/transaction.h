// One undoable step of an editor: what a command has changed, and the selection before and after it.
#pragma once

#include "controls/selection/editing_ctx.h"
#include "foundation/text.h"

namespace html::behavior {

// One change of the tree. Nodes that it takes out come back themselves, so that earlier and later changes find the ones
// that they know. Where somebody else has changed the tree since, it throws an error and does nothing.
class atomic_action : public tool::resource_x<atomic_action> {
public:
    virtual void apply(view&) = 0;
    virtual void revert(view&) = 0;
    // Takes over what the next change does; false when that is something else.
    virtual bool join(const atomic_action&) { return false; }
};

// Commands fill it through the functions of tree_actions.h and text_actions.h, in undo_history::run_transaction.
class range_action final : public tool::resource_x<range_action> {
public:
    range_action(const editing_ctx&, tool::ustring name);

    void add(view&, tool::handle<atomic_action>);  // makes the change, too
    int size() const { return actions_.size(); }
    void revert_to(view&, int size);  // takes back what came later
    // All or nothing: false when one of the changes can't be made.
    bool undo(view&, editing_ctx&);
    bool redo(view&, editing_ctx&);
    // Whether the selection is still where the step has left it.
    bool is_where_it_ended(const editing_ctx& editor) const { return selection(editor) == after_; }
    // Makes all that an earlier step has changed as it was before, up to its selection, whose end gets the caret. False
    // when that can't be done.
    bool put_back(view&, const editing_ctx&, range_action& earlier);
    // For commands that are about to move what is selected: wherever that goes, it is selected afterwards.
    void keep_selection(const editing_ctx&);
    void finish(view&, editing_ctx&);  // shows the selection that the command wants, and remembers it
    // Goes on with this one: a further letter, or one more that is deleted.
    bool join(const range_action& next);

    const tool::ustring name;
    int reason = -1;  // of the event about it; −1 leaves it to the name
    // Where the command wants the selection to be; nowhere leaves it as it is.
    bookmark caret, anchor;

private:
    struct selection {
        tool::array<int> caret, anchor;  // as ways from the root
        selection() = default;
        explicit selection(const editing_ctx&);
        static bookmark find(const tool::array<int>& way, const editing_ctx&);
        void show(view&, editing_ctx&) const;
        bool operator==(const selection&) const = default;
    };
    void revert_all(view&);  // or nothing, when they throw
    void apply_all(view&);
    friend class opposite_action;

    tool::array<tool::handle<atomic_action>> actions_;  // the oldest first
    selection before_, after_;
};

}  // namespace html::behavior

/*
 * Carries out, takes back and repeats the changes of one editing step together with its selection.
 * Actions are applied as they are added, and undo and redo run through the whole list, newest or
 * oldest first, restoring the tree if one of them throws. Selections are stored as paths from the
 * root, so they fit only the state of the tree in which they were taken. A command sets caret and
 * anchor, directly or by keep_selection, and finish then shows them and records the final
 * selection.
 */
#include "controls/editor/core/transaction.h"

#include "controls/editor/core/caret_place.h"
#include "controls/editor/core/positions.h"
#include "foundation/debug_output.h"
#include "foundation/error.h"

namespace html::behavior {

// ---- The selection, also where its nodes are others by then

range_action::selection::selection(const editing_ctx& editor)
    : caret(editor.get_caret().path(editor.root())), anchor(editor.get_anchor().path(editor.root())) {}

bookmark range_action::selection::find(const tool::array<int>& way, const editing_ctx& editor) {
    return way.is_empty() ? bookmark() : bookmark::from_path(way, *editor.root());
}

void range_action::selection::show(view& v, editing_ctx& editor) const {
    editor.select(v, find(caret, editor), find(anchor, editor));
}

// ---- The changes

range_action::range_action(const editing_ctx& editor, tool::ustring name) : name(std::move(name)), before_(editor) {}

void range_action::add(view& v, tool::handle<atomic_action> action) {
    // Applied before it is stored: if it throws, the list still holds just the changes that were
    // made.
    action->apply(v);
    actions_.push(std::move(action));
}

// Where somebody else has changed the text meanwhile, that stays.
void range_action::revert_to(view& v, int size) {
    while (actions_.size() > size) {
        try {
            // Taken off the list before it is reverted, so one that fails is dropped and the loop
            // goes on with those before it.
            actions_.pop()->revert(v);
        } catch (const tool::error& e) {
            debug_printf(debug_subsystem::markup, debug_severity::rejected, "%S stays: %s\n", name, e.what());
        }
    }
}

void range_action::revert_all(view& v) {
    int at = actions_.size();
    try {
        for (; at > 0; --at) actions_[at - 1]->revert(v);
    } catch (const tool::error&) {
        // The action at index at - 1 threw and has done nothing; those from at on were reverted
        // and are made again, oldest first. Of three actions, if the middle one throws, at is 2
        // and just the last is repeated.
        for (; at < actions_.size(); ++at) actions_[at]->apply(v);
        throw;
    }
}

void range_action::apply_all(view& v) {
    // The same the other way round: at is the index of the action that throws, and those before it
    // are reverted from the newest back.
    int at = 0;
    try {
        for (; at < actions_.size(); ++at) actions_[at]->apply(v);
    } catch (const tool::error&) {
        while (at > 0) actions_[--at]->revert(v);
        throw;
    }
}

bool range_action::undo(view& v, editing_ctx& editor) {
    try {
        revert_all(v);
    } catch (const tool::error&) {
        return false;
    }
    before_.show(v, editor);
    return true;
}

bool range_action::redo(view& v, editing_ctx& editor) {
    try {
        apply_all(v);
    } catch (const tool::error&) {
        return false;
    }
    after_.show(v, editor);
    return true;
}

// A whole step as one action with its directions swapped. It can stand in a list like any other
// because revert_all and apply_all either succeed or leave the tree as it was.
class opposite_action final : public tool::resource_x<opposite_action, atomic_action> {
public:
    explicit opposite_action(range_action& step) : step_(&step) {}
    void apply(view& v) override { step_->revert_all(v); }
    void revert(view& v) override { step_->apply_all(v); }

private:
    const tool::handle<range_action> step_;
};

bool range_action::put_back(view& v, const editing_ctx& editor, range_action& earlier) {
    try {
        add(v, new opposite_action(earlier));
    } catch (const tool::error&) {
        return false;
    }
    // The paths from before the earlier step fit again just now, after its changes have been taken
    // back. The later of the two ends becomes the caret.
    const bookmark one = earlier.before_.find(earlier.before_.caret, editor),
                   other = earlier.before_.find(earlier.before_.anchor, editor);
    caret = anchor = bookmark::compare(one, other) < 0 ? other : one;
    return true;
}

// In what stands beside the place.
static bookmark name_from_inside(const bookmark& at, bool behind) {
    const element* e = at.node->as_element();
    // The child on the asked side of the place: at 2, that is child 2 behind it and child 1 in
    // front of it.
    const int index = at.normalized().linear() - !behind;
    if (!e || e->is_atomic() || index < 0 || index >= e->child_count()) return at;
    const node& beside = innermost(*e->children()[size_t(index)], !behind);
    return behind ? beside.start_position() : beside.end_position();
}

// On an empty line, a mere caret has only line breaks and pictures to go along with.
static bookmark name_from_neighbour(const bookmark& at) {
    const element* e = at.node->as_element();
    for (const bool behind : {true, false}) {
        const int index = at.normalized().linear() - !behind;
        const element* beside =
            e && index >= 0 && index < e->child_count() ? e->children()[size_t(index)]->as_element() : nullptr;
        if (beside && (beside->tag == tag::br || beside->is_atomic()))
            return behind ? beside->start_position() : beside->end_position();
    }
    return at;
}

void range_action::keep_selection(const editing_ctx& editor) {
    caret = editor.get_caret(), anchor = editor.get_anchor();
    if (!caret.is_valid()) return;
    if (!anchor.is_valid() || caret == anchor) {
        if (!caret.node->is_atomic()) caret = anchor = name_from_neighbour(caret);
        return;
    }
    // The start takes its name from what follows it and the end from what precedes it, so both
    // hang on selected nodes and move with them, whichever of the two is the caret.
    const bool in_order = bookmark::compare(anchor, caret) < 0;
    auto name = [&](const bookmark& at, bool is_start) {
        return name_from_inside(at.node->is_atomic() ? at : name_from_outside(at, *editor.root()), is_start);
    };
    anchor = name(anchor, in_order), caret = name(caret, !in_order);
}

// What was selected may be gone.
void range_action::finish(view& v, editing_ctx& editor) {
    const element& root = *editor.root();
    const bookmark now = editor.get_caret();
    if (!caret.is_inside(root)) caret = anchor;
    // When neither end is left, the start of the root is taken only if the editor's own caret has
    // been lost as well; otherwise the editor's selection stays untouched.
    if (!caret.is_inside(root) && now.node && !now.is_inside(root)) caret = first_place(root);
    for (bookmark* at : {&caret, &anchor}) {
        // A position in a line break becomes the place before or behind it in its parent.
        const element* e = at->node ? at->node->as_element() : nullptr;
        if (e && e->tag == tag::br) *at = e->position_in_parent(!e->is_at_start(*at)).normalized();
    }
    if (caret.is_inside(root)) editor.select(v, caret, anchor.is_inside(root) ? anchor : caret);
    caret = anchor = {};
    // Read back from the editor after selecting, as is_where_it_ended compares against what the
    // editor reports.
    after_ = selection(editor);
}

// Text that came as a whole goes as a whole.
static constexpr int text_inserted = 1;

bool range_action::join(const range_action& next) {
    const bool is_alike = name == next.name && reason == next.reason && reason != text_inserted;
    if (!is_alike || actions_.is_empty() || next.actions_.size() != 1) return false;
    // Comes after all other tests, because a successful join has already changed the last action.
    if (!actions_.back()->join(*next.actions_.back())) return false;
    after_ = next.after_;
    return true;
}

}  // namespace html::behavior

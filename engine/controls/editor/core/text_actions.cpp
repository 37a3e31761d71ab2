/*
 * Changes the characters of text nodes so that each change can be undone. insert_text finds or
 * makes a text node, and both it and delete_text_range go through write, where write_visibly
 * settles what has to be replaced for the white space to stay visible. replace_text then records a
 * text_action, which checks the old characters, exchanges them and has the layout updated.
 * Successive actions can be joined into one.
 */
#include "controls/editor/core/text_actions.h"

#include "controls/editor/core/tree_actions.h"
#include "controls/editor/core/white_space.h"
#include "foundation/error.h"
#include "foundation/unicode_case.h"
#include "layout/text/text_editing.h"
#include "style/text_direction.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// Some characters take the place of others.
class text_action final : public tool::resource_x<text_action, atomic_action> {
public:
    text_action(text& node, int at, tool::wchars removed, tool::wchars inserted)
        : node_(&node), at_(at), removed_(removed), inserted_(inserted) {}
    void apply(view& v) override { exchange(v, removed_, inserted_); }
    void revert(view& v) override { exchange(v, inserted_, removed_); }

    // Two changes at one place are one of all that either has touched.
    bool join(const atomic_action& other) override {
        const auto* next = tool::as<text_action>(const_cast<atomic_action*>(&other));
        // Where this change's own insertion ends. The next change is counted in the text as this
        // one has left it, so it must overlap or touch the stretch from at_ to end to be joined.
        const int end = at_ + inserted_.length();
        if (!next || next->node_ != node_ || next->at_ > end || next->at_ + next->removed_.length() < at_) return false;
        const int before = std::max(0, at_ - next->at_), kept = std::max(0, next->at_ - at_);
        const int behind = std::max(0, next->at_ + next->removed_.length() - end);
        const tool::wchars gone = next->removed_;
        if (before) removed_ = tool::ustring(gone.sub_range(0, before)) + removed_;
        // Of what the next change removes, the part outside our insertion is older text and
        // belongs in removed_: the piece before it in front, the piece behind it at the back.
        // Deleting "c" at 7 and then "b" at 6 gives "bc", removed at 6.
        removed_.append(gone.skip(gone.length() - size_t(behind)));
        const int rest = std::min(inserted_.length(), next->at_ + next->removed_.length() - at_);
        if (rest >= inserted_.length() && kept == inserted_.length()) {
            inserted_.append(next->inserted_);  // as somebody types
        } else {
            // The next change cuts into our insertion; what it leaves on both sides is kept around
            // its own. After "abc" typed at 5, deleting the character at 7 has kept 2 and rest 3,
            // so "ab" remains.
            const tool::ustring old = inserted_;
            inserted_ = old.to_slice().sub_range(0, kept);
            inserted_.append(next->inserted_);
            inserted_.append(old.to_slice().skip(size_t(std::max(0, rest))));
        }
        at_ = std::min(at_, next->at_);
        return true;
    }

private:
    void exchange(view& v, const tool::ustring& before, const tool::ustring& now) {
        const bool is_known = node_->chars().sub_range(at_, at_ + before.length()) == before.to_slice();
        // Both directions check first and throw before anything is touched; undoing and redoing a
        // step rely on a failed action having done nothing.
        if (!is_known || !node_->is_connected()) throw tool::error("the edited text was changed by somebody else");
        const bool was_empty = node_->chars().is_empty();
        node_->replace_chars(at_, at_ + before.length(), now, nullptr);
        // A text that was empty or becomes so doesn't take the quick way through update_paragraph;
        // its parent is told of the change instead, as also when update_paragraph answers false.
        element* block = was_empty || node_->chars().is_empty() ? nullptr : node_->text_block();
        if (!block || !update_paragraph(v, *block)) return node_->parent()->text_changed(v);
        follow_text_direction(v, *node_->parent());
    }

    // Holds on to the node while it is out of the tree, so that a later undo finds the same one.
    const tool::handle<text> node_;
    int at_;
    tool::ustring removed_, inserted_;
};

// Answers where it begins.
int write(view& v, range_action& entry, text& node, int from, int to, tool::wchars with) {
    // The range and the characters to write can differ from those asked for, so callers must go on
    // from the returned place, not from their own.
    const text_change change = write_visibly(v, node, from, to, with);
    replace_text(v, entry, node, change.from, change.to, change.with);
    return change.place;
}

// A text that the position stands in or beside, made where there is none.
text& find_text(view& v, range_action& entry, bookmark& at) {
    if (at.node->is_text()) return static_cast<text&>(*at.node);
    if (at.node->is_comment()) at = at.node->position_in_parent(true);
    if (at.node->is_atomic()) at = at.node->position_in_parent(!at.node->is_at_start(at));  // pictures hold no text
    element& e = *at.node->as_element();
    const int place = std::clamp(at.normalized().linear(), 0, e.child_count());
    // A text in front is preferred, and what is typed goes on at its end; one behind is entered at
    // its start.
    for (int beside : {place - 1, place}) {
        node* n = beside >= 0 && beside < e.child_count() ? e.children()[size_t(beside)].get() : nullptr;
        if (!n || !n->is_text()) continue;
        at = beside < place ? n->end_position() : n->start_position();
        return static_cast<text&>(*n);
    }
    // A line break that only held the place of the text goes.
    const node* only = e.child_count() == 1 ? e.children()[0].get() : nullptr;
    const bool is_held = only && only->as_element() && only->as_element()->tag == tag::br;
    if (is_held) delete_nodes_range(v, entry, e, 0, 1);
    const tool::handle<text> fresh = new text;
    insert_node(v, entry, e, is_held ? 0 : place, fresh);
    at = fresh->start_position();
    return *fresh;
}

}  // namespace

void replace_text(view& v, range_action& entry, text& node, int from, int to, tool::wchars with) {
    const tool::ustring removed(node.chars().sub_range(from, to));
    // An exchange of nothing for nothing leaves no action in the step.
    if (!removed.is_empty() || !with.is_empty()) entry.add(v, new text_action(node, from, removed, with));
}

void relieve_spaces_around(view& v, range_action& entry, const node& first, const node& last) {
    constexpr char16_t no_break_space = 0xA0;
    for (const bool behind : {false, true}) {
        const node* beside = find_beside_in_line(v, behind ? last : first, behind);
        // Nothing on the far side of the new nodes means that the text beside them was the end of
        // its line until now.
        const bool was_at_edge = !find_beside_in_line(v, behind ? first : last, !behind);
        if (!beside || !beside->is_text() || !was_at_edge) continue;
        const tool::wchars all = beside->chars();
        const int length = int(all.length()), at = behind ? 0 : length - 1, inner = behind ? 1 : length - 2;
        // Beside another space the no-break space has to stay, or the two would collapse into one.
        // "one" with a no-break space behind it gets an ordinary one; if an ordinary space already
        // stands between them, nothing changes.
        const bool stands_alone = inner < 0 || inner >= length || !tool::uchar::is_space(all[size_t(inner)]);
        if (all[size_t(at)] == no_break_space && stands_alone)
            replace_text(v, entry, const_cast<text&>(static_cast<const text&>(*beside)), at, at + 1, u" ");
    }
}

bookmark insert_text(view& v, range_action& entry, const bookmark& where, tool::wchars inserted) {
    if (!where.is_valid() || inserted.is_empty()) return where;
    bookmark at = where;
    const tool::handle<text> node = &find_text(v, entry, at);
    const int from = std::clamp(at.normalized().linear(), 0, int(node->chars().length()));
    // Has to come before the writing, while the node is still empty: that tells that its
    // neighbours have had nothing beside them here.
    if (node->chars().is_empty()) relieve_spaces_around(v, entry, *node, *node);
    const int place = write(v, entry, *node, from, from, inserted);
    // Behind the last new character: three characters written at 2 give character 4, at its far
    // side.
    return {node.get(), place + int(inserted.length()) - 1, true};
}

bookmark delete_text_range(view& v, range_action& entry, text& node, int from, int to) {
    const tool::handle<text> keep(&node);
    from = std::max(from, 0), to = std::min(to, int(node.chars().length()));
    // An empty range changes nothing and just gets its position answered, which merge_at_boundary
    // uses for its seam.
    if (from < to) from = write(v, entry, node, from, to, {});
    return from < int(node.chars().length()) ? bookmark(&node, from) : node.end_position();
}

}  // namespace html::behavior

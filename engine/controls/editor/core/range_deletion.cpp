/*
 * Deletes the range between two places of an editor and brings together what stood around it.
 * delete_range brings both ends to caret places, puts them in order and hands them to a
 * range_eraser, which trims a single text, empties a stretch of one block, or cuts two blocks and
 * clears all between them. Each path ends in a caret position, mostly from merge_at_boundary, and
 * the paths through whole blocks then make sure that the root still has a line. All changes go
 * through the one range_action, so they are undone together.
 */
#include "controls/editor/core/range_deletion.h"

#include "controls/editor/core/caret_place.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/positions.h"
#include "controls/editor/core/text_actions.h"
#include "controls/editor/core/tree_actions.h"
#include "view/view.h"

namespace html::behavior {

namespace {

tool::handle<node> child_at(const element& e, int index) {
    return index < e.child_count() ? e.children()[size_t(index)] : nullptr;
}

class range_eraser {
public:
    range_eraser(view& v, editing_ctx& editor, range_action& entry, bool caret_forward)
        : view_(v), editor_(editor), root_(*editor.root()), entry_(entry), caret_forward_(caret_forward) {}

    bookmark erase(const caret_place& first_place, const caret_place& last_place) {
        const bookmark &start = first_place.at, &end = last_place.at;
        // Settled before the tree changes, because both erase_within and erase_across go by it
        // afterwards.
        joins_ = first_place.can_take(last_place);
        if (start.node == end.node && start.node->is_text()) {
            const int from = start.normalized().linear(), to = end.normalized().linear();
            // A text that goes completely is left to the block path, which also removes the
            // elements emptied by it. In "abc", 1 to 3 is deleted right here, while 0 to 3 goes on
            // below.
            const bool is_whole = from <= 0 && to >= int(start.node->chars().length());
            if (!is_whole) return delete_text_range(view_, entry_, static_cast<text&>(*start.node), from, to);
        }
        const tool::handle<element> first = block_at(start), last = block_at(end);
        if (first == last) return fill_empty_root(erase_within(*first, start, end));
        // From the end, so that the places before it stay.
        int rest = split_up_to(view_, entry_, end, *last, kept_half::second);
        const tool::handle<node> next = child_at(*last, rest);
        const int from = split_up_to(view_, entry_, start, *first);
        // Without a node behind the range, it reaches to the end of the last block.
        rest = next ? next->index() : last->child_count();
        return fill_empty_root(erase_across(*first, from, *last, rest));
    }

private:
    // Lists and tables are no blocks of text, but aren't cut in two either.
    element* block_at(const bookmark& at) const {
        element* e = at.node->as_element();
        return e && holds_only_parts(*e) ? e : editor_.block_of_position(view_, at);
    }

    // In one block, only what the two ends don't share is cut. Of what has become empty, nothing stays.
    bookmark erase_within(element& block, const bookmark& start, const bookmark& end) {
        tool::handle<element> top = node::common_ancestor(*start.node, *end.node);
        auto [from, to] = cut_out(view_, entry_, start, end, *top, kept_half::second);
        erase_children(*top, from, to);
        // Climbs out of emptied elements, with from as the gap that each one leaves in its parent;
        // the block itself stays. If a bold "abc" at index 1 between "x" and "y" is deleted, the
        // bold element goes, from becomes 1, and the merge below joins "x" and "y" with the caret
        // between them.
        while (top != &block && !top->child_count()) {
            const tool::handle<element> above = top->parent();
            from = top->index();
            delete_node(view_, entry_, *top);
            top = above;
        }
        // Between other blocks, the emptied line stays.
        if (joins_ && !caret_place(view_, {top.get(), from}, root_).has_line) {
            const tool::handle<element> line = make_paragraph(tag::text);
            insert_node(view_, entry_, *top, from, line);
            return line->children()[0]->start_position();
        }
        return merge_at_boundary(view_, entry_, *top, from, caret_forward_);
    }

    bookmark erase_across(element& first, int from, element& last, int to) {
        const tool::handle<element> around = node::common_ancestor(first, last);
        const tool::handle<node> next = child_at(last, to);
        // All behind the start and before the end, level by level.
        int begin = from;
        // Clears what follows the start on each level below the common ancestor. The branch that
        // holds the start stays, hence the index plus one; the loop for the end stops at the index
        // itself, as its branch stays too. If first is the common ancestor, the loop doesn't run
        // and begin remains from.
        for (tool::handle<element> at = &first; at != around; at = at->parent()) {
            erase_children(*at, begin, at->child_count());
            begin = at->index() + 1;
        }
        int end = to;
        for (tool::handle<element> at = &last; at != around; at = at->parent()) {
            erase_children(*at, 0, end);
            end = at->index();
        }
        if (&last == around) end = next ? next->index() : around->child_count();
        erase_children(*around, begin, end);
        if (!joins_) {
            // Both lines stay here, so a last one that was emptied needs a text to write in.
            if (!last.child_count()) insert_node(view_, entry_, last, 0, new text);
            return merge_at_boundary(view_, entry_, first, from, caret_forward_);
        }

        // What is left of the last line joins the first; paragraphs behind it stay where they are.
        const int rest = next ? next->index() : last.child_count();
        int rest_end = rest;
        while (rest_end < last.child_count() && stands_in_line(view_, *last.children()[size_t(rest_end)])) ++rest_end;
        // Lands exactly at the cut in the first line, so that the merge at the end closes the
        // seam. With "ab" left of the first paragraph and "gh" of the last, "gh" moves to index 1
        // and the two become "abgh", with the caret at 2.
        move_nodes(view_, entry_, last, rest, rest_end, first, from);
        if (last.tag == tag::li && last.has_children()) settle_inner_lists(first, last);
        // Removes the last line once it is blank, then the elements around it that are blank
        // without it. A table cell ends the climb, since its row would lose a column.
        for (tool::handle<element> at = &last; at != around && is_blank_element(*at) && !at->is_table_cell();) {
            const tool::handle<element> above = at->parent();
            delete_node(view_, entry_, *at);
            at = above;
        }
        return merge_at_boundary(view_, entry_, first, from, caret_forward_);
    }

    // An item whose text has gone leaves its inner lists to the one before it, or else to the outer list.
    void settle_inner_lists(element& first, element& item) {
        // Any content besides lists and white space means that the item still has a line of its
        // own, and it keeps its lists.
        for (const tool::handle<node>& n : item.children()) {
            if (!n->is_space() && !(n->is_element() && is_list(*n->as_element()))) return;
        }
        const tool::handle<element> list = item.parent();
        // Looks for the item of the same list that holds the first line. If the first line stands
        // outside that list, the climb ends at the root, which below means that there is no such
        // item.
        tool::handle<element> before = &first;
        while (before != &root_ && before->parent() != list) before = before->parent();
        // The last element is asked for anew in each round, so each branch has to take the inner
        // list out of the item. The item is blank afterwards, and the loop in erase_across can
        // delete it.
        while (element* inner = item.last_element()) {
            element* beside = before != &root_ ? before->last_element() : nullptr;
            // Merging keeps two lists of one kind from standing side by side as separate lists.
            if (beside && beside->tag == inner->tag)
                merge_nodes(view_, entry_, *beside, *inner);
            else if (before != &root_)
                move_nodes(view_, entry_, item, inner->index(), inner->index() + 1, *before, before->child_count());
            else
                move_nodes(view_, entry_, *inner, 0, inner->child_count(), *list, item.index() + 1),
                    delete_node(view_, entry_, *inner);
        }
    }

    // Parts of a table that goes on beside the range stay, and become empty.
    void erase_children(element& parent, int from, int to) {
        const bool holds_parts = parent.is_table() || parent.is_table_body() || parent.is_table_row();
        if (!holds_parts) return delete_nodes_range(view_, entry_, parent, from, to);
        const tool::array<tool::handle<node>> parts(parent.children().sub_range(from, to));
        for (const tool::handle<node>& part : parts) {
            element* e = part->as_element();
            if (!e) continue;
            // Bodies and rows are gone through down to their cells. An element that is none of
            // these parts comes back here too, but loses all its children in the call above and
            // stays as an empty element.
            if (!e->is_table_cell()) {
                erase_children(*e, 0, e->child_count());
            } else {
                delete_nodes_range(view_, entry_, *e, 0, e->child_count());
                insert_node(view_, entry_, *e, 0, new text);
            }
        }
    }

    // There is always a text to write in.
    bookmark fill_empty_root(const bookmark& caret) {
        const tool::handle<node> only = child_at(root_, 0);
        if (root_.child_count() > 1 || (only && !is_empty_block(*only))) return caret;
        const element* made = only ? only->as_element() : nullptr;
        // The line made here earlier already holds the caret, so replacing it would just add
        // changes to the step.
        if (made && made->is_synthetic() && made->child_count() == 1 && caret.node == made->children()[0]) return caret;
        delete_nodes_range(view_, entry_, root_, 0, root_.child_count());
        const tool::handle<element> line = element::create_synthetic(tag::text);
        const tool::handle<node> words = new text;
        // The line isn't in the tree yet, so the text needs no action of its own: taking back the
        // insertion of the line takes out both.
        line->append_child(words);
        insert_node(view_, entry_, root_, 0, line);
        return words->start_position();
    }
    // Pictures and tables count as content, though they may have no text in them.
    static bool is_empty_block(const node& n) {
        const element* e = n.as_element();
        return e ? !e->is_atomic() && !e->is_table() && is_blank_element(*e) : n.is_space();
    }

    view& view_;
    editing_ctx& editor_;
    element& root_;
    range_action& entry_;
    const bool caret_forward_;
    bool joins_ = true;  // what is left of the last line goes on in the first
};

}  // namespace

bookmark delete_range(view& v, editing_ctx& editor, range_action& entry, const bookmark& a, const bookmark& b,
                      bool caret_forward) {
    const element* root = editor.root();
    if (!root || !a.is_valid() || !b.is_valid() || !a.is_inside(*root) || !b.is_inside(*root)) return {};
    const caret_place one(v, a, *root), other(v, b, *root);
    const int order = bookmark::compare(one.at, other.at);
    // Different positions can come down to the same caret place; then there is nothing between
    // them to delete.
    if (!order) return one.at;
    return range_eraser(v, editor, entry, caret_forward).erase(order < 0 ? one : other, order < 0 ? other : one);
}

bool delete_selection(view& v, editing_ctx& editor, undo_history& history) {
    const bookmark a = editor.get_anchor(), b = editor.get_caret();
    if (!a.is_valid() || !b.is_valid() || a == b) return false;
    return history.run_transaction(v, u"delete range", [&](range_action& entry) {
        entry.caret = delete_range(v, editor, entry, a, b);
        return entry.caret.is_valid();
    });
}

}  // namespace html::behavior

/*
 * Breaks text at the caret, by a new paragraph, a BR or a line feed. Each entry point first
 * replaces the selection and goes on from the place that this answers, since the selected range no
 * longer holds. In a PRE, insert_break_at and insert_soft_break put in line feeds and are done.
 * For paragraphs, is_at_edge decides whether break_text parts the text or sets an empty paragraph
 * beside it, and entry.caret is left where typing goes on.
 */
#include "controls/editor/commands/paragraph_breaks.h"

#include "controls/editor/commands/leaving_lists.h"
#include "controls/editor/commands/new_lines.h"
#include "controls/editor/commands/text_insertion.h"
#include "controls/editor/core/caret_place.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/positions.h"
#include "controls/editor/core/text_actions.h"
#include "controls/editor/core/tree_actions.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// Nothing stands between the place and the end, or the start, of the text that it belongs to. Loose text ends where a
// block begins; a paragraph or an item doesn't.
bool is_at_edge(view& v, const element& block, const bookmark& at, bool last, bool is_loose) {
    // The walk starts beside the place and climbs to the block; a neighbour that shows ends it
    // with false. With the place at 2 of 3 children, the end is sought from child 2 and the start
    // from child 1. At 3 there is no child behind, and the walk goes on outside, unless this is
    // the block.
    const int place = at.normalized().linear();
    const element* around = at.node->as_element();
    const node* beside = last ? at.node->next_sibling() : at.node->prev_sibling();
    if (around) {
        const int index = last ? place : place - 1;
        beside = index >= 0 && index < around->child_count() ? around->children()[size_t(index)].get() : nullptr;
    } else {
        const tool::wchars rest = last ? at.node->chars().skip(size_t(place)) : at.node->chars().sub_range(0, place);
        if (!rest.trim().is_empty()) return false;
        around = at.node->parent();
    }
    while (true) {
        for (; beside; beside = last ? beside->next_sibling() : beside->prev_sibling()) {
            if (!stands_in_line(v, *beside)) return is_loose;
            const element* e = beside->as_element();
            // A BR with nothing behind it only closes the line before it, so the text still counts
            // as ended there.
            const bool only_ends_line = e && e->tag == tag::br && last && !e->next_sibling();
            if (!beside->is_space() && !only_ends_line) return false;
        }
        if (around == &block) return true;
        beside = last ? around->next_sibling() : around->prev_sibling();
        around = around->parent();
    }
}

void insert_line_feed(view& v, range_action& entry, const bookmark& at) {
    const bool is_last = bookmark::compare(at, last_place(*at.node->closest_block(v))) >= 0;
    // The last one of a text ends a line, but begins none.
    const bookmark end = insert_text(v, entry, at, is_last ? u"\n\n" : u"\n");
    entry.caret = is_last ? bookmark(end.node.get(), end.pos - 1, true) : end;
}

// At an edge, the text stays whole, and an empty paragraph comes beside it.
void break_text(view& v, range_action& entry, element& block, const bookmark& at, bool parts_block) {
    const tool::handle<element> keep(&block);
    // An empty block is at both edges. The end wins, so the new paragraph comes behind it and
    // takes the caret.
    const bool is_last = is_at_edge(v, block, at, true, !parts_block);
    if (!is_last && !is_at_edge(v, block, at, false, !parts_block)) {
        entry.caret = parts_block ? part_block(v, entry, block, at) : part_text_within(v, entry, block, at);
        return;
    }
    const tool::handle<element> fresh = make_paragraph(parts_block ? next_paragraph_tag(block) : tag::p);
    // For a block at index 3, the new one goes to 4 at the end, or to 3 at the start, where the
    // caret stays with the text. A block that isn't parted takes the paragraph inside, at the
    // index that split_up_to answers.
    if (parts_block)
        insert_node(v, entry, *block.parent(), block.index() + is_last, fresh);
    else
        insert_node(v, entry, block, split_up_to(v, entry, at, block), fresh);
    entry.caret = is_last ? first_place(*fresh) : at;
}

}  // namespace

bool insert_break_at(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected) {
    const element& root = *editor.root();
    bookmark at = replace_selection(v, editor, entry, selected);
    if (!at.is_valid()) return false;
    if (is_in_pre(v, at)) return insert_line_feed(v, entry, at), true;
    // Where the place has no line yet, making one is the whole break.
    if (!caret_place(v, at, root).has_line) return (entry.caret = make_line(v, entry, at, root)).is_valid();

    // Comes before the block is looked up, because wrapping changes which block the place is in.
    at = hold_loose_text(v, editor, entry, at);
    const tool::handle<element> block = editor.block_of_position(v, at);
    // An empty paragraph that isn't lifted out of a list is broken like other text.
    if (is_empty_paragraph(*block) && lift_empty_list_item(v, entry, *block, root))
        entry.caret = first_place(*block);
    else
        break_text(v, entry, *block, at, can_be_parted(*block, root));
    return true;
}

bool insert_soft_break(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected) {
    const bookmark at = replace_selection(v, editor, entry, selected);
    if (!at.is_valid()) return false;
    if (is_in_pre(v, at)) return insert_line_feed(v, entry, at), true;
    const tool::handle<element> line_break = new element(tag::br);
    // The edge test below starts from the caret that this leaves in the entry.
    if (!insert_element(v, editor, entry, {at, at}, line_break)) return false;
    // The last one of a text ends a line, but begins none.
    if (is_at_edge(v, *editor.block_of_position(v, entry.caret), entry.caret, true, true))
        insert_node(v, entry, *line_break->parent(), line_break->index() + 1, new element(tag::br));
    return true;
}

bool insert_block_break(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected) {
    const bookmark at = replace_selection(v, editor, entry, selected);
    if (!at.is_valid()) return false;
    const tool::handle<element> block = editor.block_of_position(v, at);
    // A block for inline content can't take a paragraph inside it, so the plain break deals with
    // it. The selection is already replaced, hence the empty range.
    if (!caret_place(v, at, *editor.root()).has_line ||
        tag::get_content_model(block->tag) == tag::content_model::inlines)
        return insert_break_at(v, editor, entry, {at, at});
    break_text(v, entry, *block, at, false);
    return true;
}

}  // namespace html::behavior

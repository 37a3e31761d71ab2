#include "controls/editor/commands/lists_and_blocks.h"

#include "controls/editor/commands/leaving_lists.h"
#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/positions.h"
#include "controls/editor/core/tree_actions.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// ---- Lists

// Of an existing list beside the blocks, or of a new one in their place; and where the first of them goes.
struct place_in_list {
    tool::handle<element> list;
    int index;
};

place_in_list find_list(view& v, range_action& entry, const element& first, const element& last, int list_tag,
                        const attribute_bag& attributes) {
    element *before = first.prev_element(), *behind = last.next_element();
    if (before && before->tag == list_tag) return {before, before->child_count()};
    if (behind && behind->tag == list_tag) return {behind, 0};
    const tool::handle<element> fresh = new element(list_tag);
    fresh->init_attributes(attributes);
    if (first.tag == tag::li && before)
        insert_node(v, entry, *before, before->child_count(), fresh);
    else
        insert_node(v, entry, *first.parent(), first.index(), fresh);
    return {fresh, 0};
}

void put_into_list(view& v, range_action& entry, element& list, int index, element& block, bool is_term) {
    const tool::handle<element> above = block.parent();
    const int item = list.tag != tag::dl ? tag::li : is_term ? tag::dt : tag::dd;
    const int from = block.index();
    move_nodes(v, entry, *above, from, from + 1, list, index);
    // As an item, they would lose what they are.
    if (block.is_table() || block.tag == tag::pre)
        wrap_nodes(v, entry, list, index, index + 1, new element(item));
    else
        retag_block(v, entry, block, item);
    if (!above->is_table_cell()) delete_empty_ancestors(v, entry, *above, *list.parent());
}

void make_list(view& v, range_action& entry, const element& root, tool::slice<tool::handle<element>> blocks,
               int list_tag, const attribute_bag& attributes) {
    for (size_t i = blocks.length(); i-- > 0;) {
        if (is_item(*blocks[i])) lift_block(v, entry, *blocks[i], root);
    }
    auto [list, index] = find_list(v, entry, *blocks.front(), *blocks.back(), list_tag, attributes);
    bool is_term = true;
    for (const tool::handle<node>& n : list->children().sub_range(0, index)) is_term ^= n->is_element();
    for (const tool::handle<element>& block : blocks) {
        put_into_list(v, entry, *list, index++, *block, is_term);
        is_term = !is_term;
    }
}

}  // namespace

bool apply_list(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected, int list_tag,
                const attribute_bag& attributes) {
    entry.keep_selection(editor);
    const element& root = *editor.root();
    const tool::array<tool::handle<element>> blocks = take_blocks(v, entry, root, selected);
    for (int i = 0, end; i < blocks.size(); i = end) {
        const element* cell = find_cell_within(*blocks[i], root);
        for (end = i + 1; end < blocks.size() && find_cell_within(*blocks[end], root) == cell;) ++end;
        make_list(v, entry, root, blocks.to_slice().sub_range(i, end), list_tag, attributes);
    }
    return !blocks.is_empty();
}

bool remove_list(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected, int list_tag) {
    entry.keep_selection(editor);
    const element& root = *editor.root();
    tool::array<tool::handle<element>> items;
    for (const text_run& run : find_text_runs(v, root, selected)) {
        element* item = run.block.get();
        while (item && item != &root && !(is_item(*item) && item->parent()->tag == list_tag)) item = item->parent();
        const bool is_new = items.is_empty() || (item && !item->is_descendant_of(*items.back(), true));
        if (item && item != &root && is_new) items.push(item);
    }
    for (int i = items.size(); i-- > 0;) lift_block(v, entry, *items[i], root);
    return !items.is_empty();
}

// ---- Kinds of paragraphs

bool can_morph_blocks(view& v, editing_ctx& editor, const bookmark_range& selected, int tag) {
    const tool::array<text_run> runs = find_text_runs(v, *editor.root(), selected);
    const bool begins_line = runs.is_empty() && selected.start == selected.end;
    return tag::get_kind(tag) == tag::kind::block &&
           (begins_line ||
            std::any_of(runs.begin(), runs.end(), [&](const text_run& run) { return run.block->tag != tag; }));
}

bool morph_blocks(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected, int tag) {
    if (!can_morph_blocks(v, editor, selected, tag)) return false;
    entry.keep_selection(editor);
    const tool::array<text_run> runs = take_text_runs(v, entry, *editor.root(), selected);
    for (int i = runs.size(); i-- > 0;) {
        const text_run& run = runs[i];
        if (run.is_paragraph() && run.block != editor.root())
            retag_block(v, entry, *run.block, tag);
        else if (run.block->tag != tag)
            wrap_nodes(v, entry, *run.block, run.from, run.to, new element(tag));
    }
    return true;
}

// ---- Containers

void put_into_container(view& v, range_action& entry, element& block, int tag, bool may_become_it) {
    const bool is_plain = block.tag == tag::p || block.tag == tag::text || block.tag == tag::div;
    if (may_become_it && is_plain)
        retag_block(v, entry, block, tag);
    else
        wrap_nodes(v, entry, *block.parent(), block.index(), block.index() + 1, new element(tag));
}

bool apply_block(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected, int tag) {
    const element& root = *editor.root();
    if (find_cell_within(*selected.start.node, root) != find_cell_within(*selected.end.node, root)) return false;
    entry.keep_selection(editor);
    const tool::array<tool::handle<element>> blocks = take_blocks(v, entry, root, selected);
    for (const tool::handle<element>& block : blocks) {
        element* before = block->prev_element();
        if (before && before->tag == tag)
            move_nodes(v, entry, *block->parent(), block->index(), block->index() + 1, *before, before->child_count());
        else if (is_item(*block))
            wrap_nodes(v, entry, *block, 0, block->child_count(), new element(tag));
        else
            put_into_container(v, entry, *block, tag, blocks.size() == 1);
    }
    return !blocks.is_empty();
}

bool reset_block(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected, int tag) {
    entry.keep_selection(editor);
    const element& root = *editor.root();
    const tool::array<text_run> runs = find_text_runs(v, root, selected, true);
    bool any = false;
    const element* last = nullptr;  // several texts may stand in one block
    for (int i = runs.size(); i-- > 0;) {
        tool::handle<element> block = runs[i].block;
        if (!block->is_descendant_of(root, true)) continue;  // another one has taken its place by now
        if (block->tag == tag && block != &root) {
            // It holds the text itself. Beside other blocks, the text gets a paragraph that can leave.
            const bool is_alone = runs[i].from == 0 && runs[i].to == block->child_count();
            any = true;
            if (is_alone) {
                retag_block(v, entry, *block, tag::p);
                continue;
            }
            const tool::handle<element> paragraph = new element(tag::p);
            wrap_nodes(v, entry, *block, runs[i].from, runs[i].to, paragraph);
            block = paragraph;
        }
        while (block != &root && block->parent() != &root && block->parent()->tag != tag) block = block->parent();
        if (block == &root || block->parent()->tag != tag || block == last) continue;
        last = block.get();
        any |= lift_block_as(v, entry, *block, tag, root);
    }
    return any;
}

}  // namespace html::behavior

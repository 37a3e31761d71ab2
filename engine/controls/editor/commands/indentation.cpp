/*
 * Moves blocks a level in or out, each kind in its own way. Indenting puts an item into a list
 * inside the item before it, makes a dt a dd and wraps other blocks in a quote; unindenting makes
 * a quote that holds text itself a paragraph and leaves the rest to lift_block. The two tests
 * change nothing, and indent takes blocks that can_indent would turn down. Both changes have the
 * entry keep the selection before they touch the tree.
 */
#include "controls/editor/commands/indentation.h"

#include "controls/editor/commands/leaving_lists.h"
#include "controls/editor/commands/lists_and_blocks.h"
#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/tree_actions.h"
#include "view/view.h"

namespace html::behavior {

namespace {

element* find_item_before(const element& item) {
    element* before = item.tag == tag::li ? item.prev_element() : nullptr;
    return before && before->tag == tag::li ? before : nullptr;
}

void indent_item(view& v, range_action& entry, element& item) {
    const tool::handle<element> before = find_item_before(item), list = item.parent();
    // The first item of a list has nothing to go into and stays where it is.
    if (!before) return;
    tool::handle<element> inner = before->last_element();
    // A list at the end of the item before is used again, otherwise a new one of the outer list's
    // kind is made. With A and B in a ul, A gets a ul that holds B.
    if (!inner || !is_list(*inner)) {
        inner = new element(list->tag);
        insert_node(v, entry, *before, before->child_count(), inner);
    }
    const int index = item.index();
    move_nodes(v, entry, *list, index, index + 1, *inner, inner->child_count());
}

// Items, and the blocks of quotes: what can go a level up. In the order of the document, each once.
tool::array<tool::handle<element>> find_indented(view& v, const element& root, const bookmark_range& selected) {
    tool::array<tool::handle<element>> all;
    for (const text_run& run : find_text_runs(v, root, selected, true)) {
        element* block = find_item_around(*run.block, root);
        // In an empty text it is the page itself, which stands nowhere.
        for (element* e = run.block.get(); !block && e && e != &root; e = e->parent()) {
            // Takes the child of the quote that the text is in, or the quote itself where the text
            // stands in it directly. The climb stops at the innermost.
            if (e->tag == tag::blockquote || (e->parent() && e->parent()->tag == tag::blockquote)) block = e;
        }
        // One text that can't go up empties the whole result, so nothing is unindented by halves.
        if (!block) return {};
        // With an item and one nested in it selected, only the outer is kept, as the inner goes
        // along with it.
        if (all.is_empty() || !block->is_descendant_of(*all.back(), true)) all.push(block);
    }
    return all;
}

bool has_many_cells(const bookmark_range& selected) {
    return selected.start.is_valid() && selected.end.is_valid() && selected.start.node != selected.end.node &&
           cell_selection::between(*selected.start.node, *selected.end.node).has_many();
}

}  // namespace

bool can_indent(view& v, editing_ctx& editor, const bookmark_range& selected) {
    if (has_many_cells(selected)) return false;
    const tool::array<text_run> runs = find_text_runs(v, *editor.root(), selected);
    const element* first = runs.is_empty() ? nullptr : find_item_around(*runs[0].block, *editor.root());
    // Later items need one before them unless they lie in the first: with B and its inner C
    // selected, C may have none, since it moves with B.
    return first && find_item_before(*first) && std::all_of(runs.begin(), runs.end(), [&](const text_run& run) {
               const element* item = find_item_around(*run.block, *editor.root());
               return item && (item->is_descendant_of(*first, true) || find_item_before(*item));
           });
}

bool indent(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected) {
    entry.keep_selection(editor);
    const tool::array<tool::handle<element>> blocks = take_blocks(v, entry, *editor.root(), selected);
    for (const tool::handle<element>& block : blocks) {
        if (block->tag == tag::li)
            indent_item(v, entry, *block);
        else if (block->tag == tag::dt)
            morph_element(v, entry, *block, tag::dd);
        else if (block->tag != tag::dd)
            put_into_container(v, entry, *block, tag::blockquote, blocks.size() == 1);
    }
    return !blocks.is_empty();
}

bool can_unindent(view& v, editing_ctx& editor, const bookmark_range& selected) {
    return !has_many_cells(selected) && !find_indented(v, *editor.root(), selected).is_empty();
}

bool unindent(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected) {
    entry.keep_selection(editor);
    const tool::array<tool::handle<element>> blocks = find_indented(v, *editor.root(), selected);
    // From the back, to keep the order. Of the last two items A and B in a nested list, B lands
    // right behind the outer item, and A then between that and B.
    for (int i = blocks.size(); i-- > 0;) {
        // A quote that holds its text itself was a paragraph.
        if (blocks[i]->tag == tag::blockquote)
            retag_block(v, entry, *blocks[i], tag::p);
        else
            lift_block(v, entry, *blocks[i], *editor.root());
    }
    return !blocks.is_empty();
}

}  // namespace html::behavior

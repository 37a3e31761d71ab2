/*
 * Takes a block out of the list, definition or quote that holds it and gives it a tag that fits
 * where it arrives. lift_block is the general way, with a path of its own for items of nested
 * lists; lift_empty_list_item only checks the surroundings before it, and lift_block_as changes
 * the tag just for one kind of container. In both lifting functions the holder is noted before the
 * move and removed afterwards if it was left empty. All changes are made through the entry.
 */
#include "controls/editor/commands/leaving_lists.h"

#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/tree_actions.h"
#include "view/view.h"

namespace html::behavior {

namespace {

bool is_definition(const element& e) { return e.tag == tag::dt || e.tag == tag::dd; }

// Something that only makes sense where it was, or wouldn't survive as something else.
int tag_outside(const element& block) {
    if (!is_item(block) && block.tag != tag::blockquote && block.tag != tag::text) return block.tag;
    const bool has_blocks =
        std::any_of(block.children().begin(), block.children().end(), [](const tool::handle<node>& n) {
            const element* e = n->as_element();
            const tag::kind kind = e ? tag::get_kind(e->tag) : tag::kind::inline_;
            return kind == tag::kind::block || kind == tag::kind::table;
        });
    // A paragraph can't hold blocks, so an item with an inner list becomes a div, and one with
    // mere text a p.
    return has_blocks ? tag::div : tag::p;
}

int tag_after_lifting(const element& block, const element& holder, const element& above) {
    // Only items and blocks of inline content may turn into items; a table keeps its tag wherever
    // it goes.
    const bool may_change = tag::get_content_model(block.tag) == tag::content_model::inlines || is_item(block);
    if (holder.tag == tag::li) return may_change ? tag::li : block.tag;
    if (is_definition(holder)) return !may_change ? block.tag : holder.tag == tag::dd ? tag::dt : tag::dd;
    if ((block.tag == tag::li && is_list(above)) || (is_definition(block) && above.tag == tag::dl)) return block.tag;
    return tag_outside(block);
}

// Before the holder, behind it, or between its two halves.
void move_beside(view& v, range_action& entry, element& block, element& holder, element& above) {
    const bool is_last = is_edge_block(block, true), is_first = is_edge_block(block, false);
    if (!is_last && !is_first) split_node(v, entry, holder, block.index());
    // Asked again, because after a split the block is the first child of the second half.
    element& from = *block.parent();  // the second half, where there are two
    const int index = block.index();
    // A last block goes behind the holder, others before from. With the holder at 2 and the block
    // in its middle, the halves stand at 2 and 3, and the block lands at 3 between them.
    move_nodes(v, entry, from, index, index + 1, above, from.index() + is_last);
}

// Out of a list in an item: what follows in the inner list is below the block from now on.
void lift_to_outer_list(view& v, range_action& entry, element& block, element& item) {
    const tool::handle<element> list = block.parent(), outer = item.parent();
    // If X holds the list A, B, C and B is lifted, C is split off and goes below B: into the list
    // that B ends with if that has the same tag, else as a list of its own.
    if (block.next_element()) {
        const tool::handle<node> rest = split_node(v, entry, *list, block.index() + 1);
        element* last = block.last_element();
        if (last && last->tag == list->tag) {
            merge_nodes(v, entry, *last, *rest);
        } else {
            delete_node(v, entry, *rest);
            insert_node(v, entry, block, block.child_count(), rest);
        }
    }
    const bool has_more = !is_edge_block(*list, true);
    // What stands behind the inner list moves into a second item, so that the block can come
    // before it.
    if (has_more) split_node(v, entry, item, list->index() + 1);
    const int index = block.index();
    move_nodes(v, entry, *list, index, index + 1, *outer, item.index() + 1);
}

}  // namespace

bool lift_empty_list_item(view& v, range_action& entry, element& paragraph, const element& root) {
    const element* holder = paragraph.parent();
    if (!holder || &paragraph == &root) return false;
    // An li in a list, a dt or dd in a dl, or anything directly in a quote. Whether the paragraph
    // is empty isn't tested here; that is up to the caller.
    const bool is_in_list = (paragraph.tag == tag::li && is_list(*holder)) ||
                            (is_definition(paragraph) && holder->tag == tag::dl) || holder->tag == tag::blockquote;
    return is_in_list && lift_block(v, entry, paragraph, root);
}

bool lift_block(view& v, range_action& entry, element& block, const element& root) {
    const tool::handle<element> keep(&block), holder = block.parent();
    // A child of the root has nowhere to go, as the root itself must not be left or split.
    if (!holder || &block == &root || holder == &root || !holder->parent()) return false;
    const tool::handle<element> above = holder->parent();
    // True for an li whose list stands in an item of another list. Such a block keeps its tag, so
    // this path does no retagging.
    if (block.tag == tag::li && above != &root && above->parent() && !is_list(*above) && is_list(*above->parent())) {
        lift_to_outer_list(v, entry, block, *above);
    } else {
        // Chosen before the move, while the block still stands in its old holder.
        const int tag = tag_after_lifting(block, *holder, *above);
        move_beside(v, entry, block, *holder, *above);
        retag_block(v, entry, block, tag);
    }
    delete_empty_ancestors(v, entry, *holder, root);
    return true;
}

bool lift_block_as(view& v, range_action& entry, element& block, int container_tag, const element& root) {
    const tool::handle<element> keep(&block), holder = block.parent();
    if (!holder || &block == &root || holder == &root || !holder->parent()) return false;
    // An li in a ul becomes a p or div when ul is the container asked for; with any other it comes
    // out as an li.
    const int tag = holder->tag == container_tag ? tag_outside(block) : block.tag;
    move_beside(v, entry, block, *holder, *holder->parent());
    retag_block(v, entry, block, tag);
    delete_empty_ancestors(v, entry, *holder, root);
    return true;
}

}  // namespace html::behavior

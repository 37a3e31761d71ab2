/*
 * Gives text a paragraph, item or cell to stand in: one function makes an empty line where a place
 * has none, the other wraps text that stands bare, and both answer a place in the tree as it is
 * after the change.
 */
#include "controls/editor/commands/new_lines.h"

#include "controls/editor/commands/table_editing.h"
#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/caret_place.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/tree_actions.h"

namespace html::behavior {

bookmark make_line(view& v, range_action& entry, const bookmark& where, const element& root) {
    const caret_place place(v, where, root);
    if (!where.is_valid() || place.has_line) return where;
    const bookmark& at = place.at;
    element& around = *at.node->as_element();
    if (around.tag == tag::tr) return insert_row_at(v, entry, at);
    const tag::kind kind = tag::get_kind(around.tag);
    // Neither a table nor a row group can hold a P, so a place directly in one ends here.
    if (kind == tag::kind::table || kind == tag::kind::table_body) return {};
    const int tag = around.tag == tag::dl ? tag::dt : is_list(around) ? tag::li : tag::p;
    const tool::handle<element> line = make_paragraph(tag);
    insert_node(v, entry, around, at.normalized().linear(), line);
    return line->children()[0]->start_position();
}

bookmark hold_loose_text(view& v, editing_ctx& editor, range_action& entry, const bookmark& at) {
    const element& root = *editor.root();
    const tool::handle<element> block = editor.block_of_position(v, at);
    const bool is_made = block->is_synthetic() || block->stored_state().has(element_state::synthetic);
    if (block != &root && block->tag == tag::text && is_made) {
        const tool::handle<element> paragraph = retag_block(v, entry, *block, tag::p);
        // A bookmark that counts from the block itself moves to the new P with the same numbers;
        // one in a node inside it stays.
        return at.node == block ? bookmark(paragraph.get(), at.pos, at.after) : at;
    }
    const tool::array<text_run> runs = block == &root ? find_text_runs(v, root, {at, at}) : tool::array<text_run>();
    if (runs.is_empty() || runs[0].block != &root) return at;
    const tool::handle<element> paragraph = new element(tag::p);
    // An index in the root becomes one in the paragraph: with a run from 2 to 5 and a place at 4,
    // nodes 2 to 4 move and the place is 2.
    const int from = runs[0].from, place = at.normalized().linear() - from;
    wrap_nodes(v, entry, *block, from, runs[0].to, paragraph);
    return at.node == block ? bookmark(paragraph.get(), place) : at;
}

}  // namespace html::behavior

/*
 * Puts typed or pasted text, or a single element, where the selection was. Both ways begin with
 * replace_selection, which deletes what is selected and answers the place that is left; an invalid
 * place ends the command. Text goes in line by line, with blocks parted between the lines, except
 * in preformatted text. The caret is set last, behind what was inserted or at the last place
 * within it.
 */
#include "controls/editor/commands/text_insertion.h"

#include "controls/editor/commands/new_lines.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/positions.h"
#include "controls/editor/core/range_deletion.h"
#include "controls/editor/core/text_actions.h"
#include "controls/editor/core/tree_actions.h"
#include "foundation/text_lines.h"
#include "view/view.h"

namespace html::behavior {

bookmark replace_selection(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected) {
    const element* first = editor.root() ? editor.root()->first_element() : nullptr;
    // Has to be asked before the deletion, which may take the paragraphs away. If they were there
    // and just loose text is left as the root's single child, hold_loose_text deals with it, so
    // that writing goes on as before.
    const bool had_paragraphs = first && first->is_block() && first->tag != tag::text;
    const bookmark at = delete_range(v, editor, entry, selected.start, selected.end);
    const bool is_all =
        at.is_valid() && at.node->parent() == editor.root()->first_element() && editor.root()->child_count() == 1;
    return had_paragraphs && is_all && at.node->parent()->is_synthetic() ? hold_loose_text(v, editor, entry, at) : at;
}

namespace {

bool is_one_character(tool::wchars text) {
    text.pop_codepoint();
    return text.is_empty();
}

// Where line ends are characters like others.
bookmark insert_preformatted(view& v, range_action& entry, const bookmark& at, tool::wchars text) {
    std::u16string lines;
    for (tool::wchars line; tool::next_line(text, line);) {
        lines += line;
        // A line end is added just while more text follows, so none comes behind the last line.
        if (!text.is_empty()) lines += u'\n';
    }
    return insert_text(v, entry, at, lines);
}

}  // namespace

bool insert_text_at(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected,
                    tool::wchars text, const pending_spans& pending) {
    bookmark at = replace_selection(v, editor, entry, selected);
    if (!at.is_valid()) return false;
    entry.reason = is_one_character(text) ? 0 : 1;
    if (is_in_pre(v, at)) {
        entry.caret = insert_preformatted(v, entry, at, text);
        return true;
    }
    at = make_line(v, entry, at, *editor.root());
    if (!at.is_valid()) return false;
    // Comes before the first line, so that the text is written at the place already made for the
    // pending spans.
    if (!pending.is_empty()) at = make_place_in_spans(v, entry, *editor.block_of_position(v, at), at, pending);
    for (tool::wchars line; tool::next_line(text, line);) {
        at = insert_text(v, entry, at, line);
        // For two lines, a and b, this inserts a, parts the block, inserts b and stops here.
        // Without the break the block would be parted once more after b.
        if (text.is_empty()) break;
        at = hold_loose_text(v, editor, entry, at);
        const tool::handle<element> block = editor.block_of_position(v, at);
        const bool has_own_end = can_be_parted(*block, *editor.root());
        at = has_own_end ? part_block(v, entry, *block, at) : part_text_within(v, entry, *block, at);
    }
    entry.caret = at;
    return true;
}

bool insert_element(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected,
                    tool::handle<element> e) {
    bookmark at = replace_selection(v, editor, entry, selected);
    const tag::kind kind = tag::get_kind(e->tag);
    const bool is_block = kind == tag::kind::block || (kind >= tag::kind::table && kind <= tag::kind::table_cell);
    if (!at.is_valid()) return false;
    if (!is_block || (at.node->is_element() && holds_only_parts(*at.node->as_element())))
        at = make_line(v, entry, at, *editor.root());
    if (!at.is_valid()) return false;
    tool::handle<element> around = at.node->as_element() ? at.node->as_element() : at.node->parent();
    if (is_block) around = editor.block_of_position(v, at);
    // A block can't stand where just inline content is allowed, so it climbs out of such elements,
    // at most to the root. Put into the middle of a paragraph, it comes between the two halves
    // that split_up_to leaves.
    while (is_block && around != editor.root() && tag::get_content_model(around->tag) == tag::content_model::inlines)
        around = around->parent();
    insert_node(v, entry, *around, split_up_to(v, entry, at, *around), e);
    if (!is_block) relieve_spaces_around(v, entry, *e, *e);
    entry.caret = last_place(*e);
    return true;
}

}  // namespace html::behavior

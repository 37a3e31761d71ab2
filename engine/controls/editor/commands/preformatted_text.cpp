/*
 * Turns selected texts into one PRE and back. Both directions work on the runs that find_text_runs
 * gives, and replace them from last to first, so that the indexes of runs still to come don't
 * shift. apply_pre gathers the text before it deletes anything, then inserts a single PRE where
 * the first run was. remove_pre makes a P of each line. Both leave the result selected through
 * entry.anchor and entry.caret.
 */
#include "controls/editor/commands/preformatted_text.h"

#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/positions.h"
#include "controls/editor/core/tree_actions.h"
#include "foundation/text_lines.h"
#include "view/view.h"

namespace html::behavior {

namespace {

constexpr char16_t no_break_space = 0xA0;

// As it is seen: white space that collapses is one space, and a BR is a line end.
void collect_shown_text(const node& n, std::u16string& out) {
    if (const element* e = n.as_element()) {
        if (e->tag == tag::br) out += u'\n';
        for (const tool::handle<node>& child : e->children()) collect_shown_text(*child, out);
        return;
    }
    if (n.is_comment()) return;
    for (char16_t c : n.chars()) {
        const bool is_white = c == ' ' || (c >= 9 && c <= 13);
        // Looks at what was gathered so far, from earlier nodes too: "a " in one element and " b"
        // in the next give "a b". At the start and after a line end, white space is dropped.
        const bool follows_white = out.empty() || out.back() == ' ' || out.back() == '\n';
        if (!is_white)
            out += c;
        else if (!follows_white)
            out += u' ';
    }
}

std::u16string shown_text(const text_run& run) {
    std::u16string all;
    for (const tool::handle<node>& n : run.block->children().sub_range(run.from, run.to)) collect_shown_text(*n, all);
    while (!all.empty() && (all.back() == ' ' || all.back() == '\n')) all.pop_back();
    // Comes after collapsing and trimming, which no-break spaces thereby survive: two of them
    // between words become two plain spaces.
    std::replace(all.begin(), all.end(), no_break_space, u' ');
    return all;
}

// The block that a text is removed with.
const element& holder_of(const text_run& run) { return run.is_paragraph() ? *run.block->parent() : *run.block; }

}  // namespace

// The PRE takes one place in one parent, so runs with different holders are refused, as is a
// selection without runs.
bool can_toggle_pre(view& v, editing_ctx& editor, const bookmark_range& selected) {
    const tool::array<text_run> runs = find_text_runs(v, *editor.root(), selected);
    return !runs.is_empty() && std::all_of(runs.begin(), runs.end(),
                                           [&](const text_run& run) { return &holder_of(run) == &holder_of(runs[0]); });
}

bool apply_pre(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected) {
    if (!can_toggle_pre(v, editor, selected)) return false;
    const tool::array<text_run> runs = find_text_runs(v, *editor.root(), selected);
    std::u16string lines;
    for (const text_run& run : runs) {
        if (&run != runs.begin()) lines += u'\n';
        lines += shown_text(run);
    }
    const tool::handle<element> holder = const_cast<element*>(&holder_of(runs[0]));
    int index = 0;
    for (int i = runs.size(); i-- > 0;) {
        const text_run& run = runs[i];
        // A paragraph goes as one node, loose text as its range. After the last round the index is
        // that of the first run: paragraphs at 2, 3 and 4 are deleted from 4 down, and the PRE
        // goes in at 2.
        index = run.is_paragraph() ? run.block->index() : run.from;
        delete_nodes_range(v, entry, *holder, index, run.is_paragraph() ? index + 1 : run.to);
    }
    const tool::handle<element> pre = new element(tag::pre);
    pre->append_child(new text(lines));
    insert_node(v, entry, *holder, index, pre);
    entry.anchor = first_place(*pre);
    entry.caret = last_place(*pre);
    return true;
}

bool remove_pre(view& v, editing_ctx& editor, range_action& entry, const bookmark_range& selected) {
    tool::handle<element> first, last;
    const element* done = nullptr;
    const tool::array<text_run> runs = find_text_runs(v, *editor.root(), selected);
    for (int i = runs.size(); i-- > 0;) {
        tool::handle<element> pre = runs[i].block;
        if (pre->tag == tag::text) pre = pre->parent();  // of a long one, which has its lines in pieces
        // One PRE can give several runs. They follow each other, so it is enough to know the last
        // PRE that was done.
        if (pre->tag != tag::pre || pre == done) continue;
        done = pre.get();
        tool::array<tool::handle<node>> paragraphs;
        // Has to live through the loop, as the lines are slices of it.
        const tool::ustring all = pre->get_text_content();
        for (tool::wchars rest = all, line; tool::next_line(rest, line);) {
            const tool::handle<element> paragraph = new element(tag::p);
            // Indentation is lost here, and a blank line becomes a P with an empty text.
            paragraph->append_child(new text(line.trim()));
            paragraphs.push(paragraph);
        }
        // A PRE without lines still leaves a paragraph to type in.
        if (paragraphs.is_empty()) paragraphs.push(make_paragraph());
        insert_nodes(v, entry, *pre->parent(), pre->index(), paragraphs);
        delete_node(v, entry, *pre);
        // The rounds go upwards: the first paragraph is overwritten until the topmost PRE, while
        // the last one is set once.
        first = paragraphs.front()->as_element();
        if (!last) last = paragraphs.back()->as_element();
    }
    if (!first) return false;
    entry.anchor = first_place(*first);
    entry.caret = last_place(*last);
    return true;
}

}  // namespace html::behavior

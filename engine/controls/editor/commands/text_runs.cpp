/*
 * Lists the stretches of inline children that a selection touches, each as a block with a range of
 * child indexes. find_text_runs names both ends from outside, then run_finder walks down from the
 * selected cells or from the block around both ends. take_text_runs makes a line for a caret that
 * finds nothing, and take_blocks turns runs into elements. Runs hold plain indexes, so a change
 * among a block's children makes later ones stale.
 */
#include "controls/editor/commands/text_runs.h"

#include "controls/editor/commands/new_lines.h"
#include "controls/editor/core/caret_place.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/tree_actions.h"
#include "view/view.h"

namespace html::behavior {

namespace {

class run_finder {
public:
    run_finder(view& v, const bookmark_range& range, bool with_whole_tables)
        : view_(v), range_(range), with_whole_tables_(with_whole_tables) {}

    // The ends that lie in the block bound what is selected of it.
    void visit(element& block, bool has_start, bool has_end) {
        // Whoever asks how something stands may give it its style, and with that a control which has its own content.
        if ((has_start && !range_.start.is_inside(block)) || (has_end && !range_.end.is_inside(block))) return;
        int first = has_start ? child_at(block, range_.start) : 0;
        // An end that names the block itself lies between two children, so the one before it is
        // the last: (block, 3) gives 2, while an end inside child 3 gives 3.
        int last = has_end ? child_at(block, range_.end) - (range_.end.node == &block) : block.child_count() - 1;
        // A mere caret belongs to the line that it stands beside.
        if (last < first) {
            // A caret at (block, 2) gives first 2 and last 1. Child 2 is tried, then child 1;
            // between two blocks there is no run. An empty block comes here with 0 and -1 and adds
            // nothing.
            first = last = is_in_line(block, first) ? first : first - 1;
            if (!is_in_line(block, first)) return;
        }
        for (int i = first; i <= last && i < block.child_count(); ++i) {
            const tool::handle<node> child = block.children()[size_t(i)];
            if (stands_in_line(view_, *child)) {
                // The answer is the index behind the run, so the loop goes on with the first child
                // that the run hasn't covered.
                i = add_run(block, i, has_start && i == first, has_end, last) - 1;
            } else if (element* inner = child->as_element(); !inner->is_atomic()) {
                const bool starts_inside = has_start && i == first && range_.start.node != &block;
                const bool ends_inside = has_end && i == last && range_.end.node != &block;
                // A table counts as one run only if neither end lies inside it; otherwise the walk
                // goes down into it.
                if (with_whole_tables_ && inner->is_table() && !starts_inside && !ends_inside)
                    runs.push({inner, 0, inner->child_count(), {inner->start_position(), inner->end_position()}});
                else
                    visit(*inner, starts_inside, ends_inside);
            }
        }
    }

    tool::array<text_run> runs;

private:
    bool is_in_line(const element& block, int index) const {
        return index >= 0 && index < block.child_count() && stands_in_line(view_, *block.children()[size_t(index)]);
    }

    // The place has to lie in the block, or the climb runs out of parents. visit checks that
    // first.
    static int child_at(const element& block, const bookmark& at) {
        const node* n = at.node.get();
        if (n == &block) return at.normalized().linear();
        while (n->parent() != &block) n = n->parent();
        return n->index();
    }

    // Answers where it ends.
    int add_run(element& block, int i, bool has_start, bool has_end, int last) {
        // The run grows back to the start of its line. With text, bold, text and a selection that
        // starts in the bold one, it is 0 to 3, and only its part keeps the real start.
        int from = i, to = i;
        while (from > 0 && stands_in_line(view_, *block.children()[size_t(from - 1)])) --from;
        bool is_blank = true;
        for (; to < block.child_count() && stands_in_line(view_, *block.children()[size_t(to)]); ++to) {
            node& n = *block.children()[size_t(to)];
            is_blank = is_blank && (n.is_space() || (n.is_element() && n.as_element()->is_hidden(view_)));
        }
        // White space beside blocks, or between items and rows, gives no run. Where it is all that
        // a paragraph holds, it does, so that commands reach empty paragraphs, too.
        if (is_blank && (from > 0 || to < block.child_count() || holds_only_parts(block))) return to;
        const bookmark start = has_start ? range_.start : bookmark(&block, from);
        // The selected end counts only if it comes before the end of the run. A selection that
        // goes on into a later block takes this run up to its own end.
        runs.push({&block, from, to, {start, has_end && last < to ? range_.end : bookmark(&block, to)}});
        return to;
    }

    view& view_;
    const bookmark_range& range_;
    const bool with_whole_tables_;
};

}  // namespace

bool text_run::is_paragraph() const {
    switch (block->tag) {
        case tag::p:
        case tag::text:
        case tag::h1:
        case tag::h2:
        case tag::h3:
        case tag::h4:
        case tag::h5:
        case tag::h6:
        case tag::pre:
        case tag::div:
        case tag::center:
        case tag::address:
        case tag::table: break;
        default: return false;
    }
    auto is_blank = [&](int first, int end) {
        const auto nodes = block->children().sub_range(first, end);
        return std::all_of(nodes.begin(), nodes.end(), [](const auto& n) { return n->is_space(); });
    };
    // With text and then a P in one DIV, the run is 0 to 1 and the P behind it isn't blank, so the
    // DIV is no paragraph and its text counts as loose.
    return is_blank(0, from) && is_blank(to, block->child_count());
}

tool::array<text_run> find_text_runs(view& v, const element& root, const bookmark_range& range,
                                     bool with_whole_tables) {
    const auto is_there = [&root](const bookmark& at) {
        return at.is_valid() && at.node->is_descendant_of(root, true);
    };
    if (!is_there(range.start) || !is_there(range.end)) return {};
    const bookmark_range selected{name_from_outside(range.start, root), name_from_outside(range.end, root)};
    run_finder finder(v, selected, with_whole_tables);
    cell_selection cells;
    if (selected.start.node != selected.end.node)
        cells = cell_selection::between(*selected.start.node, *selected.end.node);
    if (cells.has_many()) {
        for (const tool::handle<element>& cell : cells.list()) finder.visit(*cell, false, false);
        return finder.runs;
    }
    // Both ends may lie in one inline element, such as a B. Runs consist of a block's children, so
    // the walk has to begin further up.
    element* around = node::common_ancestor(*selected.start.node, *selected.end.node);
    while (around && around != &root && stands_in_line(v, *around)) around = around->parent();
    if (around) finder.visit(*around, true, true);
    return finder.runs;
}

tool::array<text_run> take_text_runs(view& v, range_action& entry, const element& root, const bookmark_range& selected,
                                     bool with_whole_tables) {
    const tool::array<text_run> runs = find_text_runs(v, root, selected, with_whole_tables);
    if (!runs.is_empty() || !(selected.start == selected.end)) return runs;
    const bookmark line = make_line(v, entry, selected.start, root);
    entry.caret = entry.anchor = line;
    return find_text_runs(v, root, {line, line});
}

// ---- Blocks

bool is_item(const element& e) { return e.tag == tag::li || e.tag == tag::dt || e.tag == tag::dd; }

// For a P in a BLOCKQUOTE in an LI the answer is null, so take_blocks takes the P and not the
// item.
element* find_item_around(element& e, const element& root) {
    for (element* at = &e; at && at != &root; at = at->parent()) {
        if (is_item(*at)) return at;
        if (at->tag == tag::blockquote || tag::get_kind(at->tag) == tag::kind::table_cell) return nullptr;
    }
    return nullptr;
}

tool::array<tool::handle<element>> take_blocks(view& v, range_action& entry, const element& root,
                                               const bookmark_range& selected) {
    const tool::array<text_run> runs = take_text_runs(v, entry, root, selected, true);
    tool::array<tool::handle<element>> blocks;
    // From the last one on, so that the places before stay.
    for (int i = runs.size(); i-- > 0;) {
        const text_run& run = runs[i];
        // An item goes before the paragraph in it: a P in an LI yields the LI. The root itself
        // isn't taken; its loose text is wrapped.
        tool::handle<element> block = find_item_around(*run.block, root);
        if (!block && run.is_paragraph() && run.block != &root) block = run.block;
        if (!block) {
            block = new element(tag::p);
            wrap_nodes(v, entry, *run.block, run.from, run.to, block);
        }
        blocks.push(block);
    }
    std::reverse(blocks.begin(), blocks.end());
    // What lies in another one goes with it.
    tool::array<tool::handle<element>> outermost;
    for (const tool::handle<element>& b : blocks) {
        // Two paragraphs of one item name that item twice, and the second is dropped here. This
        // compares with the last block only, so it needs the order of the document.
        if (outermost.is_empty() || !b->is_descendant_of(*outermost.back(), true)) outermost.push(b);
    }
    return outermost;
}

}  // namespace html::behavior

/*
 * Checks undo and redo by a random walk: the body of a page is changed at random places, and
 * whatever is undone, redone or refused must match a state recorded earlier. random_writer keeps
 * these states in states_, where at_ has to follow the position in the editor's history; edit()
 * adds to them and walk() moves among them. The first difference fills difference_, which stops
 * the run and is its result, so an empty string means that all agreed. The choices come from the
 * seed, so the same markup and seed repeat the same run.
 */
#include "tests/controls/editor/random_edits.h"

#include "controls/editor/commands/character_deletion.h"
#include "controls/editor/commands/indentation.h"
#include "controls/editor/commands/lists_and_blocks.h"
#include "controls/editor/commands/markup_paste.h"
#include "controls/editor/commands/paragraph_breaks.h"
#include "controls/editor/commands/preformatted_text.h"
#include "controls/editor/commands/text_insertion.h"
#include "controls/editor/commands/text_runs.h"
#include "controls/editor/core/paragraphs.h"
#include "controls/editor/core/range_deletion.h"
#include "controls/editor/core/text_actions.h"
#include "controls/editor/core/tree_actions.h"
#include "dom/markup_writer.h"
#include "foundation/text_convert.h"
#include "tests/controls/editor/editor_page.h"

#include <random>
#include <vector>

namespace tests {

using namespace html;
using namespace html::behavior;

// The node itself counts if it is a block container, otherwise the nearest one around it. A block
// that lies outside root_ is replaced by root_, so that commands get none from beyond the editor.
element* plain_editor::block_of_node(view& v, node& n) {
    element* own = n.as_element();
    element* block = own && own->is_block_container(v) ? own : n.closest_block(v);
    return block && block->is_descendant_of(*root_, true) ? block : root_.get();
}
element* plain_editor::block_of_position(view& v, const bookmark& at) {
    return at.is_valid() ? block_of_node(v, *at.node) : root_.get();
}
// Without a valid from, the anchor falls together with the caret and nothing is selected.
bool plain_editor::select(view&, const bookmark& to, const bookmark& from) {
    caret = to;
    anchor = from.is_valid() ? from : to;
    return true;
}
bool plain_editor::move_position(view& v, bookmark& at, caret_move how, gool::point goal) {
    return root_->move_position(v, at, how, goal);
}

namespace {

// The addresses in nodes are kept for comparison only: undo must bring back the same node objects,
// not copies with equal markup. Caret and anchor are kept as paths from the root, which can still
// be compared after the tree has been rebuilt.
struct state {
    std::u16string markup;
    std::vector<const node*> nodes;
    tool::array<int> caret, anchor;
    bool is_modified = false;
};

// Where the selection was before the next step began is what undo shows; redo shows where the last one left it.
struct place_in_history {
    state reached, left;
    std::string by;  // the command that has led here
};

bool is_control(const element& e) { return tag::get_kind(e.tag) == tag::kind::inline_block; }

// What controls hold is their own business, and columns and the like hold nothing.
void list_nodes(const node& n, std::vector<const node*>& all) {
    const element* e = n.as_element();
    if (e && tag::get_kind(e->tag) == tag::kind::none) return;
    // A node comes before its children, so two lists are equal only if the same nodes stand in the
    // same order.
    all.push_back(&n);
    if (e && is_control(*e)) return;
    for (const tool::handle<node>& child : n.children()) list_nodes(*child, all);
}

// The bytes aren't copied. The pieces below are literals, which live as long as the program.
tool::bytes bytes_of(std::string_view text) { return {reinterpret_cast<const tool::byte*>(text.data()), text.size()}; }

const tool::bytes pieces_of_markup[] = {bytes_of("one <b>two</b>"), bytes_of("<p>one</p><p>two</p>"),
                                        bytes_of("a<h2>b</h2>c"), bytes_of("<ul><li>a</li><li>b</li></ul>"),
                                        bytes_of("<table><tr><td>1<td>2<tr><td>3</table>")};

// In half of the texts, a list or a table comes first and last.
std::string with_edges(std::string_view markup, unsigned seed) {
    constexpr std::string_view edges[] = {"<ul><li>first<li>second</ul>", "<table><tr><td>1<td>2<tr><td>3</table>",
                                          "<ol><li>outer<ul><li>inner</ul></ol>", "<dl><dt>term<dd>meaning</dl>"};
    // The low bits are dropped because the first number drawn from a small seed is a plain
    // multiple of it, odd whenever the seed is. Seed 1 gives 48271, and 48271 >> 8 is 188. That is
    // even, so edges are added: 188 / 2 % 4 is 2, the nested list, for the front, and 188 / 8 % 4
    // is 3, the dl, for the end.
    const auto dice = std::minstd_rand(seed)() >> 8;
    if (dice % 2) return std::string(markup);
    return std::string(edges[dice / 2 % 4]) + std::string(markup) + std::string(edges[dice / 8 % 4]);
}

class random_writer {
public:
    random_writer(std::string_view markup, unsigned seed)
        : page_(with_edges(markup, seed)), editor_(*page_.find(u"body")), random_(seed) {
        editor_.select(*page_.view, random_place(), {});
        // The start is a state without a step, so after n steps the indexes run from 0 to n.
        states_.push_back({now(), now(), "the start"});
    }

    // About three in four of the 20 steps edit, the others go one step back or forth. Then the
    // history is walked back to the start and forward to its end, so each step that is still in it
    // has been undone and redone at least once.
    std::string work() {
        constexpr int steps = 20;
        for (int i = 0; i < steps && difference_.empty(); ++i) {
            const size_t before = at_;
            what_ = "edit " + std::to_string(i);
            if (below(4))
                edit();
            else
                walk(below(2) ? 1 : -1);
            if (!difference_.empty())
                difference_ += " after " + std::to_string(before) + " of " + std::to_string(states_.size());
        }
        while (at_ && difference_.empty()) walk(-1);
        while (at_ + 1 < states_.size() && difference_.empty()) walk(1);
        return difference_;
    }

private:
    // Gives 0 to limit - 1, or 0 for a limit below 1. As a condition, below(n) is false about once
    // in n times.
    int below(int limit) { return limit > 0 ? int(random_() % unsigned(limit)) : 0; }

    state now() const {
        state s;
        ustring_stream out;
        for (const tool::handle<node>& child : editor_.root()->children()) child->emit_markup(out);
        s.markup.assign(out.characters.begin(), out.characters.end());
        list_nodes(*editor_.root(), s.nodes);
        // What stands in elements that have no end tag isn't written.
        for (const node* n : s.nodes) s.markup.append(n->chars().begin(), n->chars().end());
        s.caret = editor_.caret.path(editor_.root());
        s.anchor = editor_.anchor.path(editor_.root());
        s.is_modified = editor_.history.is_modified();
        return s;
    }
    // Names the first part that differs, with the markup before the paths, as another tree can
    // change these too. Other nodes under equal markup mean that new objects stand where the old
    // ones were.
    void compare(const state& expected, const char* how) {
        const state found = now();
        const char* what = found.markup != expected.markup             ? "markup"
                           : found.nodes != expected.nodes             ? "nodes"
                           : !(found.caret == expected.caret)          ? "caret"
                           : !(found.anchor == expected.anchor)        ? "anchor"
                           : found.is_modified != expected.is_modified ? "modified state"
                                                                       : nullptr;
        if (!what) return;
        difference_ = what_ + ", " + how + ": other " + what + "\n" +
                      tool::utf8::from_wchars(std::u16string_view(expected.markup)).c_str() + "\n" +
                      tool::utf8::from_wchars(std::u16string_view(found.markup)).c_str() + "\n" + place_of(expected) +
                      "\n" + place_of(found);
    }
    static std::string place_of(const state& s) {
        std::string steps;
        for (int step : s.anchor) steps += std::to_string(step) + " ";
        steps += "to ";
        for (int step : s.caret) steps += std::to_string(step) + " ";
        return steps;
    }

    // In lists and tables stand items, rows and cells, and all else in these.
    bool is_sound() const {
        std::vector<const node*> all;
        list_nodes(*editor_.root(), all);
        return std::all_of(all.begin(), all.end(), [&](const node* n) {
            // The parent is looked up before the root is let off, so the root must have one, as
            // the body does.
            const element *e = n->as_element(), &around = *n->parent();
            if (n == editor_.root() || n->is_space() || around.tag == tag::figure || !holds_only_parts(around))
                return true;
            // Kinds are compared by their order, in which the parts of a table come behind the
            // table itself. So a caption or a row passes, but bare text or another table directly
            // within a row doesn't.
            const bool is_in_table = tag::get_kind(around.tag) >= tag::kind::table;
            if (!e || is_in_table) return e && (tag::get_kind(e->tag) > tag::kind::table || e->tag == tag::caption);
            return is_item(*e) || is_list(*e) || e->tag == tag::dl;
        });
    }

    // With what was selected before.
    void tell_broken() {
        // The order matters: what the command has made is written down first, then undo brings
        // back the tree and the selection that the command was given.
        const std::string made = tool::utf8::from_wchars(now().markup).c_str();
        editor_.history.undo(*page_.view);
        difference_ = what_ + ": breaks a list or a table\n" + markup_with(selected(), *editor_.root()) + "\n" + made;
    }

    bookmark_range selected() const {
        const bookmark &a = editor_.anchor, &b = editor_.caret;
        // The caret may stand before the anchor; commands get the earlier place first.
        return bookmark::compare(a, b) <= 0 ? bookmark_range{a, b} : bookmark_range{b, a};
    }

    void walk(int by) {
        const bool back = by < 0, can = back ? at_ > 0 : at_ + 1 < states_.size();
        // The history is also asked when there is nowhere to go, and must refuse then.
        if ((back ? editor_.history.undo(*page_.view) : editor_.history.redo(*page_.view)) != can) {
            difference_ = what_ + (back ? ": can't undo" : ": can't redo");
            return;
        }
        if (!can) return;
        what_ = "back and forth to " + states_[at_ + size_t(by)].by;
        // For -1 the conversion gives the largest size_t, and the unsigned sum wraps round to at_
        // - 1.
        const place_in_history& expected = states_[at_ += size_t(by)];
        back ? compare(expected.left, "undo") : compare(expected.reached, "redo");
    }

    void edit() {
        editor_.select(*page_.view, random_place(), below(2) ? random_place() : bookmark());
        const state before = now();
        // rebuild() may have put a div among the items of a list, so a command is blamed only if
        // all was sound before it.
        const bool was_sound = is_sound();
        is_command_ = false;
        // What is refused must leave no trace, in the selection and the modified state as little
        // as in the tree.
        if (!change()) return compare(before, "refused");
        if (is_command_ && was_sound && !is_sound()) return tell_broken();
        // A new step makes the history one longer than at_ and leaves nothing to redo. A change
        // that has joined the last step adds no state; the one at at_ is then recorded anew.
        const bool is_new = editor_.history.size() == int(at_) + 1 && !editor_.history.can_redo();
        if (!is_new && now().nodes == before.nodes && now().markup == before.markup) return;  // nothing to record
        if (is_new) {
            // Drops what can't be redone any more. With at_ at 2 of 5 states, indexes 3 and 4 go,
            // and the new state becomes index 3.
            states_.resize(at_ + 1);
            // This edit began with another selection than the last step ended with, and undo has
            // to show this one.
            states_[at_].left = before;
            ++at_;
            states_.push_back({});
        }
        states_[at_].reached = states_[at_].left = now();
        states_[at_].by = what_;
    }

    bool change() {
        view& v = *page_.view;
        undo_history& history = editor_.history;
        constexpr std::u16string_view texts[] = {u"a", u" ", u"  ", u"two words ", u"\u00A0", u"كتاب The ", u"ب"};
        // Half of the changes are commands. Of the others, two in ten each insert text, delete by
        // key and delete the selection, and four rebuild the tree.
        if (below(2)) return run_command();
        switch (below(10)) {
            case 0:
            case 1:
                return history.run_transaction(v, u"insert text", [&](range_action& entry) {
                    entry.caret = insert_text(v, entry, editor_.caret, texts[below(std::size(texts))]);
                    return true;
                });
            case 2:
            case 3: return delete_by_key();
            case 4:
            case 5:
                what_ += ", delete selection";
                is_command_ = true;
                return delete_selection(v, editor_, history);
            default: {
                // One time in five the transaction is given up after its changes, and edit() then
                // checks that they are all gone.
                const bool stands = below(5);
                return history.run_transaction(v, u"rebuild", [&](range_action& entry) {
                    for (int i = below(4); i >= 0; --i) rebuild(entry);
                    entry.caret = random_place();
                    return stands;
                });
            }
        }
    }

    // Whoever holds the key down gets from no cell into another.
    bool delete_by_key() {
        is_command_ = true;
        // Null if the caret is in no cell; then nothing is checked. The text outside the cell has
        // to be taken before the deletion.
        const element* own = editor_.caret.is_valid() ? find_cell(*editor_.caret.node) : nullptr;
        const std::u16string before = text_of_others(own);
        const bool forwards = below(2), is_word = below(2);
        what_ += is_word ? ", delete word" : ", delete character";
        const bool is_done = !is_word ? delete_character(*page_.view, editor_, editor_.history, forwards)
                                      : delete_up_to(*page_.view, editor_, editor_.history,
                                                     forwards ? caret_move::next : caret_move::previous,
                                                     forwards ? caret_move::word_end : caret_move::word_start);
        if (own && own->is_connected() && text_of_others(own) != before)
            difference_ = what_ + ": deletes in other cells";
        return is_done;
    }
    std::u16string text_of_others(const element* cell) const {
        std::vector<const node*> all;
        list_nodes(*editor_.root(), all);
        std::u16string text;
        for (const node* n : all) {
            if (!cell || !n->is_descendant_of(*cell)) text.append(n->chars().begin(), n->chars().end());
        }
        return text;
    }

    // Any of the editors' own commands.
    bool run_command() {
        constexpr int spans[] = {tag::b, tag::i, tag::a}, lists[] = {tag::ul, tag::ol, tag::dl},
                      blocks[] = {tag::p, tag::h2, tag::div, tag::blockquote};
        // These are drawn whether the command needs them or not. Of the numbers 0 to 19, both 17
        // and 18 paste markup, and 19 is the default.
        const int span = spans[below(3)], list = lists[below(3)], block = blocks[below(4)], what = below(20);
        // Only command 0, which writes a single x, makes use of these.
        pending_spans pending;
        if (below(4)) pending.apply(span);
        if (below(2)) pending.remove(spans);
        view& v = *page_.view;
        const bookmark_range at = selected();
        what_ += ", command " + std::to_string(what);
        is_command_ = true;
        return editor_.history.run_transaction(v, u"command", [&](range_action& entry) {
            switch (what) {
                case 0: return insert_text_at(v, editor_, entry, at, u"x", pending);
                case 1: return insert_text_at(v, editor_, entry, at, u"two\n\nlines ");
                case 2: return insert_element(v, editor_, entry, at, new element(below(2) ? tag::hr : tag::img));
                case 3: return insert_break_at(v, editor_, entry, at);
                case 4: return insert_soft_break(v, editor_, entry, at);
                case 5: return insert_block_break(v, editor_, entry, at);
                case 6: return apply_span(v, editor_, entry, at, span);
                case 7: return remove_span(v, editor_, entry, at, spans);
                case 8: return apply_list(v, editor_, entry, at, list);
                case 9: return remove_list(v, editor_, entry, at, list);
                case 10: return morph_blocks(v, editor_, entry, at, block);
                case 11: return apply_block(v, editor_, entry, at, block);
                case 12: return reset_block(v, editor_, entry, at, block);
                case 13: return indent(v, editor_, entry, at);
                case 14: return unindent(v, editor_, entry, at);
                case 15: return apply_pre(v, editor_, entry, at);
                case 16: return remove_pre(v, editor_, entry, at);
                case 17:
                case 18:
                    return insert_html(v, editor_, entry, at, pieces_of_markup[below(std::size(pieces_of_markup))]);
                default: {
                    // Without such an element the transaction returns false and counts as refused.
                    element* inline_one = editor_.root()->select_first(u"b, i, a, span, code");
                    return inline_one && pull_element(v, entry, *inline_one);
                }
            }
        });
    }

    void rebuild(range_action& entry) {
        view& v = *page_.view;
        // Node and parent are held by handles, as the actions below may take the node out of the
        // tree.
        const tool::handle<node> n = random_node();
        const tool::handle<element> above = n->parent(), e = n->as_element();
        if (n == editor_.root()) return;
        // Children are counted for an element, characters for a text. below(length + 1) can give
        // the length itself, so a split may also fall at the very end.
        const int index = n->index(), length = e ? e->child_count() : int(n->chars().length());
        switch (below(9)) {
            case 0: split_node(v, entry, *n, below(length + 1), below(2)); return;
            case 1: delete_node(v, entry, *n); return;
            // The div takes in the node and some or none of the siblings before it: for index 2 it
            // starts at 0, 1 or 2 and ends before 3.
            case 2: wrap_nodes(v, entry, *above, below(index + 1), index + 1, new element(tag::div)); return;
            case 3: return e ? unwrap_element(v, entry, *e) : void();
            case 4: return e && !is_control(*e) ? morph_element(v, entry, *e, below(2) ? tag::p : tag::h2) : void();
            case 5: return e ? change_attr(v, entry, *e, attr::id, tool::ustring(u"x")) : void();
            case 6: return e ? change_attr(v, entry, *e, attr::id, std::nullopt) : void();
            case 7: insert_node(v, entry, *above, index, new element(tag::p)); return;
            default:
                // Joins a text with a text or an element with an element, and otherwise does
                // nothing.
                if (node* next = n->next_sibling();
                    next && next->is_element() == n->is_element() && !next->is_comment())
                    merge_nodes(v, entry, *n, *next);
        }
    }

    tool::handle<node> random_node() {
        std::vector<const node*> all;
        list_nodes(*editor_.root(), all);
        return const_cast<node*>(all[size_t(below(int(all.size())))]);
    }
    bookmark random_place() {
        const tool::handle<node> n = random_node();
        const element* e = n->as_element();
        // The place behind the last child or character counts too, hence the + 1.
        return {n.get(), below((e ? e->child_count() : int(n->chars().length())) + 1)};
    }

    // Must stand before editor_, which is made from an element of this page: members are
    // constructed in this order.
    laid_out_page page_;
    plain_editor editor_;
    std::minstd_rand random_;
    std::vector<place_in_history> states_;  // by the position in the history
    size_t at_ = 0;
    std::string what_, difference_;
    bool is_command_ = false;  // and not a change that no person could make
};

}  // namespace

std::string difference_after_undo(std::string_view markup, unsigned seed) { return random_writer(markup, seed).work(); }

}  // namespace tests

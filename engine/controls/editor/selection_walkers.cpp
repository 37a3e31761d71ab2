// Searches around what is selected in an editor.
#include "controls/editor/rich_text_editor.h"
#include "dom/selector_match.h"
#include "dom/tree_order.h"

#include <unordered_set>

namespace html::behavior {

namespace {

// Each node that the range reaches into, but no text of which it has nothing. Stops when the visitor answers true.
void visit_nodes(const element& root, const bookmark_range& range, const std::function<bool(node&)>& visit) {
    const bookmark start = range.start.normalized(), end = range.end.normalized();
    const bool is_place = start == end;
    const tool::slice<tool::handle<node>> inside = start.node->children();
    const bool is_child = start.linear() < int(inside.length());
    // A start between children begins with the child behind it, a start in a text with that text
    // itself.
    for (node* n = is_child ? inside[size_t(start.linear())].get() : start.node.get(); n; n = next_node(*n, root)) {
        if (n != start.node && bookmark::compare(n->position_in_parent(false), end) >= 0) return;
        const int length = int(n->chars().length());
        // A range from the end of "one" into "two" has nothing of "one", and one that ends at
        // offset 0 of a text has nothing of that text. A mere caret still visits its text, or it
        // would find nothing there.
        const bool is_empty =
            n->is_text() && ((n == start.node && start.linear() == length) || (n == end.node && !end.linear()));
        if ((is_place || !is_empty) && visit(*n)) return;
    }
}

}  // namespace

tool::array<tool::handle<element>> htmlarea_ctl::find_around_selection(view& v,
                                                                       const std::function<bool(const element&)>& test,
                                                                       bool only_first) {
    tool::array<tool::handle<element>> found;
    const element* const all = root();
    if (!all || !caret.is_valid() || !anchor.is_valid()) return found;
    // Whatever is in here has been tested already, so a climb that meets it can stop. Two texts in
    // one matching item thus give that item once. Each climb ends at its nearest match and stays
    // below the root, which isn't tested.
    std::unordered_set<const element*> known;  // with the way up from them
    auto climb = [&](node& n) {
        for (element* e = n.as_element() ? n.as_element() : n.parent(); e && e != all; e = e->parent()) {
            if (!known.insert(e).second) break;
            if (!test(*e)) continue;
            found.push(e);
            break;
        }
        return only_first && !found.is_empty();
    };
    // Selected cells, such as a column, may have others between them in the tree, so each is
    // searched by itself and not as one range.
    if (kind(v) != selection_kind::cells) return visit_nodes(*all, ordered_range(), climb), found;
    const tool::array<tool::handle<element>> cells = selected_elements();
    for (const tool::handle<element>& cell : cells)
        visit_nodes(*cell, {cell->start_position(), cell->end_position()}, climb);
    return found;
}

tool::array<tool::handle<element>> htmlarea_ctl::select_around(view& v, tool::wchars selectors, bool only_first) {
    return find_around_selection(v, [&](const element& e) { return matches_selectors(e, selectors); }, only_first);
}

}  // namespace html::behavior

#include "dom/text_marks.h"

#include "dom/page_changes.h"
#include "dom/range_walker.h"
#include "style/style_bag.h"
#include "style/style_change.h"

#include <functional>

namespace html {

namespace {

// The parts of text nodes between two positions.
void each_text(const bookmark& a, const bookmark& b, const std::function<void(node&, int from, int to)>& visit) {
    range_walker walker(a, b);
    for (bookmark at; walker.next(at);) {
        if (!at.node->is_text()) continue;
        visit(*at.node, at.linear(), std::min(walker.end_in(*at.node).linear(), int(at.node->chars().length())));
        walker.current = at.node->end_position();
    }
}

int rewrite_marks(view& v, const bookmark& a, const bookmark& b, const std::function<mark_set(mark_set)>& change) {
    int count = 0;
    tool::handle<element> block;
    need needed = need::nothing;
    // Selecting text only colours it, as a rule.
    auto finish_block = [&] {
        const need all = std::exchange(needed, need::nothing);
        if (!block || all == need::nothing) return;
        moves_boxes(all) ? request_full_relayout(v, *block) : request_text_repaint(v, *block);
    };
    each_text(a, b, [&](node& text, int from, int to) {
        if (element* own = text.text_block(); block != own) finish_block(), block = own;
        const tool::handle<element> of = text.layout_parent();  // its style may bring other boxes
        mark_set before, after = change({});
        bool is_known = false;
        for (int i = from; i < to; ++i) {
            const mark_set now = text.get_marks(i);
            if (now != before) after = change(before = now), is_known = false;
            if (!text.set_marks(&v, i, after) || std::exchange(is_known, true) || !of) continue;
            needed |= needs_of_change(*of->mark_style(v, after), *of->mark_style(v, before));
        }
        count += to - from;
    });
    finish_block();
    return count;
}

mark_set with_marks(mark_set marks, const mark_set& more) {
    for (int i = more.count(); i > 0; --i) marks.add(more.at(i));
    return marks;
}

mark_set ids_of(tool::slice<tool::string> names) {
    mark_set ids;
    for (const tool::string& name : names) ids.add(mark_registry::id_of(name));
    return ids;
}

}  // namespace

int add_marks(view& v, const bookmark& a, const bookmark& b, tool::slice<tool::string> names) {
    return rewrite_marks(v, a, b, [ids = ids_of(names)](mark_set old) { return with_marks(old, ids); });
}

int replace_marks(view& v, const bookmark& a, const bookmark& b, tool::slice<tool::string> names) {
    return rewrite_marks(v, a, b, [ids = ids_of(names)](mark_set) { return ids; });
}

int remove_marks(view& v, const bookmark& a, const bookmark& b, tool::slice<tool::string> names) {
    return rewrite_marks(v, a, b, [&, ids = ids_of(names)](mark_set marks) {
        if (names.is_empty()) return mark_set();
        for (int i = 1; i <= ids.count(); ++i) marks.remove(ids.at(i));
        return marks;
    });
}

mark_set get_marks(const bookmark& a, const bookmark& b) {
    if (!a.is_valid() || !b.is_valid()) return {};
    if (a == b) return a.node->get_marks(gool::or_zero(a.pos));
    mark_set all;
    each_text(a, b, [&](node& text, int from, int to) {
        for (int i = from; i < to; ++i) all = with_marks(all, text.get_marks(i));
    });
    return all;
}

bool find_marked_text(const bookmark& at, tool::chars name, marked_text& out) {
    const uint8_t id = mark_registry::id_of(name);
    auto is_marked = [&](int i) { return at.node->get_marks(i).index_of(id) != 0; };
    const int pos = gool::or_zero(at.pos);
    if (!at.is_valid() || !at.node->is_text() || !is_marked(pos)) return false;
    const tool::wchars characters = at.node->chars();
    int from = pos, to = pos + 1;
    while (from > 0 && is_marked(from - 1)) --from;
    while (to < int(characters.length()) && is_marked(to)) ++to;
    out.start = {at.node.get(), from};
    out.end = to < int(characters.length()) ? bookmark(at.node.get(), to) : at.node->end_position();
    out.text = characters.sub_range(from, to);
    return true;
}

}  // namespace html

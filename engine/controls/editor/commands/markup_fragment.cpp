#include "controls/editor/commands/markup_fragment.h"

#include "controls/editor/core/paragraphs.h"
#include "dom/document.h"

namespace html::behavior {

namespace {

struct fragment_marks {
    tool::handle<node> start, end;
};

// The last start before the first end behind one.
void find_marks(const element& around, fragment_marks& marks) {
    for (const tool::handle<node>& n : around.children()) {
        if (marks.end) return;
        if (const element* e = n->as_element()) find_marks(*e, marks);
        if (!n->is_comment()) continue;
        if (n->chars().like(u"*StartFragment*")) marks.start = n;
        if (n->chars().like(u"*EndFragment*") && marks.start) marks.end = n;
    }
}

// All that stands before the node goes, or behind it; up to a child of the element around it.
node* cut_beside(node& n, const element& around, bool before) {
    node* at = &n;
    for (;; at = at->parent()) {
        element& above = *at->parent();
        if (&above == &around) return at;
        before ? above.remove_children(0, at->index()) : above.remove_children(at->index() + 1, above.child_count());
    }
}

tool::array<tool::handle<node>> take_children(element& around, int from, int to) {
    const tool::array<tool::handle<node>> nodes(around.children().sub_range(from, to));
    around.remove_children(from, to);
    return nodes;
}

}  // namespace

bool is_inline_node(const node& n) {
    const element* e = n.as_element();
    const tag::kind kind = e ? tag::get_kind(e->tag) : tag::kind::inline_;
    return kind == tag::kind::inline_ || kind == tag::kind::inline_block || kind == tag::kind::custom;
}

tool::array<tool::handle<node>> take_fragment(element& page, bool for_list) {
    fragment_marks marks;
    find_marks(page, marks);
    if (!marks.end) {
        element* body = page.find_by_tag(tag::body);
        element& all = body ? *body : page;
        return take_children(all, 0, all.child_count());
    }
    tool::handle<element> around = node::common_ancestor(*marks.start, *marks.end);
    const node *first = cut_beside(*marks.start, *around, true), *last = cut_beside(*marks.end, *around, false);
    tool::array<tool::handle<node>> nodes = take_children(*around, first->index(), last->index() + 1);
    for (const tool::handle<node>& mark : {marks.start, marks.end}) {
        if (mark->parent()) mark->remove();
        nodes.remove_if([&](const tool::handle<node>& n) { return n == mark; });
    }
    const bool is_blank = std::all_of(nodes.begin(), nodes.end(), [](const auto& n) { return n->is_space(); });
    for (; !is_blank && around; around = around->parent()) {
        const tag::kind kind = tag::get_kind(around->tag);
        const bool holds_items = is_list(*around) || around->tag == tag::dl;
        const bool holds_cells =
            kind == tag::kind::table || kind == tag::kind::table_body || kind == tag::kind::table_row;
        if ((!holds_items || for_list) && !holds_cells) break;
        const tool::handle<element> copy = around->clone_element(false, true);
        copy->insert_children_at(0, nodes);
        nodes = {copy};
    }
    return nodes;
}

}  // namespace html::behavior

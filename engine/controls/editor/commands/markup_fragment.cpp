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

// What is seen of a PRE in other texts, too: its lines, and all white space.
void keep_lines(tool::array<tool::handle<node>>& nodes) {
    constexpr char16_t no_break_space = 0xA0;
    tool::array<tool::handle<node>> all;
    for (const tool::handle<node>& n : nodes) {
        if (element* e = n->as_element()) {
            tool::array<tool::handle<node>> inner = take_children(*e, 0, e->child_count());
            keep_lines(inner);
            e->insert_children_at(0, inner);
        }
        if (!n->is_text()) {
            all.push(n);
            continue;
        }
        std::u16string line;
        const auto end_line = [&] {
            if (!line.empty()) all.push(new html::text(std::exchange(line, {})));
        };
        for (const char16_t c : n->chars()) {
            const bool is_white = c == ' ' || c == '\t';
            const bool is_firm = line.empty() || line.back() == ' ' || line.back() == no_break_space;
            if (c == '\n') {
                end_line();
                all.push(new element(tag::br));
            } else if (c != '\r') {
                line += !is_white ? c : is_firm ? no_break_space : u' ';
            }
        }
        end_line();
    }
    nodes = std::move(all);
}

// But for a PRE, whose lines are another matter.
bool is_paragraph(const node& n) {
    const element* e = n.as_element();
    return e && e->tag != tag::pre && tag::get_kind(e->tag) == tag::kind::block &&
           tag::get_content_model(e->tag) == tag::content_model::inlines;
}

}  // namespace

bool is_inline_node(const node& n) {
    const element* e = n.as_element();
    const tag::kind kind = e ? tag::get_kind(e->tag) : tag::kind::inline_;
    return kind == tag::kind::inline_ || kind == tag::kind::inline_block || kind == tag::kind::custom;
}

bool is_format(const node& n) {
    const element* e = n.as_element();
    const bool is_span = e && tag::get_kind(e->tag) == tag::kind::inline_ &&
                         tag::get_content(e->tag) == tag::content::normal && e->tag != tag::a;
    return is_span && (e->tag != tag::span || !e->attributes().items().is_empty());
}

fragment take_fragment(element& page, fragment_place place) {
    fragment_marks marks;
    find_marks(page, marks);
    // Some programs mark their whole page.
    element* body = page.find_by_tag(tag::body);
    tool::handle<element> around = marks.end ? node::common_ancestor(*marks.start, *marks.end) : nullptr;
    if (!around || (body && body->is_descendant_of(*around))) {
        element& all = body ? *body : page;
        return {take_children(all, 0, all.child_count())};
    }
    const node *first = cut_beside(*marks.start, *around, true), *last = cut_beside(*marks.end, *around, false);
    fragment taken{take_children(*around, first->index(), last->index() + 1), is_paragraph(*first),
                   is_paragraph(*last)};
    tool::array<tool::handle<node>>& nodes = taken.nodes;
    for (const tool::handle<node>& mark : {marks.start, marks.end}) {
        if (mark->parent()) mark->remove();
        nodes.remove_if([&](const tool::handle<node>& n) { return n == mark; });
    }
    const bool is_blank = std::all_of(nodes.begin(), nodes.end(), [](const auto& n) { return n->is_space(); });
    const auto wrap = [&] {
        const tool::handle<element> copy = around->clone_element(false, true);
        copy->insert_children_at(0, nodes);
        nodes = {copy};
        taken.begins_in_line = taken.ends_in_line = false;
    };
    for (; is_format(*around); around = around->parent()) wrap();
    if (place.in_empty_text && (is_paragraph(*around) || around->tag == tag::pre) && !is_blank) {
        wrap();
        return taken;
    }
    if (place.in_empty_text) taken.begins_in_line = taken.ends_in_line = false;
    if (around->tag == tag::pre && !place.in_pre) keep_lines(nodes);
    for (; !is_blank && around; around = around->parent()) {
        const tag::kind kind = tag::get_kind(around->tag);
        const bool holds_items = is_list(*around) || around->tag == tag::dl;
        const bool holds_cells =
            kind == tag::kind::table || kind == tag::kind::table_body || kind == tag::kind::table_row;
        if ((!holds_items || place.in_list) && (!holds_cells || place.in_cell)) break;
        wrap();
    }
    return taken;
}

}  // namespace html::behavior

#include "dom/range_writer.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/markup_writer.h"
#include "dom/page_changes.h"
#include "style/computed_style.h"

#include <algorithm>
#include <vector>

namespace html {
namespace {

// The way from an ancestor down to a position: the index of each child passed, then the place in the last node.
using way = std::vector<int>;

way way_down(const element& top, const bookmark& to) {
    way steps = {to.linear()};
    for (const node* n = to.node.get(); n != &top; n = n->parent()) steps.insert(steps.begin(), n->index());
    return steps;
}

// What of a node lies in the range. No limit means that the range goes on beyond this side of the node.
struct limits {
    const int *from = nullptr, *from_end = nullptr;
    const int *to = nullptr, *to_end = nullptr;

    bool is_whole() const { return !from && !to; }
    bool starts_here() const { return from && from + 1 == from_end; }
    bool ends_here() const { return to && to + 1 == to_end; }
};

tool::wchars part_of(const node& text, const limits& l) {
    int length = int(text.chars().length());
    return text.chars().sub_range(l.from ? *l.from : 0, l.to ? *l.to : length);
}

// Whether a way leads behind all that the element holds.
bool is_end_of(const element& e, const int* step, const int* last) {
    const node* at = &e;
    for (; step + 1 < last; ++step) {
        if (*step + 1 != int(at->children().length())) return false;
        at = at->children()[size_t(*step)].get();
    }
    return *step >= int(at->is_text() ? at->chars().length() : at->children().length());
}

template <class Visit>
void visit_children(const element& e, const limits& l, Visit&& visit) {
    int first = l.from ? *l.from : 0, last = l.to ? *l.to - l.ends_here() : e.child_count() - 1;
    for (int i = first; i <= last && i < e.child_count(); ++i) {
        limits inner;
        if (l.from && !l.starts_here() && i == first) inner.from = l.from + 1, inner.from_end = l.from_end;
        if (l.to && !l.ends_here() && i == last) inner.to = l.to + 1, inner.to_end = l.to_end;
        visit(*e.children()[size_t(i)], inner);
    }
}

// ---- markup

// It shows dots, and is copied without what they stand for.
bool is_password(const element& e) { return e.get_attribute(attr::type).to_slice().equals_ignore_case(u"password"); }

class range_writer {
public:
    range_writer(ostream& out, bool only_seen) : out_(out), only_seen_(only_seen) {}

    // With comments around what is selected. Elements that are selected whole belong to it.
    void write_marked(const element& top, const limits& l, bool from_first, bool to_last) {
        start_due_ = end_due_ = true;
        if (from_first) mark_start();
        end_due_ = !to_last;
        write_content(top, l);
        end_due_ = to_last;
        mark_end();
    }

    void write(const node& n, const limits& l) {
        const element* e = n.as_element();
        if (only_seen_ && e && e->is_style_hidden()) return;
        if (only_seen_ && e && e->has_attribute(attr::value) && is_password(*e)) {
            const tool::handle<node> dots = e->clone();
            dots->as_element()->remove_attribute(attr::value);
            return dots->emit_markup(out_);
        }
        if (l.is_whole() && !(only_seen_ && e && !e->children().is_empty())) return n.emit_markup(out_);
        if (!e) {
            if (l.from) mark_start();
            out_.write_escaped(part_of(n, l));
            if (l.to) mark_end();
            return;
        }
        // Who selects down to the start of a row has nothing of it, nor who begins at its end.
        const bool is_part = !l.is_whole() && tag::get_kind(e->tag) >= tag::kind::table &&
                             tag::get_kind(e->tag) <= tag::kind::table_cell;
        if (is_part && !l.from && std::all_of(l.to, l.to_end, [](int step) { return !step; })) return mark_end();
        if (is_part && !l.to && is_end_of(*e, l.from, l.from_end)) return mark_start();
        write_start_tag(out_, *e);
        if (!shows_page(*e)) write_content(*e, l);
        write_end_tag(out_, *e);
    }

    void write_content(const element& e, const limits& l) {
        if (l.starts_here()) mark_start();
        visit_children(e, l, [this](const node& child, const limits& inner) { write(child, inner); });
        if (l.ends_here()) mark_end();
    }

private:
    void mark_start() {
        if (std::exchange(start_due_, false)) out_.write_ascii("<!--StartFragment-->");
    }
    void mark_end() {
        if (std::exchange(end_due_, false)) out_.write_ascii("<!--EndFragment-->");
    }

    ostream& out_;
    const bool only_seen_;
    bool start_due_ = false, end_due_ = false;
};

// ---- plain text

class text_writer {
public:
    explicit text_writer(view& v) : view_(v) {}

    void write(const node& n, const limits& l) {
        const element* e = n.as_element();
        if (!e) return n.is_text() ? write_text(part_of(n, l)) : void();
        if (!e->is_visible(view_)) return;
        if (shows_page(*e)) return;  // it may be unseen, and its author has no part in it
        if (e->tag == tag::br) return write_break();
        if (e->tag == tag::img) return write_text(e->get_attribute(attr::alt));

        bool is_block = e->is_block_container(view_), collapses = collapses_;
        const bool follows_cell = e->is_table_cell() && last_cell_ && last_cell_ == e->prev_element();
        if (follows_cell)
            write_tab();
        else if (is_block && has_text_)
            break_pending_ = true;
        const int length = out_.size();
        const bool owes_break = break_pending_;
        write_content(*e, l);
        // Who begins at the end of a line has taken its break.
        if (is_block && !l.to && (has_text_ || l.from)) break_pending_ = true;
        if (e->is_table_cell()) last_cell_ = e, owes_break_ = owes_break && out_.size() == length;
        collapses_ = collapses;
    }

    void write_content(const element& e, const limits& l) {
        collapses_ = const_cast<element&>(e).used_style(view_).collapses_white_space();
        visit_children(e, l, [this](const node& child, const limits& inner) { write(child, inner); });
    }

    tool::ustring take() {
        if (break_pending_) write_break();
        return tool::ustring(out_.to_slice());
    }

private:
    void write_text(tool::wchars text) {
        for (char16_t c : text) {
            bool is_space = collapses_ && (c == ' ' || (c >= 9 && c <= 13));
            if (is_space && (!has_text_ || break_pending_ || after_space_)) continue;
            if (break_pending_) write_break();
            if (c == '\n' && !is_space) {
                write_break();
            } else {
                out_.push(is_space ? u' ' : c);
                has_text_ = true;
            }
            after_space_ = is_space;
        }
    }

    void drop_space() {
        if (after_space_ && out_.back() == ' ') out_.pop();
    }

    void write_break() {
        drop_space();
        out_.push_range(tool::wchars(u"\r\n"));
        break_pending_ = has_text_ = after_space_ = false;
    }

    // Programs for tables find the cells of a row by it.
    void write_tab() {
        drop_space();
        if (owes_break_) write_break();
        out_.push('\t');
        break_pending_ = false;
        has_text_ = after_space_ = true;
    }

    view& view_;
    tool::array<char16_t> out_;
    bool collapses_ = true, after_space_ = false;
    bool has_text_ = false;       // on the line
    bool break_pending_ = false;  // before the next text, if any comes
    const element* last_cell_ = nullptr;
    bool owes_break_ = false;  // a break was pending before that cell, and is still, as the cell was empty
};

}  // namespace

// Whoever selects a whole paragraph takes it along, and not only its words.
static bool is_at_edge_of_block(const node& n, const element& top, bool last) {
    for (const node* at = &n; at && at != &top; at = at->parent()) {
        const element* e = at->as_element();
        if (e && tag::get_kind(e->tag) != tag::kind::inline_) return true;
        if (last ? at->next_sibling() : at->prev_sibling()) return false;
    }
    return true;
}

void write_range(ostream& out, const bookmark& start, const bookmark& end, const element* fragment_root) {
    if (!start.is_valid() || !end.is_valid()) return;
    if (bookmark::compare(start, end) > 0) return write_range(out, end, start, fragment_root);
    const element* top = node::common_ancestor(*start.node, *end.node);
    if (!top) return;
    way from = way_down(*top, start), to = way_down(*top, end);
    limits all{from.data(), from.data() + from.size(), to.data(), to.data() + to.size()};
    // Nobody who copies from a page knows of what it hides, and elsewhere its sheets don't hide it any more.
    range_writer writer(out, fragment_root && !is_in_editor(*top));
    if (!fragment_root) return writer.write_content(*top, all);
    const bool from_first = start.node->is_at_start(start), to_last = end.node->is_at_end(end);
    // A word doesn't say where it has stood. Lines of a PRE do, or nobody could read them.
    bool is_part_of_text = start.node == end.node && start.node->is_text() && !(from_first && to_last);
    bool is_wrapped = (!is_part_of_text || top->tag == tag::pre) && top->is_descendant_of(*fragment_root);
    // With all that says how its text looks.
    const auto is_span = [&](const element& e) {
        return &e != fragment_root && tag::get_kind(e.tag) == tag::kind::inline_;
    };
    std::vector<const element*> around;
    if (is_wrapped) around.push_back(top);
    while (!around.empty() && is_span(*around.back()) && is_span(*around.back()->parent()))
        around.push_back(around.back()->parent());
    std::for_each(around.rbegin(), around.rend(), [&](const element* e) { write_start_tag(out, *e); });
    writer.write_marked(*top, all, from_first && is_at_edge_of_block(*start.node, *top, false),
                        to_last && is_at_edge_of_block(*end.node, *top, true));
    for (const element* e : around) write_end_tag(out, *e);
}

void write_cells(ostream& out, tool::slice<tool::handle<element>> cells) {
    out.write_ascii("<table><!--StartFragment-->");
    const element* row = nullptr;
    for (const tool::handle<element>& cell : cells) {
        if (!row || cell->parent() != row) {
            if (row) out.write_ascii("</tr>");
            out.write_ascii("<tr>");
            row = cell->parent();
        }
        range_writer(out, !is_in_editor(*cell)).write(*cell, {});
    }
    if (row) out.write_ascii("</tr>");
    out.write_ascii("<!--EndFragment--></table>");
}

tool::ustring range_text(view& v, const bookmark& start, const bookmark& end) {
    if (!start.is_valid() || !end.is_valid()) return {};
    if (bookmark::compare(start, end) > 0) return range_text(v, end, start);
    const element* top = node::common_ancestor(*start.node, *end.node);
    if (!top) return {};
    way from = way_down(*top, start), to = way_down(*top, end);
    text_writer writer(v);
    writer.write_content(*top, {from.data(), from.data() + from.size(), to.data(), to.data() + to.size()});
    return writer.take();
}

}  // namespace html

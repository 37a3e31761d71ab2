#include "controls/editor/core/paragraphs.h"

#include "controls/editor/core/positions.h"
#include "controls/editor/core/tree_actions.h"
#include "view/view.h"

#include <algorithm>

namespace html::behavior {

namespace {

bool is_list(const element& e) {
    return e.tag == tag::ul || e.tag == tag::ol || e.tag == tag::menu || e.tag == tag::dir;
}

// Blocks and loose text stand side by side in them.
bool is_flow_container(const element* e) {
    constexpr int tags[] = {tag::div,      tag::td,     tag::th, tag::blockquote, tag::caption, tag::address,
                            tag::fieldset, tag::legend, tag::dd, tag::dt,         tag::li};
    return e && std::find(std::begin(tags), std::end(tags), e->tag) != std::end(tags);
}

element* element_at(const bookmark& at) {
    if (!at.node) return nullptr;
    element* own = at.node->as_element();
    return own ? own : at.node->parent();
}

}  // namespace

cut_range cut_out(view& v, editing_ctx& editor, range_action& entry, const bookmark& a, const bookmark& b,
                  bool one_level_up) {
    const bool in_order = bookmark::compare(a, b) <= 0;
    const bookmark &start = in_order ? a : b, &end = in_order ? b : a;
    tool::handle<element> around = node::common_ancestor(*start.node, *end.node);
    if (one_level_up && element_at(a) == element_at(b) && around != editor.root()) around = around->parent();
    // From the end, so that the places before it stay.
    const int rest = split_up_to(v, entry, end, *around, kept_half::second);
    const tool::handle<node> next = rest < around->child_count() ? around->children()[size_t(rest)] : nullptr;
    const int from = split_up_to(v, entry, start, *around);
    return {around, from, next ? next->index() : around->child_count()};
}

// ---- Places

element* find_text_container(view& v, bookmark& at, element& root) {
    for (element* e = element_at(at); e && e != &root; e = element_at(at)) {
        const tag::kind kind = tag::get_kind(e->tag);
        const bool is_block =
            kind == tag::kind::block || kind == tag::kind::inline_block || kind == tag::kind::table_cell;
        if (is_block && is_list(*e)) {
            if (!e->is_at_start(at) && !e->is_at_end(at)) return nullptr;
            at = e->position_in_parent(!e->is_at_start(at));
        } else if (is_block && tag::get_content_model(e->tag) <= tag::content_model::inlines) {
            return e;
        } else if (kind == tag::kind::inline_ || kind == tag::kind::inline_block) {
            return e->closest_block(v);
        } else {
            at = e->position_in_parent(true);
        }
    }
    if (!at.node || !at.node->is_text()) at = last_place(root);
    return &root;
}

bool step_out_of_inline_edge(bookmark& at) {
    const element* e = at.node ? at.node->as_element() : nullptr;
    if (!e || (!e->is_at_start(at) && !e->is_at_end(at)) || !is_flow_container(e->parent())) return false;
    at = e->position_in_parent(!e->is_at_start(at));
    return true;
}

bookmark find_insertion_point(const element& root, const bookmark& at) {
    const element* e = element_at(at);
    if (!e || e->is_table_body()) return {};
    return e->is_atomic() && e != &root ? e->position_in_parent(e->is_at_end(at)) : at;
}

// ---- Paragraphs

bool needs_new_paragraph(view& v, const bookmark& at) {
    element* e = at.node ? at.node->as_element() : nullptr;
    if (!e || e->is_caret_stop(at, false) || e->is_inline_level(v)) return false;
    return !is_edge_block(*e, false) || !is_flow_container(e->parent());
}

tool::handle<element> create_next_paragraph(const element& e) {
    switch (e.tag) {
        case tag::dd: return new element(tag::dt);
        case tag::dt: return new element(tag::dd);
        case tag::li: return new element(tag::li);
        default: return new element(tag::p);
    }
}

element* find_empty_paragraph(view& v, const bookmark& at) {
    element* block = at.is_valid() ? at.node->closest_block(v) : nullptr;
    if (!block) return nullptr;
    const element* e = at.node->as_element();
    if (e) return e->tag == tag::br && is_blank_element(*block) ? block : nullptr;
    const size_t length = at.node->chars().length();
    return block->child_count() == 1 && (!length || (length == 1 && at.node->is_space())) ? block : nullptr;
}

bool is_in_pre(view& v, const bookmark& at) {
    const element* block = at.is_valid() ? at.node->closest_block(v) : nullptr;
    return block && block->tag == tag::pre;
}

bool is_edge_block(const element& e, bool last) {
    if (last ? e.next_element() : e.prev_element()) return false;
    const node* beside = last ? e.next_sibling() : e.prev_sibling();
    return !beside || beside->is_space();
}

void delete_empty_ancestors(view& v, range_action& entry, element& lowest, const element& root) {
    for (tool::handle<element> e = &lowest; e && e != &root && is_blank_element(*e);) {
        const tool::handle<element> above = e->parent();
        delete_node(v, entry, *e);
        e = above;
    }
}

tool::handle<element> wrap_inline_run_after(view& v, range_action& entry, element& container, bookmark& at) {
    const int from = split_up_to(v, entry, at, container);
    int to = from;
    for (; to < container.child_count(); ++to) {
        element* e = container.children()[size_t(to)]->as_element();
        if (e && !e->is_inline_level(v)) break;
    }
    const tool::handle<element> paragraph = new element(tag::p);
    wrap_nodes(v, entry, container, from, to, paragraph);
    at = paragraph->start_position();
    return paragraph;
}

}  // namespace html::behavior

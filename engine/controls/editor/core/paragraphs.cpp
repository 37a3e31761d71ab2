/*
 * Cuts, parts and retags blocks for the commands, and answers what may stand where. The changes go
 * through the entry that the caller passes along. Splitting turns a place in the text into a child
 * index, which the next step uses at once, since further changes would shift it. Parting a block
 * ends with hold_line, so that the caret finds a line.
 */
#include "controls/editor/core/paragraphs.h"

#include "controls/editor/core/tree_actions.h"
#include "view/view.h"

#include <algorithm>

namespace html::behavior {

namespace {

element* element_at(const bookmark& at) {
    if (!at.node) return nullptr;
    element* own = at.node->as_element();
    return own ? own : at.node->parent();
}

}  // namespace

cut_range cut_out(view& v, range_action& entry, const bookmark& start, const bookmark& end, element& around,
                  kept_half at_end) {
    // From the end, so that the places before it stay.
    const int rest = split_up_to(v, entry, end, around, at_end);
    // Held as a node, since the second cut can add children in front of it. For "abcd" cut at 3
    // and then at 1, "d" moves from index 1 to 2, and the answer is 1 to 2, which is "bc".
    const tool::handle<node> next = rest < around.child_count() ? around.children()[size_t(rest)] : nullptr;
    const int from = split_up_to(v, entry, start, around);
    return {from, next ? next->index() : around.child_count()};
}

// ---- Places for text

bool stands_in_line(view& v, const node& n) {
    // Hidden elements count as inline, so they don't break the line that they stand in.
    element* e = const_cast<node&>(n).as_element();
    return !e || e->tag == tag::br || e->is_inline_level(v) || e->is_hidden(v);
}

tool::handle<element> make_paragraph(int tag) {
    const tool::handle<element> made = tag == tag::text ? element::create_synthetic(tag) : new element(tag);
    made->append_child(new text);
    return made;
}

bool is_list(const element& e) {
    return e.tag == tag::ul || e.tag == tag::ol || e.tag == tag::menu || e.tag == tag::dir;
}

bool holds_only_parts(const element& e) {
    const tag::kind kind = tag::get_kind(e.tag);
    // Relies on the order of tag::kind: what lies from table to table_row has to stay together
    // there.
    const bool is_in_table = kind >= tag::kind::table && kind <= tag::kind::table_row;
    return is_list(e) || e.tag == tag::dl || e.tag == tag::figure || is_in_table;
}

// ---- Paragraphs

int next_paragraph_tag(const element& e) {
    switch (e.tag) {
        case tag::dd: return tag::dt;
        case tag::dt: return tag::dd;
        case tag::li: return tag::li;
        default: return tag::p;
    }
}

// The root is refused whatever its tag, since a second half would come to stand outside of the
// edited text.
bool can_be_parted(const element& block, const element& root) {
    switch (block.tag) {
        case tag::p:
        case tag::text:
        case tag::h1:
        case tag::h2:
        case tag::h3:
        case tag::h4:
        case tag::h5:
        case tag::h6:
        case tag::div:
        case tag::center:
        case tag::li:
        case tag::dt:
        case tag::dd: return &block != &root;
    }
    return false;
}

// Where only blocks or white space are left, somebody can still write in front of them.
static void hold_line(view& v, range_action& entry, element& paragraph) {
    // A line that begins inline stays as it is. With nothing but white space, that is replaced by
    // an empty text; in front of a leading block comes a made paragraph.
    const node* first = paragraph.first_content_child();
    if (first && stands_in_line(v, *first)) return;
    if (!first) delete_nodes_range(v, entry, paragraph, 0, paragraph.child_count());
    insert_node(v, entry, paragraph, 0, first ? tool::handle<node>(make_paragraph(tag::text)) : new text);
}

// The block keeps what is before the place, and the new half is returned by its first place.
// Either half can be left without text, so both are looked after.
bookmark part_block(view& v, range_action& entry, element& block, const bookmark& at) {
    const int from = split_up_to(v, entry, at, block);
    const tool::handle<element> rest = static_cast<element*>(split_node(v, entry, block, from, true).get());
    hold_line(v, entry, block);
    hold_line(v, entry, *rest);
    return first_place(*rest);
}

bookmark part_text_within(view& v, range_action& entry, element& block, const bookmark& at) {
    const int from = split_up_to(v, entry, at, block);
    // Stops at the next block, which stays where it is: with "a", "b" and a UL, cut before "b",
    // only "b" goes into the new P.
    int to = from;
    while (to < block.child_count() && stands_in_line(v, *block.children()[size_t(to)])) ++to;
    const tool::handle<element> rest = new element(tag::p);
    wrap_nodes(v, entry, block, from, to, rest);
    hold_line(v, entry, *rest);
    return first_place(*rest);
}

// Callers have to go on with the answer: a made block is deleted once its children have moved to
// the fresh one, while a real one is changed in place.
tool::handle<element> retag_block(view& v, range_action& entry, element& block, int tag) {
    const tool::handle<element> keep(&block);
    const bool is_made = block.is_synthetic() || block.stored_state().has(element_state::synthetic);
    if (!is_made) {
        if (block.tag != tag) morph_element(v, entry, block, tag);
        return keep;
    }
    const tool::handle<element> fresh = new element(tag);
    insert_node(v, entry, *block.parent(), block.index(), fresh);
    move_nodes(v, entry, block, 0, block.child_count(), *fresh, 0);
    delete_node(v, entry, block);
    return fresh;
}

// Several children count as empty only if a BR is among them and the rest is blank. A single text
// may hold one space, but two already count as content.
bool is_empty_paragraph(const element& block) {
    const node* only = block.child_count() == 1 ? block.children()[0].get() : nullptr;
    if (!only) return !block.has_children() || (block.has_child_with_tag(tag::br) && is_blank_element(block));
    if (const element* e = only->as_element()) return e->tag == tag::br;
    return only->chars().is_empty() || (only->chars().length() == 1 && only->is_space());
}

bool is_in_pre(view& v, const bookmark& at) {
    // Made paragraphs and inline elements are passed over, so loose text in a PRE is found to be
    // in it.
    const element* block = at.is_valid() ? element_at(at) : nullptr;
    while (block && (block->tag == tag::text || !block->is_block_container(v))) block = block->parent();
    return block && block->tag == tag::pre;
}

// Text beside the block counts as well, although it is no element.
bool is_edge_block(const element& e, bool last) {
    if (last ? e.next_element() : e.prev_element()) return false;
    const node* beside = last ? e.next_sibling() : e.prev_sibling();
    return !beside || beside->is_space();
}

void delete_empty_ancestors(view& v, range_action& entry, element& lowest, const element& root) {
    for (tool::handle<element> e = &lowest; e && e != &root && is_blank_element(*e);) {
        // Taken before the deletion, which parts the element from its parent. The climb ends at
        // the first ancestor with content, or at the root, which stays even if it is blank.
        const tool::handle<element> above = e->parent();
        delete_node(v, entry, *e);
        e = above;
    }
}

}  // namespace html::behavior

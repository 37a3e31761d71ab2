/*
 * Builds changes of the tree from three undoable actions, for children, a tag and an attribute,
 * and adds them to the range_action of the running command. Splitting, joining, wrapping and
 * moving are put together from inserting and deleting nodes, with replace_text for characters, so
 * undo needs no code of its own for them. The order of the steps counts: an index is right only
 * for the tree as the steps before it have left it. When children aren't where an action expects
 * them, it throws tool::error rather than change the wrong nodes.
 */
#include "controls/editor/core/tree_actions.h"

#include "controls/editor/core/text_actions.h"
#include "foundation/error.h"
#include "view/view.h"

namespace html::behavior {

namespace {

void expect(bool is_as_known) {
    if (!is_as_known) throw tool::error("the edited text was changed by somebody else");
}

// Nodes that stand beside each other come or go.
class children_action final : public tool::resource_x<children_action, atomic_action> {
public:
    // The action holds handles to the nodes, so they live on while they are out of the tree, and
    // undo brings back the same objects, not copies.
    children_action(element& parent, int index, tool::slice<tool::handle<node>> nodes, bool inserts)
        : parent_(&parent), index_(index), nodes_(nodes), inserts_(inserts) {}
    void apply(view& v) override { inserts_ ? insert(v) : remove(v); }
    void revert(view& v) override { inserts_ ? remove(v) : insert(v); }

private:
    void insert(view& v) {
        expect(parent_->is_connected() && index_ <= parent_->child_count());
        // All nodes are checked before the first one goes in, so a failed check leaves the tree
        // untouched.
        for (const tool::handle<node>& n : nodes_) expect(!n->is_attached());
        parent_->insert_children_at(index_, nodes_, &v);
        expect(nodes_.is_empty() || nodes_[0]->parent() == parent_);
    }
    void remove(view& v) {
        const tool::slice<tool::handle<node>> now = parent_->children();
        // The size has to be compared first, or std::equal could read past the last child. Then
        // the very same nodes must stand there, in the same order.
        expect(parent_->is_connected() && size_t(index_ + nodes_.size()) <= now.size() &&
               std::equal(nodes_.begin(), nodes_.end(), now.begin() + index_));
        parent_->remove_children(index_, index_ + nodes_.size(), &v);
    }

    const tool::handle<element> parent_;
    const int index_;
    const tool::array<tool::handle<node>> nodes_;
    const bool inserts_;
};

class tag_action final : public tool::resource_x<tag_action, atomic_action> {
public:
    tag_action(element& e, int tag) : element_(&e), other_(tag) {}
    void apply(view& v) override {
        const int now = element_->tag;
        // The wanted tag and the present one change places, so other_ holds what the next call has
        // to bring back. That is why revert is just another apply.
        element_->morph(std::exchange(other_, now), &v);
        v.mark_content_changed(*element_, 4);
    }
    void revert(view& v) override { apply(v); }

private:
    const tool::handle<element> element_;
    int other_;
};

class attribute_action final : public tool::resource_x<attribute_action, atomic_action> {
public:
    attribute_action(element& e, int attribute, const std::optional<tool::ustring>& value)
        : element_(&e), attribute_(attribute), other_(e.attributes()) {
        // A copy of all attributes with only this one changed, since the place among the others
        // has to be restored, too.
        value ? other_.set(attribute, *value) : other_.remove(attribute);
    }
    void apply(view& v) override {
        const attribute_bag now = element_->attributes();
        if (const attribute_item* wanted = other_.find(attribute_))
            element_->set_attribute(attribute_, wanted->value, &v, wanted->written_by);
        else
            element_->remove_attribute(attribute_, &v);
        // Also in its old place among the others.
        const tool::slice<attribute_item> set = element_->attributes().items(), items = other_.items();
        // An attribute that was removed and is set again may come to stand elsewhere. The whole
        // bag is put back only if it holds the same items in whatever order; if other attributes
        // have changed since, they keep their values.
        if (std::is_permutation(set.begin(), set.end(), items.begin(), items.end())) element_->init_attributes(other_);
        other_ = now;
    }
    void revert(view& v) override { apply(v); }

private:
    const tool::handle<element> element_;
    const int attribute_;
    attribute_bag other_;
};

}  // namespace

void insert_nodes(view& v, range_action& entry, element& parent, int index, tool::slice<tool::handle<node>> nodes) {
    if (!nodes.is_empty()) entry.add(v, new children_action(parent, index, nodes, true));
}

void insert_node(view& v, range_action& entry, element& parent, int index, tool::handle<node> n) {
    insert_nodes(v, entry, parent, index, {&n, 1});
}

void delete_nodes_range(view& v, range_action& entry, element& parent, int from, int to) {
    // The range is clamped to the children there are, and an empty one adds no action to the step.
    from = std::max(from, 0), to = std::min(to, parent.child_count());
    if (from < to) entry.add(v, new children_action(parent, from, parent.children().sub_range(from, to), false));
}

void delete_node(view& v, range_action& entry, node& n) {
    const int index = n.index();
    if (n.parent()) delete_nodes_range(v, entry, *n.parent(), index, index + 1);
}

void move_nodes(view& v, range_action& entry, element& from, int first, int last, element& to, int index) {
    // The handles are copied before the deletion, which changes the list of children. The target
    // index is counted after the nodes are gone, which matters when both parents are the same
    // element.
    const tool::array<tool::handle<node>> moving(from.children().sub_range(first, last));
    delete_nodes_range(v, entry, from, first, last);
    insert_nodes(v, entry, to, index, moving);
}

// ---- Cut in two, and joined

namespace {

// A heading goes on as a heading. What was made around loose text becomes a paragraph, like the one that people begin
// behind it.
tool::handle<element> empty_half(const element& e) {
    const element* above = e.parent();
    const bool is_made = e.is_synthetic() || e.stored_state().has(element_state::synthetic);
    const bool keeps_lines = above && (above->tag == tag::plaintext || above->tag == tag::terminal);
    // Only synthetic text blocks become paragraphs, and not in plaintext or terminal, where each
    // line has to stay the kind of element it is.
    const bool begins_paragraph = e.tag == tag::text && is_made && !keeps_lines;
    tool::handle<element> half =
        begins_paragraph ? tool::handle<element>(new element(tag::p)) : e.clone_element(false, true);
    // Two elements in the tree must not share an id; the one that was there keeps it.
    half->remove_attribute(attr::id);
    return half;
}

}  // namespace

// The node itself keeps the end, so whoever holds it goes on with what stands behind the position.
// It must have a parent, and the position must lie within it, as neither is checked here.
void cut_off_start(view& v, range_action& entry, node& n, int position) {
    const tool::handle<node> keep(&n);
    const tool::handle<element> above = n.parent();
    if (element* e = n.as_element()) {
        const tool::handle<element> start = empty_half(*e);
        insert_node(v, entry, *above, e->index(), start);
        move_nodes(v, entry, *e, 0, position, *start, 0);
    } else {
        // The characters are copied before replace_text takes them out of the node.
        const tool::handle<node> start = new text(n.chars().sub_range(0, position));
        replace_text(v, entry, static_cast<text&>(n), 0, position, {});
        insert_node(v, entry, *above, n.index(), start);
    }
}

// The node keeps the start, and the new one gets the rest: "abcd" split at 2 leaves "ab" in the
// node and answers "cd". With force at 0, the node stays behind empty and everything moves to the
// new one.
tool::handle<node> split_node(view& v, range_action& entry, node& n, int position, bool force) {
    const tool::handle<node> keep(&n);
    element *e = n.as_element(), *above = n.parent();
    const int length = e ? e->child_count() : int(n.chars().length());
    if (!above || n.is_comment() || (!force && (position <= 0 || position >= length))) return nullptr;
    position = std::clamp(position, 0, length);
    const int behind = n.index() + 1;
    if (!e) {
        const tool::handle<node> rest = new text(n.chars().skip(size_t(position)));
        replace_text(v, entry, static_cast<text&>(n), position, length, {});
        insert_node(v, entry, *above, behind, rest);
        return rest;
    }
    const tool::handle<element> rest = empty_half(*e);
    // The new half goes into the tree while still empty, and is then filled by moves that can be
    // undone one by one.
    insert_node(v, entry, *above, behind, rest);
    move_nodes(v, entry, *e, position, length, *rest, 0);
    return rest;
}

// Both must be elements or both texts, as anything else is treated as text. The answer is a child
// index for elements and a character offset for texts: "ab" and "cd" become "abcd", and the answer
// is 2.
int merge_nodes(view& v, range_action& entry, node& first, node& second) {
    const tool::handle<node> keep(&first), gone(&second);
    element *to = first.as_element(), *from = second.as_element();
    if (to && from) {
        const int length = to->child_count();
        move_nodes(v, entry, *from, 0, from->child_count(), *to, length);
        delete_node(v, entry, second);
        return length;
    }
    const int length = int(first.chars().length());
    replace_text(v, entry, static_cast<text&>(first), length, length, second.chars());
    delete_node(v, entry, second);
    return length;
}

// ---- Wrapped, and become something else

void wrap_nodes(view& v, range_action& entry, element& parent, int from, int to, tool::handle<element> wrapper) {
    // The wrapper goes in behind the range, so from and to stay right for the move. Wrapping 1 to
    // 3 puts it at 3; once children 1 and 2 have moved into it, it stands at 1.
    insert_node(v, entry, parent, to, wrapper);
    move_nodes(v, entry, parent, from, to, *wrapper, 0);
}

void unwrap_element(view& v, range_action& entry, element& e) {
    const tool::handle<element> keep(&e);
    if (!e.parent()) return;
    // The children go in front of the element, which slides back by their number; delete_node then
    // looks up its index anew.
    move_nodes(v, entry, e, 0, e.child_count(), *e.parent(), e.index());
    delete_node(v, entry, e);
}

void morph_element(view& v, range_action& entry, element& e, int new_tag) {
    entry.add(v, new tag_action(e, new_tag));
    if (new_tag != tag::p || !e.parent()) return;
    auto may_stay = [](const node& n) {
        const element* child = n.as_element();
        const tag::kind kind = child ? tag::get_kind(child->tag) : tag::kind::inline_;
        return kind == tag::kind::inline_ || kind == tag::kind::inline_block || kind == tag::kind::none;
    };
    // From last to first, each put directly behind the element, so blocks keep their order: of A,
    // text, B, first B moves out, then A in front of it, and the text stays.
    for (int i = e.child_count(); i-- > 0;) {
        if (!may_stay(*e.children()[size_t(i)])) move_nodes(v, entry, e, i, i + 1, *e.parent(), e.index() + 1);
    }
}

void change_attr(view& v, range_action& entry, element& e, int attribute, std::optional<tool::ustring> value) {
    entry.add(v, new attribute_action(e, attribute, value));
}

}  // namespace html::behavior

// Members of elements that move nodes. What a script takes out keeps all that belongs to it while somebody holds it.
#include "dom/fragment.h"
#include "script/components/element_building.h"
#include "script/dom/content_element.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;
using html::node;
using node_or_none = std::optional<node*>;

// What is to stand in the tree: a node, or markup of the script, which becomes one. Several go in as a fragment.
struct new_content {
    // Null where the script passed undefined or null. Each member decides for itself whether that
    // is an error or means nothing to do.
    tool::handle<node> found;
};

}  // namespace

template <>
struct argument<new_content> {
    new_content content;
    argument(call& c, JSValueConst v) {
        if (is_undefined(v) || JS_IsNull(v)) return;
        // What is no markup has to be a node, and is taken as it is, without a copy.
        if (!virtual_node::is_one(c.context, v)) {
            content.found = &unwrap<node>(v);
            return;
        }
        node_list made;
        build(c.context, v, nullptr, made);
        // One node goes in as itself, so the script can get it back. Any other number, also none,
        // becomes a fragment.
        if (made.size() == 1) {
            content.found = made[0];
        } else {
            const tool::handle<html::document_fragment> all = new html::document_fragment;
            all->insert_children_at(0, made, nullptr);
            content.found = all;
        }
    }
    const new_content& get() const { return content; }
};

namespace {

// Scripts that get a fragment back would find it empty.
tool::handle<node> insert(element& content, int position, const tool::handle<node>& n) {
    // Checked before the tree is touched, so that a refusal leaves both places as they were.
    check_insertion(n.get(), content);
    content.insert_child(position, n, view_of_change(content, n.get()));
    return n->is_fragment() ? nullptr : n;
}

// The parent alone is not enough: the node must have a place among the children too, since callers
// go on to use its index as a position.
bool is_child(const node* n, const element& e) { return n && n->index() >= 0 && n->parent() == &e; }

tool::handle<node> append_child(element& e, new_content fresh) {
    element& content = changeable_content_of(e);
    // The position is one past the last: with three children the new one goes in at 3.
    return insert(content, content.child_count(), fresh.found);
}

// `side` is 0 for in front of the reference and 1 for behind it. Beside a reference with index 2
// the node goes in at 2 or at 3. A reference that is missing or is no child of this element is no
// error: the node goes to the end.
tool::handle<node> insert_beside(element& e, const tool::handle<node>& n, const node* reference, int side) {
    element& content = changeable_content_of(e);
    return insert(content, is_child(reference, content) ? reference->index() + side : content.child_count(), n);
}
tool::handle<node> insert_before(element& e, new_content fresh, node_or_none reference) {
    return insert_beside(e, fresh.found, reference.value_or(nullptr), 0);
}
tool::handle<node> insert_after(element& e, new_content fresh, node_or_none reference) {
    return insert_beside(e, fresh.found, reference.value_or(nullptr), 1);
}

bool swap_with(call& c, element& e) {
    if (!c.count) return false;
    element& other = unwrap<element>(c.argument(0));
    // Each of the two goes to the other's parent, so both ways are checked before anything moves.
    // A side without a parent receives nothing, and needs no check.
    if (e.parent()) check_insertion(&other, *e.parent());
    if (other.parent()) check_insertion(&e, *other.parent());
    if (!e.swap_with(other, view_of_change(e, &other))) throw om::type_error("swapWith: incompatible locations");
    return true;
}

bool unwrap_element(element& e) {
    // Both are held, since e leaves the tree below and the parent is used throughout.
    const tool::handle<element> above(&changeable_parent_of(e)), keep(&e);
    // The children go in at the place of e, and so stand before it: a, e(x, y), b becomes a, x, y,
    // e, b. Then e itself is removed.
    above->insert_children_at(e.index(), e.children(), e.view());
    e.remove(true, e.view());
    return true;
}

// From the first to the last, whichever comes first.
bool wrap_nodes(element& e, node_or_none one, node_or_none other, std::optional<element*> wrapping) {
    node *first = one.value_or(nullptr), *last = other.value_or(nullptr);
    tool::handle<element> wrapper(wrapping.value_or(nullptr));
    if (!first || !last || !wrapper) throw om::type_error("wrong parameters");
    element& content = changeable_content_of(e);
    if (!is_child(first, content) || !is_child(last, content))
        throw om::type_error("nodes shall belong to the element");
    check_insertion(wrapper.get(), content);
    // The script may name the two in either order; the walk below goes forward only.
    if (first->index() > last->index()) std::swap(first, last);

    // Collected before anything moves, as the siblings change with each insertion. From index 1 to
    // 3 this takes three nodes, both ends included.
    tool::array<tool::handle<node>> inside;
    for (node* n = first; n; n = n == last ? nullptr : n->next_sibling()) {
        // A wrapper that stands between them cannot go into itself.
        if (n != wrapper.get()) inside.push(n);
    }
    // It may come from anywhere, also from between them.
    content.insert_child(first->index(), wrapper, view_of_change(content, wrapper.get()));
    // They go behind what the wrapper already holds.
    wrapper->insert_children_at(wrapper->child_count(), inside, content.view());
    return true;
}

void remove_child(element& e, node_or_none n) {
    element* content = content_element_of(e);
    // Held over the removal, in which the parent gives up its own hold on the node.
    tool::handle<node> leaving(n.value_or(nullptr));
    if (!content || !is_child(leaving.get(), *content)) throw om::type_error("node is not a child of the element");
    leaving->remove(false, content->view());
}

node* replace_child(element& e, new_content fresh, node_or_none old) {
    element& content = changeable_content_of(e);
    node *in = fresh.found.get(), *out = old.value_or(nullptr);
    // Nothing to put in, or an old node that is no child here, gives null and changes nothing; it
    // does not throw as removeChild does.
    if (!in || !is_child(out, content)) return nullptr;
    // A node put in its own place stays where it is.
    if (in == out) return in;
    check_insertion(in, content);
    content.replace_child(*out, false, in, view_of_change(content, in));
    return out;
}

bool replace_children(element& e, rest<new_content> nodes) {
    element& content = changeable_content_of(e);
    tool::array<tool::handle<node>> fresh;
    // All are checked before the content is cleared, so one that is refused costs no children. The
    // list also holds them: a present child that is passed again survives the clearing and comes
    // back in the order given. Undefined and null are passed over.
    for (const new_content& n : nodes) {
        if (!n.found) continue;
        check_insertion(n.found.get(), content);
        fresh.push(n.found);
    }
    content.clear(content.view());
    for (const tool::handle<node>& n : fresh) content.append_child(n, view_of_change(content, n.get()));
    return false;
}

// The answer is the new node, while replaceChild answers with the old one. Without a new node, or
// with e itself, the tree stays as it is.
tool::handle<node> replace_with(element& e, new_content fresh) {
    const tool::handle<element> above(&changeable_parent_of(e));
    const tool::handle<node> n = fresh.found;
    if (!n || n == &e) return n;
    check_insertion(n.get(), *above);
    above->replace_child(e, false, n, view_of_change(*above, n.get()));
    return n;
}

bool clear(element& e) {
    // For an element whose content lies in another one, that other one is emptied, as it is also
    // the one that the members above insert into.
    element& content = changeable_content_of(e);
    content.clear(content.view());
    return true;
}

constinit const auto rows = members(method<append_child>("appendChild", 1), method<insert_before>("insertBefore", 2),
                                    method<insert_after>("insertAfter", 2), method<swap_with>("swapWith", 1),
                                    method<unwrap_element>("unwrapElement", 0), method<wrap_nodes>("wrapNodes", 3),
                                    method<remove_child>("removeChild", 1), method<replace_child>("replaceChild", 2),
                                    method<replace_children>("replaceChildren", 1),
                                    method<replace_with>("replaceWith", 1), method<clear>("clear", 0));

}  // namespace

constinit const member_rows tree_change_members = rows;

}  // namespace qjs

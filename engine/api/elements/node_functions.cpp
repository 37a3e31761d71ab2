// All nodes of a page: elements, texts and comments.
#include "api/elements/node_call.h"
#include "view/page_rights.h"

using namespace api;
using html::node;
using html::view;

// Holds of the host are counted apart from handles in outside_holds; each one needs its
// FenlowNodeReleaseImp.
fenlow_result FenlowNodeAddRefImp(fenlow_node* n) {
    if (!n) return FENLOW_NULL_HANDLE;
    tool::outside_holds::add(own(n));
    return FENLOW_OK;
}
fenlow_result FenlowNodeReleaseImp(fenlow_node* n) {
    if (!n) return FENLOW_NULL_HANDLE;
    tool::outside_holds::drop(own(n));
    return FENLOW_OK;
}

// ---- The way from one to the next, on the thread of the tree

namespace {

// Shared by the steps to a child or sibling. The found node comes without a hold, so a caller that
// keeps it must add one. If there is none, out stays untouched.
fenlow_result give(fenlow_node* n, fenlow_node** out, node* (*find)(node&)) {
    if (!n || !out) return FENLOW_BAD_PARAMETER;
    // Reading doesn't move to the thread of the tree, so callers must already be on it. The assert
    // tells them so in debug builds only.
    assert(is_here(own(n)));
    node* found = find(own(n));
    if (!found) return FENLOW_NOT_FOUND;
    *out = of_host(found);
    return FENLOW_OK;
}

}  // namespace

fenlow_result FenlowNodeCastFromElementImp(fenlow_element* e, fenlow_node** out) {
    if (!e || !out) return FENLOW_BAD_PARAMETER;
    *out = of_host(static_cast<node*>(&own(e)));
    return FENLOW_OK;
}
// A text or comment gives FENLOW_NOT_FOUND. The pointer comes without a new hold.
fenlow_result FenlowNodeCastToElementImp(fenlow_node* n, fenlow_element** out) {
    if (!n || !out) return FENLOW_BAD_PARAMETER;
    if (!own(n).is_element()) return FENLOW_NOT_FOUND;
    *out = of_host(own(n).as_element());
    return FENLOW_OK;
}
fenlow_result FenlowNodeFirstChildImp(fenlow_node* n, fenlow_node** out) {
    // An element without children may frame a page, which then counts as its first and last child.
    // Otherwise framed_page gives null and the answer is FENLOW_NOT_FOUND.
    return give(n, out, [](node& n) { return n.children().is_empty() ? framed_page(n) : n.children().front().get(); });
}
fenlow_result FenlowNodeLastChildImp(fenlow_node* n, fenlow_node** out) {
    return give(n, out, [](node& n) { return n.children().is_empty() ? framed_page(n) : n.children().back().get(); });
}
fenlow_result FenlowNodeNextSiblingImp(fenlow_node* n, fenlow_node** out) {
    return give(n, out, [](node& n) { return n.next_sibling(); });
}
fenlow_result FenlowNodePrevSiblingImp(fenlow_node* n, fenlow_node** out) {
    return give(n, out, [](node& n) { return n.prev_sibling(); });
}
fenlow_result FenlowNodeParentImp(fenlow_node* n, fenlow_element** out) {
    if (!n || !out) return FENLOW_BAD_PARAMETER;
    assert(is_here(own(n)));
    // For the document of a framed page the parent is the frame around it. A node in a loose
    // subtree reports none, even if it has a parent there.
    if (!parent_of(own(n)) || !own(n).is_connected()) return FENLOW_NOT_FOUND;
    *out = of_host(parent_of(own(n)));
    return FENLOW_OK;
}
fenlow_result FenlowNodeNthChildImp(fenlow_node* n, uint32_t index, fenlow_node** out) {
    if (!n || !out) return FENLOW_BAD_PARAMETER;
    assert(is_here(own(n)));
    if (!own(n).is_element()) return FENLOW_NOT_FOUND;
    // A framed page is child 0 of an element that has no others. So for such a frame index 0 gives
    // the page, and index 1 fails below since 1 >= 0.
    node* const page = index ? nullptr : framed_page(own(n));
    if (!page && index >= own(n).children().size()) return FENLOW_BAD_PARAMETER;
    *out = of_host(page ? page : own(n).children()[index].get());
    return FENLOW_OK;
}
// Agrees with FenlowNodeNthChildImp: a frame with a page and no children of its own counts 0 + 1 =
// 1.
fenlow_result FenlowNodeChildrenCountImp(fenlow_node* n, uint32_t* count) {
    if (!n || !count) return FENLOW_BAD_PARAMETER;
    assert(is_here(own(n)));
    *count = uint32_t(own(n).children().size()) + (framed_page(own(n)) ? 1 : 0);
    return FENLOW_OK;
}
// What is neither element nor text is reported as a comment.
fenlow_result FenlowNodeTypeImp(fenlow_node* n, uint32_t* type) {
    if (!n || !type) return FENLOW_BAD_PARAMETER;
    *type = own(n).is_element() ? FENLOW_ELEMENT_NODE : own(n).is_text() ? FENLOW_TEXT_NODE : FENLOW_COMMENT_NODE;
    return FENLOW_OK;
}

// ---- Texts

fenlow_result FenlowNodeGetTextImp(fenlow_node* n, fenlow_wide_text_receiver receiver, void* parameter) {
    if (!n || !receiver) return FENLOW_BAD_PARAMETER;
    assert(is_here(own(n)));
    if (own(n).is_element()) return FENLOW_NOT_FOUND;
    // A copy that stays the same, and ends with a zero, even if the receiver changes the node.
    const tool::ustring text(own(n).chars());
    receiver(text.c_str(), uint32_t(text.length()), parameter);
    return FENLOW_OK;
}

fenlow_result FenlowNodeSetTextImp(fenlow_node* n, const char16_t* text, uint32_t length) {
    // Null with a length of 0 is allowed and empties the node.
    if (!n || (!text && length)) return FENLOW_BAD_PARAMETER;
    auto set = [](node* n, tool::wchars text) -> fenlow_result {
        if (n->is_element()) return FENLOW_NOT_FOUND;
        // The same text again is no change, so set_text and what follows from it are spared.
        if (n->chars() != text) n->set_text(text, n->view());
        return FENLOW_OK;
    };
    return call_node(lateness::allowed, set, &own(n), tool::wchars(text, length));
}

namespace {

template <class Made>
fenlow_result create(const char16_t* text, uint32_t length, fenlow_node** out) {
    // Unlike in FenlowNodeSetTextImp, empty text is refused here.
    if (!text || !length || !out) return FENLOW_BAD_PARAMETER;
    const tool::handle<node> made = new Made(tool::wchars(text, length));
    // This hold is the caller's and outlasts the handle above, which ends with the function. The
    // caller gives it back with FenlowNodeReleaseImp.
    tool::outside_holds::add(*made);
    *out = of_host(made.get());
    return FENLOW_OK;
}

}  // namespace

fenlow_result FenlowCreateTextNodeImp(const char16_t* text, uint32_t length, fenlow_node** out) {
    return create<html::text>(text, length, out);
}
fenlow_result FenlowCreateCommentNodeImp(const char16_t* text, uint32_t length, fenlow_node** out) {
    return create<html::comment>(text, length, out);
}

// ---- Changes

fenlow_result FenlowNodeInsertImp(fenlow_node* n, uint32_t where, fenlow_node* inserted) {
    // The places are numbered up to FENLOW_AS_FIRST_CHILD, so anything above it is unknown.
    if (!n || !inserted || where > FENLOW_AS_FIRST_CHILD) return FENLOW_BAD_PARAMETER;
    auto insert = [](node* n, uint32_t where, node* inserted) -> fenlow_result {
        if (inserted->is_attached()) return FENLOW_NULL_HANDLE;  // it stands somewhere already
        const bool is_beside = where == FENLOW_BEFORE_NODE || where == FENLOW_AFTER_NODE;
        // Beside n the parent is that of n; inside, n itself must be an element, and a text gives
        // null here.
        html::element* parent = is_beside ? n->parent() : n->as_element();
        if (!parent) return is_beside ? FENLOW_NO_VIEW : FENLOW_BAD_PARAMETER;
        // A node can't go into itself or into something below it, as the tree would become a ring.
        if (parent->is_descendant_of(*inserted, true) || !html::may_move(*inserted, *parent)) return FENLOW_FAILED;
        // With n at index 3, before gives 3 and after gives 4. As the first child it is 0, and as
        // the last it is the number of children.
        const int at = is_beside                        ? n->index() + (where == FENLOW_AFTER_NODE)
                       : where == FENLOW_AS_FIRST_CHILD ? 0
                                                        : parent->child_count();
        parent->insert_child(at, inserted, parent->view());
        return FENLOW_OK;
    };
    return call_node(lateness::allowed, insert, &own(n), where, &own(inserted));
}

fenlow_result FenlowNodeRemoveImp(fenlow_node* n, fenlow_bool for_good) {
    if (!n) return FENLOW_BAD_PARAMETER;
    auto remove = [](node* n, fenlow_bool for_good) -> fenlow_result {
        // Who takes it out to put it elsewhere needn't hold it: it is there until the page goes on.
        view* const v = n->view();
        // The empty task does nothing but own a handle, so the node lives until the view has dealt
        // with the task.
        if (!for_good && v) v->post([keep = tool::handle<node>(n)] {});
        // The view was read beforehand, while the node still stood in the tree, because remove
        // needs it.
        return n->remove(for_good, v), FENLOW_OK;
    };
    return call_node(lateness::allowed, remove, &own(n), for_good);
}

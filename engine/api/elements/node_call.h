// How functions reach the thread of the element or node that they are given.
#pragma once

#include "api/window_call.h"
#include "dom/document.h"
#include "dom/page_changes.h"
#include "foundation/outside_holds.h"
#include "foundation/thread_calls.h"
#include "view/view.h"

namespace api {

inline html::element& own(fenlow_element* e) { return *reinterpret_cast<html::element*>(e); }
inline html::node& own(fenlow_node* n) { return *reinterpret_cast<html::node*>(n); }
inline fenlow_element* of_host(html::element* e) { return reinterpret_cast<fenlow_element*>(e); }
inline fenlow_node* of_host(html::node* n) { return reinterpret_cast<fenlow_node*>(n); }

// The page of a frame counts as its child, also where that has a view of its own.
inline html::document* framed_page(const html::node& n) {
    const html::element* e = n.as_element();
    return e && !e->has_children() ? html::page_in(*e) : nullptr;
}
inline html::element* parent_of(const html::node& n) {
    return n.is_document() ? html::frame_of(*n.get_document()) : n.parent();
}

// The thread that the node lives on; null when it is this one, or has no loop any more: then whoever has the node may
// use it.
inline tool::handle<tool::async::thread_calls> other_thread(const html::node& n) {
    using tool::async::thread_calls;
    if (n.thread_number() == thread_calls::own_number()) return {};
    return thread_calls::of_thread(n.thread_number());
}
// Functions that only read a tree are for its own thread.
inline bool is_here(const html::node& n) { return !other_thread(n); }

// Does `work(node, arguments…)` on the thread of the node.
template <class Work, class Node, class... Arguments>
fenlow_result call_node(lateness late, const Work& work, Node* n, const Arguments&... arguments) {
    if (const tool::handle<tool::async::thread_calls> other = other_thread(*n))
        return call_thread_of(*other, late, work, n, arguments...).value_or(FENLOW_FAILED);
    const tool::handle<html::node> keep(n);
    return do_now(work, n, arguments...).value_or(FENLOW_FAILED);
}

// The same for elements that a view shows: `work(view, element, arguments…)`.
template <class Work, class... Arguments>
fenlow_result call_element(lateness late, const Work& work, fenlow_element* e, const Arguments&... arguments) {
    if (!e) return FENLOW_NULL_HANDLE;
    auto with_view = [](html::element* e, const Work& work, const Arguments&... arguments) -> fenlow_result {
        const tool::handle<html::view> v = e->view();
        if (!v) return FENLOW_NO_VIEW;
        html::current_view_scope scope(*v);
        return work(*v, *e, arguments...);
    };
    return call_node(late, with_view, &own(e), work, arguments...);
}
template <class Work, class... Arguments>
fenlow_result call_element(const Work& work, fenlow_element* e, const Arguments&... arguments) {
    return call_element(lateness::allowed, work, e, arguments...);
}

}  // namespace api

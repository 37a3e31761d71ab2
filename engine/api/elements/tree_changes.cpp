// Hosts make elements, move them and take them out. With a view, it is told of each change.
#include "api/elements/node_call.h"
#include "dom/fragment.h"
#include "dom/markup.h"
#include "view/page_rights.h"

#include <algorithm>
#include <vector>

using namespace api;
using html::element;
using html::node;
using html::view;

namespace {

// Makes, copies, moves, sorts and removes elements, and puts markup into them. New elements and
// clones go through hand_out, which adds them to outside_holds before the host gets the pointer,
// since the caller's own handle ends with the call. Changes to existing elements are lambdas
// without captures, run by call_node or call_element after the plain parameter checks; rules that
// depend on the tree are checked inside them, right before the change.
fenlow_result hand_out(const tool::handle<element>& made, fenlow_element** out) {
    if (!made) return FENLOW_FAILED;
    tool::outside_holds::add(*made);
    *out = of_host(made.get());
    return FENLOW_OK;
}

}  // namespace

fenlow_result FenlowCreateElementImp(const char* tag, const char16_t* text, fenlow_element** out) {
    if (!tag || !out) return FENLOW_BAD_PARAMETER;
    const int id = html::tag::id_of_name(tag);
    if (id < 0) return FENLOW_FAILED;
    const tool::handle<element> made = new element(id);
    if (text && *text) made->append_child(new html::text(text));
    return hand_out(made, out);
}

fenlow_result FenlowCloneElementImp(fenlow_element* e, fenlow_element** out) {
    if (!e) return FENLOW_NULL_HANDLE;
    if (!out) return FENLOW_BAD_PARAMETER;
    assert(is_here(own(e)));
    return hand_out(own(e).clone_element(true, true, true), out);
}

fenlow_result FenlowInsertElementImp(fenlow_element* e, fenlow_element* parent, uint32_t index) {
    if (!e || !parent) return FENLOW_NULL_HANDLE;
    auto insert = [](element* parent, element* e, uint32_t index) -> fenlow_result {
        if (!parent->can_hold(*e) || !html::may_move(*e, *parent)) return FENLOW_FAILED;
        // The index counts elements, and insert_child gets the position that the found element
        // reports. The limit keeps large values from turning negative: 0xFFFFFFFF becomes
        // 2147483647, not −1. Where no element has that index, the new one goes to the end.
        element* before = parent->element_at(int(std::min(index, uint32_t(INT32_MAX))));
        before ? parent->insert_child(before->index(), e, parent->view()) : parent->append_child(e, parent->view());
        return FENLOW_OK;
    };
    return call_node(lateness::allowed, insert, &own(parent), &own(e), index);
}

fenlow_result FenlowDetachElementImp(fenlow_element* e) {
    if (!e) return FENLOW_NULL_HANDLE;
    auto detach = [](element* e) -> fenlow_result { return e->remove(false, e->view()), FENLOW_OK; };
    return call_node(lateness::allowed, detach, &own(e));
}

fenlow_result FenlowDeleteElementImp(fenlow_element* e) {
    if (!e) return FENLOW_NULL_HANDLE;
    auto remove = [](element* e) -> fenlow_result {
        // Read before the removal, because unbind needs the view after the element has left the
        // tree.
        view* v = e->view();
        e->remove(true, v);
        if (v && e != v->root()) e->unbind(v);  // the page of a window stays until another one comes
        return FENLOW_OK;
    };
    return call_node(lateness::allowed, remove, &own(e));
}

fenlow_result FenlowSwapElementsImp(fenlow_element* a, fenlow_element* b) {
    if (!a || !b) return FENLOW_NULL_HANDLE;
    if (a == b) return FENLOW_BAD_PARAMETER;
    auto swap = [](element* a, element* b) -> fenlow_result {
        // Each element must be allowed under the other's parent; where there is no parent, there
        // is nothing to ask. swap_with runs only if both tests hold.
        const bool may_swap =
            (!a->parent() || html::may_move(*b, *a->parent())) && (!b->parent() || html::may_move(*a, *b->parent()));
        return may_swap && a->swap_with(*b, a->view()) ? FENLOW_OK : FENLOW_FAILED;
    };
    return call_node(lateness::allowed, swap, &own(a), &own(b));
}

// The elements in order; whatever stands between them stays at its place. A merge sort asks the same comparator the
// fewest times, and ends whatever it answers.
fenlow_result FenlowSortElementsImp(fenlow_element* e, uint32_t first, uint32_t end,
                                    fenlow_element_comparator comparator, void* parameter) {
    if (!e) return FENLOW_NULL_HANDLE;
    if (!comparator) return FENLOW_BAD_PARAMETER;
    auto sort = [](view& v, element& parent, uint32_t first, uint32_t end, fenlow_element_comparator compare,
                   void* parameter) -> fenlow_result {
        // A copy with handles of its own, so the nodes stay alive even if the comparator takes
        // them out of the parent.
        tool::array<tool::handle<node>> nodes(parent.children());
        std::vector<int> places;  // of the elements in the range
        uint32_t index = 0;
        for (int i = 0; i < nodes.size(); ++i) {
            // The first test sees the index before it grows, the second one after, so `end` itself
            // is left out: with first 1 and end 3, the elements 1 and 2 are taken. Other nodes
            // don't count.
            if (nodes[i]->is_element() && index++ >= first && index <= end) places.push_back(i);
        }
        std::vector<tool::handle<node>> sorted, merged(places.size());
        for (int place : places) sorted.push_back(nodes[place]);
        auto is_before = [&](const tool::handle<node>& a, const tool::handle<node>& b) {
            return compare(of_host(a->as_element()), of_host(b->as_element()), parameter) < 0;
        };
        // Merges neighbouring runs of 1, 2, 4 and so on. With five elements, the rounds give runs
        // of 2, 2, 1, then 4, 1, then 5; std::min cuts the last runs short, and one without a
        // partner is just copied. Equal elements keep their order, as std::merge prefers the first
        // run. After each round the swap makes its output the next input.
        for (size_t run = 1; run < sorted.size(); run *= 2) {
            for (size_t from = 0; from < sorted.size(); from += 2 * run) {
                const auto start = sorted.begin() + long(from);
                const auto middle = sorted.begin() + long(std::min(from + run, sorted.size()));
                const auto stop = sorted.begin() + long(std::min(from + 2 * run, sorted.size()));
                std::merge(start, middle, middle, stop, merged.begin() + long(from), is_before);
            }
            sorted.swap(merged);
        }
        if (parent.children().size() != size_t(nodes.size())) return FENLOW_FAILED;  // the comparator has changed them
        // Puts the sorted elements into the places that elements had: text, B, text, A has the
        // places 1 and 3, and becomes text, A, text, B.
        for (size_t i = 0; i < places.size(); ++i) nodes[places[i]] = sorted[i];
        return parent.arrange_children(nodes, &v) ? FENLOW_OK : FENLOW_FAILED;
    };
    return call_element(lateness::forbidden, sort, e, first, end, comparator, parameter);
}

fenlow_result FenlowSetElementHtmlImp(fenlow_element* e, const void* markup, uint32_t size, uint32_t where) {
    if (!markup || !size || where > FENLOW_AFTER_ELEMENT) return FENLOW_BAD_PARAMETER;
    auto set = [](view& v, element& e, tool::bytes markup, uint32_t where) -> fenlow_result {
        // The places from FENLOW_REPLACE_ELEMENT on lie in the parent, so an element without one
        // has none of them.
        if (where >= FENLOW_REPLACE_ELEMENT && !e.parent()) return FENLOW_FAILED;
        return v.set_element_html(e, markup, {}, html::markup_place(where)) ? FENLOW_OK : FENLOW_FAILED;
    };
    const fenlow_result result = call_element(set, e, tool::bytes(static_cast<const tool::byte*>(markup), size), where);
    return result == FENLOW_NO_VIEW ? FENLOW_NO_WINDOW : result;
}

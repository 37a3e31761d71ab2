/*
 * Keeps the links between a component's element and the two empty texts around what it shows. The
 * element leads to the beginning, and the beginning to both the element and the end. place_of()
 * sets all of them at once, and the other functions find their way by them.
 */
#include "script/components/component_places.h"

#include "script/dom/kept_values.h"
#include "script/dom/wrapper_cache.h"

namespace qjs {

namespace {

tool::handle<html::node> kept_node(const xcontext& c, const html::node& n, symbol key) {
    return find_native<html::node>(native_in(kept_with(c, n, key).get()));
}

bool may_be_mark(const html::node& n) { return n.is_text() && n.chars().is_empty(); }

}  // namespace

shown_component without_element(const xcontext& c, rendering&& result, const virtual_node& as_called,
                                const render_frame& frame) {
    shown_component shown{nullptr, {}, std::move(result.list), result.has_thrown};
    // With signals or a list it must be found again later, so the element gets the component and a
    // place.
    if (!result.element || (frame.signals.empty() && shown.list.is_empty())) return shown;
    set_component(c, *result.element, as_called, frame);
    shown.place = place_of(c, *result.element);
    return shown;
}

bool has_place(const xcontext& c, const html::element& e) { return bool(kept_node(c, e, symbol::place)); }

component_place place_of(const xcontext& c, html::element& e) {
    component_place place{kept_node(c, e, symbol::place), {}};
    if (place) {
        place.end = kept_node(c, *place.begin, symbol::end);
        return place;
    }
    place = {new html::text, new html::text};
    // The end holds true where the beginning holds a node, and by that ends_place() tells them
    // apart.
    keep_with(c, *place.end, symbol::end, hvalue(JS_TRUE));
    keep_with(c, *place.begin, symbol::end, hvalue(wrap_node(c, place.end.get())));
    keep_with(c, *place.begin, symbol::place, hvalue(wrap_node(c, &e)));
    keep_with(c, e, symbol::place, hvalue(wrap_node(c, place.begin.get())));
    return place;
}

html::element* component_placed_at(const xcontext& c, const html::node& n) {
    const tool::handle<html::node> found = may_be_mark(n) ? kept_node(c, n, symbol::place) : nullptr;
    return found ? found->as_element() : nullptr;
}

bool ends_place(const xcontext& c, const html::node& n) {
    return may_be_mark(n) && JS_IsBool(kept_with(c, n, symbol::end).get());
}

node_list nodes_at(const component_place& place) {
    node_list all;
    if (!place || !place.begin->is_attached()) return all;
    // If the end no longer follows, this runs on to the last sibling, and all but the beginning is
    // dropped again.
    for (html::node* n = place.begin.get(); n; n = n == place.end ? nullptr : n->next_sibling()) all.push(n);
    if (all.back() != place.end) all.resize(1);  // a script has taken that away
    return all;
}

}  // namespace qjs

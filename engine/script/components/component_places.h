// Where components stand that give no element of their own, but nothing, or several nodes: between two empty texts. So
// they can render again when a signal that they have read changes. Each keeps the element that it has had, or may have.
#pragma once

#include "script/components/component_rendering.h"
#include "script/components/element_building.h"

namespace qjs {

struct component_place {
    tool::handle<html::node> begin, end;
    explicit operator bool() const { return bool(begin); }
};

// What a component has come to: its element, or the nodes of the list, which stand at the place if there is one.
struct shown_component {
    tool::handle<html::element> element;
    component_place place;
    hvalue list;
    bool has_thrown = false;
};
// components/element_building.cpp. The nodes of a list are yet to be made, in the same frame.
shown_component build_component(const xcontext&, const virtual_node&, html::element* container, render_frame&);
// Of a rendering that has no node. One that shows nothing, and has read no signals, needs no place.
shown_component without_element(const xcontext&, rendering&&, const virtual_node& as_called, const render_frame&);

bool has_place(const xcontext&, const html::element& of_component);
// The same each time; made for the first.
component_place place_of(const xcontext&, html::element& of_component);
// Whose place begins there; null for any other node.
html::element* component_placed_at(const xcontext&, const html::node&);
bool ends_place(const xcontext&, const html::node&);
// From its beginning to its end; none while it stands nowhere.
node_list nodes_at(const component_place&);

}  // namespace qjs

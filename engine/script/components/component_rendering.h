// Components: functions and classes as the tags of virtual nodes.
#pragma once

#include "dom/element.h"
#include "script/components/render_frame.h"
#include "script/components/virtual_nodes.h"

namespace qjs {

// What a virtual node comes to once its components have rendered: a node with a tag of markup, or a list of content,
// or nothing.
struct rendering {
    virtual_node node;
    hvalue list;                          // an array; only without a node
    tool::handle<html::element> element;  // of a component: to become what the node says, or to wait for one
    bool has_thrown = false;              // and was reported
};

// The existing element, or the one that a new component gets, keeps its component when that is the same one.
rendering render(const xcontext&, const virtual_node&, html::element* existing, html::element* parent);

// What the element was made of, for the next time that it renders; nothing for other elements.
virtual_node component_of(const xcontext&, html::element&);
// Only the function or class of that.
hvalue factory_of(const xcontext&, const html::element&);
// Notes it, the data of the frame in which that has happened, and has the signals that were read tell of their changes.
void set_component(const xcontext&, html::element&, const virtual_node& as_called, const render_frame&);

// Those who call a component may give its element some attributes: a copy with these, or the node itself.
virtual_node with_attributes_of_call(const xcontext&, const virtual_node&, JSValueConst attributes_of_call);

}  // namespace qjs

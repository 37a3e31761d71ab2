// From virtual nodes to nodes of the page.
#pragma once

#include "dom/element.h"
#include "script/components/virtual_nodes.h"

namespace qjs {

using node_list = tool::array<tool::handle<html::node>>;

// Nodes for content of any kind: virtual nodes, texts, nodes that are there already, and lists of all of them. The
// caller puts them into the container. Throws what attributes and handlers throw.
void build(const xcontext&, JSValueConst content, html::element* container, node_list& out, int depth = 0);

// Whether there is a virtual node in it, on any level.
bool has_virtual_nodes(const xcontext&, JSValueConst content, int depth = 0);

// Attributes, states, style and handlers as the node names them. Attributes that it doesn't name go; handlers stay.
void apply_attributes(const xcontext&, html::element&, const virtual_node&);

}  // namespace qjs

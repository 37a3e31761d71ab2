// Steps through a tree, node by node.
#pragma once

#include "dom/node.h"

namespace html {

// The node that comes next below the root: first what the node holds, unless that is to be passed by. Backwards, last
// children come first, but each node still before what it holds. Null at the end.
node* next_node(node&, const node& root, bool forwards = true, bool enters = true);

}  // namespace html

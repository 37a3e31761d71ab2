/*
 * Finds the neighbour without a stack: it climbs parents until one has a sibling.
 */
#include "dom/tree_order.h"

#include "dom/element.h"

namespace html {

node* next_node(node& from, const node& root, bool forwards, bool enters) {
    const auto inside = from.children();
    if (enters && !inside.is_empty()) return (forwards ? inside.front() : inside.back()).get();
    // The root is tested before its siblings, so the walk stays below it.
    for (node* at = &from; at && at != &root; at = at->is_attached() ? at->parent() : nullptr) {
        if (node* next = forwards ? at->next_sibling() : at->prev_sibling()) return next;
    }
    return nullptr;
}

}  // namespace html

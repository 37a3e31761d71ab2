/*
 * Steps without recursion or a stack: down to a child, else to a sibling, else to the nearest
 * ancestor's sibling, never above the root.
 */
#include "dom/element_walker.h"

namespace html {

element* element_walker::next() {
    auto first_in = [this](const element& e) { return forwards_ ? e.first_element() : e.last_element(); };
    element* to = !current_ ? first_in(root_) : enters_ ? first_in(*current_) : nullptr;
    for (const element* at = current_.get(); !to && at && at != &root_; at = at->parent())
        to = forwards_ ? at->next_element() : at->prev_element();
    enters_ = true;
    current_ = to;
    return to;
}

}  // namespace html

// All that takes its style from an element: its children, what rules generate for it, and the blocks that layout makes
// around its loose text, which are no children of anybody.
#pragma once

#include "dom/element_extras.h"
#include "layout/layout_flow.h"

namespace html {

// Visits may change any of the lists.
template <class Visit>
void each_generated(element& e, Visit&& visit) {
    const tool::handle<css_content> made = e.generated();
    if (!made) return;
    for (const tool::handle<element>* part : {&made->before, &made->after, &made->marker, &made->shade}) {
        if (const tool::handle<element> generated = *part) visit(*generated);
    }
}

template <class Visit>
void each_heir(element& e, Visit&& visit) {
    for (int i = 0; i < e.child_count(); ++i) {
        const tool::handle<node> child = e.children()[size_t(i)];
        element* below = child->as_element();
        if (below && below->parent() == &e) visit(*below);  // the blocks of layout list the children of another one
    }
    each_generated(e, visit);
    for (int i = 0; i < layout::lasting_items(e).size(); ++i) {
        const tool::handle<element> item = layout::lasting_items(e)[i];
        if (item && !item->parent() && !item->pseudo_kind()) visit(*item);
    }
}

}  // namespace html

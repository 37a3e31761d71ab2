// Values that may be lists, as scripts give them to controls.
#pragma once

#include "foundation/value.h"

namespace html::behavior {

// Those of an array, also of one that belongs to a script, whose items() it can't show. Anything else is one item,
// itself; what is undefined is none.
template <class Visit>
void each_item(const tool::value& list, Visit&& visit) {
    if (list.is_array())
        list.for_each([&](const tool::value&, const tool::value& item) { return visit(item), true; });
    else if (list.is_defined())
        visit(list);
}

}  // namespace html::behavior

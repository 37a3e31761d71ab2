// Where in its content each child of an element stands. So the others are found again when one of them appears or goes.
#pragma once

#include "dom/element.h"
#include "script/script_calls.h"

#include <vector>

namespace qjs {

// Of the content of an element, or of what a component without an element has rendered: there its beginning has them.
struct content_places {
    std::vector<uint32_t> of_children;
    uint32_t count = 0;  // of all pieces, with those that show nothing

    // Mostly each piece is a child. Then nobody needs to note it.
    bool are_plain() const;
};

content_places places_in(const xcontext&, const html::node& owner, int children);
void note_places(const xcontext&, html::node& owner, content_places);

}  // namespace qjs

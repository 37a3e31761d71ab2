// Range: two places in the page, for scripts.
#pragma once

#include "dom/bookmark.h"
#include "script/binding/class_table.h"

#include <algorithm>

namespace qjs {

// A snapshot: it doesn't follow what becomes of the tree, but its nodes live as long.
class range final : public tool::resource_x<range> {
public:
    range() = default;
    range(html::bookmark start, html::bookmark end) : start(std::move(start)), end(std::move(end)) {}
    ~range() override;

    html::bookmark start, end;  // in whichever order
};

extern const script_class range_class;

// Before the child or character of that number, as scripts name places.
inline html::bookmark place_in(html::node* n, int offset) { return {n, std::max(offset, 0)}; }
// Where a caret can stand, if the place is in a tree.
html::bookmark nearest_place(html::bookmark);

}  // namespace qjs

// A position in the tree: before or after a character of a text, or a child of an element.
#pragma once

#include "foundation/resource.h"
#include "graphics/geometry.h"

namespace html {

class node;

struct bookmark {
    bookmark() = default;
    bookmark(const html::node* n, int pos, bool after = false);
    bookmark(const bookmark&);
    bookmark(bookmark&&) noexcept;
    bookmark& operator=(bookmark) noexcept;
    ~bookmark();

    bool is_valid() const;
    // The place between characters, whichever side names it.
    int linear() const { return gool::or_zero(pos) + after; }
    friend bool operator==(const bookmark&, const bookmark&);
    // In document order; see dom/bookmark.cpp.
    static int compare(const bookmark& a, const bookmark& b);

    tool::handle<html::node> node;
    int pos = gool::unset_int;
    bool after = false;
};

}  // namespace html

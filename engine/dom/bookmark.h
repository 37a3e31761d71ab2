// A position in the tree: before or after a character of a text, or a child of an element.
#pragma once

#include "foundation/array.h"
#include "foundation/resource.h"
#include "graphics/geometry.h"

namespace html {

class element;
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
    // In document order: a place inside a child lies between those before and after the child. Of the two names of one
    // place, the one that says "after" comes first.
    static int compare(const bookmark& a, const bookmark& b);
    bool is_between(const bookmark& a, const bookmark& b) const;  // from the first of the two to before the other

    // The same place, named by what follows it.
    bookmark normalized() const;
    bool is_inside(const element&) const;  // or at its edge
    bool is_at_element_end() const;

    // The way here from an ancestor, or from the top: twice the index of each child passed, then of the place in the
    // last node, and 1 more when it is behind. Empty when invalid.
    tool::array<int> path(const element* ancestor = nullptr) const;
    // Where the tree has changed, the place before the last node that is still there.
    static bookmark from_path(tool::slice<int>, element& ancestor);

    tool::handle<html::node> node;
    int pos = gool::unset_int;
    bool after = false;
};

}  // namespace html

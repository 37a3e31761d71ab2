// Lines that wrap, for the flows that fill rows or columns one after the other.
#pragma once

#include "layout/axis.h"

#include <vector>

namespace html {

// A row or a column: a range of the items.
struct wrap_line {
    int first = 0, last = -1;
    int y = 0, height = 0;  // of a row
    int min_height = 0, weight = 0;
    int baseline = gool::unset_int;
};

// What a wrapping flow remembers of its last pass.
struct wrap_lines final : tool::resource_x<wrap_lines> {
    static wrap_lines& of(const element&);

    std::vector<wrap_line> lines;
    int item_min_width = 0, item_max_width = 0;  // of the widest item, with its insets
    int laid_out_height = gool::unset_int;       // that the columns are made for

    int longest() const;
};

namespace layout {

element* item_in_line(const element& wrap, int line, int n);
tool::array<element*> items_in_line(const element& wrap, int line);
tool::array<element*> items_across_lines(const element& wrap, int n);  // the n-th of every line that has so many
// What margin boxes take together; false without any.
bool find_extent(const tool::array<element*>& items, axis, int& from, int& to);

// "clear" sends a box to a new line: the left side before it, the right side what follows it.
bool begins_line(const element& item, const element* before);
int flex_weight_in_line(const element& wrap, const element& item, const size_v& size);
// Positioned items wait for their container where they would stand.
void leave_positioned(view&, element& item, gool::size room, gool::point corner);

}  // namespace layout
}  // namespace html

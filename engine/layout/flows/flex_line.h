// "display: flex": how the boxes of one line share its length, and what is left of it.
#pragma once

#include "dom/element.h"
#include "layout/axis.h"

#include <span>
#include <vector>

namespace html::layout {

struct flex_box {
    int basis = 0;  // where the sharing begins
    int least = 0, most = INT32_MAX;
    double grow = 0, shrink = 1;
    int size = 0;
    bool is_final = false;

    int wanted() const { return std::max(least, std::min(basis, most)); }
};

// A box in a row; percentages refer to the row's room.
flex_box get_flexible_width(view&, element& box, int room);
flex_box get_flexible_height(view&, element& box, gool::size room);  // in a column that has no height yet: 0
// Everybody gets a size: those that may grow share what is left, or those that may shrink what is missing.
void share_line(std::span<flex_box>, int room);

// The same for all boxes of a row, whose insets are known; what stands between them takes its part of the room.
std::vector<flex_box> share_row(view&, element& container, const tool::array<element*>& boxes, int room);

// By the direction of the text, unless a flexible row is reversed.
bool is_from_right(const element& row);
bool is_flexible_column(const element& container);

// Where "justify-content" puts what the boxes leave.
struct line_gaps {
    int before = 0, between = 0;
};
line_gaps justify_line(const element& container, int left_over, int box_count);

}  // namespace html::layout

// "display: flex": how the boxes of one line share its length, and what is left of it.
#pragma once

#include "dom/element.h"
#include "layout/axis.h"
#include "layout/box_fitting.h"

#include <cmath>
#include <span>
#include <vector>

namespace html::layout {

struct flex_box {
    double basis = 0;  // where the sharing begins
    double least = 0, most = INT32_MAX;
    int insets = 0;  // within the basis; they don't shrink
    double grow = 0, shrink = 1;
    double share = 0;
    int size = 0;  // rounded so that the line is filled to the pixel
    bool is_final = false;

    double wanted() const { return std::max(least, std::min(basis, most)); }
};

// A box in a row; percentages refer to the row's room.
// Pictures are neither stretched nor made smaller unless somebody says so.
bool is_picture(const element&);
flex_box get_flexible_width(view&, element& box, int room);
// What the box takes of a row that is as wide as it likes.
double get_free_width(view&, element& box, const flex_box&);
flex_box get_flexible_height(view&, element& box, gool::size room);  // in a column that has no height yet: 0
// Whether the width is a percentage of the row's: such a width is rounded, by half a pixel at most.
bool is_part_of_row(const element& box);
// Everybody gets a size: those that may grow share what is left, or those that may shrink what is missing.
void share_line(std::span<flex_box>, int room);

// The same for all boxes of a row, whose insets are known; what stands between them takes its part of the room.
std::vector<flex_box> share_row(view&, element& container, const tool::array<element*>& boxes, int room);
// And of a column. Percentages refer to the size that its container has for its content, with a height of 0 while that
// depends on the boxes.
std::vector<flex_box> share_column(view&, element& container, const tool::array<element*>& boxes, gool::size base,
                                   int room);

// Places a box in the height of its row: it fills it, unless its style says more. Grids do the same with their cells.
void fit_into_row(view&, element& box, slot room, int alignment, int row_baseline = gool::unset_int);
// The same across; "justify-self" of a cell is "align-self" of a box in a column.
void fit_into_column(view&, element& box, slot room, int alignment, int percentage_base = 0);
int get_alignment_in_column(const element& container, const element& box);
// How far from the start of its row, column or cell a box stands that is smaller than it.
int align_in_row(const element& container, int alignment, int free);
int align_in_column(const element& container, int alignment, int free);

// By the direction of the text, unless a flexible row is reversed.
bool is_from_right(const element& row);
// What doesn't fit into it lies above.
bool is_from_bottom(const element& column);
bool is_flexible_column(const element& container);
// Whether a box without a height of its own is as high as its flexible row.
bool fills_its_row(const element& container, const element& box);

// Where "justify-content" puts what the boxes leave.
struct line_gaps {
    double before = 0, between = 0;
    // How far the n-th box is moved.
    int offset(int n) const { return int(std::floor(before + between * n + 0.5)); }
};
line_gaps justify_line(const element& container, int left_over, int box_count);
// The same for rows or columns, where "justify-content" or "align-content" has it stand between or around them.
line_gaps spread_lines(const element& container, axis, double left_over, int line_count);
// Rows or columns of flexible boxes, which come with their sizes, across their container: by "align-content", and from
// its other side where they are reversed. What is left is theirs, unless the style says more.
void place_lines(const element& container, axis across, int room, int gap, std::vector<slot>& lines);

}  // namespace html::layout

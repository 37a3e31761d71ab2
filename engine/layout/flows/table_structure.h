// The grid of a table: the columns that all its row groups share, and the rows and cells of each group.
#pragma once

#include "dom/element.h"
#include "graphics/geometry.h"
#include "layout/item_stretches.h"
#include "style/length.h"

#include <span>
#include <vector>

namespace html {

enum class column_cells { none, hidden, shown };

struct table_column {
    int min_width = 0, max_width = 0;  // what the cells need, and what they would like
    int weight = 0;                    // thousandths of a spring; a percentage counts ten for each
    int width = 0, x = 0;
    int share = 0;              // of the table, in thousandths of a percent
    int declared = 0;           // the widest width that its cells, or it itself, have been given
    bool has_width = false;     // in pixels: others grow before it
    bool is_collapsed = false;  // takes no room, and its cells aren't seen
    // Of those that stand in it alone: the most that is seen.
    column_cells cells = column_cells::none;
};

// A cell and the area that it covers. Spans end with the rows and columns that cells begin in.
struct table_cell_ref {
    tool::handle<element> cell;
    int first_column = 0, last_column = 0;
    int first_row = 0, last_row = 0;
    gool::insets borders;  // what lies in it of the lines that it shares, where borders are collapsed

    int columns() const { return last_column - first_column + 1; }
    int rows() const { return last_row - first_row + 1; }
};

// What a row has found out about its cells. It keeps that while nothing in it changes.
struct table_row_cells final : tool::resource_x<table_row_cells> {
    std::vector<table_cell_ref> list;  // from the first column on
    bool is_plain = true;              // they cover a column each, and no other row
    int weight = 0;                    // of the most flexible one
    int share = 0;                     // of the table's height, as columns have one of its width
    bool has_height = false;           // in pixels
    int baseline = 0;                  // of those that are aligned by their text

    static tool::handle<table_row_cells> of(const element& row);
};

struct table_row {
    tool::handle<html::element> element;
    tool::handle<table_row_cells> cells;  // null for another box among the rows
    int min_height = 0, max_height = 0;
    int weight = 0;  // its own, or that of the first row in a fixed table
    int height = 0, y = 0;
};

// What a stretch of rows asks of its table.
struct row_needs final : tool::resource_x<row_needs> {
    int column_count = 0;
    std::vector<table_column> columns;
    bool has_springs = false;  // among their widths
    int shown = 0, min_height = 0, max_height = 0;
    bool is_first = false;  // no row is shown above them

    static row_needs& of(item_stretch&);
};

// Belongs to a row group, and is made anew with its widths. That of a long group keeps the rows that haven't changed,
// while each cell has one place.
struct table_grid final : tool::resource_x<table_grid> {
    std::vector<table_row> rows;             // the items of the group
    tool::handle<item_stretches> stretches;  // null where all rows have to be looked at together
    bool is_kept = false;
    int column_count = 0;  // that cells begin in
    bool has_row_spans = false, has_column_spans = false;

    static std::span<table_cell_ref> cells_of(const table_row& r) {
        return r.cells ? std::span(r.cells->list) : std::span<table_cell_ref>();
    }
    void replace_rows(int from, int to, int count);  // by some that aren't known yet
    int widest_row() const;                          // with all that its cells span
    void cut_column_spans(int column_count);
    element* cell_at(int row, int column) const;  // that begins there
    static table_grid* of(const element& row_group);
    // Null unless the row's item index is its place there, and the table has its columns.
    static table_grid* around(const element& row);
};

// Belongs to the table.
struct table_columns final : tool::resource_x<table_columns> {
    std::vector<table_column> columns;
    std::vector<std::pair<int, int>> places;  // of the columns in the last pass: x and width
    bool has_springs = false;                 // among the widths of the cells
    int group_insets = 0;                     // the most that a row group has beside its columns
    gool::insets outer_borders;               // what lies outside of the cells, where borders are collapsed
    bool has_collapsed_lines = false;

    static int gap_count(std::span<const table_column>);  // between those that take room
    static table_columns* of(const element& table);
};

namespace layout {

// What a table lays out, in order: feet come last, and rows without a group get one.
tool::array<tool::handle<node>> arrange_table_parts(view&, element& table, const tool::array<tool::handle<node>>&);
tool::handle<table_grid> build_table_grid(view&, element& row_group);

bool is_table_part(const element&);  // a row, or a group of them
bool table_row_is_skipped(view&, const element* row);
bool has_collapsed_borders(const element& table_part);
// "table-layout: fixed", where the table has a width.
bool has_fixed_columns(const element& table);
// Of a table or a cell that shares its borders with others: its part of them. Null for any other box.
const gool::insets* find_shared_borders(const element&);
int table_column_spacing(view&, element& table);
int table_row_spacing(view&, element& table);
int table_weight_of(const size_v&);
// A percentage of the table, in thousandths.
inline int share_of(const size_v& width) { return width.is_percent() ? std::max(0, int(width.value())) : 0; }

struct table_need {
    int least, most, weight;
};
// At the width that the cell has.
table_need get_cell_height(view&, element& cell);
// Of a row or a group whose cells don't stand where they stood.
void forget_heights(element&);
// What a cell asks of its columns.
void forget_widths(element& cell);

// Gives what a spanning cell needs beyond its columns or rows to them, in proportion to what they have.
template <auto Least, auto Most, class Track>
void widen_spanned(std::span<Track> tracks, const table_need& need) {
    auto give = [&](int Track::* to, int64_t missing, auto&& size_of) {
        int64_t all = 0;
        for (const Track& t : tracks) missing -= t.*to, all += std::max(1, size_of(t));
        for (Track& t : tracks) {
            if (missing <= 0) return;
            const int own = std::max(1, size_of(t));
            const int64_t share = missing * own / all;
            t.*to += int(share);
            missing -= share, all -= own;
        }
    };
    auto most_of = [](const Track& t) { return t.*Most; };
    give(&Track::weight, need.weight, most_of);
    give(Least, need.least, [](const Track& t) { return t.*Least + t.*Most; });
    give(Most, need.most, most_of);
}

}  // namespace layout
}  // namespace html

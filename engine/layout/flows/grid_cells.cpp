// Which cells of a grid its children take: "left: 2#; top: 1#", "flow: row(label, input)", "flow: 'a a b' 'c c b'".
#include "dom/vocabulary.h"
#include "foundation/text_convert.h"
#include "layout/flow_members.h"
#include "layout/flows/constraint_grid.h"
#include "layout/flows/row_height.h"
#include "layout/layout_record.h"
#include "style/computed_style.h"
#include "view/view.h"

namespace html::layout {

using tool::value;

namespace {

using items = std::vector<tool::handle<element>>;

// ---- By numbers

constexpr int most_cells = 9999, no_number = -1;

// Style numbers count from one and tracks from zero, so 1 gives 0 and 9999 gives 9998. A fraction
// is cut off: 2.7 gives 1. Other units and numbers out of range give no_number.
int cell_number(const size_v& length) {
    const bool counts =
        length.unit() == length_unit::number && length.number() >= 1 && length.number() < most_cells + 1;
    return counts ? int(length.number()) - 1 : no_number;
}

// From and to, or one of them for both.
bool read_range(const size_v& start, const size_v& end, int& first, int& last) {
    const int from = cell_number(start), to = cell_number(end);
    // A single number serves as both ends: a start of 3 alone gives 2 and 2. With neither, first
    // stays no_number and the answer is false. It is false as well for 4 to 2, but first and last
    // are written by then, so callers must set both again.
    first = from == no_number ? to : from, last = to == no_number ? from : to;
    return first != no_number && last >= first;
}

// Children without numbers stand one under the other.
void place_by_numbers(const items& children, constraint_grid& grid) {
    for (const tool::handle<element>& child : children) {
        const style& s = child->used_style();
        grid_cell cell = {child};
        if (!read_range(s.left, s.right, cell.first_column, cell.last_column)) cell.first_column = cell.last_column = 0;
        // The next free row is counted from the rows made so far, including those that numbered
        // children asked for. After a child in row 5 alone, one without numbers takes index 5, the
        // sixth row.
        if (!read_range(s.top, s.bottom, cell.first_row, cell.last_row))
            cell.first_row = cell.last_row = grid.rows.count();
        grid.columns.ensure_count(cell.last_column + 1);
        grid.rows.ensure_count(cell.last_row + 1);
        grid.cells.push_back(std::move(cell));
    }
}

// ---- By a row that is repeated: each column says which elements it takes

std::vector<int> read_tags(const value& names) {
    std::vector<int> tags;
    for (const value& name : names.style_items()) {
        // Whatever is not a string is passed over, so a column may end up with an empty list,
        // which no child matches.
        if (name.is_string()) tags.push_back(tag::id_of_name(tool::utf8::from_wchars(name.get_chars())));
    }
    return tags;
}

// Fills the columns in turn with children whose tag the column due accepts. With row(label,
// input), the children label, input, label, p give: the first two side by side in row 0, the
// second label in row 1, and p across both columns in row 2.
void place_in_rows(const items& children, tool::slice<value> template_row, bool from_right, constraint_grid& grid) {
    std::vector<std::vector<int>> accepted;
    for (const value& names : template_row) accepted.push_back(read_tags(names));
    // Without arguments there is one column that accepts nothing, so that each child gets a row of
    // its own and the modulus of the scheme, count, is never zero.
    if (accepted.empty()) accepted.emplace_back();
    const int count = int(accepted.size());
    grid.columns.ensure_count(count);

    // Beginning with a full row makes the first child open row 0. From then on rows is the number
    // of rows begun, and rows - 1 the current one.
    int column = count, rows = 0;
    for (const tool::handle<element>& child : children) {
        // Only the column that is due is looked at: an input that comes where a label is expected
        // doesn't skip ahead, but is laid across the whole row.
        if (column >= count) ++rows, column = 0;
        const std::vector<int>& tags = accepted[size_t(column)];
        if (std::find(tags.begin(), tags.end(), child->tag) != tags.end()) {
            const int place = from_right ? count - 1 - column : column;
            grid.cells.push_back({child, place, place, rows - 1, rows - 1});
            ++column;
            continue;
        }
        // What fits nowhere has a row of its own.
        if (column > 0) ++rows;
        // If column is 0 here, the row has just been opened and is still empty, so it is used as
        // it is. Setting column to count afterwards closes it for the next child.
        grid.cells.push_back({child, 0, count - 1, rows - 1, rows - 1});
        column = count;
    }
    grid.rows.ensure_count(rows);
}

// ---- By a picture: equal names side by side are one cell

struct named_cell {
    value name;
    grid_cell cell;
};

// Turns the picture into rectangles without boxes yet. From 'a a b' 'c c b' come a in columns 0 to
// 1 of row 0, b in column 2 of rows 0 to 1, and c in columns 0 to 1 of row 1.
std::vector<named_cell> read_picture(tool::slice<value> rows, int& column_count) {
    std::vector<std::vector<value>> names;
    for (const value& row : rows) {
        names.emplace_back();
        // A value of another kind still leaves an empty row behind, so that the rows below it keep
        // their numbers.
        if (!row.is_array() && !row.is_number() && !row.is_string()) continue;
        for (const value& name : row.style_items()) names.back().push_back(name);
        column_count = std::max(column_count, int(names.back().size()));
    }
    // Short rows are filled up with undefined values, which the scan below passes over. It can
    // then index each row up to the same width.
    for (std::vector<value>& row : names) row.resize(size_t(column_count));

    std::vector<named_cell> cells;
    for (size_t y = 0; y < names.size(); ++y) {
        for (size_t x = 0; x < names[y].size(); ++x) {
            // This has to be a copy, because the fill below clears the very place it is read from.
            const value name = names[y][x];
            if (!name.is_defined()) continue;
            size_t right = x + 1, bottom = y + 1;
            while (right < names[y].size() && names[y][right] == name) ++right;
            while (bottom < names.size() && names[bottom][x] == name) ++bottom;
            // Clearing the whole block keeps the scan from starting another cell at a place that
            // is already taken.
            for (size_t row = y; row < bottom; ++row)
                std::fill(names[row].begin() + std::ptrdiff_t(x), names[row].begin() + std::ptrdiff_t(right), value());
            cells.push_back({name, {nullptr, int(x), int(right) - 1, int(y), int(bottom) - 1}});
        }
    }
    return cells;
}

// A child's "float" names its cell; others go by their place among their siblings.
void place_in_picture(const items& children, tool::slice<value> picture, bool from_right, constraint_grid& grid) {
    int column_count = 0, row_count = int(picture.length());
    std::vector<named_cell> cells = read_picture(picture, column_count);
    std::vector<grid_cell> others;
    for (const tool::handle<element>& child : children) {
        const value& wanted = child->used_style().float_;
        // Loose text is nobody's child, and has no number.
        const value name = wanted.is_string() ? wanted : value(child->parent() ? child->get_element_index() + 1 : 0);
        // The first cell of that name is taken, in reading order. Strings match only strings and
        // numbers only numbers, so a child named "1" doesn't get the cell of number 1.
        auto cell = std::find_if(cells.begin(), cells.end(), [&](const named_cell& c) {
            return name.is_string() ? c.name.is_string() && c.name == name
                                    : c.name.is_number() && c.name.get_int() == name.get_int();
        });
        if (cell != cells.end()) {
            cell->cell.box = child;
            continue;
        }
        // A child without a cell gets a full row below the picture. An empty picture has no
        // columns, hence the lower bound of 0 here and the one column ensured at the end.
        others.push_back({child, 0, std::max(0, column_count - 1), row_count, row_count});
        ++row_count;
    }
    for (named_cell& c : cells) {
        // Names that no child claimed give no cell, yet their tracks are still counted in
        // column_count and row_count.
        if (!c.cell.box) continue;
        if (from_right) {
            // The old first column is kept because it is overwritten before it is used. In three
            // columns, 0 to 1 becomes 1 to 2. The other children span all columns and need no
            // mirroring.
            const int first = c.cell.first_column, last = column_count - 1;
            c.cell.first_column = last - c.cell.last_column, c.cell.last_column = last - first;
        }
        grid.cells.push_back(std::move(c.cell));
    }
    grid.cells.insert(grid.cells.end(), others.begin(), others.end());
    grid.columns.ensure_count(others.empty() ? column_count : std::max(1, column_count));
    grid.rows.ensure_count(row_count);
}

}  // namespace

void collect_grid_cells(view& v, const element& container, constraint_grid& grid) {
    items children;
    for (const tool::handle<element>& item : container.layout().items) {
        if (takes_room(v, *item)) children.push_back(item);
    }
    const style& s = container.used_style();
    const tool::function_value* flow = s.flow_object.get_function();
    std::vector<value> params;
    // The slice below points into this vector, so it must live until the children are placed.
    for (int i = 0; flow && i < int(flow->params.size()); ++i) params.push_back(flow->param(i));
    const tool::slice<value> arguments(params.data(), params.size());
    // Without a flow function this is false even in text from right to left. Any function other
    // than row and grid falls through to the numbers.
    const bool from_right = grid.from_right = flow && s.direction == direction::rtl;
    if (flow && flow->name == u"row")
        place_in_rows(children, arguments, from_right, grid);
    else if (flow && flow->name == u"grid")
        place_in_picture(children, arguments, from_right, grid);
    else
        place_by_numbers(children, grid);
}

}  // namespace html::layout

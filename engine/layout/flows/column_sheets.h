// Columns of text. What stands in them is laid out as one long sheet, as wide as a column, and shown cut into pieces
// side by side. Boxes that span all columns stand between one sheet and the next.
#pragma once

#include "dom/element.h"
#include "layout/flows/column_cuts.h"

namespace html {

struct column_style {
    int count = 1, width = 0, gap = 0;
};

// A piece of a sheet, and where its upper left corner stands in the container's content.
struct sheet_piece {
    layout::stretch part;
    gool::point at;
    int height;  // of the columns beside it
};

// Of paper, on which columns end before the next ones begin: what is left of the first sheet, and the others.
struct paper_room {
    int first = 0, further = 0;  // 0 where all of them fit on one, and on screens
    int below(int y) const { return y < first ? first - y : further - (y - first) % further; }
    bool operator==(const paper_room&) const = default;
};

// What the flow remembers of its last pass, by item; there are no pieces of what spans the columns.
struct column_sheets final : tool::resource_x<column_sheets> {
    struct sheet {
        std::vector<sheet_piece> pieces;
    };
    static column_sheets* of(const element& container);  // null where there are no columns
    // Of that item of the container, which is the piece that shows this height of it.
    const sheet_piece* piece_at(const element& item, int y) const;

    std::vector<sheet> sheets;
    column_style columns;
    int room_height = 0;  // that they were cut for
    paper_room paper;
};

namespace layout {

// Wraps everything but what spans the columns.
tool::array<tool::handle<node>> make_column_sheets(view&, element& container, const tool::array<tool::handle<node>>&);
bool is_column_sheet(const element&);
// Where something in an element spans the columns, it has no box. What stands above and below that is in parts, which
// look like the element. Null for all others.
element* find_columns_around(const element&);
// Whose sheets may begin or end with something in the element.
element* find_columns_above(const element&);

// From the sheet to its pieces, and back; in the container's coordinates, scrolled as its content is.
gool::point place_in_columns(const element& container, const element& sheet, gool::point);
gool::point place_on_sheet(const element& container, const element& sheet, gool::point);

}  // namespace layout
}  // namespace html

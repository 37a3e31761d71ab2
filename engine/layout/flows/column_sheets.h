// Columns of text. What stands in them is laid out as one long sheet, as wide as a column, and shown cut into pieces
// side by side. Boxes that span all columns stand between one sheet and the next.
#pragma once

#include "dom/element.h"
#include "layout/flows/column_cuts.h"
#include "layout/layout_record.h"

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
    // Calls it with the part of the item that each piece shows, and with how far that is moved in the container's content.
    template <class Visit>
    void each_piece(const element& item, Visit&&) const;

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
gool::rect place_in_columns(const element& container, const element& sheet, const gool::rect&);  // may lie in several
gool::point place_on_sheet(const element& container, const element& sheet, gool::point);

}  // namespace layout

template <class Visit>
void column_sheets::each_piece(const element& item, Visit&& visit) const {
    const size_t index = size_t(item.layout().item_index);
    if (index >= sheets.size()) return;
    constexpr int far = 1 << 20;
    const std::vector<sheet_piece>& pieces = sheets[index].pieces;
    for (const sheet_piece& piece : pieces) {
        // What reaches above the first column, or below the last one, is seen.
        const int top = &piece == &pieces.front() ? -far : piece.part.top;
        const int bottom = &piece == &pieces.back() ? far : piece.part.bottom;
        visit(gool::rect{-far, top, far, bottom}, piece.at - gool::point{0, piece.part.top});
    }
}

}  // namespace html

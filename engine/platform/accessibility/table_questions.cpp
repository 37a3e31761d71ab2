// Tables and their cells: readers say in which row and column people are, and what heads those.
#include "platform/accessibility/page_objects.h"
#include "view/accessibility/table_places.h"

#include <algorithm>

namespace atk {

namespace {

using namespace html::accessibility;
using place = page_object::place;

// page_object::of only lends its object, so a reference is added for callers who will release what
// they get. No element gives null.
AtkObject* held(html::element* e) {
    return e ? static_cast<AtkObject*>(functions().g_object_ref(page_object::of(*e))) : nullptr;
}

// ---- Tables. What readers call an index counts the cells by rows.

gool::size size_of(AtkTable* o) {
    const place at = page_object::of(o).now();
    return at ? table_size(*at.e) : gool::size();
}

AtkObject* ref_cell(AtkTable* o, int row, int column) {
    const place at = page_object::of(o).now();
    return held(at ? cell_at(*at.e, row, column) : nullptr);
}

// Headers are looked up from the cell at the far end of the row or column. In a table of 4 rows
// and 3 columns, column 2 asks the cell in row 3, column 2, and row 1 asks the cell in row 1,
// column 2. If several headers apply, the first one stands for them.
template <header_of Which>
AtkObject* get_header(AtkTable* o, int number) {
    const place at = page_object::of(o).now();
    const gool::size size = size_of(o);
    constexpr bool is_column = Which == header_of::column;
    html::element* const last = !at         ? nullptr
                                : is_column ? cell_at(*at.e, size.height - 1, number)
                                            : cell_at(*at.e, number, size.width - 1);
    const auto headers = last ? headers_of(*at.view, *last, Which) : std::vector<html::element*>();
    // Lent without a reference, unlike the result of ref_cell: in ATK the caller does not own a
    // header.
    return headers.empty() ? nullptr : page_object::of(*headers.front());
}

void init_table(void* made, void*) {
    auto& i = *static_cast<AtkTableIface*>(made);
    i.get_n_rows = [](AtkTable* o) {
        const place at = page_object::of(o).now();
        return at ? row_count(*at.view, *at.e) : 0;
    };
    i.get_n_columns = [](AtkTable* o) { return size_of(o).width; };
    i.ref_at = ref_cell;
    // With three columns, row 2 and column 1 give 2 * 3 + 1 = 7, and the two calls below turn 7
    // back into 7 / 3 = 2 and 7 % 3 = 1. This holds while the table keeps its width, which is
    // measured anew for each call.
    i.get_index_at = [](AtkTable* o, int row, int column) { return row * size_of(o).width + column; };
    // A negative index is answered before dividing, because C++ rounds toward zero and -1 / 3
    // would name row 0. std::max keeps a table without columns from a division by zero.
    i.get_row_at_index = [](AtkTable* o, int index) { return index < 0 ? -1 : index / std::max(1, size_of(o).width); };
    i.get_column_at_index = [](AtkTable* o, int index) {
        return index < 0 ? -1 : index % std::max(1, size_of(o).width);
    };
    i.get_column_header = get_header<header_of::column>, i.get_row_header = get_header<header_of::row>;
}

// ---- Cells

cell_place place_of(AtkTableCell* o) {
    const place at = page_object::of(o).now();
    const auto found = at ? place_of_cell(*at.view, *at.e) : std::nullopt;
    // A cell that has left the page or lies in no table gets no table, position -1 and spans of 1,
    // so callers need no check of their own.
    return found ? *found : cell_place{nullptr, -1, -1, 1, 1};
}

template <header_of Which>
GPtrArray* get_headers(AtkTableCell* o) {
    // The array releases its members when it is freed, which is why held adds a reference for
    // each. A cell without headers gets an empty array, not null.
    GPtrArray* const all = functions().g_ptr_array_new_with_free_func(functions().g_object_unref);
    const place at = page_object::of(o).now();
    for (html::element* one : at ? headers_of(*at.view, *at.e, Which) : std::vector<html::element*>())
        functions().g_ptr_array_add(all, held(one));
    return all;
}

void init_cell(void* made, void*) {
    auto& i = *static_cast<AtkTableCellIface*>(made);
    i.get_position = [](AtkTableCell* o, int* row, int* column) -> gboolean {
        const cell_place at = place_of(o);
        *row = at.row, *column = at.column;
        return bool(at.table);
    };
    i.get_row_span = [](AtkTableCell* o) { return place_of(o).rows; };
    i.get_column_span = [](AtkTableCell* o) { return place_of(o).columns; };
    i.get_column_header_cells = get_headers<header_of::column>, i.get_row_header_cells = get_headers<header_of::row>;
    i.get_table = [](AtkTableCell* o) { return held(place_of(o).table); };
}

}  // namespace

void add_table_questions(GType type) {
    const GInterfaceInfo info{.interface_init = init_table};
    functions().g_type_add_interface_static(type, functions().atk_table_get_type(), &info);
}

void add_cell_questions(GType type) {
    const GInterfaceInfo info{.interface_init = init_cell};
    functions().g_type_add_interface_static(type, functions().atk_table_cell_get_type(), &info);
}

}  // namespace atk

#include "terminal_screen.h"

#include <algorithm>

namespace html::behavior {

bool terminal_screen::resize(int rows, int columns) {
    if (rows < 2 || columns < 2) return false;
    // The line with the cursor stays.
    if (cursor.row >= rows) {
        lines_.erase(lines_.begin(), lines_.begin() + (cursor.row - rows + 1));
        cursor.row = rows - 1;
    }
    const int before = this->rows();
    lines_.resize(size_t(rows));
    for (int row = before; row < rows; ++row) at(row).number = ++last_number_;
    for (line& l : lines_) l.cells.resize(size_t(columns)), l.has_changed = true;
    columns_ = columns;
    constexpr int tab_width = 8;
    tab_stops_.resize(size_t(columns));
    for (int i = 0; i < columns; ++i) tab_stops_[size_t(i)] = i % tab_width == 0 || i == columns - 1;
    move_to(cursor.row, cursor.column);
    return true;
}

void terminal_screen::reset() {
    look = {};
    cursor = {};
    save_cursor();
    clear_lines(0, rows());
}

void terminal_screen::move_to(int row, int column) {
    cursor = {std::clamp(row, 0, rows() - 1), std::clamp(column, 0, columns_ - 1)};
}

void terminal_screen::restore_cursor() {
    look = saved_.look;
    move_to(saved_.cursor.row, saved_.cursor.column);
}

// ---- Writing

void terminal_screen::write(char32_t c, int count) {
    for (; count > 0; --count) {
        line& l = at(cursor.row);
        l.cells[size_t(cursor.column)] = {c, look};
        l.has_changed = true;
        if (++cursor.column < columns_) continue;
        cursor.column = 0;
        line_feed();
    }
}

void terminal_screen::line_feed() {
    if (cursor.row + 1 < rows())
        ++cursor.row;
    else
        scroll_up(0, 1);
}

void terminal_screen::next_tab_stop() {
    while (cursor.column + 1 < columns_ && !tab_stops_[size_t(++cursor.column)]) {
    }
}

void terminal_screen::previous_tab_stop() {
    while (cursor.column > 0 && !tab_stops_[size_t(--cursor.column)]) {
    }
}

// ---- Clearing and moving

void terminal_screen::clear_cells(int row, int from, int to) {
    line& l = at(row);
    std::fill(l.cells.begin() + from, l.cells.begin() + std::min(to, columns_), cell());
    l.has_changed = true;
}

void terminal_screen::clear_lines(int from, int to) {
    for (int row = from; row < to; ++row) clear_cells(row, 0, columns_);
}

void terminal_screen::renew_lines(int from, int to) {
    clear_lines(from, to);
    for (int row = from; row < to; ++row) at(row).number = ++last_number_;
}

void terminal_screen::scroll_up(int top, int count) {
    count = std::min(count, rows() - top - 1);
    if (count <= 0) return;
    std::rotate(lines_.begin() + top, lines_.begin() + top + count, lines_.end());
    renew_lines(rows() - count, rows());
}

void terminal_screen::scroll_down(int top, int count) {
    count = std::min(count, rows() - top - 1);
    if (count <= 0) return;
    std::rotate(lines_.begin() + top, lines_.end() - count, lines_.end());
    renew_lines(top, top + count);
}

void terminal_screen::delete_cells(int count) {
    std::vector<cell>& cells = at(cursor.row).cells;
    count = std::min(count, columns_ - cursor.column);
    std::copy(cells.begin() + cursor.column + count, cells.end(), cells.begin() + cursor.column);
    clear_cells(cursor.row, columns_ - count, columns_);
}

void terminal_screen::insert_cells(int count) {
    std::vector<cell>& cells = at(cursor.row).cells;
    count = std::min(count, columns_ - cursor.column);
    std::copy_backward(cells.begin() + cursor.column, cells.end() - count, cells.end());
    clear_cells(cursor.row, cursor.column, cursor.column + count);
}

}  // namespace html::behavior

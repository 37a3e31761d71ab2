// The characters on the screen of a terminal, the lines that have left it at the top, and its cursor.
#pragma once

#include "foundation/taken_memory.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>
#include <vector>

namespace html::behavior {

// How a cell looks: bits, and two colours of the table below; 0 is the page's own.
struct cell_look {
    enum : uint32_t {
        bold = 0x1,
        dim = 0x2,
        underline = 0x4,
        blink = 0x8,
        inverse = 0x10,
        invisible = 0x20,
        strikethrough = 0x40
    };
    static constexpr int color_count = 9;  // default, black, red, green, yellow, blue, magenta, cyan, white

    bool has(uint32_t bit) const { return bits & bit; }
    void set(uint32_t bit, bool on) { bits = uint8_t(on ? bits | bit : bits & ~bit); }
    friend bool operator==(const cell_look&, const cell_look&) = default;

    uint8_t bits = 0, foreground = 0, background = 0;
};

// Rows and columns count from 0. Earlier lines stand above: the last one has row -1.
class terminal_screen {
public:
    struct cell {
        char32_t character = ' ';  // 0 is the second half of a wide one
        char32_t accent = 0;       // stands on it
        cell_look look;
        friend bool operator==(const cell&, const cell&) = default;
    };
    struct line {
        std::vector<cell, tool::counted_allocator<cell>> cells;
        unsigned number = 0;      // its own, wherever it moves; one that comes empty has a new one
        bool has_changed = true;  // until whoever shows the screen clears it
    };
    struct place {
        int row = 0, column = 0;
        friend bool operator==(const place&, const place&) = default;
    };

    // False, with the screen as it was, for less than two of them.
    bool resize(int rows, int columns);
    void keep_earlier(int most);  // lines that leave the screen at the top; none if not told
    void reset();

    int rows() const { return rows_; }
    int columns() const { return columns_; }
    int earlier() const { return earlier_; }
    line& at(int row) { return lines_[size_t(earlier_ + row)]; }
    const line& at(int row) const { return lines_[size_t(earlier_ + row)]; }

    place cursor;  // put it by move_to
    cell_look look;
    void move_to(int row, int column);  // the nearest place on the screen
    void save_cursor() { saved_ = {cursor, look}; }
    void restore_cursor();

    // Behind the last column, the next character begins the next row; below the last one, all move up.
    void write(char32_t);
    void repeat(int count);  // the last one
    void line_feed();
    void line_up();
    void next_tab_stop();
    void previous_tab_stop();
    void set_tab_stop() { tab_stops_[size_t(cursor.column)] = true; }
    void clear_tab_stops() { tab_stops_.assign(tab_stops_.size(), false); }

    // What lies outside of these rows stays when others move up or down.
    void set_moving_rows(int top, int bottom);
    // A screen of its own for programs that fill all of it, as editors do. What was there before comes back.
    void show_other_screen(bool);

    void clear_from_cursor();  // up to the end of its line
    void clear_cells(int row, int from, int to);
    void clear_lines(int from, int to);
    void scroll_up(int top, int count);  // the lines from the top one on; new ones come at the end
    void scroll_down(int top, int count);
    void delete_cells(int count);  // at the cursor; the rest of the line closes up
    void insert_cells(int count);

private:
    struct saved {
        place cursor;
        cell_look look;
    };
    struct screen {
        std::deque<line> lines;
        int earlier;
        saved cursor;
    };

    line new_line();
    void fit(std::deque<line>&, int& earlier, place& cursor, int rows, int columns);
    std::deque<line>::iterator place_of(int row) { return lines_.begin() + earlier_ + row; }
    void put_accent(char32_t);
    void part_wide_cells(line&, int column);

    std::deque<line> lines_;  // the earlier ones first
    int earlier_ = 0, most_earlier_ = 0;
    int rows_ = 0, columns_ = 0;
    int top_ = 0, bottom_ = 0;     // of the rows that move
    std::optional<screen> first_;  // while the other one is shown
    bool is_line_full_ = false;    // the cursor waits in the last column
    char32_t last_written_ = ' ';
    unsigned last_number_ = 0;
    std::vector<bool> tab_stops_;
    saved saved_;
};

}  // namespace html::behavior

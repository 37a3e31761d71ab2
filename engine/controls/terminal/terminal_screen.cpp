/*
 * Keeps the text of a terminal as one deque of numbered lines, the earlier ones first and the rows
 * of the screen behind them, so that earlier_ is the index of row 0. A successful resize has to
 * come first: it makes the lines, the width and the tab stops on which the rest relies. Characters
 * enter through write, which wraps by line_feed, and that calls scroll_up at the bottom of the
 * moving rows. Line numbers and has_changed tell whoever shows the screen what has moved and what
 * to write anew.
 */
#include "terminal_screen.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <algorithm>
#include <utility>

namespace html::behavior {

// ---- Sizes

terminal_screen::line terminal_screen::new_line() {
    line made;
    made.cells.resize(size_t(columns_));
    made.number = ++last_number_;
    return made;
}

// What was at the top joins the earlier lines, and comes back when there is room for it again.
void terminal_screen::fit(std::deque<line>& lines, int& earlier, place& at, int rows, int columns) {
    const int before = int(lines.size()) - earlier;
    const bool is_at_end = at.row == before - 1;
    // The cursor has to stay on the screen. From 24 rows to 10 with the cursor in row 23, 14 lines
    // join the earlier ones and it lands in row 9. Growing to 24 again brings those still kept
    // back down, but only if the cursor is in the last row.
    const int leaving = std::max(0, at.row - rows + 1), returning = is_at_end ? std::min(earlier, rows - before) : 0;
    const int moving = leaving ? leaving : -std::max(0, returning);
    earlier += moving;
    at.row -= moving;
    // When the cursor stands higher, surplus rows are cut from the bottom instead. This call never
    // adds lines, as those need a number from new_line.
    lines.resize(size_t(std::min(int(lines.size()), earlier + rows)));
    while (int(lines.size()) < earlier + rows) lines.push_back(new_line());
    for (int i = 0; i < int(lines.size()); ++i) {
        line& l = lines[size_t(i)];
        if (l.cells.size() == size_t(columns)) continue;
        l.has_changed = true;
        if (i >= earlier) l.cells.resize(size_t(columns));  // earlier ones are whole again in a wider terminal
    }
    at.column = std::min(at.column, columns - 1);
}

bool terminal_screen::resize(int rows, int columns) {
    // With a single column, a wide character wouldn't fit even after write has begun a new row.
    if (rows < 2 || columns < 2) return false;
    // Has to be set before fit, because new_line takes its width from here.
    columns_ = columns;
    fit(lines_, earlier_, cursor, rows, columns);
    if (first_) fit(first_->lines, first_->earlier, first_->cursor.cursor, rows, columns);
    rows_ = rows;
    set_moving_rows(0, rows - 1);
    constexpr int tab_width = 8;
    tab_stops_.resize(size_t(columns));
    // In 20 columns the stops are 0, 8, 16 and 19; stops set earlier are lost.
    for (int i = 0; i < columns; ++i) tab_stops_[size_t(i)] = i % tab_width == 0 || i == columns - 1;
    is_line_full_ = false;
    // Shrinking may have moved more lines up than may be kept.
    keep_earlier(most_earlier_);
    return true;
}

void terminal_screen::keep_earlier(int most) {
    most_earlier_ = most;
    if (first_) return;  // its lines are cut when it is back
    for (; earlier_ > most; --earlier_) lines_.pop_front();
}

void terminal_screen::reset() {
    // Has to come first, so that the lines dropped and cleared below are those of the first
    // screen.
    show_other_screen(false);
    look = {};
    move_to(0, 0);
    save_cursor();
    set_moving_rows(0, rows_ - 1);
    for (; earlier_; --earlier_) lines_.pop_front();
    clear_lines(0, rows());
}

void terminal_screen::show_other_screen(bool other) {
    if (other == first_.has_value()) return;
    if (other) {
        // The cursor and the look are copied, not reset: the other screen starts with both as they
        // are.
        first_ = {std::exchange(lines_, {}), std::exchange(earlier_, 0), {cursor, look}};
        for (int row = 0; row < rows_; ++row) lines_.push_back(new_line());
        return;
    }
    lines_ = std::move(first_->lines);
    earlier_ = first_->earlier;
    look = first_->cursor.look;
    move_to(first_->cursor.cursor.row, first_->cursor.cursor.column);
    // Only now can keep_earlier cut lines, since it does nothing while first_ is set.
    first_.reset();
    keep_earlier(most_earlier_);
}

// ---- The cursor

void terminal_screen::move_to(int row, int column) {
    cursor = {std::clamp(row, 0, rows() - 1), std::clamp(column, 0, columns_ - 1)};
    is_line_full_ = false;
}

void terminal_screen::restore_cursor() {
    look = saved_.look;
    move_to(saved_.cursor.row, saved_.cursor.column);
}

void terminal_screen::next_tab_stop() {
    // With stops at 0, 8 and 16, column 3 leads to 8, and 8 to 16. Without a further stop the
    // cursor ends in the last column.
    while (cursor.column + 1 < columns_ && !tab_stops_[size_t(++cursor.column)]) {
    }
}

void terminal_screen::previous_tab_stop() {
    while (cursor.column > 0 && !tab_stops_[size_t(--cursor.column)]) {
    }
    is_line_full_ = false;
}

void terminal_screen::line_feed() {
    // The column stays as it is, so write returns it to 0 itself when it wraps. Below the moving
    // rows nothing scrolls, and move_to holds the cursor in the last row.
    if (cursor.row == bottom_)
        scroll_up(top_, 1);
    else
        move_to(cursor.row + 1, cursor.column);
    is_line_full_ = false;
}

void terminal_screen::line_up() {
    if (cursor.row == top_)
        scroll_down(top_, 1);
    else
        move_to(cursor.row - 1, cursor.column);
}

// ---- Writing

namespace {

// Chinese letters, emojis and the like are twice as wide as others; accents have no place of their own.
int count_columns(char32_t c) {
    constexpr char32_t first_accent = 0x300, soft_hyphen = 0xAD, first_vowel_part = 0x1160, last_vowel_part = 0x11FF;
    if (c < first_accent || c == soft_hyphen) return 1;
    const uint32_t kind = U_MASK(u_charType(UChar32(c)));
    // U+0301, an accent, gives 0 here; U+4E2D, a Chinese letter, gets past this and gives 2.
    if (kind & (U_GC_MN_MASK | U_GC_ME_MASK | U_GC_CF_MASK) || (c >= first_vowel_part && c <= last_vowel_part))
        return 0;
    const int width = u_getIntPropertyValue(UChar32(c), UCHAR_EAST_ASIAN_WIDTH);
    return width == U_EA_WIDE || width == U_EA_FULLWIDTH ? 2 : 1;
}

}  // namespace

// Of a wide character of which one half goes, nothing stays.
void terminal_screen::part_wide_cells(line& l, int column) {
    // The column is a border between cells. With a wide character in columns 4 and 5, 5 cuts it
    // and empties both, while 4 leaves it whole.
    if (column <= 0 || column >= columns_ || l.cells[size_t(column)].character) return;
    l.cells[size_t(column - 1)] = l.cells[size_t(column)] = cell();
}

void terminal_screen::put_accent(char32_t accent) {
    // The character written last is left of the cursor, or under it when the line is full.
    int column = cursor.column - !is_line_full_;
    line& l = at(cursor.row);
    if (column > 0 && !l.cells[size_t(column)].character) --column;
    if (column < 0) return;
    cell& under = l.cells[size_t(column)];
    UErrorCode status = U_ZERO_ERROR;
    const UNormalizer2* composer = unorm2_getNFCInstance(&status);
    // An e with U+0301 becomes the single character U+00E9. Pairs without such a form keep the
    // accent in the cell, which has room for one; further ones are dropped.
    const UChar32 both = composer ? unorm2_composePair(composer, UChar32(under.character), UChar32(accent)) : -1;
    if (both > 0 && !under.accent)
        under.character = char32_t(both);
    else if (!under.accent)
        under.accent = accent;
    l.has_changed = true;
}

void terminal_screen::write(char32_t c) {
    const int width = count_columns(c);
    if (!width) return put_accent(c);
    // A wide character in column 79 of 80 doesn't fit either: it goes to the next row, and column
    // 79 keeps what it had.
    if (is_line_full_ || cursor.column + width > columns_) {
        line_feed();
        cursor.column = 0;
    }
    line& l = at(cursor.row);
    const int end = cursor.column + width;
    part_wide_cells(l, cursor.column);
    part_wide_cells(l, end);
    l.cells[size_t(cursor.column)] = {c, 0, look};
    if (width > 1) l.cells[size_t(end - 1)] = {0, 0, look};
    l.has_changed = true;
    // After column 79 of 80, end is 80: the cursor stays in 79, and the flag makes the next
    // character wrap. So the cursor never points outside the line.
    is_line_full_ = end == columns_;
    cursor.column = end - is_line_full_;
    last_written_ = c;
}

void terminal_screen::repeat(int count) {
    for (; count > 0; --count) write(last_written_);
}

// ---- Clearing and moving

void terminal_screen::clear_from_cursor() { clear_cells(cursor.row, cursor.column + is_line_full_, columns_); }

void terminal_screen::clear_cells(int row, int from, int to) {
    line& l = at(row);
    to = std::min(to, columns_);
    // Behind a full line, clear_from_cursor starts at columns_, and so the last character stays.
    if (from >= to) return;
    part_wide_cells(l, from);
    part_wide_cells(l, to);
    std::fill(l.cells.begin() + from, l.cells.begin() + to, cell());
    l.has_changed = true;
}

void terminal_screen::clear_lines(int from, int to) {
    for (int row = from; row < to; ++row) clear_cells(row, 0, columns_);
}

void terminal_screen::set_moving_rows(int top, int bottom) {
    top_ = top;
    bottom_ = bottom;
}

void terminal_screen::scroll_up(int top, int count) {
    top = std::max(top, top_);
    // At most all rows from top to bottom_ move; a top below bottom_ gives a count of 0 or less.
    count = std::min(count, bottom_ - top + 1);
    if (count <= 0) return;
    if (top) {
        std::rotate(place_of(top), place_of(top + count), place_of(bottom_ + 1));
        std::generate_n(place_of(bottom_ + 1 - count), count, [this] { return new_line(); });
        return;
    }
    // What leaves the screen joins the earlier lines.
    for (int i = 0; i < count; ++i) lines_.push_back(new_line());
    // The new lines go right below the moving rows, so that rows under these keep their places
    // once everything has moved up.
    std::rotate(place_of(bottom_ + 1), lines_.end() - count, lines_.end());
    // With 99 earlier lines of at most 100 and a count of 3, one more is kept and the two oldest
    // are erased. The other screen adds none.
    const int kept = first_ ? 0 : std::clamp(most_earlier_ - earlier_, 0, count);
    lines_.erase(lines_.begin(), lines_.begin() + count - kept);
    earlier_ += kept;
}

void terminal_screen::scroll_down(int top, int count) {
    top = std::max(top, top_);
    count = std::min(count, bottom_ - top + 1);
    if (count <= 0) return;
    // Lines pushed below bottom_ come round to the top, where new ones replace them. Earlier lines
    // don't return this way.
    std::rotate(place_of(top), place_of(bottom_ + 1 - count), place_of(bottom_ + 1));
    std::generate_n(place_of(top), count, [this] { return new_line(); });
}

void terminal_screen::delete_cells(int count) {
    line& l = at(cursor.row);
    count = std::min(count, columns_ - cursor.column);
    part_wide_cells(l, cursor.column);
    part_wide_cells(l, cursor.column + count);
    // In 10 columns with the cursor in 2 and a count of 3, cells 5 to 9 go to 2 to 6, and 7 to 9
    // are cleared.
    std::copy(l.cells.begin() + cursor.column + count, l.cells.end(), l.cells.begin() + cursor.column);
    clear_cells(cursor.row, columns_ - count, columns_);
}

void terminal_screen::insert_cells(int count) {
    line& l = at(cursor.row);
    count = std::min(count, columns_ - cursor.column);
    part_wide_cells(l, cursor.column);
    part_wide_cells(l, columns_ - count);
    // Copied from the end, because the ranges overlap and cells would otherwise be overwritten
    // before they have moved.
    std::copy_backward(l.cells.begin() + cursor.column, l.cells.end() - count, l.cells.end());
    clear_cells(cursor.row, cursor.column, cursor.column + count);
}

}  // namespace html::behavior

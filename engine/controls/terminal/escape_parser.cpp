/*
 * Turns the bytes of a program into calls to the screen. read takes one byte at a time and hands
 * it on by state_: plain text goes to read_text and decode, the byte behind an escape to
 * read_escape, and the rest of a control sequence to read_control, which gathers numbers until a
 * final letter runs them. What is half done lies in fields, so a sequence or a character may be
 * split between two calls of read. Colours, styles and the other character set stay on for the
 * text that follows.
 */
#include "escape_parser.h"

#include "foundation/patience.h"

#include <algorithm>

namespace html::behavior {

namespace {

constexpr uint8_t bell_code = 0x07, backspace = 0x08, tab = 0x09, line_end = 0x0A, form_feed = 0x0C,
                  carriage_return = 0x0D, cancel = 0x18, substitute = 0x1A, escape_code = 0x1B, rubout = 0x7F;

// The other characters that a program can switch to: arrows, shades, lines and mathematical signs.
constexpr struct {
    uint8_t code;
    char16_t character;
} other_characters[] = {
    {0x10, u'→'}, {0x11, u'←'}, {0x18, u'↑'}, {0x19, u'↓'}, {0xDB, u'■'}, {0x04, u'◆'}, {0xB1, u'▒'}, {0xF8, u'°'},
    {0xF1, u'±'}, {0xB0, u'▒'}, {0xD9, u'┘'}, {0xBF, u'┐'}, {0xDA, u'┌'}, {0xC0, u'└'}, {0xC5, u'┼'}, {0x7E, u'⎺'},
    {0xC4, u'─'}, {0x5F, u'⎽'}, {0xC3, u'├'}, {0xB4, u'┤'}, {0xC1, u'┴'}, {0xC2, u'┬'}, {0xB3, u'│'}, {0xF3, u'≤'},
    {0xF2, u'≥'}, {0xE3, u'π'}, {0xD8, u'≠'}, {0x9C, u'£'}, {0xFE, u'•'},
};

// Numbers after which a colour follows that isn't one of the eight.
constexpr int other_color = 38, other_background = 48, no_parameter = -1;
constexpr uint8_t unknown_sign = ' ';

bool is_between(int value, int first, int last) { return value >= first && value <= last; }

}  // namespace

void escape_parser::read(std::span<const uint8_t> bytes) {
    for (const uint8_t b : bytes) {
        // What is left of the bytes is dropped then.
        if (tool::patience::is_over()) return;
        if (state_ == state::string) {
            if (b == escape_code) state_ = state::string_escape;
            if (b == bell_code || b == cancel) state_ = state::text;
        } else if (state_ == state::string_escape && b == '\\') {
            // If "[" or another sign comes instead of the backslash, it goes on to read_escape
            // below, so a new sequence also ends an unfinished string.
            state_ = state::text;
        } else if (b == escape_code) {
            state_ = state::escape;
        } else if (state_ == state::text || b < ' ') {
            // A line end in the middle of ESC [ 12 A is carried out at once, and the sequence
            // still moves up by 12.
            read_text(b);  // control characters count within sequences, too
        } else if (state_ == state::control) {
            read_control(b);
        } else if (state_ == state::charset) {
            // ESC ( B ends here with the B, which would otherwise be written as text.
            if (b >= '0') state_ = state::text;
        } else {
            read_escape(b);
        }
    }
}

void escape_parser::reset() {
    state_ = state::text;
    bytes_missing_ = 0;
    has_other_characters_ = false;
    screen_.reset();
}

// ---- Text

void escape_parser::read_text(uint8_t b) {
    if (has_other_characters_) {
        // Looked up before the control characters, as some codes are both: 0x18 draws an arrow
        // here and cancels elsewhere.
        for (const auto& other : other_characters) {
            if (other.code == b) return screen_.write(other.character);
        }
    }
    switch (b) {
        case bell_code: return bell ? bell() : void();
        case backspace: return screen_.move_to(screen_.cursor.row, screen_.cursor.column - 1);
        case tab: return screen_.next_tab_stop();
        case line_end:
        case line_end + 1:
        case form_feed: return screen_.line_feed();
        case carriage_return: return screen_.move_to(screen_.cursor.row, 0);
        case cancel:
        case substitute: state_ = state::text; return;
        default: break;
    }
    if (b < ' ' || b == rubout) return;
    // In this set each byte is a character by itself, so none goes to decode.
    if (has_other_characters_) return screen_.write(b);
    decode(b);
}

// What is no character becomes U+FFFE.
void escape_parser::decode(uint8_t b) {
    constexpr char32_t broken = 0xFFFE;
    const bool continues = (b & 0xC0) == 0x80;
    // A character cut short is replaced, and then b is read on its own: E2 82 41 gives U+FFFE and
    // "A".
    if (bytes_missing_ && !continues) bytes_missing_ = 0, screen_.write(broken);
    if (bytes_missing_) {
        character_ = character_ << 6 | (b & 0x3F);
        if (!--bytes_missing_) screen_.write(character_);
    } else if (b < 0x80) {
        screen_.write(b);
    } else if (continues || b >= 0xF8) {
        screen_.write(broken);
    } else {
        bytes_missing_ = b < 0xE0 ? 1 : b < 0xF0 ? 2 : 3;
        // The first byte tells how many follow and keeps only its low bits: E2 82 AC starts with
        // 2, becomes 0x82 and ends as 0x20AC, the euro sign.
        character_ = b & (0x3F >> bytes_missing_);
    }
}

// ---- Sequences

void escape_parser::read_escape(uint8_t b) {
    state_ = state::text;
    switch (b) {
        case 'H': return screen_.set_tab_stop();
        case '7': return screen_.save_cursor();
        case '8': return screen_.restore_cursor();
        case 'c': return reset();
        case 'M': return screen_.line_up();  // as pagers go back
        case '[':
            state_ = state::control;
            // One 0 is there from the start, so read_control can use back(), and ESC [ m counts as
            // ESC [ 0 m.
            parameters_.assign(1, 0);
            is_detail_ = false;
            sign_ = 0;
            return;
        case ']':  // titles, and whatever else has a text of its own
        case 'P':
        case 'X':
        case '^':
        case '_': state_ = state::string; return;
        default:
            if (b < '0') state_ = state::charset;
    }
}

void escape_parser::read_control(uint8_t b) {
    constexpr size_t most_parameters = 32;
    constexpr int greatest = 100'000;
    int& last = parameters_.back();
    if (is_between(b, '0', '9')) {
        // Digits behind a colon are passed by, so 4:3 reads as 4. The limit keeps last * 10 from
        // overflowing.
        if (!is_detail_) last = std::min(greatest, last * 10 + b - '0');
    } else if (b == ':') {  // what follows says more of this number, such as which colour is meant
        is_detail_ = true;
        // 38:5:9;1 leaves -1 and 1, so set_look makes the text bold and doesn't take the 1 for a
        // part of the colour.
        if (last == other_color || last == other_background) last = no_parameter;
    } else if (b == ';') {
        is_detail_ = false;
        if (parameters_.size() < most_parameters) parameters_.push_back(0);
    } else if (b < '@') {
        // A second sign leaves a blank, which no sequence here asks for, so the whole is ignored.
        sign_ = sign_ ? unknown_sign : b;  // "?" and other signs make it another sequence
    } else {
        state_ = state::text;
        if (!sign_) run_control(b);
        if (sign_ == '?' && (b == 'h' || b == 'l')) switch_modes(b == 'h');
    }
}

void escape_parser::switch_modes(bool on) {
    for (const int mode : parameters_) {
        if (mode == 47 || mode == 1047 || mode == 1049) screen_.show_other_screen(on);
    }
}

void escape_parser::run_control(uint8_t final) {
    const int given = parameters_[0], second = parameters_.size() > 1 ? parameters_[1] : 0;
    // A missing number or 0 counts as 1, and no count exceeds the cells of the screen: 1920 at 24
    // by 80. The screen needs at least one cell, or the limits of clamp would cross.
    const int count = std::clamp(given, 1, screen_.rows() * screen_.columns());
    const auto [row, column] = screen_.cursor;
    const int rows = screen_.rows(), columns = screen_.columns();
    switch (final) {
        case 'A': return screen_.move_to(row - count, column);
        case 'B': return screen_.move_to(row + count, column);
        case 'C': return screen_.move_to(row, column + count);
        case 'D': return screen_.move_to(row, column - count);
        case 'E': return screen_.move_to(row + count, 0);
        case 'F': return screen_.move_to(row - count, 0);
        case 'G': return screen_.move_to(row, given - 1);
        case 'd': return screen_.move_to(given - 1, column);
        case 'H':
        // Programs count from 1: ESC [ 5;10H goes to row 4, column 9. Missing numbers give -1,
        // which is left to move_to.
        case 'f': return screen_.move_to(given - 1, second - 1);
        case 'I': return screen_.next_tab_stop();
        case 'Z': return screen_.previous_tab_stop();
        case 'J':
            if (given == 0) screen_.clear_from_cursor(), screen_.clear_lines(row + 1, rows);
            // The cell under the cursor is cleared too; the end is exclusive, hence the + 1.
            if (given == 1) screen_.clear_lines(0, row), screen_.clear_cells(row, 0, column + 1);
            if (given == 2) screen_.clear_lines(0, rows);
            return;
        case 'K':
            if (given == 0) screen_.clear_from_cursor();
            if (given == 1 || given == 2) screen_.clear_cells(row, 0, given == 1 ? column + 1 : columns);
            return;
        case 'L': return screen_.scroll_down(row, count);
        case 'M': return screen_.scroll_up(row, count);
        case 'S': return screen_.scroll_up(0, count);
        case 'T': return screen_.scroll_down(0, count);
        case 'P': return screen_.delete_cells(count);
        case '@': return screen_.insert_cells(count);
        case 'X': return screen_.clear_cells(row, column, column + count);
        case 'b': return screen_.repeat(count);
        case 'g':
            if (given == 3) screen_.clear_tab_stops();
            return;
        case 'm': return set_look();
        case 'r':
            // ESC [ 2;10r makes rows 1 to 9 move, counted from 0. A missing bottom is the last
            // row, and fewer than two rows are refused.
            if (const int bottom = second ? std::min(second, rows) : rows; std::max(given, 1) < bottom)
                screen_.set_moving_rows(std::max(given, 1) - 1, bottom - 1), screen_.move_to(0, 0);
            return;
        case 's': return screen_.save_cursor();
        case 'u': return screen_.restore_cursor();
        default: return;
    }
}

void escape_parser::set_look() {
    constexpr struct {
        int on, off;
        uint8_t bit;
    } switches[] = {
        {1, 22, cell_look::bold},      {2, 22, cell_look::dim},           {2, 23, cell_look::dim},
        {4, 24, cell_look::underline}, {5, 25, cell_look::blink},         {7, 27, cell_look::inverse},
        {8, 28, cell_look::invisible}, {9, 29, cell_look::strikethrough},
    };
    cell_look& look = screen_.look;
    for (size_t i = 0; i < parameters_.size(); ++i) {
        const int p = parameters_[i];
        for (const auto& s : switches) {
            // No early exit: 22 stands in two rows of the table and ends both bold and dim.
            if (p == s.on || p == s.off) look.set(s.bit, p == s.on);
        }
        if (p == 0) look = {};
        if (p == 10 || p == 11) has_other_characters_ = p == 11;
        // 0 stays free for the usual colour, so 30 to 37 become 1 to 8.
        if (is_between(p, 30, 37)) look.foreground = uint8_t(p - 29);
        if (is_between(p, 40, 47)) look.background = uint8_t(p - 39);
        if (p == 39) look.foreground = 0;
        if (p == 49) look.background = 0;
        if ((p != other_color && p != other_background) || i + 1 == parameters_.size()) continue;
        constexpr int of_256 = 5, red_green_blue = 2;
        // Passes over the colour itself: in 38;5;1;4 the 1 is skipped and only the 4 counts, as
        // underline. Otherwise the 1 would mean bold.
        i += parameters_[i + 1] == of_256 ? 2 : parameters_[i + 1] == red_green_blue ? 4 : 0;
    }
}

}  // namespace html::behavior

// Reads what a program writes to its terminal: text in UTF-8, control characters and escape sequences.
#pragma once

#include "controls/terminal/terminal_screen.h"

#include <functional>
#include <span>

namespace html::behavior {

// Keeps what comes in pieces, even half a character. Sequences that it doesn't know are passed by as a whole.
class escape_parser {
public:
    explicit escape_parser(terminal_screen& screen) : screen_(screen) {}

    void read(std::span<const uint8_t>);
    void reset();

    std::function<void()> bell;

private:
    enum class state { text, escape, charset, control, string, string_escape };

    void read_text(uint8_t);
    void decode(uint8_t);
    void read_escape(uint8_t);
    void read_control(uint8_t);
    void run_control(uint8_t final);
    void switch_modes(bool on);
    void set_look();

    terminal_screen& screen_;
    state state_ = state::text;
    std::vector<int> parameters_;
    bool is_detail_ = false;
    uint8_t sign_ = 0;

    char32_t character_ = 0;  // of which some bytes have come
    int bytes_missing_ = 0;
    bool has_other_characters_ = false;  // lines, corners and the like
};

}  // namespace html::behavior

// Cuts the text of scripts and style sheets into tokens, for those who colour or walk it.
#pragma once

#include "foundation/array.h"

#include <functional>

namespace tool {

class source_tokenizer {
public:
    // Other tokens are single characters.
    enum token {
        end = 0,
        number = 256,
        number_with_unit = 257,
        text = 259,
        name = 260,
        comment = 261,
        operators = 262,
        open_parenthesis = 263,
        close_parenthesis = 264,
        broken_text = 265,  // by the end of its line
        end_of_island = 266
    };
    // What the source gives where a text within another one ends; 0 is the end of all.
    static constexpr char16_t island_end = 0xFFFF;

    // Reads one character after the other, and never goes back.
    source_tokenizer(std::function<char16_t()> source, bool names_have_hyphens = false)
        : source_(std::move(source)), names_have_hyphens_(names_have_hyphens) {}

    int next_token();
    // Of the last token: without quotes, with escapes resolved; empty for comments and single characters.
    wchars token_text() const { return text_; }

    // Called where a token starts and where it has ended, with where that is, seen from what the source gave last:
    // −1 when one character has been read ahead.
    std::function<void(int)> on_start, on_end;

private:
    char16_t take() { return ahead_ ? std::exchange(ahead_, u'\0') : source_(); }
    char16_t peek() { return ahead_ ? ahead_ : ahead_ = source_(); }
    template <class Belongs>
    void collect(Belongs&&);

    int read_token();
    int read_number();
    int read_text(char16_t quote);
    int read_name();
    void skip_comment(char16_t kind);

    std::function<char16_t()> source_;
    array<char16_t> text_;
    char16_t ahead_ = 0;
    bool names_have_hyphens_;
};

}  // namespace tool

// Measures text made of words that have been shaped before. Most of what a page says is written with a few thousand
// words in a handful of fonts.
#pragma once

#include "layout/text/text_block.h"
#include "layout/text/text_fonts.h"
#include "layout/text/text_styles.h"

#include <array>
#include <vector>

namespace html {

// Of the text in one block, for a moment. What many elements of the same kind need is found once.
class block_measures {
public:
    block_measures(view&, element& block);
    text_measures of(element&, const style& shown);
    text_measures of_block() { return of(block_, block_.used_style()); }
    view& in_view() const { return view_; }
    element& block() const { return block_; }

private:
    struct known {
        const element* around;
        const style* own;
        text_measures measures;
    };
    view& view_;
    element& block_;
    std::array<known, 4> known_;  // those found last
    size_t count_ = 0;
};

// Neighbouring text that is measured in one go, or an object.
struct plain_part {
    int start = 0, end = 0;  // positions in the text
    text_measures measures;
    bool is_object = false;
};
void find_plain_parts(block_measures&, const text_flow&, int start, int end, std::vector<plain_part>&);

// Spaces, tabs and line ends; nothing else in plain text comes before the letters.
inline bool is_separator(char16_t c) { return c <= ' '; }

// A word, or one separator.
struct plain_piece {
    size_t start, end;               // in the part
    std::u16string_view shaped;      // a tab looks like a space
    char16_t before = 0, after = 0;  // the letters beside a space

    plain_piece(std::u16string_view part, size_t start);
    known_words::word find_in(known_words&, const text_measures&) const;
};

// Where the characters of plain text end, and how wide it is up to there.
std::vector<line_breaker::edge> measure_plain_characters(block_measures&, const text_flow&, int start, int end);

// For one paragraph, or a part of one, after the other; on the thread that has made it.
class plain_text {
public:
    void begin(block_measures&, const text_flow&, int start, int end);
    // One line as the text itself ends it. False, and nothing added, when it isn't plain, or when the first fonts lack
    // a letter of it.
    bool add_words(int start, int end, const tool::array<inline_object>&, text_words&);
    const std::vector<plain_part>& parts() const { return parts_; }
    float tab_column(const text_measures&) const;  // 0 or less where its font has no space

private:
    bool add_text(size_t first_part, size_t end_part, int start, int end, text_words&);
    struct awaited_word {
        size_t start, end;  // in its part
        known_words::question question;
    };
    size_t ask_for_words(std::u16string_view part, size_t at, int font);
    bool add_separator(std::u16string_view part, size_t at, int end, const text_measures&, text_words&);
    void end_piece(int end, bool may_part, const text_measures&, text_words&);
    void add_word(const known_words::word&, int end, const text_measures&, text_words&);
    bool find_breaks(int start, int end);  // false where a text isn't plain

    known_words& known_ = text_fonts::of_thread().words();
    std::u16string_view text_;
    bool from_left_ = true;
    int tab_size_ = 8;       // in spaces
    float tab_length_ = -1;  // where it is given as a length
    std::vector<plain_part> parts_;
    size_t part_ = 0;
    int object_ = 0;
    std::vector<awaited_word> words_;  // that are being added
    std::vector<int> breaks_;          // where new lines may begin in what add_text works on
    size_t next_break_ = 0;
};

}  // namespace html

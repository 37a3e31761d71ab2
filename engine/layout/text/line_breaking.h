// Fills lines with words, beside the floats.
#pragma once

#include "layout/text/text_words.h"

#include "modules/skparagraph/include/DartTypes.h"

#include <climits>
#include <cmath>
#include <functional>

namespace html {

// Between letters of no size are spaces that nobody sees.
inline constexpr float unseen_width = 1.0f / 64;

// What a line comes behind.
enum class line_start : uint8_t { first, behind_break, wrapped };

// Where lines go.
class line_guide {
public:
    virtual float first_line_y() = 0;
    // The line may be moved down until its first word fits between the floats.
    virtual void start_line(line_start, float first_word, float& y, float& x, float& width) = 0;
    virtual void item_placed() = 0;
    // A block among the text begins a line at y or below it. It may still be made narrower.
    virtual void block_met(int /*object*/, float /*y*/) {}
    virtual bool is_beside_floats() const { return false; }
    // By how much lines may be longer than the whole pixels of their room: less than one, also below 0.
    virtual float lost_room() { return 0; }
    // False for a line that reaches floats further down, as high as it has become. It is to be started again then.
    virtual bool has_room(float /*y*/, float /*height*/) { return true; }
    // A float stands at this point of the text, with that much room left in the line. Before the first item of a line
    // it takes its place at once, and the line is started again beside it. Returns what it takes of the line otherwise.
    virtual float float_met(element&, float room) = 0;
    // The text up to a position stands. Answers where the next line may begin.
    virtual float end_line(int end, float next_y) = 0;

protected:
    ~line_guide() = default;
};

struct line_rules {
    bool wraps = true;
    bool splits_words = false;  // when a line has room for nothing else
    float hyphen_width = 0;     // that shows where a word is broken at a soft hyphen
    int max_lines = INT_MAX;
    int first_line_end = 0;  // in the text, where that is known before
    bool ellipsis = false;   // where text is cut off
    bool from_right = false;
    bool is_written_in = false;  // forced breaks part the text, so that changes behind one leave the rest as it is
    // Left, right, center or justify; lines before a forced break and the last one have their own.
    skia::textlayout::TextAlign align = skia::textlayout::TextAlign::kLeft;
    skia::textlayout::TextAlign last_align = skia::textlayout::TextAlign::kLeft;
};

// What stands on a line. Positions are in UTF-16 units.
struct filled_line {
    int start = 0, seen_end = 0, end = 0;  // without and with the spaces behind it
    float x = 0, y = 0, room = 0;
    float used = 0, space = 0;  // what is seen, and the spaces behind it
    float hyphen = 0;           // the part of what is seen that a hyphen takes
    int items = 0;
    int first_word = 0;
    float cut_off = 0;  // of the first word, on lines before
    bool ends_hard = false;
    bool is_too_long = false;  // known where an ellipsis would stand then
};

// For one pass over a text.
class line_breaker {
public:
    // Where the whole characters of a word end, and how wide it is up to there.
    struct edge {
        int end;
        float x;
    };
    using measure_characters = std::function<std::vector<edge>(const text_word&)>;

    line_breaker(const text_words& words, const tool::array<inline_object>& objects, line_guide& guide,
                 const line_rules& rules, measure_characters measure)
        : words_(words), objects_(objects), guide_(guide), rules_(rules), measure_(std::move(measure)) {}

    // Begins in mid-text, behind a forced break.
    void start_at(int word, int lines_before) { word_ = word, lines_ = lines_before; }
    bool is_done() const { return word_ >= words_.all().size(); }
    int next_word() const { return word_; }
    // At y or below it.
    filled_line fill_line(float y);
    // To the start of the last line, which doesn't begin within a word.
    void go_back(const filled_line& line) { word_ = line.first_word, cut_off_ = 0, next_edge_ = 0, --lines_; }

private:
    const text_word& word(int n) const { return words_.all()[n]; }
    const inline_object* object(int n) const { return word(n).object < 0 ? nullptr : &objects_[word(n).object]; }
    bool is_float(int n) const { return object(n) && object(n)->floats; }
    bool is_block(int n) const { return object(n) && object(n)->is_block; }
    float width_of(int n) const { return object(n) ? (object(n)->floats ? 0 : object(n)->width) : word(n).width; }
    bool is_enough(const filled_line& line, float used) const {
        // Few words end near the end of the room.
        if (std::abs(used - line.room) > 1.5f) return used < line.room;
        return used <= line.room + guide_.lost_room() + unseen_width;
    }
    int group_end(int from) const;
    float group_width(int from, int end, float& space) const;
    bool fits(const filled_line&, int end, float used, float space) const;
    bool hangs_out(const filled_line&, int end) const;
    void start(filled_line&);
    void meet_float(filled_line&, float room);
    bool take_whole_words(filled_line&);
    void pass_word(filled_line&);
    bool divide_word(filled_line&);

    const text_words& words_;
    const tool::array<inline_object>& objects_;
    line_guide& guide_;
    const line_rules& rules_;
    const measure_characters measure_;

    int lines_ = 0;
    // How far the text has been placed: a word, and how much of it.
    int word_ = 0;
    float cut_off_ = 0;
    size_t next_edge_ = 0;     // of a divided word
    std::vector<edge> edges_;  // its own
};

}  // namespace html

// A text cut into the words that its lines are made of, with their widths and the heights of its parts. It keeps no
// glyphs: layout/text/glyph_lines.h has those of lines that somebody looks at.
#pragma once

#include "foundation/array.h"
#include "layout/baselines.h"

#include "modules/skparagraph/include/TextStyle.h"

#include <cfloat>
#include <cmath>

namespace html {

class element;

inline constexpr char16_t soft_hyphen = 0xAD;

// How far text, or all of a line, reaches from its baseline; what is above counts below 0.
struct line_height {
    float above = FLT_MAX, below = -FLT_MAX;
    float leading = 0;                                  // shared out above and below the rest
    float font_above = FLT_MAX, font_below = -FLT_MAX;  // without the line height of the style

    bool is_none() const { return above > below; }
    float height() const { return float(std::round(double(below) - above + leading)); }
    float baseline() const { return leading / 2 - above; }
    void add(const line_height&);
    // With the baseline on a whole pixel, where browsers have it: fonts count in whole pixels above and below it.
    line_height on_pixels() const;
    bool operator==(const line_height&) const = default;
};

// An element that stands in the text as if it were a character.
struct inline_object {
    element* box = nullptr;
    element* around = nullptr;  // the text's element that it stands in
    int position = 0;           // in the text
    bool floats = false;
    enum class edge : uint8_t { none, start, end } edge_of = edge::none;  // of an inline element: only room
    bool has_box() const { return edge_of == edge::none && !floats; }     // that the text places
    bool is_block = false;                                                // has lines of its own
    skia::textlayout::PlaceholderAlignment alignment = skia::textlayout::PlaceholderAlignment::kBaseline;
    float width = 0, height = 0, baseline = 0;           // of the margin box
    float font_above = 0, font_below = 0, x_height = 0;  // of the text around it
    float min_width = 0, max_width = 0;                  // what it may be made, for the text's own widths
    bool wraps = true;                                   // lines may end beside it
    bool is_seamless = false;                            // painted where it is placed, between two pixels or not
    SkRect placed = SkRect::MakeEmpty();                 // by the last line placement
    bool is_cut_off = false;                             // which has ended before it

    line_height extent() const;
    // Stands at the upper or lower edge of its line, whatever that holds.
    bool is_at_edge() const {
        using skia::textlayout::PlaceholderAlignment;
        return !floats && (alignment == PlaceholderAlignment::kTop || alignment == PlaceholderAlignment::kBottom);
    }
};

// What comes behind a word: the same line, perhaps the next one, always the next one, or perhaps a hyphen and the next
// one.
enum class word_end : uint8_t { joined, may_break, must_break, hyphen };

// Positions are in UTF-16 units. A word reaches to the next one.
struct text_word {
    int start, spaces;  // where it begins, and where its trailing spaces do
    float width, space_width;
    int object : 28;        // or −1
    bool is_whole : 1;      // never cut, however long it is
    bool is_divisible : 1;  // wherever a line ends
    word_end after : 2;
};
static_assert(sizeof(text_word) == 20);

class text_words {
public:
    // Of a text, or of a part of one that begins there.
    explicit text_words(int start = 0) : length_(start) {}

    // Texts come piece by piece; a word goes on until it is ended.
    void add(int end, float width, bool is_space) {
        if (!is_open_) words_.push({length_, length_, 0, 0, -1, false, is_divisible_, word_end::joined});
        is_open_ = true;
        text_word& w = words_.back();
        if (is_space) {
            w.space_width += width;
        } else {
            w.width += w.space_width + width;
            w.space_width = 0;
            w.spaces = end;
        }
        length_ = end;
    }
    void keep_whole() { words_.back().is_whole = true; }
    // All words from here on.
    void set_divisible(bool is) { is_divisible_ = is; }
    // Gets its width by fit_tabs. As a space, it takes no room at the end of a line.
    void add_tab(float column_width, float spacing, bool is_space);
    // Each reaches to the next place where columns begin, from what stands before it. The first line begins at the
    // indent; boxes in the text have that width.
    void fit_tabs(const tool::array<inline_object>&, float inline_object::* width, float indent);
    // A float inside a word doesn't split it.
    void add_object(int index, const inline_object&, std::u16string_view text);
    void end_word(word_end after) {
        if (is_open_) words_.back().after = after;
        is_open_ = false;
    }
    // From here on, lines are that high at least. None for what isn't text.
    void begin_part(line_height, layout::line_edge = layout::line_edge::none);

    int length() const { return length_; }
    int end_of(int word) const { return word + 1 < words_.size() ? words_[word + 1].start : length_; }
    const tool::array<text_word>& all() const { return words_; }
    float tab_width_at(int position) const;
    // Of the text between two positions, without what stands at an edge of its line.
    line_height height_of(int start, int end) const;
    bool has_line_edges() const { return has_line_edges_; }
    // Whether any of the text may be broken, whatever its block says.
    bool wraps() const { return wraps_; }
    void set_wraps() { wraps_ = true; }
    // How high the highest text at that edge is.
    float height_at(layout::line_edge, int start, int end) const;

    struct state {
        int length, words, parts, tabs;
    };
    state now() const { return {length_, words_.size(), parts_.size(), tabs_.size()}; }
    void go_back(const state&);  // to a forced break
    void clear();                // keeps its memory, which copies don't have
    // The words of a part, between forced breaks, become others; those behind it only move.
    void replace(int start, int end, const text_words& fresh);
    int word_at(int position) const;  // the first that begins there or later

private:
    struct part {
        int start;
        line_height height;
        layout::line_edge edge;
    };
    template <class Visit>
    void each_part(int start, int end, Visit&&) const;
    tool::array<text_word> words_;
    tool::array<part> parts_;  // where the height changes
    struct tab {
        int position;
        float column;  // how wide the columns are
        float before;  // of its word's text, without other tabs
        float width;
    };
    tool::array<tab> tabs_;
    int length_ = 0;
    bool is_open_ = false, is_divisible_ = false;
    bool has_line_edges_ = false, wraps_ = false;
};

}  // namespace html

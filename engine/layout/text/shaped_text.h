// The text of a block: measured once, then broken into lines as often as its place changes.
//
// What it keeps is words and lines. Glyphs are made for lines that somebody paints or looks into; only text that isn't
// plain, such as Arabic, has had to make them already.
#pragma once

#include "layout/text/glyph_lines.h"

namespace html {

class block_measures;

class shaped_text {
public:
    // The text is that of the flow, which outlives this.
    shaped_text(view&, element& block, const text_flow&, tool::array<inline_object>);
    ~shaped_text();

    // A page has one for each of its texts.
    static void* operator new(size_t size) { return tool::small_blocks::take(size); }
    static void operator delete(void* block, size_t size) noexcept { tool::small_blocks::give_back(block, size); }

    float min_content_width();
    float max_content_width();
    float widest_character(view&);  // or object
    void resize_object(int index, float width, float height, float baseline);
    // For the text's own widths.
    void set_object_limits(int index, float min_width, float max_width);
    void set_first_indent(float);
    float place_lines(view&, line_guide&, const line_rules&);  // answers the height
    // Only what has changed is measured and placed again; what comes behind moves. For texts without objects, whose
    // lines are all there.
    float exchange_lines(view&, const text_change&, line_guide&, const line_rules&);

    bool has_soft_hyphens() const;
    bool wraps() const { return words_.wraps(); }  // any of it
    bool is_single_line() const;                   // without objects, wherever it stands

    const tool::array<placed_line>& lines() const { return lines_; }
    tool::array<placed_line>& lines() { return lines_; }
    const tool::array<inline_object>& objects() const { return objects_; }
    tool::array<inline_object>& objects() { return objects_; }

    void paint_line(view&, int line, SkCanvas&, float x, float y, uint32_t forced_color);
    // The character at a position, or nearest to a point.
    bool glyph_at(view&, int position, glyph_box&);
    bool closest_glyph(view&, float x, float y, glyph_box&);
    std::vector<SkRect> range_boxes(view&, int start, int end);

private:
    void paint_hyphen(view&, const placed_line&, SkCanvas&, float x, float y, uint32_t color);
    void forget_glyphs();
    using parts = std::vector<std::unique_ptr<glyph_lines>>;
    void add_words(block_measures&, int start, int end, text_words&, parts&) const;
    void measure();
    std::vector<line_breaker::edge> measure_characters(block_measures&, const text_word&);
    line_height height_of(int start, int end, bool ends_hard) const;
    float add_line(view&, const filled_line&, const line_rules&);
    void place_objects(const filled_line&, const line_height&);
    int line_at(int position) const;
    glyph_lines* find_complex(int position) const;
    bool is_endless(int start, int end) const;
    // With the line, and its place among the lines that are there. Null for endless text, as for a piece of it.
    glyph_lines* glyphs_of(view&, int line, int& index);
    // A part of a line that is too long to have all its glyphs made for the few that are seen.
    struct line_piece {
        int start, end;
        float x, end_x;  // in the line
    };
    bool has_pieces(int line) const;
    // Until the visitor answers true.
    template <class Visit>
    void each_piece(int line, Visit&&) const;
    glyph_lines* glyphs_of(view&, int line, const line_piece&);

    element& block_;
    const text_flow& flow_;
    text_words words_;
    tool::array<inline_object> objects_;
    tool::array<placed_line> lines_;
    unsigned placement_ = 0;  // a number for these lines
    parts complex_;           // what isn't plain, between forced breaks; in order
    line_height strut_;       // of every line: that of the block's own font
    double all_heights_ = 0;  // of the lines so far, before rounding
    float first_indent_ = 0;
    float min_width_ = -1, max_width_ = 0;  // below 0 when not known
};

}  // namespace html

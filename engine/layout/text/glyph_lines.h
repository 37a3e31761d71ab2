// Some lines of a text as the paragraph library has them, for painting and for positions inside of words. Lines of
// plain text come one by one; where bidi and joining letters matter, all lines up to a forced break hang together.
#pragma once

#include "graphics/skia/ready_letters.h"
#include "layout/text/line_breaking.h"
#include "layout/text/line_steps.h"
#include "layout/text/text_block.h"
#include "layout/text/text_inks.h"

#include <memory>

namespace skia::textlayout {
class ParagraphImpl;
class TextLine;
}  // namespace skia::textlayout

namespace html {

class plain_text;

// Distances from the top of the text; positions in UTF-16 units.
struct placed_line {
    float x, y, width, height, baseline, ascent, descent;
    int start, end, end_with_break;     // the end is without trailing spaces
    int first_page = 0, last_page = 0;  // 0 where nobody has cut the text into pages
    float left = 0, room = 0;           // between which it was aligned
    float hyphen = 0;                   // behind its text, as a part of the width
    bool is_cut = false;                // and shows an ellipsis
    bool is_justified = false;
    skia::textlayout::TextAlign align = skia::textlayout::TextAlign::kLeft;

    bool is_on_page(int n) const { return !n || !first_page || (first_page <= n && n <= last_page); }
};

// A character, or what looks like one.
struct glyph_box {
    SkRect box;
    int start = 0, end = 0;
    bool is_rtl = false;
    int line = 0;
};

// How far it reaches around its baseline; what is above counts below 0.
struct measured_line {
    const text_words& words;
    float above, below;
};

class glyph_lines {
public:
    // Shapes a stretch of a block's text; quickly when it is a plain line that has been measured. There are no lines
    // yet.
    glyph_lines(view&, element& block, const text_flow&, const tool::array<inline_object>&, int start, int end,
                const measured_line* measured = nullptr);
    ~glyph_lines();

    int start() const { return start_; }
    int end() const { return end_; }
    int missing_glyphs() const;  // that no font has
    // Whoever has found that they aren't plain knows where the text may be broken.
    void add_words(const element& block, std::u16string_view text, const plain_text&, const tool::array<inline_object>&,
                   text_words&) const;
    std::vector<line_breaker::edge> edges(int from, int to) const;

    void clear_lines(const tool::array<inline_object>&, const text_words&);
    void fit_tabs(const text_words&);
    // A line that is cut, or has objects between texts of both directions, is only now known in full: the library
    // tells where it begins and how wide it is.
    void add_line(placed_line&, const line_height&, skia::textlayout::TextAlign);
    void place_objects(tool::array<inline_object>&) const;
    // The text before it has changed.
    void move(int by, float down) { start_ += by, end_ += by, down_ += down; }

    // Positions are those of the whole text.
    bool glyph_at(int position, glyph_box&) const;
    bool closest_glyph(float x, float y, glyph_box&) const;
    void add_boxes(int start, int end, std::vector<SkRect>&) const;
    void paint(int line, SkCanvas&, float x, float y, uint32_t forced_color) const;

private:
    size_t cluster_at(int position) const;
    void fit_objects(const tool::array<inline_object>&);
    void fix_object_order(skia::textlayout::TextLine&);
    size_t first_seen(size_t first, size_t end, float room) const;  // of the clusters of a line that is cut
    size_t last_near(size_t first, size_t end, float room) const;

    int start_, end_;
    float down_ = 0;  // since its lines were placed
    int first_object_ = 0;
    bool has_rtl_ = false;
    text_inks inks_;
    mutable xskia::ready_letters letters_;
    mutable line_steps steps_;  // of a single line
    std::unique_ptr<skia::textlayout::ParagraphImpl> paragraph_;
    tool::array<int> object_runs_;  // the run of each object
    struct tab {
        int position;  // from the start
        float width;
    };
    tool::array<tab> tabs_;
    // Where the style names a line height, letters of other fonts don't change it.
    struct fixed_height {
        int start, end;
        line_height height;
    };
    tool::array<fixed_height> fixed_heights_;
};

}  // namespace html

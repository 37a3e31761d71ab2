// One paragraph: shaped once, then broken into lines as often as its place changes.
//
// The paragraph library does bidi, font fallback, shaping, justification and hit testing. This class cuts the shaped
// clusters into words, places the words on lines through a line_guide, and hands the finished lines back.
#pragma once

#include "foundation/array.h"

#include "modules/skparagraph/src/ParagraphImpl.h"

#include <memory>

namespace html {

class element;

// Where lines go.
class line_guide {
public:
    virtual float first_line_y() = 0;
    // Lines count from 1. The line may be moved down until its first word fits between the floats.
    virtual void start_line(int line, float first_word, float& y, float& x, float& width) = 0;
    virtual void item_placed() = 0;
    // A float stands at this point of the text. Before the first item of a line it takes its place at once, and the
    // line is started again beside it.
    virtual void float_met(element&) = 0;
    virtual void end_line(float next_y) = 0;

protected:
    ~line_guide() = default;
};

// An element that stands in the text as if it were a character.
struct inline_object {
    element* box = nullptr;
    element* around = nullptr;  // the text's element that it stands in
    bool floats = false;
    float width = 0, height = 0, baseline = 0;  // of the margin box
    float min_width = 0, max_width = 0;         // what it may be made, for the text's own widths
    SkRect placed = SkRect::MakeEmpty();        // by the last line placement
};

// Distances from the top of the paragraph; positions in UTF-16 units.
struct placed_line {
    float x, y, width, height, baseline, ascent, descent;
    int start, end, end_with_break;     // the end is without trailing spaces
    int first_page = 0, last_page = 0;  // 0 where nobody has cut the text into pages

    bool is_on_page(int n) const { return !n || !first_page || (first_page <= n && n <= last_page); }
};

struct line_rules {
    bool wraps = true;
    bool splits_words = true;      // when a line has room for nothing else
    bool breaks_anywhere = false;  // word-break: break-all
    int max_lines = INT32_MAX;
    bool ellipsis = false;  // where text is cut off
};

class shaped_text {
public:
    shaped_text(std::unique_ptr<skia::textlayout::Paragraph>, tool::array<inline_object>);

    float min_content_width();
    float max_content_width();
    // Breaks the lines anew, but shapes nothing.
    void resize_object(int index, float width, float height, float baseline);
    void set_object_limits(int index, float min_width, float max_width);
    float place_lines(line_guide&, const line_rules&);  // answers the height

    const tool::array<placed_line>& lines() const { return lines_; }
    tool::array<placed_line>& lines() { return lines_; }
    const tool::array<inline_object>& objects() const { return objects_; }

    // The cluster at a position, or nearest to a point.
    struct glyph_box {
        SkRect box;
        int start = 0, end = 0;
        bool is_rtl = false;
        int line = 0;
    };
    bool glyph_at(int position, glyph_box&);
    bool closest_glyph(float x, float y, glyph_box&);
    std::vector<skia::textlayout::TextBox> range_boxes(int start, int end);

    skia::textlayout::ParagraphImpl& paragraph() { return *paragraph_; }

private:
    enum class brk : uint8_t { none, soft, hard };
    struct word {
        int first, space, end;  // clusters: what is seen, then trailing spaces
        float width, space_width;
        int object;  // or −1 for text
        brk after;
    };
    // How far the text has been placed: a word, and the cluster where the rest of a divided one begins.
    struct place {
        int word = 0, cut = 0;
    };
    struct open_line;

    void shape();
    void cut_words();
    void measure();
    bool is_float(const word& w) const { return w.object >= 0 && objects_[w.object].floats; }
    void start_line(open_line&, const place&, line_guide&, const line_rules&);
    int group_end(int word) const;
    float group_width(const place&, int end, float& space) const;
    void fill_line(open_line&, place&, line_guide&, const line_rules&);
    bool divide_word(open_line&, place&, line_guide&);
    float add_line(const open_line&, const line_rules&, bool last);
    skia::textlayout::InternalLineMetrics line_metrics(const open_line&, bool& has_objects);
    void fix_object_order(skia::textlayout::TextLine&);
    void collect_object_boxes();
    bool to_glyph_box(const skia::textlayout::Paragraph::GlyphInfo&, glyph_box&) const;

    std::unique_ptr<skia::textlayout::ParagraphImpl> paragraph_;
    tool::array<inline_object> objects_;
    tool::array<word> words_;
    tool::array<placed_line> lines_;
    tool::array<int> object_runs_;  // the run of each object
    float min_width_ = 0, max_width_ = 0;
    bool shaped_ = false, measured_ = false, has_rtl_ = false;
};

}  // namespace html

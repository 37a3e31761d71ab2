// The glyphs of lines that somebody paints or looks into.
#include "layout/text/shaped_text.h"

#include "layout/text/line_breaks.h"
#include "layout/text/text_fonts.h"
#include "layout/text/text_looks.h"
#include "layout/text/text_styles.h"
#include "style/length_resolution.h"

#include "include/core/SkCanvas.h"

#include <array>

namespace html {

using skia::textlayout::TextAlign;

namespace {

// The lines of plain text that were looked at last, whoever has them.
class recent_lines {
public:
    static recent_lines& of_thread() {
        static thread_local recent_lines lines;
        return lines;
    }
    // Null, to be filled, for a line that isn't there.
    std::unique_ptr<glyph_lines>& find(unsigned placement, int line) {
        // Only the four slots of one group are looked at. If the line isn't there, the slot used
        // longest ago gives up its glyphs at once; fresh slots count as use 0 and go first. So the
        // reference holds only until another line of the group needs the slot.
        group& slots = slots_for(placement, line);
        const auto known =
            std::ranges::find_if(slots, [&](const slot& s) { return s.placement == placement && s.line == line; });
        slot& s = known != slots.end() ? *known : *std::ranges::min_element(slots, {}, &slot::last_use);
        if (known == slots.end()) s = {placement, line, 0, nullptr};
        s.last_use = ++uses_;
        return s.glyphs;
    }
    // 128 line numbers in a row lead to each group once, so more would only come round again. A
    // visit clears whatever the placement has in the group: with INT_MAX, that includes pieces,
    // whose numbers aren't those of lines.
    void forget(unsigned placement, int line_count = INT_MAX) {
        for (int line = 0; line < std::min(line_count, int(groups_.size())); ++line) {
            for (slot& s : slots_for(placement, line)) {
                if (s.placement == placement) s = {};
            }
        }
    }

private:
    struct slot {
        unsigned placement = 0;
        int line = 0;
        unsigned last_use = 0;
        std::unique_ptr<glyph_lines> glyphs;
    };
    // With a single slot for each line, two that are on the screen could take it from each other in every picture.
    using group = std::array<slot, 4>;
    // Neighbouring lines lie in neighbouring groups.
    group& slots_for(unsigned placement, int line) {
        return groups_[(placement * 7 + unsigned(line)) % groups_.size()];
    }

    std::array<group, 128> groups_;
    unsigned uses_ = 0;
};

constexpr int piece_length = 1000;  // of very long lines

}  // namespace

// Has to run while placement_, lines_ and words_ still belong to the old lines, as they tell where
// to look. A piece is kept by its start, not its line, so a text that may have some clears all
// groups.
void shaped_text::forget_glyphs() {
    const bool may_have_pieces = words_.length() > piece_length;
    if (!lines_.is_empty()) recent_lines::of_thread().forget(placement_, may_have_pieces ? INT_MAX : lines_.size());
}

glyph_lines* shaped_text::glyphs_of(view& v, int number, int& index) {
    placed_line& line = lines_[number];
    if (is_endless(line.start, line.end_with_break)) return nullptr;
    if (glyph_lines* part = find_complex(line.start)) {
        index = number - line_at(part->start());
        return part;
    }
    index = 0;
    std::unique_ptr<glyph_lines>& recent = recent_lines::of_thread().find(placement_, number);
    if (!recent) {
        const measured_line measured{words_, -line.ascent, line.descent};
        recent = std::make_unique<glyph_lines>(v, block_, flow_, objects_, line.start, line.end_with_break, &measured);
        const bool ends_hard = flow_.characters[size_t(line.end_with_break - 1)] == '\n';
        line_height height = height_of(line.start, line.end_with_break, ends_hard);
        // height_of knows nothing of the rounding to whole pixels. add_line put that into the
        // descent, so it is taken from there; otherwise the glyphs would get a line of another
        // height than the one placed.
        height.below = line.descent;
        recent->add_line(line, height, line.align);
    }
    return recent.get();
}

bool shaped_text::has_pieces(int number) const {
    const placed_line& line = lines_[number];
    // A piece finds its x by adding up word widths from the start of the line. That fails where
    // spaces are stretched, text is cut or objects stand between, and where the line begins inside
    // a divided word.
    if (line.end_with_break - line.start <= 2 * piece_length) return false;
    const int first = words_.word_at(line.start);
    return line.align == TextAlign::kLeft && !line.is_cut && objects_.is_empty() && !find_complex(line.start) &&
           first < words_.all().size() && words_.all()[first].start == line.start;
}

template <class Visit>
void shaped_text::each_piece(int number, Visit&& visit) const {
    const placed_line& line = lines_[number];
    // With words of six characters, space included, 996 are too few, so the first piece ends at
    // 1002. A line of 2400 is cut there and at 2004. The cuts follow from the words and the line
    // alone, so a piece has the same start each time and can be found again by it.
    line_piece piece{line.start, line.start, 0, 0};
    for (int n = words_.word_at(line.start); piece.end < line.end_with_break; ++n) {
        const text_word& w = words_.all()[n];
        piece.end = words_.end_of(n);
        piece.end_x += w.width + w.space_width;
        if (piece.end - piece.start < piece_length && piece.end < line.end_with_break) continue;
        if (visit(piece)) return;
        piece.start = piece.end, piece.x = piece.end_x;
    }
}

glyph_lines* shaped_text::glyphs_of(view& v, int number, const line_piece& piece) {
    if (is_endless(piece.start, piece.end)) return nullptr;
    // Start 0 becomes -1, and 1002 becomes -1003, so no piece is taken for a whole line, whose
    // numbers begin at 0.
    std::unique_ptr<glyph_lines>& recent = recent_lines::of_thread().find(placement_, -1 - piece.start);
    if (!recent) {
        // A copy, made into a line that begins piece.x further right. The last piece keeps the
        // line's own end, before the break.
        placed_line line = lines_[number];
        const measured_line measured{words_, -line.ascent, line.descent};
        recent = std::make_unique<glyph_lines>(v, block_, flow_, objects_, piece.start, piece.end, &measured);
        line_height height = height_of(line.start, line.end_with_break, false);
        height.below = line.descent;
        line.left += piece.x;
        line.start = piece.start;
        line.end = piece.end < line.end_with_break ? piece.end : line.end;
        line.end_with_break = piece.end;
        recent->add_line(line, height, line.align);
    }
    return recent.get();
}

void shaped_text::paint_line(view& v, int line, SkCanvas& canvas, float x, float y, uint32_t forced_color) {
    if (has_pieces(line)) {
        // Pieces left of the clip are passed over without making glyphs, and the walk stops at the
        // first one that reaches beyond its right edge.
        SkRect seen = canvas.getLocalClipBounds();
        seen.outset(lines_[line].height, 0);  // letters lean over
        return each_piece(line, [&](const line_piece& piece) {
            const float left = x + lines_[line].x;
            const bool is_seen = left + piece.end_x >= seen.left() && left + piece.x <= seen.right();
            if (glyph_lines* glyphs = is_seen ? glyphs_of(v, line, piece) : nullptr)
                glyphs->paint(0, canvas, x, y, forced_color);
            return left + piece.end_x > seen.right();
        });
    }
    int index;
    glyph_lines* glyphs = glyphs_of(v, line, index);
    if (!glyphs) return;
    glyphs->paint(index, canvas, x, y, forced_color);
    // A soft hyphen that ends the whole text breaks no word and stays unseen.
    const int last = lines_[line].end_with_break - 1;
    if (last + 1 < flow_.characters.length() && last >= 0 && flow_.characters[size_t(last)] == soft_hyphen)
        paint_hyphen(v, lines_[line], canvas, x, y, forced_color);
}

// Where a word is broken, its soft hyphen is seen.
void shaped_text::paint_hyphen(view& v, const placed_line& line, SkCanvas& canvas, float x, float y, uint32_t color) {
    // The range is the soft hyphen alone, so font and color are those of its own look. It takes up
    // the end of the line's width: with x 10, width 300 and hyphen 5, it is drawn at 305. A forced
    // color of 0 means none.
    each_look(flow_, block_, line.end_with_break - 1, line.end_with_break, [&](const text_look& look) {
        const tool::handle<const style> s = look.style_in(v);
        const SkFont& font = text_fonts::of_thread().find(*s, pixels(v, *look.of, s->font_size).y()).font;
        SkPaint ink;
        ink.setColor(color ? color : uint32_t(s->color.to_color().to_argb()));
        canvas.drawSimpleText(hyphen.data(), hyphen.size() * sizeof(char16_t), SkTextEncoding::kUTF16,
                              x + line.x + line.width - line.hyphen, y + line.baseline, font, ink);
    });
}

bool shaped_text::glyph_at(view& v, int position, glyph_box& out) {
    // line_at doesn't look at where a line ends, so text behind the last placed line is turned
    // away here, with out untouched.
    const int line = line_at(position);
    if (line < 0 || position >= lines_[line].end_with_break) return false;
    bool found = false;
    if (has_pieces(line)) {
        each_piece(line, [&](const line_piece& piece) {
            if (position >= piece.end) return false;
            const glyph_lines* glyphs = glyphs_of(v, line, piece);
            found = glyphs && glyphs->glyph_at(position, out);
            return true;
        });
    } else {
        int index;
        const glyph_lines* glyphs = glyphs_of(v, line, index);
        found = glyphs && glyphs->glyph_at(position, out);
    }
    out.line = line;
    return found;
}

bool shaped_text::closest_glyph(view& v, float x, float y, glyph_box& out) {
    if (lines_.is_empty()) return false;
    const placed_line* line = std::partition_point(lines_.begin(), lines_.end() - 1,
                                                   [y](const placed_line& l) { return l.y + l.height <= y; });
    const int number = int(line - lines_.begin());
    bool found = false;
    if (has_pieces(number)) {
        each_piece(number, [&](const line_piece& piece) {
            if (x >= line->x + piece.end_x && piece.end < line->end_with_break) return false;
            const glyph_lines* glyphs = glyphs_of(v, number, piece);
            found = glyphs && glyphs->closest_glyph(x, y, out);
            return true;
        });
    } else {
        int index;
        const glyph_lines* glyphs = glyphs_of(v, number, index);
        found = glyphs && glyphs->closest_glyph(x, y, out);
    }
    // A part with several lines isn't told which one is meant, so the line follows from the glyph
    // it found.
    out.line = line_at(out.start);
    return found;
}

std::vector<SkRect> shaped_text::range_boxes(view& v, int start, int end) {
    std::vector<SkRect> boxes;
    for (int n = std::max(line_at(start), 0); n < lines_.size() && lines_[n].start < end; ++n) {
        if (has_pieces(n)) {
            each_piece(n, [&](const line_piece& piece) {
                const glyph_lines* glyphs = piece.end > start && piece.start < end ? glyphs_of(v, n, piece) : nullptr;
                if (glyphs) glyphs->add_boxes(std::max(start, piece.start), std::min(end, piece.end), boxes);
                return piece.end >= end;
            });
            continue;
        }
        int index;
        const glyph_lines* glyphs = glyphs_of(v, n, index);
        if (glyphs && (!index || lines_[n].start <= start)) glyphs->add_boxes(start, end, boxes);
    }
    return boxes;
}

}  // namespace html

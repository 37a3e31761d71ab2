/*
 * Turns positions in a block's text into whole pixels for carets and ranges. Each query makes the
 * places of the block anew and gives up if there are none. Positions become places or edges of
 * characters, whose glyphs and lines then supply the boxes.
 */
#include "layout/text/caret_geometry.h"

#include "layout/text/text_places.h"
#include "view/view.h"

namespace html {

namespace {

gool::rect to_rect(const SkRect& r) { return {int(r.left()), int(r.top()), int(r.right()), int(r.bottom())}; }

}  // namespace

void caret_info::move(gool::point by) {
    for (int* x : {&x1, &x2}) *x += by.x;
    for (int* y : {&top, &bottom, &line_top, &line_bottom}) *y += by.y;
    glyph_box = glyph_box.translated(by);
}

bool get_text_caret(view& v, element& block, const bookmark& at, caret_info& out) {
    out = {};
    const text_places places(v, block);
    if (places.is_none()) return false;
    const text_places::edge edge = places.edge_of(at);
    glyph_box glyph;
    if (!places.text().glyph_at(v, edge.unit, glyph)) return false;
    out.glyph_box = to_rect(glyph.box);
    // Behind a left-to-right character is its right side, behind a right-to-left one its left. For
    // a box from 10 to 18, the right side gives x1 = 17 and x2 = 10.
    const bool at_right = glyph.is_rtl != edge.is_behind;
    out.x1 = at_right ? out.glyph_box.right - 1 : out.glyph_box.left;
    out.x2 = at_right ? out.glyph_box.left : out.glyph_box.right - 1;
    out.top = out.glyph_box.top;
    out.bottom = out.glyph_box.bottom - 1;
    const placed_line& line = places.text().lines().at(glyph.line);
    out.line = glyph.line;
    out.line_top = int(line.baseline - line.ascent);
    out.line_bottom = int(line.baseline + line.descent);
    out.owner = &block;
    return out.is_valid = true;
}

bool is_text_caret_stop(view& v, element& block, const bookmark& at) {
    const text_places places(v, block);
    if (places.is_none()) return false;
    bool shows = false;
    // The call fills shows while the left operand is evaluated, so it has to be read second.
    return places.name(places.of(at, &shows)).is_valid() && shows;
}

tool::array<gool::rect> get_range_boxes(view& v, element& block, const bookmark& from, const bookmark& to) {
    tool::array<gool::rect> boxes;
    const text_places places(v, block);
    if (places.is_none()) return boxes;
    const int start = places.of(from), end = places.of(to);
    // A range that is empty or runs backwards has no boxes; the two ends aren't swapped.
    if (start >= end) return boxes;
    for (const SkRect& box : places.text().range_boxes(v, start, end)) boxes.push(to_rect(box));
    return boxes;
}

}  // namespace html

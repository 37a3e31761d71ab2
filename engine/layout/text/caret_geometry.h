// Positions in laid-out text: where a caret stands, which position lies under a point, and how a caret moves.
#pragma once

#include "dom/element.h"

namespace html {

// In the coordinates of the element that laid the text out. The caret is one pixel wide, at x1, on the side of x2.
struct caret_info {
    bool is_valid = false;
    int x1 = 0, x2 = 0;       // the edge that it stands at, and the other one of its character
    int top = 0, bottom = 0;  // of the character
    int line_top = 0, line_bottom = 0;
    int line = 0;
    gool::rect glyph_box;
    tool::handle<element> owner;

    gool::rect rect() const { return {x1, top, x1 + 1, bottom + 1}; }
    void move(gool::point by);
};

// All of these answer false, or an invalid position, where the element lays out no text.
bool get_text_caret(view&, element& block, const bookmark&, caret_info&);
bool is_text_caret_stop(view&, element& block, const bookmark&);
// What the text from one position to another takes, line by line.
tool::array<gool::rect> get_range_boxes(view&, element& block, const bookmark& from, const bookmark& to);

// ---- layout/text/position_search.cpp

// The position nearest to a point of an element, of what lies in its flow. Towards the bottom or the top: only in the
// lines that the point or what comes after it on that side belongs to.
enum class towards { any = 0, bottom = 1, top = -1 };
bookmark find_position(view&, element&, gool::point, towards = towards::any);
// A caret passes these without looking in: pictures, controls, and what is generated, disabled or hidden.
bool is_crossed_whole(view&, const element&);
// The element whose lines have the position; null outside of texts.
element* find_text_around(view&, const bookmark&);

// ---- layout/text/caret_boxes.cpp: wherever in a page a position is; in the view's coordinates

gool::rect get_caret_rect(view&, const bookmark&);  // empty where no caret can be shown
gool::rect get_range_box(view&, const bookmark& a, const bookmark& b);

}  // namespace html

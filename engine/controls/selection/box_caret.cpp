/*
 * Works out two bars that mark a caret position beside a box, where no text is around to hold a
 * caret. A shape in dips is chosen by the kind of box and the side, then scaled and moved to the
 * box.
 */
#include "controls/selection/box_caret.h"

#include "layout/text/caret_geometry.h"
#include "view/view.h"

namespace html {

namespace {

// In dips, with the point that lies at the corner.
struct shape {
    gool::rect bars[2];
    gool::point hot_spot;
};
constexpr shape new_line = {{{0, 0, 1, 11}, {1, 5, 9, 6}}, {0, 5}};  // where a paragraph can begin
constexpr shape before_box = {{{0, 0, 9, 1}, {0, 1, 1, 9}}, {1, 1}};
constexpr shape behind_box = {{{8, 0, 9, 8}, {0, 8, 9, 9}}, {-5, 8}};

}  // namespace

bool get_box_caret(view& v, const bookmark& at, box_caret& out) {
    element* e = at.is_valid() ? at.node->as_element() : nullptr;
    if (!e || find_text_around(v, at)) return false;
    const bool is_behind = at.is_at_element_end();
    const shape& mark = !e->is_atomic() ? new_line : is_behind ? behind_box : before_box;
    const gool::rect box = e->get_border_box(v);
    const int scale = std::max(1, v.dips_to_pixels(1, 1).x);
    // The hot spot lands on the box's left edge, at its top or bottom. For before_box at scale 2,
    // the first bar runs from (-2, -2) to (16, 0) relative to the upper left corner.
    auto place = [&](int x, int y) {
        return gool::point{box.left + (x - mark.hot_spot.x) * scale,
                           (is_behind ? box.bottom : box.top) + (y - mark.hot_spot.y) * scale};
    };
    out.box = e;
    for (int i = 0; i < 2; ++i) {
        const gool::point start = place(mark.bars[i].left, mark.bars[i].top);
        const gool::point end = place(mark.bars[i].right, mark.bars[i].bottom);
        out.bars[i] = {start.x, start.y, end.x, end.y};
    }
    return true;
}

}  // namespace html

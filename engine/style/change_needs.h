// What a change of a style needs: all that the fields which differ need together. The table of them is in the .cpp.
#pragma once

namespace html {

class style;

enum class need : unsigned {
    nothing = 0,
    paint = 1,       // the box is painted again
    place = 2,       // it is painted elsewhere, though it stands where it stood
    stack = 4,       // it may lie above or below others, or hold others of what is positioned in it
    text = 8,        // its text is made anew; with this alone, all letters keep their places
    layout = 16,     // it is laid out
    boxes = 32,      // the boxes in it are made anew
    container = 64,  // and those that stand beside it
};

constexpr need operator|(need a, need b) { return need(unsigned(a) | unsigned(b)); }
constexpr need& operator|=(need& a, need b) { return a = a | b; }
constexpr bool has_any(need all, need wanted) { return unsigned(all) & unsigned(wanted); }
constexpr bool moves_boxes(need n) { return has_any(n, need::layout | need::boxes | need::container); }

need needs_of_change(const style& fresh, const style& old);

// Whether a box that is alone in its line takes a share of the room around it, as those above and below it do.
bool stands_as_block(const style&);

}  // namespace html

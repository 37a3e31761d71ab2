// Where inline elements stand in the text of their block: what each of them takes of each line. Whoever paints them,
// looks for what lies under the mouse, or tells scripts how large they are asks here.
#pragma once

#include "layout/text/text_block.h"

namespace html {

struct inline_object;
struct placed_line;

// Blocks interrupt the inline elements that they stand in, and have a line of their own.
bool holds_block(const shaped_text&, const placed_line&);

// What is hidden in a line takes the boxes in it along.
bool is_shown_in_line(const inline_object&, const element& block);

// Of one element. All places are those of the block's text.
class inline_box {
public:
    inline_box(view&, element& block, text_flow&, const text_flow::inline_element&);

    // Those that may have a part of it.
    tool::slice<placed_line> lines(tool::slice<placed_line> among) const;
    // How far its border reaches, which is known before anybody looks for its letters.
    int top(const placed_line&) const;
    int bottom(const placed_line&) const;
    // What a line has of its text. False for a line without any of it, and for that of a block.
    bool find_text(const placed_line&, gool::rect& text) const;
    // The text with what is around it on the sides where the element doesn't go on in another line.
    gool::rect with(const gool::insets& around, const placed_line&, const gool::rect& text) const;

    const gool::insets& padding() const { return padding_; }
    const gool::insets& border() const { return border_; }

private:
    int baseline(const placed_line&) const;

    view& view_;
    text_flow& flow_;
    const text_flow::inline_element& which_;
    gool::insets padding_, border_;
    int above_ = 0, below_ = 0;  // the baseline
};

// All that an element takes, from the first of its lines to the last one; empty when it has no part in a text.
enum class box_edge { content, padding, border };
gool::rect get_inline_box(view&, element&, box_edge);  // in the view

}  // namespace html

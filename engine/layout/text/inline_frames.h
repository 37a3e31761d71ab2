// Margins, borders and paddings of elements in a line of text: they take room at both ends of the element, and none
// above or below it. Where the text is broken, so is the frame.
#pragma once

#include "layout/text/text_block.h"

namespace html {

struct placed_line;

// Whether there is more to the element than its text. Most have nothing else.
bool has_inline_box(const style&);
// Whether the element's background belongs to a frame, which is more than the text's own.
bool has_frame(const style&);

// What the style asks for at an end of the element, and what stands there in the text: it has no box of its own.
int find_room_at_edge(view&, element&, bool at_start);
tool::handle<element> make_inline_edge(element&);
bool is_inline_edge(const element&);

// Under the text.
void paint_inline_frames(view&, element& block, text_flow&, tool::slice<placed_line>, gool::graphics&, gool::point at);

}  // namespace html

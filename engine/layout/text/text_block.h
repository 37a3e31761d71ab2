// The text that an element lays out: its inline content as one paragraph, and where each character came from.
//
// Such an element has the flow `text`. Either all of its content is inline, or it is an anonymous block around a run of
// inline nodes, whose nodes belong to the element around it.
#pragma once

#include "layout/layout_flow.h"
#include "style/computed_style.h"

#include <memory>

namespace gool {
class graphics;
}

namespace html {

class shaped_text;

// A stretch of the paragraph that comes from one node. An element that stands in the text is one NUL.
struct text_run {
    int node_offset = 0, text_start = 0, length = 0;  // UTF-16 units
    mark_set marks;
    tool::handle<node> source;
    int text_end() const { return text_start + length; }
};

class text_flow {
public:
    text_flow();
    ~text_flow();

    const text_run* run_at(int position) const;  // null behind the end

    tool::array<tool::handle<node>> nodes;  // the inline content, in order
    // What the nodes gave; made when the text is first measured.
    std::unique_ptr<shaped_text> paragraph;
    tool::ustring characters;
    tool::array<text_run> runs;
    tool::handle<const style> built_style;
    int built_fonts = 0;  // the generation of the fonts that it was shaped with

    // Elements with a position of their own, and where in the text they would stand.
    struct out_of_line {
        tool::handle<element> box;
        int position;
    };
    tool::array<out_of_line> positioned;

    // Its inline elements, those before the ones in them, and where the text of each begins and ends.
    struct inline_element {
        tool::handle<element> of;
        int start, end;
        bool has_start, has_end;  // room of its own before the text, and behind it
        bool is_framed;           // its background isn't painted with its letters, or it has a border
    };
    tool::array<inline_element> inline_elements;
    int last_asked = 0;  // of these

    // A first letter that floats, or has room around it.
    tool::handle<element> boxed_letter;
    // The text up to here is in the style that its block has for first lines; 0 where no page asks for that. Beyond the
    // text until somebody has broken it into lines.
    int first_line_end = 0;

    int shared_height = 0;              // what percentages refer to that the style alone doesn't tell; 0 while unknown
    uint32_t forced_color = 0;          // 0xAARRGGBB for all of the text; 0 leaves each element its own
    bool in_layout = false;             // while a pass runs here, all others do nothing
    bool is_empty_placeholder = false;  // a space that cannot be seen holds the line of an empty block
    bool has_frames = false;            // around inline elements
    bool has_outlines = false;
    bool has_relative_elements = false;  // which may be seen elsewhere than in their line
    bool clears_floats = false;         // behind a line break
    bool spell_checked = false;
};

// Shaped, and shaped again when the style or the fonts have changed. Null when the element is no text block.
text_flow* ensure_text(view&, element&);
// In lines, too: text that only gets another colour keeps its place, and has none until somebody asks for them.
text_flow* ensure_lines(view&, element&);

// Of an element that is one line in a long column, and that nobody sees yet: it keeps the sizes of its text, which is
// made again for whoever looks at it.
void put_line_aside(view&, element&);

// Whether it is a block around inline nodes that hold nothing, such as an anchor. Margins meet across it.
bool is_blank_text(view&, element&);

// Breaks the text into lines between the floats, and places what stands in it. Answers the height.
int place_lines(view&, element&, text_flow&);
// Where a box in the text takes a share of the height around it, which only the height pass knows; 0 otherwise.
int find_shared_height(view&, const element&, const text_flow&);

// The text between two forced breaks, or ends, has become another one, up to a new end.
struct text_change {
    int start, old_end, new_end;
};
int place_change(view&, element&, text_flow&, const text_change&);

// The first or the last line of an element's text, wherever in it that is. In the element's coordinates.
struct text_line_box {
    int top = 0, height = 0, ascent = 0;
};
bool find_text_line(view&, element&, bool first, text_line_box&);

// The element in the text that is under the point, from what stands in it or from inline elements; null for the block's
// own text.
element* find_in_text(view&, element& block, gool::point, int mode);

// Only the lines of the view's current page.
void draw_text(view&, element&, gool::graphics&, gool::point origin);
int paginate_lines(text_flow&, struct page_break&);  // answers how many lines it has come to

}  // namespace html

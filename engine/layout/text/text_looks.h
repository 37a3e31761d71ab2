// In whose style each stretch of a text is written.
#pragma once

#include "layout/text/text_block.h"
#include "style/style_codes.h"

namespace html {

struct text_look {
    int start = 0, end = 0;  // positions in the text
    element* of = nullptr;
    mark_set marks;
    element* object = nullptr;  // that stands there instead of text

    // Of the element, or of its text under these marks.
    tool::handle<const style> style_in(view& v) const {
        of->used_style(v);
        return marks.is_empty() ? of->used_style_handle() : of->mark_style(v, marks);
    }
};

// The element around a text, if it shows its content without a box of its own: the text stands in the next box, but in
// the style of that element.
inline element* find_boxless_parent(const node& n) {
    element* above = n.is_text() ? n.parent() : nullptr;
    return above && above->used_style().display == display::contents ? above : nullptr;
}

// From one position of a block's text to another.
template <class Visit>
void each_look(const text_flow& flow, element& block, int start, int end, Visit&& visit) {
    text_look look;
    for (const text_run* run = flow.run_at(start); run && run != flow.runs.end() && run->text_start < end; ++run) {
        element* own = run->source->as_element();
        element* above = run->source->layout_parent();
        if (element* boxless = above && above->is_synthetic() ? find_boxless_parent(*run->source) : nullptr)
            above = boxless;
        element* object = own && !flow.characters[size_t(run->text_start)] ? own : nullptr;
        element* of = own && !object ? own : above ? above : &block;
        if (object || look.object || look.of != of || look.marks != run->marks) {
            if (look.of) visit(std::as_const(look));
            look = {std::max(run->text_start, start), 0, of, run->marks, object};
        }
        look.end = std::min(run->text_end(), end);
    }
    if (look.of) visit(std::as_const(look));
}

}  // namespace html

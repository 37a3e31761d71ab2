// Carets and ranges in the coordinates of a view.
#include "dom/range_walker.h"
#include "layout/layout_flow.h"
#include "layout/text/caret_geometry.h"
#include "view/view.h"

namespace html {

namespace {

// Places in text count from the content, which is shifted against its block: with the block at y
// 100 and an offset of 30, a line at 50 shows at 120.
gool::point text_origin(view& v, element& block) { return block.position_in_view(v) - block.layout().content_offset; }

}  // namespace

// A text block answers from its lines first. If they have no caret for the position, or the
// element is no text block, the caret stands at an edge of the border box.
bool element::get_caret_info(html::view& v, const bookmark& at, caret_info& out) {
    out = {};
    if (!at.is_valid()) return false;
    if (is_text_block() && get_text_caret(v, *this, at, out)) return true;
    gool::rect box = get_border_box(v);
    const bool at_end = at.is_at_element_end();
    // Beside a list or a table, a line can begin; a mark at the edge shows it.
    constexpr int half_mark = 5;
    const int edge = at_end ? box.bottom : box.top;
    // For an edge at y 40 the mark covers the pixels 35 to 45, and being one pixel wide, it has x1
    // equal to x2. An atomic element keeps its box, so its caret is as high as itself.
    if (!is_atomic()) box = gool::rect::at({box.left, edge - half_mark}, {1, 2 * half_mark + 1});
    out.glyph_box = box;
    out.x1 = at_end ? box.right - 1 : box.left;
    out.x2 = at_end ? box.left : box.right - 1;
    out.top = out.line_top = box.top;
    out.bottom = out.line_bottom = box.bottom - 1;
    out.owner = this;
    return out.is_valid = true;
}

gool::rect get_caret_rect(view& v, const bookmark& at) {
    // Held: asking for the lines may renew the boxes around them.
    tool::handle<element> box = at.is_valid() ? find_text_around(v, at) : nullptr;
    // Outside of texts only an element can show a caret; for another node the box stays null and
    // the answer is empty.
    if (!box && at.is_valid()) box = at.node->as_element();
    caret_info caret;
    if (!box || !box->get_caret_info(v, at, caret)) return {};
    const gool::point origin = box->is_text_block() ? text_origin(v, *box) : box->position_in_view(v);
    return caret.rect().translated(origin);
}

gool::rect get_range_box(view& v, const bookmark& a, const bookmark& b) {
    range_walker walker(a, b);
    gool::rect all;
    for (bookmark at; walker.next(at);) {
        if (at.node->is_text()) {
            // The part of this node that lies in the range is measured in one go, and the walker
            // then continues from its end instead of passing the same characters singly.
            const bookmark to = walker.end_in(*at.node);
            if (const tool::handle<element> block = at.node->text_block()) {
                for (const gool::rect& box : get_range_boxes(v, *block, at, to))
                    all = all.unite(box.translated(text_origin(v, *block)));
            }
            walker.current = to;
        } else if (at.node->is_atomic() && at.node->is_at_start(at)) {
            // Counts as a whole, and only if the range includes its start; what is inside is
            // skipped.
            all = all.unite(at.node->as_element()->get_border_box(v, origin::view));
            walker.current = at.node->end_position();
        }
    }
    return all;
}

// A block has a border box to give. Text and inline nodes are measured as a range over their
// content, which needs a visible parent.
gool::rect node::view_box(html::view& v) const {
    const element *above = parent(), *e = as_element();
    if (e && e->is_block()) return const_cast<element*>(e)->get_border_box(v, origin::view);
    return above && above->is_visible_up_to(v) ? get_range_box(v, start_position(), end_position()) : gool::rect();
}

}  // namespace html

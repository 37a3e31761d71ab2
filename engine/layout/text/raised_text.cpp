/*
 * Finds the parts of relatively positioned inline elements that lie over positioned boxes of the
 * same paragraph. The boxes are first gathered from the stack with their areas; then each line of
 * such an element, and each object in it, is compared with them. The stack's order is kept, so
 * that searching from its end gives the last box covered.
 */
#include "layout/text/raised_text.h"

#include "layout/paint/paint_box.h"
#include "layout/text/inline_boxes.h"
#include "layout/text/shaped_text.h"
#include "style/style_codes.h"

namespace html {

namespace {

struct box_in_text {
    const element* box;
    gool::rect area;
    int position;  // in the text
};

std::vector<box_in_text> find_boxes(view& v, const text_flow& flow, const std::vector<layout::stacked_element>& stack) {
    std::vector<box_in_text> found;
    for (const layout::stacked_element& s : stack) {
        const auto met = std::ranges::find_if(flow.positioned, [&](const auto& p) { return p.box == s.box; });
        if (s.z_index || met == flow.positioned.end() || !s.box->has_box()) continue;
        const gool::point in_flow{s.box->layout().x, s.box->layout().y};
        // The area is where layout put the box, moved by as much as the stack's place differs from
        // it: from x = 10 to s.at.x = 15, it moves by 5.
        found.push_back({s.box.get(), get_placed_paint_box(v, *s.box).translated(s.at - in_flow), met->position});
    }
    return found;
}

bool lies_in(const element* box, const element& around) {
    while (box && box != &around) box = box->style_parent();
    return box;
}

}  // namespace

std::vector<raised_text> find_raised_text(view& v, element& block, const std::vector<layout::stacked_element>& stack) {
    std::vector<raised_text> raised;
    text_flow* flow = !stack.empty() && block.is_text_block() ? ensure_lines(v, block) : nullptr;
    if (!flow || !flow->paragraph || flow->in_layout || !flow->has_relative_elements) return raised;
    const std::vector<box_in_text> boxes = find_boxes(v, *flow, stack);
    if (boxes.empty()) return raised;
    for (const text_flow::inline_element& e : flow->inline_elements) {
        if (e.start < boxes[0].position || e.of->used_style(v).position != position::relative) continue;
        auto raise = [&](const gool::rect& area) {
            const auto above = std::find_if(boxes.rbegin(), boxes.rend(), [&](const box_in_text& b) {
                // A box counts when it comes no later than the element and isn't part of it; text
                // is not raised above a box that it contains.
                return b.position <= e.start && b.area.overlaps(area) && !lies_in(b.box, *e.of);
            });
            if (above != boxes.rend()) raised.push_back({area, above->box});
        };
        const inline_box box(v, block, *flow, e);
        for (const placed_line& line : box.lines(flow->paragraph->lines())) {
            if (gool::rect text; box.find_text(line, text)) raise(box.with(box.padding() + box.border(), line, text));
        }
        for (const inline_object& o : flow->paragraph->objects()) {
            // Rounded outwards, so that pixels covered in part count: 10.3 to 20.2 becomes 10 to
            // 21.
            const SkIRect pixels = o.placed.roundOut();
            if (o.has_box() && o.position >= e.start && o.position < e.end)
                raise({pixels.left(), pixels.top(), pixels.right(), pixels.bottom()});
        }
    }
    return raised;
}

}  // namespace html

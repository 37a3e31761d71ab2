#include "layout/text/raised_text.h"

#include "layout/paint/paint_box.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"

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
        found.push_back({s.box.get(), get_placed_paint_box(v, *s.box).translated(s.at - in_flow), met->position});
    }
    return found;
}

const element* find_positioned_around(const node& in_text) {
    const element* e = in_text.parent();
    while (e && !e->has_box() && e->used_style().position != position::relative) e = e->parent();
    return e && !e->has_box() ? e : nullptr;
}

bool lies_in(const element* box, const element& around) {
    while (box && box != &around) box = box->style_parent();
    return box;
}

}  // namespace

std::vector<raised_text> find_raised_text(view& v, element& block, const std::vector<layout::stacked_element>& stack) {
    std::vector<raised_text> raised;
    text_flow* flow = !stack.empty() && block.is_text_block() ? ensure_lines(v, block) : nullptr;
    if (!flow || !flow->paragraph || flow->in_layout) return raised;
    const std::vector<box_in_text> boxes = find_boxes(v, *flow, stack);
    if (boxes.empty()) return raised;
    for (const text_run& run : flow->runs) {
        const element* around = run.text_start < boxes[0].position ? nullptr : find_positioned_around(*run.source);
        if (!around) continue;
        for (const SkRect& part : flow->paragraph->range_boxes(v, run.text_start, run.text_end())) {
            const SkIRect pixels = part.roundOut();
            const gool::rect area{pixels.left(), pixels.top(), pixels.right(), pixels.bottom()};
            const auto above = std::find_if(boxes.rbegin(), boxes.rend(), [&](const box_in_text& b) {
                return b.position <= run.text_start && b.area.overlaps(area) && !lies_in(b.box, *around);
            });
            if (above != boxes.rend()) raised.push_back({area, above->box});
        }
    }
    return raised;
}

}  // namespace html

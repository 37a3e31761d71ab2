/*
 * Finds the rectangle that an inline element offers to what is positioned in it. It looks for the
 * first and the last text run inside the element, then takes the left edge from the line of the
 * first and the right edge from the line of the last, with heights from the element's font.
 */
#include "layout/text/inline_room.h"

#include "layout/baselines.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"

namespace html {

// The block is set even when the answer is false, and is null if the element stands in no text
// block.
bool find_inline_room(view& v, element& e, gool::rect& room, element*& block) {
    block = e.layout_parent();
    while (block && !block->is_text_block()) block = block->layout_parent();
    const text_flow* flow = block ? ensure_text(v, *block) : nullptr;
    if (!flow || !flow->paragraph || flow->paragraph->lines().is_empty()) return false;
    auto is_inside = [&e](const node* n) {
        while (n && n != &e) n = n->parent();
        return n != nullptr;
    };
    // The end of the runs stands for "none found yet". Runs are in text order, so the first and
    // last hit enclose the others.
    const text_run *first = flow->runs.end(), *last = first;
    for (const text_run& run : flow->runs) {
        if (!is_inside(run.source.get())) continue;
        if (first == flow->runs.end()) first = &run;
        last = &run;
    }
    if (first == flow->runs.end()) return false;

    const tool::array<placed_line>& lines = flow->paragraph->lines();
    auto line_at = [&](int position) {
        // The last line is left out of the search and is the answer when no other fits, so the
        // result is always a line. This needs at least one, which was tested above.
        return std::partition_point(lines.begin(), lines.end() - 1,
                                    [&](const placed_line& l) { return l.end_with_break <= position; });
    };
    auto part_in = [&](const placed_line& line) {
        SkRect part = SkRect::MakeEmpty();
        const int start = std::max(first->text_start, line.start), end = std::min(last->text_end(), line.end);
        for (const SkRect& box : flow->paragraph->range_boxes(v, start, end))
            part.join({box.left(), 0, box.right(), 1});
        return part;
    };
    // Minus 1, because the end of a run may already be the start of the next line.
    const placed_line &top = *line_at(first->text_start), &bottom = *line_at(last->text_end() - 1);
    const SkFontMetrics font = font_metrics_of(v, e);
    const float shift = layout::get_seen_shift(v, *block, e);
    // The corners come from different lines: text that begins at 300 and ends at 80 two lines
    // below gives a right edge left of the left one.
    room = {int(std::lround(part_in(top).left())), int(std::lround(top.baseline + font.fAscent + shift)),
            int(std::lround(part_in(bottom).right())), int(std::lround(bottom.baseline + font.fDescent + shift))};
    const style& s = e.used_style();
    auto padding = [&](int side) {
        return layout::inset_to_pixels(v, e, s.padding[size_t(side)], layout::axis::horizontal, 0);
    };
    room = {room.left - padding(0), room.top - padding(1), room.right + padding(2), room.bottom + padding(3)};
    return true;
}

}  // namespace html

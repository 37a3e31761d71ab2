// Where an element's text begins and ends, for what is placed beside it, and what lies under a point of it.
#include "layout/hit_testing.h"
#include "layout/positioned_elements.h"
#include "layout/text/inline_boxes.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "style/computed_style.h"
#include "view/view.h"

#include <climits>

namespace html {

bool find_text_line(view& v, element& e, bool first, text_line_box& out) {
    // Between two layouts, a text whose style has changed may have lost its lines.
    if (text_flow* flow = v.laying_out() ? ensure_text(v, e) : ensure_lines(v, e)) {
        if (!flow->paragraph || flow->paragraph->lines().is_empty()) return false;
        const placed_line& line = first ? flow->paragraph->lines().front() : flow->paragraph->lines().back();
        const int top = int(std::lround(line.y)), baseline = int(std::lround(line.baseline));
        out = {top, int(std::lround(line.height)), baseline - top};
        return true;
    }
    const tool::array<tool::handle<element>>& items = e.layout().items;
    for (int i = 0; i < items.size(); ++i) {
        element& item = *items[first ? i : items.size() - 1 - i];
        if (item.is_positioned(v) || item.float_side(v) || !find_text_line(v, item, first, out)) continue;
        out.top += item.layout().y;
        return true;
    }
    return false;
}

namespace {

element* find_in_objects(view& v, element& block, const shaped_text& text, gool::point p, int mode) {
    for (int i = text.objects().size(); i--;) {
        const inline_object& o = text.objects()[i];
        // Boxes with a place in the stack were looked for where they have been moved to.
        if (!o.has_box() || o.is_cut_off || o.floats || !is_shown_in_line(o, block) || layout::is_stacked(v, *o.box))
            continue;
        const gool::point at{o.box->layout().x, o.box->layout().y};
        element* found = layout::find_in_child(v, *o.box, at, p, mode);
        if (found && !layout::lets_mouse_through(found, block)) return found;
    }
    return nullptr;
}

// The positions in the text that may be seen near a height.
std::pair<int, int> find_text_near(const tool::array<placed_line>& lines, int y) {
    constexpr float farthest = 100;  // that an inline element reaches beyond its line
    const placed_line* first = std::partition_point(
        lines.begin(), lines.end(), [&](const placed_line& l) { return l.y + l.height + farthest < float(y); });
    const placed_line* last =
        std::partition_point(first, lines.end(), [&](const placed_line& l) { return l.y - farthest <= float(y); });
    return first == last ? std::pair(0, -1) : std::pair(first->start, last[-1].end_with_break);
}

}  // namespace

element* find_in_text(view& v, element& block, gool::point p, int mode) {
    text_flow* flow = ensure_lines(v, block);
    if (!flow || !flow->paragraph || flow->in_layout) return nullptr;
    if (element* found = find_in_objects(v, block, *flow->paragraph, p, mode)) return found;
    const tool::array<placed_line>& lines = flow->paragraph->lines();
    const auto [from, to] = flow->has_relative_elements ? std::pair(0, INT_MAX) : find_text_near(lines, p.y);
    // Later ones lie above those before, and inner ones above those around them.
    for (int i = flow->inline_elements.size(); i--;) {
        const text_flow::inline_element& e = flow->inline_elements[i];
        if (e.start > to || e.end < from || !e.of->is_visible(v) || layout::lets_mouse_through(e.of.get(), block))
            continue;
        const inline_box box(v, block, *flow, e);
        for (const placed_line& line : box.lines(lines)) {
            gool::rect text;
            if (p.y >= box.top(line) && p.y < box.bottom(line) && box.find_text(line, text) &&
                layout::is_pixel_of(box.with(box.padding() + box.border(), line, text), p))
                return e.of.get();
        }
    }
    return nullptr;
}

}  // namespace html

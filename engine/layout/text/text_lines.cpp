// Where an element's text begins and ends, for what is placed beside it, and what lies under a point of it.
#include "layout/hit_testing.h"
#include "layout/positioned_elements.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "style/computed_style.h"

namespace html {

bool find_text_line(view& v, element& e, bool first, text_line_box& out) {
    if (text_flow* flow = ensure_text(v, e)) {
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

element* find_in_text(view& v, element& block, gool::point p, int mode) {
    text_flow* flow = ensure_lines(v, block);
    glyph_box glyph;
    if (!flow || !flow->paragraph || flow->in_layout || flow->paragraph->lines().is_empty()) return nullptr;
    const gool::pointf middle{float(p.x) + 0.5f, float(p.y) + 0.5f};  // of the pixel
    if (!flow->paragraph->closest_glyph(v, middle.x, middle.y, glyph)) return nullptr;
    if (!glyph.box.contains(middle.x, middle.y)) return nullptr;
    const text_run* run = flow->run_at(glyph.start);
    if (!run) return nullptr;
    if (element* object = run->source->as_element(); object && object->has_box()) {
        if (layout::is_stacked(v, *object)) return nullptr;  // it was looked for where it has been moved to
        return layout::find_in_child(v, *object, {object->layout().x, object->layout().y}, p, mode);
    }
    element* around = run->source->layout_parent();
    return around != &block && around->is_inline(v) && around->is_visible(v) ? around : nullptr;
}

}  // namespace html

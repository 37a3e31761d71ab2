// Paints a paragraph, what stands in it, the outlines of its inline elements, and the caret in it.
#include "dom/selection_ctx.h"
#include "graphics/drawing_interface.h"
#include "graphics/skia/skia_access.h"
#include "layout/layout_flow.h"
#include "layout/paint/borders.h"
#include "layout/text/caret_geometry.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "style/computed_style.h"
#include "view/view.h"

namespace html {

namespace {

void paint_lines(view& v, text_flow& flow, SkCanvas& canvas, gool::point at, const gool::rect& visible) {
    const tool::array<placed_line>& lines = flow.paragraph->lines();
    const placed_line* line = std::partition_point(lines.begin(), lines.end(), [&](const placed_line& l) {
        return float(at.y) + l.y + l.height < float(visible.top);
    });
    // Accents and shadows may reach into the neighbouring lines.
    if (line != lines.begin()) --line;
    for (; line != lines.end() && float(at.y) + line->y - line->height <= float(visible.bottom); ++line) {
        if (line->is_on_page(v.current_page))
            flow.paragraph->paint_line(v, int(line - lines.begin()), canvas, float(at.x), float(at.y),
                                       flow.forced_color);
    }
}

bool is_on_page(text_flow& flow, const inline_object& o, int page) {
    const tool::array<placed_line>& lines = flow.paragraph->lines();
    const placed_line* line = std::partition_point(
        lines.begin(), lines.end(), [&](const placed_line& l) { return l.y + l.height <= o.placed.centerY(); });
    return line == lines.end() || line->is_on_page(page);
}

void paint_inline_outlines(view& v, text_flow& flow, gool::graphics& g, gool::point at) {
    const element* last = nullptr;
    for (const text_run& run : flow.runs) {
        for (element* e = run.source->parent(); e && e->is_inline(v) && e != last; e = e->parent()) {
            if (!has_outline(e->used_style(v))) continue;
            for (const gool::rect& box : inline_fragments(v, flow, *e)) paint_outline(v, *e, g, box.translated(at));
            last = e;
        }
    }
}

void paint_caret(view& v, element& block, gool::graphics& g, gool::point at) {
    selection_ctx* selection = v.current_selection;
    caret_info caret;
    if (!selection || !selection->caret.is_valid() || find_text_around(v, selection->caret) != &block ||
        !get_text_caret(v, block, selection->caret, caret))
        return;
    caret.move(at);
    selection->draw_caret(v, g, caret);
}

// What is hidden in a line takes the boxes in it along.
bool is_shown_in_line(const inline_object& o, const element& block) {
    for (const element* e = o.around; e && e != &block; e = e->style_parent()) {
        if (e->used_style().visibility.or_default() != visibility::visible) return false;
    }
    return true;
}

}  // namespace

tool::array<gool::rect> inline_fragments(view& v, text_flow& flow, const element& e) {
    int start = INT_MAX, end = 0;
    for (const text_run& run : flow.runs) {
        if (!e.contains(run.source.get())) continue;
        start = std::min(start, run.text_start);
        end = std::max(end, run.text_end());
    }
    tool::array<gool::rect> boxes;
    if (start >= end) return boxes;
    for (const SkRect& box : flow.paragraph->range_boxes(v, start, end))
        boxes.push({int(box.left()), int(box.top()), int(box.right()), int(box.bottom())});
    return boxes;
}

void draw_text(view& v, element& block, gool::graphics& g, gool::point at) {
    text_flow* flow = ensure_text(v, block);
    SkCanvas* canvas = xskia::canvas_of(g);
    if (!flow || !flow->paragraph || !canvas) return;
    if (flow->paragraph->lines().is_empty() && !flow->characters.is_empty()) block.relayout(v);
    paint_lines(v, *flow, *canvas, at, g.clip_box);
    for (const inline_object& o : flow->paragraph->objects()) {
        if (o.floats || o.box->is_positioned(v) || !is_on_page(*flow, o, v.current_page)) continue;
        if (!is_shown_in_line(o, block)) continue;
        o.box->draw(v, g, at + gool::point{o.box->layout().x, o.box->layout().y});
    }
    if (flow->has_outlines) paint_inline_outlines(v, *flow, g, at);
    paint_caret(v, block, g, at);
}

}  // namespace html

#include "layout/text/caret_geometry.h"

#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "view/view.h"

namespace html {

namespace {

text_flow* laid_out_text(view& v, element& block) {
    text_flow* flow = ensure_text(v, block);
    if (!flow || !flow->paragraph) return nullptr;
    if (flow->paragraph->lines().is_empty()) block.ensure_geometry(v);
    flow = ensure_text(v, block);
    return flow && flow->paragraph && !flow->paragraph->lines().is_empty() ? flow : nullptr;
}

// The paragraph's position of a bookmark; −1 when it isn't in the text.
int to_text_position(const text_flow& flow, const element& block, const bookmark& at) {
    if (!at.node) return -1;
    for (const text_run& run : flow.runs) {
        const element* box = run.source->as_element();
        if (box && box != &block && box->contains(at.node.get())) return run.text_start + at.after;
    }
    const int pos = gool::or_zero(at.pos);
    const text_run* nearest = nullptr;
    for (const text_run& run : flow.runs) {
        if (run.source != at.node) continue;
        if (pos < run.node_offset) break;
        nearest = &run;
        if (pos < run.node_offset + run.length) break;
    }
    // White space that isn't shown counts as the place behind what is.
    if (nearest) return nearest->text_start + std::min(pos - nearest->node_offset, nearest->length);
    for (const text_run& run : flow.runs) {
        if (run.source == at.node) return run.text_start;
    }
    return -1;
}

bookmark to_bookmark(const text_flow& flow, int position, bool after) {
    const text_run* run = flow.run_at(position);
    if (!run) return {};
    if (run->source->as_element()) return run->source->position_in_parent(after);
    return {run->source.get(), run->node_offset + position - run->text_start, after};
}

gool::rect to_rect(const SkRect& r) { return {int(r.left()), int(r.top()), int(r.right()), int(r.bottom())}; }

}  // namespace

bool get_text_caret(view& v, element& block, const bookmark& at, caret_info& out) {
    out = {};
    text_flow* flow = laid_out_text(v, block);
    const int length = flow ? flow->characters.length() : 0;
    int position = flow ? to_text_position(*flow, block, at) : -1;
    if (position < 0 || !length) return false;
    bool stands_behind = at.after && !flow->is_empty_placeholder;
    if (position >= length) {
        position = length - 1;
        stands_behind = true;
    }
    shaped_text::glyph_box glyph;
    if (!flow->paragraph->glyph_at(position, glyph)) return false;
    out.glyph_box = to_rect(glyph.box);
    const bool at_right = glyph.is_rtl != stands_behind;
    out.x1 = at_right ? out.glyph_box.right - 1 : out.glyph_box.left;
    out.x2 = at_right ? out.glyph_box.left : out.glyph_box.right - 1;
    out.top = out.glyph_box.top;
    out.bottom = out.glyph_box.bottom - 1;
    const placed_line& line = flow->paragraph->lines().at(glyph.line);
    out.line = glyph.line;
    out.line_top = int(line.baseline - line.ascent);
    out.line_bottom = int(line.baseline + line.descent);
    out.owner = &block;
    return out.is_valid = true;
}

bookmark find_text_position(view& v, element& block, gool::point p) {
    text_flow* flow = laid_out_text(v, block);
    shaped_text::glyph_box glyph;
    if (!flow || !flow->paragraph->closest_glyph(float(p.x), float(p.y), glyph)) return {};
    if (flow->is_empty_placeholder) return flow->nodes[0]->start_position();
    const bool in_right_half = float(p.x) > glyph.box.centerX();
    return to_bookmark(*flow, glyph.start, in_right_half != glyph.is_rtl);
}

bool move_in_text(view& v, element& block, bookmark& at, caret_move move) {
    text_flow* flow = laid_out_text(v, block);
    const int length = flow ? flow->characters.length() : 0;
    if (!length) return false;
    auto go = [&](int position, bool after) {
        bookmark found = to_bookmark(*flow, std::clamp(position, 0, length - 1), after);
        if (!found.is_valid()) return false;
        at = found;
        return true;
    };
    if (move == caret_move::start) return go(0, false);
    if (move == caret_move::end) return go(length - 1, true);

    const int position = to_text_position(*flow, block, at);
    if (position < 0) return false;
    // Between characters: behind one is before the next.
    int place = std::min(position + (at.after && position < length), length);
    shaped_text::glyph_box glyph;
    switch (move) {
        case caret_move::line_start:
        case caret_move::line_end: {
            if (!flow->paragraph->glyph_at(std::min(position, length - 1), glyph)) return false;
            const placed_line& line = flow->paragraph->lines().at(glyph.line);
            if (move == caret_move::line_start || line.end == line.start) return go(line.start, false);
            return go(line.end - 1, true);
        }
        case caret_move::forward:
        case caret_move::next: {
            if (place >= length || !flow->paragraph->glyph_at(place, glyph)) return false;
            // Behind a line's end is the start of the next one.
            const bool is_break = flow->characters[size_t(place)] == '\n';
            return is_break && glyph.end < length ? go(glyph.end, false) : go(glyph.end - 1, true);
        }
        case caret_move::backward:
        case caret_move::previous:
            if (place <= 0 || !flow->paragraph->glyph_at(place - 1, glyph)) return false;
            return go(glyph.start, false);
        default: return false;
    }
}

bool is_text_caret_stop(view& v, element& block, const bookmark& at) {
    text_flow* flow = laid_out_text(v, block);
    if (!flow || !at.node || block.tag == tag::br) return false;
    const int position = to_text_position(*flow, block, at);
    if (position < 0) return flow->runs.is_empty();
    shaped_text::glyph_box glyph;
    if (position >= flow->characters.length()) return true;
    if (!flow->paragraph->glyph_at(position, glyph)) return false;
    const bool is_break = flow->characters[size_t(position)] == '\n';
    return at.after ? !is_break && position == glyph.end - 1 : position == glyph.start;
}

tool::array<gool::rect> get_range_boxes(view& v, element& block, const bookmark& from, const bookmark& to) {
    tool::array<gool::rect> boxes;
    text_flow* flow = laid_out_text(v, block);
    if (!flow) return boxes;
    const int start = to_text_position(*flow, block, from) + from.after;
    const int end = to_text_position(*flow, block, to) + to.after;
    if (start < 0 || end <= start) return boxes;
    for (const skia::textlayout::TextBox& box : flow->paragraph->range_boxes(start, end)) boxes.push(to_rect(box.rect));
    return boxes;
}

}  // namespace html

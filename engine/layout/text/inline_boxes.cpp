/*
 * Works out which pixels an inline element takes in the lines of its block. An inline_box measures
 * once how far the element's font, padding and border reach around the baseline; then lines()
 * narrows the block's lines down to those of the element, find_text() gives the text's rectangle
 * in one of them, and with() adds the insets at the ends that lie there. get_inline_box runs these
 * steps in this order and joins the results, which stay in the block's coordinates until it
 * returns.
 */
#include "layout/text/inline_boxes.h"

#include "layout/baselines.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

bool holds_block(const shaped_text& text, const placed_line& line) {
    return std::ranges::any_of(text.objects(), [&](const inline_object& o) {
        return o.is_block && o.position >= line.start && o.position < line.end;
    });
}

inline_box::inline_box(view& v, element& block, text_flow& flow, const text_flow::inline_element& which)
    : view_(v), flow_(flow), which_(which) {
    element& e = *which.of;
    const style& s = e.used_style(v);
    const SkFontMetrics font = font_metrics_of(v, e);
    const float shift = layout::get_seen_shift(v, block, e);
    // Both are distances from the baseline with y growing downwards: an ascent of -12.4 and a
    // descent of 3.3 without a shift give -12 and 3.
    above_ = int(std::lround(font.fAscent + shift)), below_ = int(std::lround(font.fDescent + shift));
    for (int side = 0; side < 4; ++side) {
        const layout::axis a = side % 2 ? layout::axis::vertical : layout::axis::horizontal;
        const size_v& padding = s.padding[size_t(side)];
        if (padding.is_defined()) padding_[side] = layout::inset_to_pixels(v, e, padding, a, 0);
        // A width counts only together with a border style; otherwise the side stays 0, whatever
        // width the style names.
        if (s.border_style[size_t(side)].or_default())
            border_[side] = layout::to_pixels(v, e, s.border_width_or_default(side), a, 0);
    }
}

tool::slice<placed_line> inline_box::lines(tool::slice<placed_line> among) const {
    // An edge takes one position outside of start or end. With a start of 5 and an edge before it,
    // a line ending at 4 is left out, while one ending at 5 may hold the edge. Both searches halve
    // the range, so the lines must be in the order of the text.
    const int first = which_.start - which_.has_start, end = which_.end + which_.has_end;
    const placed_line* from =
        std::partition_point(among.begin(), among.end(), [&](const placed_line& l) { return l.end <= first; });
    const placed_line* to =
        std::partition_point(from, among.end(), [&](const placed_line& l) { return l.start < end; });
    return {from, size_t(to - from)};
}

// Rounded before anything is added, so that top, bottom and find_text agree to the pixel.
int inline_box::baseline(const placed_line& line) const {
    return int(std::lround(line.baseline + layout::get_line_edge_shift(view_, *which_.of, -line.ascent, line.descent)));
}

int inline_box::top(const placed_line& line) const { return baseline(line) + above_ - padding_.top - border_.top; }

int inline_box::bottom(const placed_line& line) const {
    return baseline(line) + below_ + padding_.bottom + border_.bottom;
}

// From left to right. The room at both ends of the text belongs to what is around it: where the line has nothing else,
// the text is as narrow as it can be.
bool inline_box::find_text(const placed_line& line, gool::rect& text) const {
    if (holds_block(*flow_.paragraph, line)) return false;
    SkRect found;
    // SkRect::join ignores empty rectangles, so each part is given a height of 1; only left and
    // right of the result mean anything.
    auto join = [&](int start, int end) {
        found = SkRect::MakeEmpty();
        // Some boxes in the text have no height.
        for (const SkRect& part : flow_.paragraph->range_boxes(view_, start, end))
            found.join({part.left(), 0, part.right(), 1});
    };
    const int start = std::max(which_.start, line.start), end = std::min(which_.end, line.end);
    if (start < end) {
        join(start, end);
    } else {
        // None of its text is in this line, but one of its edges may be, as with an empty element
        // that has padding.
        auto holds = [&](int position) { return position >= line.start && position < line.end; };
        const bool has_start = which_.has_start && holds(which_.start - 1);
        if (!has_start && !(which_.has_end && holds(which_.end))) return false;
        // The edge is shrunk to the side where the text would be, because with() puts the insets
        // around it again: a start edge from 10 to 18 in left-to-right text becomes 18 to 18.
        const int edge = has_start ? which_.start - 1 : which_.end;
        join(edge, edge + 1);
        const bool is_rtl = which_.of->used_style(view_).direction == direction::rtl;
        (has_start != is_rtl ? found.fLeft : found.fRight) = has_start != is_rtl ? found.right() : found.left();
    }
    const int middle = baseline(line);
    text = {int(std::lround(found.left())), middle + above_, int(std::lround(found.right())), middle + below_};
    return true;
}

gool::rect inline_box::with(const gool::insets& around, const placed_line& line, const gool::rect& text) const {
    // An end that lies in another line gets no inset here, so a broken element is open at the
    // break. Top and bottom apply in each line.
    bool at_left = which_.start - which_.has_start >= line.start, at_right = which_.end + which_.has_end <= line.end;
    if (which_.of->used_style().direction == direction::rtl) std::swap(at_left, at_right);
    return text.inflated(
        gool::insets{at_left ? around.left : 0, around.top, at_right ? around.right : 0, around.bottom});
}

namespace {

// Scripts ask for one element after the other.
const text_flow::inline_element* find_element(text_flow& flow, const element& e) {
    const tool::array<text_flow::inline_element>& all = flow.inline_elements;
    // Starts at the last hit and wraps around, so asking for the next element takes two steps. The
    // index may be stale after the elements have changed, hence the test against the size.
    for (int i = 0, at = flow.last_asked; i < all.size(); ++i, ++at) {
        if (at >= all.size()) at = 0;
        if (all[at].of == &e) return flow.last_asked = at, &all[at];
    }
    return nullptr;
}

}  // namespace

gool::rect get_inline_box(view& v, element& e, box_edge edge) {
    const tool::handle<element> block = e.text_block();
    text_flow* flow = block ? ensure_lines(v, *block) : nullptr;
    if (!flow || !flow->paragraph || flow->in_layout) return {};
    const text_flow::inline_element* which = find_element(*flow, e);
    if (!which) return {};
    const inline_box box(v, *block, *flow, *which);
    const gool::insets around = edge == box_edge::content   ? gool::insets()
                                : edge == box_edge::padding ? box.padding()
                                                            : box.padding() + box.border();
    gool::rect all;
    bool any = false;
    auto add = [&](const gool::rect& part) {
        // The first part replaces the empty rectangle instead of joining it, which would pull the
        // result to 0, 0.
        all = std::exchange(any, true) ? gool::rect{std::min(all.left, part.left), std::min(all.top, part.top),
                                                    std::max(all.right, part.right), std::max(all.bottom, part.bottom)}
                                       : part;
    };
    for (const placed_line& line : box.lines(flow->paragraph->lines())) {
        if (gool::rect text; box.find_text(line, text)) add(box.with(around, line, text));
    }
    // find_text refuses the lines of blocks, so blocks inside the element add their border boxes
    // here.
    for (const inline_object& o : flow->paragraph->objects()) {
        if (o.is_block && o.position >= which->start && o.position < which->end) add(o.box->layout().border_box());
    }
    return all.translated(block->position_in_view(v) - block->layout().content_offset);
}

}  // namespace html

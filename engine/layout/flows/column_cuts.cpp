/*
 * Walks once through a laid-out box, notes the stretches that a cut should not go through, and
 * then tells for any column height where the columns end. The constructor fills and sorts the
 * lists of firm stretches, wishes, gaps and asked-for breaks; the searches need that order, so
 * nothing may be added afterwards. fill() steps down the box with find_cut(), and balance() tries
 * heights with fill() until it has a low one that serves.
 */
#include "layout/flows/column_cuts.h"

#include "foundation/scope.h"
#include "layout/block_column.h"
#include "layout/floats.h"
#include "layout/flow_members.h"
#include "layout/hit_testing.h"
#include "layout/layout_flow.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/view.h"

#include <climits>
#include <cmath>

namespace html::layout {

// ---- What stands in the way

void column_cuts::obstacles::sort() {
    std::sort(all_.begin(), all_.end(), [](const obstacle& a, const obstacle& b) { return a.at.top < b.at.top; });
    int lowest = INT_MIN;
    // The greatest bottom up to and including this one. for_each_across() walks upwards until it
    // is no longer below y, so a tall box that begins early is still found behind many short ones.
    for (obstacle& o : all_) o.lowest_so_far = lowest = std::max(lowest, o.at.bottom);
}

template <class Visit>
void column_cuts::obstacles::for_each_across(int y, Visit&& visit) const {
    auto end = std::partition_point(all_.begin(), all_.end(), [&](const obstacle& o) { return o.at.top < y; });
    for (; end != all_.begin() && std::prev(end)->lowest_so_far > y; --end) {
        if (std::prev(end)->at.bottom > y) visit(std::prev(end)->at);
    }
}

int column_cuts::obstacles::free_above(int y) const {
    // Leaving one stretch can lead into another, so this repeats until nothing moves. With 10 to
    // 30 and 25 to 45, 40 goes to 25 and then to 10.
    for (int before = y;; before = y) {
        for_each_across(before, [&](stretch s) { y = std::min(y, s.top); });
        if (y == before) return y;
    }
}

int column_cuts::obstacles::free_below(int y) const {
    for (int before = y;; before = y) {
        for_each_across(before, [&](stretch s) { y = std::max(y, s.bottom); });
        if (y == before) return y;
    }
}

// ---- Looking through the box

column_cuts::column_cuts(view& v, element& box, int height) : view_(v), height_(height) {
    look_into(box, 0);
    firm_.sort();
    wishes_.sort();
    gaps_.sort();
    std::sort(breaks_.begin(), breaks_.end(), [](stretch a, stretch b) { return a.top < b.top; });
}

// All places are measured from the top of the outermost box; `top` is that of this one's content.
void column_cuts::look_into(element& box, int top) {
    if (box.is_text_block()) look_at_lines(box, top);
    const bool is_column = is_ordered_by_y(box);
    element* above = nullptr;
    for (const tool::handle<element>& item : tool::array<tool::handle<element>>(box.layout().items)) {
        if (!takes_part_in_flow(view_, *item)) continue;
        look_at(*item, top);
        if (above && is_column) {
            const int start = above->layout().border_box().bottom, end = item->layout().border_box().top;
            look_between(*above, *item, {top + start, top + std::max(start, end)});
        }
        above = item.get();
    }
    if (const floats_ctx* floats = box.layout().floats.get()) {
        for (const floats_ctx::placed_float& f : floats->floats()) look_at(*f.box, top);
    }
}

void column_cuts::look_at(element& item, int top) {
    const layout_record& l = item.layout();
    const style& s = item.used_style();
    const stretch box = {top + l.border_box().top, top + l.border_box().bottom};
    end_ = std::max(end_, std::min(box.bottom, lowest_));
    const bool is_pane = (s.is_scrollable_y() || s.is_scrollable_x()) && !s.has_content_height();
    if (item.is_atomic() || item.is_svg_root() || is_pane) return firm_.add(box);
    if (s.page_break_inside == break_rule::avoid) wishes_.add(box);
    // What a clipping box hides below its bottom must not move end_ or add lines. The limit only
    // gets tighter inwards, and is put back on return.
    tool::auto_state<int> visible(lowest_, s.clips_overflow() ? std::min(lowest_, box.bottom) : lowest_);
    look_into(item, top + l.y);
}

// A paragraph leaves no single line behind, and sends none ahead.
void column_cuts::look_at_lines(element& text, int top) {
    const text_flow* flow = ensure_lines(view_, text);
    if (!flow || !flow->paragraph) return;
    std::vector<stretch> lines;
    for (const placed_line& line : flow->paragraph->lines()) {
        // Rounding both ends, not the height, lets neighbours share an edge: 10.4 with a height of
        // 10.2 gives 10 to 21, and the next line, at 20.6, begins at 21.
        const stretch at = {top + int(std::lround(line.y)), top + int(std::lround(line.y + line.height))};
        if (at.top >= lowest_) break;
        lines.push_back({at.top, std::min(at.bottom, lowest_)});
        end_ = std::max(end_, lines.back().bottom);
        firm_.add(lines.back());
    }
    // Two lines stay together at either end.
    if (lines.size() < 2) return;
    wishes_.add({lines.front().top, lines[1].bottom});
    wishes_.add({lines[lines.size() - 2].top, lines.back().bottom});
}

// An edge counts as free, so a pixel is added on both sides: boxes that meet at 100 give 99 to
// 101, which 100 lies within. An asked-for break in a gap from 100 to 130 before a margin of 20
// becomes 100 to 110, and the next column begins with that margin.
void column_cuts::look_between(const element& above, const element& below, stretch gap) {
    const int after = above.used_style().page_break_after.or_default(break_rule::open);
    const int before = below.used_style().page_break_before.or_default(break_rule::open);
    if (after == break_rule::at_column || before == break_rule::at_column)
        // The margin after such a break counts.
        breaks_.push_back({gap.top, std::max(gap.top, gap.bottom - std::max(0, below.layout().margins.top))});
    else if (after == break_rule::avoid || before == break_rule::avoid)
        wishes_.add({gap.top - 1, gap.bottom + 1});
    else if (gap.height() > 0)
        gaps_.add({gap.top - 1, gap.bottom + 1});
}

// ---- Cutting

stretch column_cuts::find_cut(int from, int limit, bool& is_against_wishes) const {
    // Breaks that end at or above `from` are done with. Without this, one that has no height would
    // be found again and again.
    auto wanted = std::find_if(breaks_.begin(), breaks_.end(), [&](stretch b) { return b.bottom > from; });
    if (wanted != breaks_.end() && wanted->top <= limit) return *wanted;
    if (limit >= end_) return {height_, height_};

    int cut = limit;
    for (int before = cut + 1; cut != before && cut > from;) {
        before = cut;
        // Getting clear of a wish can land in a firm stretch, so both are asked in turn until the
        // place holds.
        cut = wishes_.free_above(firm_.free_above(cut));
    }
    if (cut <= from) {
        is_against_wishes = true;
        cut = firm_.free_above(limit);
    }
    // Firm stretches fill the whole column: a picture from 0 to 50 with a limit of 30 makes it end
    // at 50.
    if (cut <= from) cut = firm_.free_below(limit);
    stretch result = {cut, cut};
    gaps_.for_each_across(cut, [&](stretch gap) {
        // A gap from 100 to 130 is kept as 99 to 131; a cut at 120 ends this column at 100 and
        // begins the next at 130.
        if (gap.top >= from) result = {std::min(result.top, gap.top + 1), std::max(result.bottom, gap.bottom - 1)};
    });
    return result;
}

column_run column_cuts::fill(int column_height, int from, int most) const {
    column_run r;
    r.height = column_height;
    for (r.end = from; r.end < height_ && int(r.columns.size()) < most;) {
        // At least a pixel ahead, so that a height of zero still moves on.
        const stretch end = find_cut(r.end, r.end + std::max(1, column_height), r.is_against_wishes);
        r.columns.push_back({r.end, end.top});
        r.end = end.bottom;
    }
    return r;
}

column_run column_cuts::balance(int count, int limit, int from) const {
    // Asked-for breaks divide the box at any height, so they alone may need more columns than
    // `count`.
    const size_t most = std::max(size_t(count), fill(height_, from).columns.size());
    auto fits = [&](int column_height) {
        const column_run r = fill(column_height, from);
        return r.columns.size() <= most && !r.is_against_wishes && std::ranges::all_of(r.columns, [&](stretch c) {
                   return std::min(c.bottom, end_) - c.top <= column_height;
               });
    };
    // Three columns of 33 hold only 99 of 100 pixels, so the search begins above 33. The full
    // height is taken to be enough without a try.
    int too_low = (height_ - from - 1) / int(most), enough = height_ - from;
    while (enough - too_low > 1) {
        const int middle = (too_low + enough) / 2;
        (fits(middle) ? enough : too_low) = middle;
    }
    // If the limit is the lower one, there may be more columns than `count`.
    return fill(std::min(enough, limit), from);
}

}  // namespace html::layout

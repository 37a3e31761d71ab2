/*
 * Measures and aligns boxes that stand side by side. row_height gathers the heights of the boxes
 * through include; once a height is chosen, fit_items_into_row places the items in it, using the
 * baseline it is given. Both ask get_alignment_in_row, so a box is measured by the same alignment
 * by which it is placed.
 */
#include "layout/flows/row_height.h"

#include "layout/baselines.h"
#include "layout/flow_members.h"
#include "layout/flows/flex_line.h"
#include "layout/used_sizes.h"
#include "view/view.h"

#include <cmath>

namespace html::layout {

int get_alignment_in_row(const element& container, const element& box) {
    const style& s = box.used_style();
    const enum_v<css_keywords::vertical_align> own = is_in_flex_mode(container) ? s.align_self : s.vertical_align;
    // A code of 0 counts as no choice of its own and leaves it to the container.
    return (own.or_default() ? own : container.used_style().align_items).or_default();
}

void fit_items_into_row(view& v, element& container, int first, int last, slot room, int baseline, extent& down) {
    const tool::array<tool::handle<element>>& items = container.layout().items;
    for (int i = first; i <= last && i < items.size(); ++i) {
        tool::handle<element> item = items[i];
        if (!takes_room(v, *item)) continue;
        fit_into_row(v, *item, room, get_alignment_in_row(container, *item), baseline);
        const gool::rect box = item->layout().margin_box();
        down.include(box.top, box.bottom);
    }
}

namespace {

// "stretch" has the code of "sub", and "justify" that of "super": only a shifted box is lined up by its text.
bool is_sub_or_super(const style& s) {
    return s.baseline_shift.is_defined() &&
           (s.vertical_align == vertical_align::sub || s.vertical_align == vertical_align::super);
}

}  // namespace

void row_height::include(view& v, const element& container, element& box, int room) {
    const layout_record& l = box.layout();
    const int extras = l.outer_insets().vertical() + l.margins.vertical();
    const int needed = is_in_flex_mode(container) ? get_used_height(v, box, {room, 0}) : get_min_used_height(v, box, 0);
    // The heights count even for boxes that leave below because they don't stand on the baseline.
    least_ = std::max(least_, extras + needed);
    most_ = std::max(most_, extras + gool::or_zero(get_preferred_height(v, box, 0)));
    weight_ = std::max(weight_, box.used_style().height.flex_weight());
    const bool is_shifted = !is_in_flex_mode(container) && is_sub_or_super(box.used_style());
    if (!is_shifted && get_alignment_in_row(container, box) != vertical_align::baseline) return;
    const style& s = box.used_style();
    if (is_in_flex_mode(container) && (s.margin[1].is_auto() || s.margin[3].is_auto())) return;
    // The line is looked up after the height is set, as its place in the box may depend on it.
    box.set_height(v, get_used_height(v, box, {room, 0}));
    const line_box text = get_line_box(v, box);
    const int shift = is_shifted ? int(std::lround(get_baseline_shift(v, container, box))) : 0;
    is_flexible_ = is_in_flex_mode(container);
    // The two maxima may come from different boxes: 20 above and 5 below beside 12 above and 10
    // below need 30, more than either box has. A shift of 5 moves 5 from the ascent to the
    // descent.
    ascent_ = std::max(ascent_, text.ascent - shift), descent_ = std::max(descent_, text.descent + shift);
}

int row_height::baseline() const {
    const int text = ascent_ + descent_;
    // A row taller than its text moves the line down in proportion: 20 above and 5 below in a row
    // of 50 put it at 40. Neither sum part goes below 0, so with an ascent the divisor is
    // positive.
    return !ascent_                         ? gool::unset_int
           : text < least_ && !is_flexible_ ? int(int64_t(ascent_) * least_ / text)
                                            : ascent_;
}

}  // namespace html::layout

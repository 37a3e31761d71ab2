/*
 * Turns the boxes of a row or column into one sequence of springs, shares a length among them and
 * writes the results back into the layout records. The results are read by position through next_,
 * so the take calls must follow the order of the add calls. The last margin has to be added before
 * distribute, because take also reads the margin behind its box.
 */
#include "layout/flows/line_springs.h"

#include "layout/margin_collapsing.h"
#include "view/view.h"

namespace html::layout {

using gool::unset_int;

void line_springs::add_margin(element* after) {
    gap between = axis_ == axis::horizontal ? collapse_horizontal_margins(view_, container_, last_, after)
                                            : collapse_vertical_margins(view_, container_, last_, after);
    // What is automatic comes on top of the rest.
    springs_.add(between.pixels);
    springs_.add(0, unset_int, between.flex);
}

void line_springs::add(element& box, const flex_item& size) {
    const style& s = box.used_style();
    const layout_record& l = box.layout();
    const int first = start_side(axis_), last = end_side(axis_);
    // The margin collapses with the box in last_, which may therefore change only after this call.
    add_margin(&box);
    springs_.add(l.border_widths[first], unset_int, s.border_or_zero(first).flex_weight());
    springs_.add(l.padding[first], unset_int, s.padding_or_zero(first).flex_weight());
    springs_.add(size.min, size.max, size.flex);
    springs_.add(l.padding[last], unset_int, s.padding_or_zero(last).flex_weight());
    springs_.add(l.border_widths[last], unset_int, s.border_or_zero(last).flex_weight());
    last_ = &box;
}

void line_springs::add_last_margin() { add_margin(nullptr); }

int line_springs::margin_at(int index) const { return springs_.result(index) + springs_.result(index + 1); }

int line_springs::take_last_margin() { return margin_at(std::exchange(next_, next_ + 2)); }

line_springs::place line_springs::take(element& box) {
    layout_record& l = box.layout();
    const int first = start_side(axis_), last = end_side(axis_);
    const int at = next_ + 2;  // behind the margin
    l.margins[first] = margin_at(next_);
    // Two springs of margin and five of the box make seven. With next_ at 1, the box has results 3
    // to 7 and next_ becomes 8, the margin behind it, which stays there for the next box or
    // take_last_margin.
    next_ += 7;
    l.margins[last] = margin_at(next_);
    l.border_widths[first] = springs_.result(at), l.padding[first] = springs_.result(at + 1);
    l.padding[last] = springs_.result(at + 3), l.border_widths[last] = springs_.result(at + 4);
    return {l.margins[first] + l.border_widths[first] + l.padding[first], springs_.result(at + 2),
            l.padding[last] + l.border_widths[last]};
}

}  // namespace html::layout

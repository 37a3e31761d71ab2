// The boxes of one row or column: the margins between them, their borders, paddings and sizes share its length.
#pragma once

#include "layout/axis.h"
#include "layout/spring_distribution.h"

namespace html::layout {

class line_springs {
public:
    line_springs(view& v, element& container, axis a, int most_boxes) : view_(v), container_(container), axis_(a) {
        springs_.reserve(7 * most_boxes + 6);
    }

    // An inset of the container itself, before or after the boxes.
    void add_inset(int pixels, int flex) { springs_.add(pixels, gool::unset_int, flex); }
    // The insets of the box are known; what stands before it shares its margin.
    void add(element& box, const flex_item& size);
    void add_last_margin();
    // Answers what is left.
    int distribute(int room, bool fill) { return room - springs_.distribute(room, fill); }

    // What came of them, in the same order.
    int take_inset() { return springs_.result(next_++); }
    struct place {
        int before, size, after;  // the margin after a box is taken by the next one
    };
    place take(element& box);
    int take_last_margin();

private:
    void add_margin(element* after);
    int margin_at(int index) const;

    view& view_;
    element& container_;
    const axis axis_;
    flex_distributor springs_;
    element* last_ = nullptr;
    int next_ = 0;
};

}  // namespace html::layout

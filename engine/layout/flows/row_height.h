// The height of boxes that stand side by side.
#pragma once

#include "dom/element.h"
#include "graphics/geometry.h"
#include "layout/axis.h"
#include "layout/box_fitting.h"

namespace html::layout {

// By its own style, or the container's.
int get_alignment_in_row(const element& container, const element& box);

// Fits those of the items from first to last that stand in the row into its height, and notes how far they reach.
void fit_items_into_row(view&, element& container, int first, int last, slot room, int baseline, extent& down);

class row_height {
public:
    // After the box has got its vertical insets and its width.
    void include(view&, const element& container, element& box, int room);

    int least() const { return std::max(ascent_ + descent_, least_); }
    int most() const { return std::max(least(), most_); }
    int weight() const { return weight_; }  // of the most flexible box
    int baseline() const;                   // unset when no box stands on it

private:
    int least_ = 0, most_ = 0, weight_ = 0;
    int ascent_ = 0, descent_ = 0;  // of the boxes that stand on one line
    bool is_flexible_ = false;      // their line is then as high up as it can be
};

}  // namespace html::layout

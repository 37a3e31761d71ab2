// The items of a block, one under the other: where each stands and how wide it is.
#pragma once

#include "layout/axis.h"
#include "layout/floats.h"
#include "layout/item_stretches.h"
#include "layout/margin_collapsing.h"

namespace html::layout {

// For one width pass. Items that nothing has changed since the last one are only moved.
class block_column {
public:
    // The room that the items have; a height of 0 when it isn't known yet.
    block_column(view&, element& box, gool::size room);

    // All items of the box, in their order.
    void add_items();
    // Stores the content's heights in the box's record, and answers the height that it needs.
    int finish();

private:
    bool pass_by(item_stretches&, size_t stretch);
    void add_stretch(item_stretches&, size_t stretch);
    void add_items(int from, int to);
    void add(element& item);
    void add_float(element&);
    void add_positioned(element&);
    void add_in_flow(element&);
    bool is_below_floats(const element&, int top) const;
    bool is_unchanged(const element&) const;
    void place_across(element&);
    int side_of(const element&) const;
    int tallest(element&) const;
    void keep_heights();  // where flexible boxes and percentages get no other ones

    view& view_;
    element& box_;
    layout_record& l_;
    float_space floats_;
    const gool::size room_;
    const bool same_style_;         // as in the last pass
    const bool has_shared_height_;  // whose springs took the place of the items' margins and paddings then
    int y_;
    int flex_;
    const int floats_above_;        // how far those beside the box reach that stand above it
    int extra_ = 0;                 // how much higher the items could be
    joined_margins empty_margins_;  // of empty boxes behind the last one
    bool has_percentages_ = false;
    bool only_in_flow_ = true;        // since the last stretch began
    extent across_, down_;            // of the items' margin boxes
    tool::handle<element> last_;      // in the flow
    const element* above_ = nullptr;  // the same, or an empty box after it; only compared
    bool last_is_unchanged_ = true;
};

// A group of a table that has no rows, and so no spaces around them.
bool is_empty_group(const element& item);

// Gives the items of a column their final heights and places; springs among them share what is left.
void distribute_column(view&, element& box, int height);

}  // namespace html::layout

// Long columns are known by stretches: what the items of each ask of the column together, and where they end. A change
// of one item costs its stretch then, and not the whole list.
#pragma once

#include "layout/axis.h"

#include <climits>
#include <vector>

namespace html {

// How far the items of a container reach that it paints itself, in its content.
struct item_reach {
    gool::rect paint_box;
    gool::rect overflow_box;              // of the boxes, with what flows out of them
    int top = INT_MAX, bottom = INT_MIN;  // of the same
    int overhang = 0;                     // the farthest that one is painted above or below its content
    bool overlap = false;                 // one reaches into another above it

    void add(view&, element& container, element& item);
    void add(const item_reach&);
    void move(int down);
};

struct item_stretch {
    int first = 0;  // of its items

    bool has_widths = false;
    int least_width = 0, most_width = 0;
    float spare_width = 0;

    bool has_places = false;
    const element* above = nullptr;  // it; only compared
    int top = 0, height = 0;         // of the column's way through them
    int extra = 0;                   // how much higher they could be
    layout::extent across, down;     // of their margin boxes; measured from the top
    int last = 0;                    // in the flow

    bool has_reach = false;
    item_reach reach;
    bool has_boxes = false;
    gool::rect boxes;  // with what hangs out of them; layout/box_reach.h

    void move_down(int);
    void forget_reach() { has_reach = has_boxes = false; }

    tool::handle<tool::resource> own;  // what else its flow knows of it
};

// The flow's state of a block with many items, and a part of that of a group of rows.
class item_stretches final : public tool::resource_x<item_stretches> {
public:
    static constexpr int usual_length = 16;
    static constexpr int long_list = 128;

    static item_stretches* find(const element& container);
    static item_stretches* in(tool::resource* flow_state);
    // Null for short lists, and for those that aren't laid out as blocks.
    static item_stretches* ensure(const element& container);

    // Items from one place up to another have become this number of others.
    void replace(int from, int to, int count);
    int end_of(size_t stretch) const { return stretch + 1 < list.size() ? list[stretch + 1].first : count_; }
    item_stretch& around(int item);
    void forget_places();

    std::vector<item_stretch> list;
    gool::size room;  // that the items had, and where it began
    int start = 0;

private:
    int count_ = 0;
};

namespace layout {

// The item isn't what its column knows: it was changed, moved or measured again, or it is only painted otherwise.
enum class item_change { all, places, reach };
void note_item_change(const element& item, item_change);

item_reach measure_items(view&, element& container);

}  // namespace layout
}  // namespace html

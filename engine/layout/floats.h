// Floats: boxes at the sides of a formatting root, beside which the other content flows.
#pragma once

#include "layout/layout_record.h"

#include <unordered_set>
#include <vector>

namespace html {

// The floats of one formatting root, in its content coordinates. They are placed from top to bottom, so the list is
// sorted by their upper edges. Holds its elements: a page may change while it is laid out.
class floats_ctx {
public:
    struct placed_float {
        tool::handle<element> box;
        int side = 0;     // float_side::left or right
        gool::rect area;  // its margin box
        gool::point at;   // of its content box in it
        // The lowest edges up to this one.
        int lowest_so_far = 0, lowest_left = 0, lowest_right = 0;
    };

    bool is_empty() const { return floats_.empty(); }
    const std::vector<placed_float>& floats() const { return floats_; }

    void clear() { floats_.clear(), boxes_.clear(); }
    void add(placed_float);
    void remove(const element&);
    void remove(const std::vector<placed_float>&);
    std::vector<placed_float> take_from(size_t first);  // this one and those behind it

    // Raises left and lowers right to the floats beside what reaches from top to bottom.
    void narrow(int top, int bottom, int& left, int& right) const;
    // The next edge of a float below y; y itself when there is none.
    int next_edge_below(int y) const;
    int lowest_edge(int sides) const;  // 0 without floats on these sides

private:
    void drop_others();

    std::vector<placed_float> floats_;
    std::unordered_set<const element*> boxes_;  // of all of them
};

namespace layout {

// Boxes that keep their floats to themselves, and take those that their content leaves to them.
bool is_formatting_root(view&, element&);
// That of the running pass, or of a block that is laid out by itself.
element& find_formatting_root(view&, element& block);
// Gives a float its size, which doesn't depend on where it will stand. The room is that of its container.
void size_float(view&, element& floating, gool::size room);

// A float that a container paints, and where its content box stands in it.
struct shown_float {
    tool::handle<element> box;
    gool::point at;
};
// Those of a formatting root, and those in a box that is painted apart from the flow around it. With an area of the
// content, those that don't reach into it may be missing.
std::vector<shown_float> get_shown_floats(view&, element& container, const gool::rect* area = nullptr);

// The floats beside one block, in the block's coordinates: what block and text flows place their boxes and lines by.
// For one pass of the block, whose own place must be known by then.
class float_space {
public:
    float_space(view&, element& block);

    struct band {
        int left = 0, right = 0;
        int width() const { return right > left ? right - left : 0; }
        friend bool operator==(const band&, const band&) = default;
    };
    // The room between the floats at y, for a line or a box that keeps its own floats.
    band free_band(int y, int height = 1) const;
    // The first y, from the given one on, where the width fits or no float is in the way.
    int find_room(int y, int width, int height = 1) const;
    // At y or below it. The float must have its size.
    void place(element& floating, int y);
    // Where it stands already.
    void put(element& floating);
    // Below the floats of these sides (values of "clear"), or 0.
    int clear(int sides) const;
    bool has_floats() const { return context() && !context()->is_empty(); }
    gool::point offset() const { return offset_; }  // of the block in its formatting root

private:
    const floats_ctx* context() const { return root_.layout().floats.get(); }

    view& view_;
    element& root_;
    gool::point offset_;
    band limits_;  // of the block's content, in the root's coordinates
};

// While a block is laid out by itself: the floats that come after it had no place yet when its lines got theirs, and
// aren't in its way.
class later_floats_aside {
public:
    later_floats_aside(view&, element& block);
    ~later_floats_aside();

private:
    tool::handle<element> root_;
    std::vector<floats_ctx::placed_float> floats_;
};

}  // namespace layout
}  // namespace html

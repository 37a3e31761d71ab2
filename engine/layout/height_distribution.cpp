// The height pass of a column whose boxes share its height.
#include "layout/block_column.h"
#include "layout/box_fitting.h"
#include "layout/flow_members.h"
#include "layout/flows/flex_line.h"
#include "layout/margin_collapsing.h"
#include "view/view.h"

namespace html::layout {

using gool::or_zero;
using gool::unset_int;

namespace {

// Both are indices into four sides that run left, top, right, bottom.
constexpr int top = 1, bottom = 3;

// Springs for the insets of the box and, six for each item, for the margin before it, its border, padding, height,
// padding and border.
class height_distribution {
public:
    height_distribution(view& v, element& box, int height)
        : view_(v),
          box_(box),
          l_(box.layout()),
          own_(box.used_style()),
          height_(height),
          client_(get_client_box(v, box).size()) {
        // A box as high as its content gives its items nothing to take a percentage of.
        const bool follows_content = own_.has_content_height() || (own_.height.is_share() && !has_definite_height(box));
        // A box that follows its content counts as definite once it is given another height than
        // that content needs. With 120 of content and a height of 200, percentages refer to the
        // client height; with a height of 120 they refer to 0.
        const bool is_definite = !follows_content || height != or_zero(l_.min_content_height);
        room_ = {client_.width, is_definite ? get_client_size(box).height : 0};
        // Two springs for the top insets of the box, six for each item, the gap behind the last
        // item and two for the bottom insets: 2 + 6n + 1 + 2.
        springs_.reserve(6 * l_.items.size() + 5);
    }

    // Adds the springs strictly from top to bottom. place() finds its results by position alone,
    // so the order here and in add() has to match the offsets there.
    void collect() {
        add_own(top, true), add_own(top, false);
        for (int i = 0; i < l_.items.size(); ++i) {
            tool::handle<element> item = l_.items[i];
            if (takes_part_in_flow(view_, *item) && !is_empty_group(*item)) items_.push(item);
        }
        // Turned round before the gaps are made, since margins collapse between neighbours as they
        // stand from top to bottom.
        if (is_from_bottom(box_)) std::reverse(items_.begin(), items_.end());
        // Has to come before add(), which takes the borders and paddings in the layout records as
        // the least sizes of their springs.
        for (const tool::handle<element>& item : items_) compute_vertical_insets(view_, *item, room_);
        const std::vector<flex_item> heights = is_in_flex_mode(box_) ? share_flexible_heights() : get_height_springs();
        element* before = nullptr;
        // The exchange hands over the item before and remembers this one for the next turn; the
        // first item gets null, which stands for the top edge of the box.
        for (int i = 0; i < items_.size(); ++i)
            add(*items_[i], std::exchange(before, items_[i].get()), heights[size_t(i)]);
        add_gap(before, nullptr);
        add_own(bottom, false), add_own(bottom, true);
    }

    // Reads the results in the order of collect(): 0 and 1 are the top border and padding of the
    // box, and each item has six from k on. With 5 of padding in the box, then a gap of 10, a
    // border of 1 and a padding of 4, the first item gets y = 20. At a height of 50 the next gap
    // starts at 75.
    void place() {
        int used =
            std::max(springs_.distribute(client_.height, !is_in_flex_mode(box_)), or_zero(l_.min_content_height));
        store_own(top, springs_.result(0), springs_.result(1));
        const line_gaps gaps = align(used);
        int y = springs_.result(0) + springs_.result(1), k = 2, n = 0;
        extent down;
        for (const tool::handle<element>& item : items_) {
            layout_record& c = item->layout();
            // The gap at k + 6 belongs to the next item too. Both records get it, but y moves on
            // by top margins alone, so it is counted once.
            c.margins.top = springs_.result(k), c.margins.bottom = springs_.result(k + 6);
            c.border_widths.top = springs_.result(k + 1), c.border_widths.bottom = springs_.result(k + 5);
            c.padding.top = springs_.result(k + 2), c.padding.bottom = springs_.result(k + 4);
            y += c.margins.top + c.border_widths.top + c.padding.top;
            c.y = y + gaps.offset(n++);
            item->set_height(view_, springs_.result(k + 3));
            // Takes the height from the record after set_height, not from the spring, so that the
            // next item starts where this one really ends.
            y += c.height + c.padding.bottom + c.border_widths.bottom;
            down.include(c.margin_box().top, std::max(c.margin_box().bottom, overflow_of(*item)));
            k += 6;
        }
        l_.content_extent.top = down.from, l_.content_extent.bottom = down.to;
        // Here k is the gap behind the last item. The bottom padding comes before the border, as
        // collect() added them from the inside out.
        store_own(bottom, springs_.result(k + 2), springs_.result(k + 1));
    }

private:
    // How far down an item's content reaches that has become higher than it, by percentages of its height.
    static int overflow_of(const element& item) {
        // An item whose overflow isn't visible keeps what is too high to itself and adds nothing
        // here.
        const layout_record& c = item.layout();
        return item.used_style().overflow_y.or_default() > overflow::visible ? 0 : c.y + c.content_extent.bottom;
    }

    void add_own(int side, bool border) {
        // Only an inset that the box's sizing includes passes on its flex weight. For others the
        // length stays undefined, and store_own() leaves their value in the record as it was.
        bool is_inside = border ? own_.sizing_includes_border(side) : own_.sizing_includes_padding(side);
        size_v length;
        if (is_inside) length = border ? own_.border_width_or_default(side) : own_.padding[size_t(side)];
        springs_.add((border ? l_.inner_border_widths : l_.inner_padding)[side], unset_int, length.flex_weight());
    }

    void store_own(int side, int border, int padding) {
        if (own_.sizing_includes_border(side)) l_.inner_border_widths[side] = border;
        if (own_.sizing_includes_padding(side)) l_.inner_padding[side] = padding;
    }

    // A null neighbour is the edge of the box. Without items both are null, and the one gap lies
    // between the two edges.
    void add_gap(element* before, element* after) {
        gap between = collapse_vertical_margins(view_, box_, before, after);
        springs_.add(between.pixels, unset_int, between.flex);
    }

    std::vector<flex_item> get_height_springs() {
        std::vector<flex_item> heights;
        for (const tool::handle<element>& item : items_)
            heights.push_back({get_used_height(view_, *item, room_), get_used_max_height(view_, *item, room_), 0,
                               item->used_style().height.flex_weight()});
        // In a table without a body, heads and feet take its room.
        if (box_.is_table() && std::ranges::all_of(heights, [](const flex_item& h) { return !h.flex; })) {
            // Reached only if no item has a flex weight. A head, a body without a height and a
            // foot get 0, 1000 and 0; a body with a height of its own stays at 0.
            for (int i = 0; i < items_.size(); ++i) {
                const bool is_open = items_[i]->is_table_body() && !items_[i]->used_style().height.is_defined();
                heights[size_t(i)].flex = is_open ? 1000 : 0;
            }
        }
        return heights;
    }

    // The sizes are settled by share_column, so only they are passed on, without weights. They
    // have to come back in the order of items_, because collect() pairs them by index.
    std::vector<flex_item> share_flexible_heights() {
        tool::array<element*> boxes;
        for (const tool::handle<element>& item : items_) boxes.push(item.get());
        const int room = client_.height - l_.inner_insets().vertical();
        std::vector<flex_item> heights;
        for (const flex_box& b : share_column(view_, box_, boxes, room_, room)) heights.push_back({b.size});
        return heights;
    }

    // Adds exactly six springs for an item, the count by which place() steps on. Only the height
    // brings an upper limit.
    void add(element& item, element* before, const flex_item& height) {
        const style& s = item.used_style();
        const layout_record& c = item.layout();
        add_gap(before, &item);
        springs_.add(c.border_widths.top, unset_int, s.border_or_zero(top).flex_weight());
        springs_.add(c.padding.top, unset_int, s.padding_or_zero(top).flex_weight());
        springs_.add(height.min, height.max, height.flex);
        springs_.add(c.padding.bottom, unset_int, s.padding_or_zero(bottom).flex_weight());
        springs_.add(c.border_widths.bottom, unset_int, s.border_or_zero(bottom).flex_weight());
    }

    // How far the column moves down in a box that is higher than it.
    line_gaps align(int used) const {
        if (is_in_flex_mode(box_)) return justify_line(box_, springs_.free(), items_.size());
        // Below 0 if the content is higher than the box. With a height of 100 and 140 used,
        // "middle" moves the column up by 20.
        int free = std::min(springs_.free(), height_ - used);
        // A box that scrolls never moves its column up, or the top of it would lie where no
        // scrolling reaches.
        if (own_.overflow_y != overflow::visible && own_.overflow_y != overflow::hidden) free = std::max(free, 0);
        switch (own_.get_content_valign()) {
            case vertical_align::middle: return {double(free / 2)};
            case vertical_align::bottom: return {double(free)};
            default: return {};
        }
    }

    view& view_;
    element& box_;
    layout_record& l_;
    const style& own_;
    const int height_;
    const gool::size client_;
    // Its height is 0 while the box is only as high as its content.
    gool::size room_;  // what percentages of the items refer to
    tool::array<tool::handle<element>> items_;
    flex_distributor springs_;
};

}  // namespace

// Sets the height of a box and spreads its items over it. Nothing is placed again if the intrinsic
// heights are known and the client height is that of the last time; the height itself is stored in
// either case.
void distribute_column(view& v, element& box, int height) {
    layout_record& l = box.layout();
    l.height = height;
    const int client_height = get_client_box(v, box).height();
    bool is_done = l.has_intrinsic_heights() && client_height == l.laid_out_height;
    l.laid_out_height = client_height;
    if (l.items.is_empty() || is_done) return;
    height_distribution distribution(v, box, height);
    distribution.collect();
    distribution.place();
}

}  // namespace html::layout

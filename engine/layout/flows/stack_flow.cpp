// Boxes one on top of the other, each in the whole room; "z-index" says which lies above.
#include "dom/vocabulary.h"
#include "layout/box_fitting.h"
#include "layout/flow_members.h"
#include "layout/flows/arranged_flow.h"
#include "layout/flows/row_height.h"
#include "layout/positioned_elements.h"
#include "view/view.h"

namespace html {

using namespace layout;
using gool::or_zero;

namespace {

// The items share one slot, so the largest of them sets the size: heights of 40 and 70 need 70,
// not 110. layout_width settles the horizontal places and finds the range of heights;
// layout_height then places the items vertically.
class stack_flow final : public arranged_flow {
public:
    int code() const override { return flow_code::stack; }
    std::string_view class_name() const override { return "html.block_stack"; }

    void compute_intrinsic_widths(view&, element&) const override;
    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;

    element* find_element_at(view& v, element& e, gool::point p, int mode) const override {
        sort_items(v, e);
        return block_flow::find_element_at(v, e, p, mode);
    }
    void draw_items(view& v, element& e, gool::graphics& g, gool::point origin) const override {
        sort_items(v, e);
        block_flow::draw_items(v, e, g, origin);
    }

private:
    // From the back to the front. A new z-index needs no new layout, so whoever depends on the order sorts.
    static void sort_items(view& v, element& e) {
        tool::array<tool::handle<element>>& items = e.layout().items;
        auto lies_below = [&](const tool::handle<element>& a, const tool::handle<element>& b) {
            const int first = a->used_style(v).z_index.or_default(), second = b->used_style(v).z_index.or_default();
            // Equal z-indexes go by the item index, since std::sort doesn't keep the order of
            // equals. The list itself is rearranged, so a position in it needn't match item_index.
            return first != second ? first < second : a->layout().item_index < b->layout().item_index;
        };
        if (!std::is_sorted(items.begin(), items.end(), lies_below)) std::sort(items.begin(), items.end(), lies_below);
    }
};

// Items of a drawing say where they are and how large. A place of 0 counts as none.
int attribute_in_pixels(view& v, const element& item, int attribute, axis a, int base) {
    // A missing attribute and a value of 0 give the same answer, so an item with x="0" is aligned
    // like one without x.
    if (!item.has_attribute(attribute)) return 0;
    return to_pixels(v, item, parse_length(item.get_attribute(attribute), bare_number::dips), a, base);
}

void stack_flow::compute_intrinsic_widths(view& v, element& e) const {
    layout_record& l = e.layout();
    if (l.has_intrinsic_widths()) return;
    // Both stay unset until layout_width fills them in.
    l.min_content_height = l.max_content_height = gool::unset_int;
    int least = 0, most = 0;
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        if (!takes_room(v, *item)) continue;
        const width_range range = get_width_range(v, *item);
        least = std::max(least, range.least), most = std::max(most, range.most);
    }
    compute_horizontal_insets(v, e, {});
    l.min_content_width = l.inner_insets().horizontal() + least;
    // The upper bound is kept from falling below the lower one.
    l.max_content_width = l.inner_insets().horizontal() + std::max(least, most);
}

int stack_flow::layout_width(view& v, element& e, int) const {
    layout_record& l = e.layout();
    compute_intrinsic_widths(v, e);
    compute_horizontal_insets(v, e, get_container_size(v, e));
    int width = get_client_box(v, e).width();
    // Content that scrolls gets at least its least width: a client width of 200 with a minimum of
    // 300 gives 300.
    if (e.used_style().is_scrollable_x()) width = std::max(width, or_zero(l.min_content_width));
    // Aligned content is held to its greatest width, so the room is no wider than the items ask
    // for. Both limits include the insets, which are subtracted in the next line: 300 with 10 on
    // either side leaves a room of 280 that starts at 10.
    if (e.used_style().get_content_halign()) width = std::min(width, or_zero(l.max_content_width));
    const slot room = {l.inner_insets().left, width - l.inner_insets().horizontal()};
    compute_vertical_insets(v, e, {room.size, 0});

    int least = 0, most = 0;
    extent across;
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        // This stands before the test for room, so that a positioned item which takes none is
        // still told where it would have stood.
        if (item->has_box() && item->is_positioned(v)) meet_positioned(v, *item, {room.start, l.inner_insets().top});
        if (!takes_room(v, *item)) continue;
        layout_record& c = item->layout();
        compute_vertical_insets(v, *item, {room.size, 0});
        if (int x = attribute_in_pixels(v, *item, attr::x, axis::horizontal, room.size)) {
            compute_horizontal_insets(v, *item, {room.size, 0});
            // With the room at 10, an x of 30 and an outer inset of 5, the item lands at 45.
            c.x = room.start + x + c.outer_insets().left;
            const int own = attribute_in_pixels(v, *item, attr::width, axis::horizontal, room.size);
            // Without a width attribute the item shrinks to fit.
            item->set_width(v, own ? own : get_shrink_to_fit_width(v, *item, room.size));
        } else {
            fit_child_horizontally(v, *item, room, item->used_style().get_halign());
        }
        const int extras = c.outer_insets().vertical() + c.margins.vertical();
        const int preferred = get_preferred_height(v, *item, 0);
        least = std::max(least, extras + get_min_used_height(v, *item, 0));
        // An item without a preferred height counts with the height of its content, which is known
        // now that its width is set.
        most = std::max(most, extras + (gool::is_set(preferred) ? preferred : get_max_content_height(v, *item)));
        across.include(c.margin_box().left, c.margin_box().right);
    }
    // Top and bottom are filled in by layout_height.
    l.content_extent = {across.from, 0, across.to, 0};
    l.min_content_height = l.inner_insets().vertical() + least;
    l.max_content_height = l.inner_insets().vertical() + std::max(least, most);
    return l.min_content_height;
}

int stack_flow::layout_height(view& v, element& e, int height) const {
    layout_record& l = e.layout();
    l.height = height;
    const int client_height = get_client_box(v, e).height();
    // The items depend on the client height alone here, so an unchanged one leaves them in place.
    if (l.items.is_empty() || client_height == l.laid_out_height) return l.width;
    l.laid_out_height = client_height;
    const slot room = {l.inner_insets().top, client_height - l.inner_insets().vertical()};
    extent down;
    for (int i = 0; i < l.items.size(); ++i) {
        tool::handle<element> item = l.items[i];
        if (!takes_room(v, *item)) continue;
        layout_record& c = item->layout();
        if (int y = attribute_in_pixels(v, *item, attr::y, axis::vertical, room.size)) {
            // The insets must be known before the next line adds the upper one.
            compute_vertical_insets(v, *item, {0, room.size});
            c.y = room.start + y + c.outer_insets().top;
            const int own = attribute_in_pixels(v, *item, attr::height, axis::vertical, room.size);
            item->set_height(v, own ? own : get_used_height(v, *item, {0, room.size}));
        } else {
            // An item without a y goes by its vertical alignment in the whole room.
            fit_child_vertically(v, *item, room, item->used_style().vertical_align.or_default());
        }
        down.include(c.margin_box().top, c.margin_box().bottom);
    }
    l.content_extent.top = down.from, l.content_extent.bottom = down.to;
    return l.width;
}

}  // namespace

const layout_flow& stack_flow_object() {
    // One object serves the whole program, so whatever belongs to an element is kept in its layout
    // record and not in the flow.
    static constinit stack_flow flow;
    return flow;
}

}  // namespace html

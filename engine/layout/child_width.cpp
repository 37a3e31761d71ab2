// The width that a child takes in its container, before it is laid out.
#include "dom/element_extras.h"
#include "layout/box_fitting.h"
#include "layout/layout_flow.h"
#include "view/view.h"

#include <climits>

namespace html::layout {

using gool::is_set;
using gool::or_zero;
using gool::unset_int;

namespace {

// Gathers what the rules below ask about one child. It holds references to the view, the child and
// its style, so it must not outlive them; the room is a copy that compute_child_width() has
// already settled.
struct width_question {
    html::view& view;
    element& child;
    const style& s;
    gool::size room;

    int min_content() const { return get_min_content_width(view, child, room.width); }
    int max_content() const { return get_max_content_width(view, child, room.width); }
    int outer_insets() const { return child.layout().outer_insets().horizontal(); }
    // What is left for the content box. A room of 300 with margins of 10 at both sides and outer
    // insets of 12 in all leaves 300 - 20 - 12 = 268. It isn't clamped, so a narrow room may give
    // a negative width.
    int available() const { return room.width - child.layout().margins.horizontal() - outer_insets(); }
    bool has_flexible_margin() const { return s.margin[0].is_flex() || s.margin[2].is_flex(); }
};

// Widths that the style leaves open depend on how the child is displayed.
flex_item automatic_width(const width_question& q) {
    flex_item w;
    int least = q.min_content(), most = q.max_content();
    int own = get_behavior_size(q.view, q.child, axis::horizontal);
    int display_code = is_inline_around_blocks(q.child) ? int(display::block) : q.s.display.or_default();
    bool is_block = display_code == display::block || display_code == display::list_item;
    if (is_set(own)) {
        if (!is_block) return {own, unset_int, own, 0};
        // A block still takes its share of the room, but stops growing at its own size; other
        // displays have that size as their minimum, too.
        w.max = own, w.flex = 1000;
        return w;
    }
    // Leaves before the display is looked at, so that neither kind gets the weight of 1000 that
    // spreads a block over the room.
    if (q.child.is_out_of_flow(q.view) || q.child.float_side(q.view)) return w;
    switch (display_code) {
        case display::inline_:
        case display::inline_block:
            // Its lines are broken where its container has no room for them.
            w.min = q.room.width > 0 ? std::max(least, std::min(most, q.available())) : most;
            // With 40 as the least width, 200 as the widest and 120 available, min and max are
            // both 120; with 500 available min stays at 200 and max is 500.
            w.max = std::max(q.available(), w.min);
            break;
        case display::block:
        case display::list_item: w.flex = 1000; break;
        case display::table:
        case display::inline_table: w = {least, most, 0, 1000}; break;
        case display::table_cell: w = {least, std::min(most, q.room.width - q.outer_insets()), 0, 1000}; break;
    }
    return w;
}

// Serves "width", "min-width" and "max-width" alike: the last argument is what "auto" means for
// the one that asks. The result may be unset, which the caller has to check.
int keyword_or_pixels(const width_question& q, const size_v& length, int automatic) {
    if (length.is_auto()) {
        int own = get_behavior_size(q.view, q.child, axis::horizontal);
        return is_set(own) ? own : automatic;
    }
    if (length.is(length_keyword::min_content) || length.is(length_keyword::max_content)) {
        // Pictures and fields are their own content.
        if (const int own = get_behavior_size(q.view, q.child, axis::horizontal); is_set(own)) return own;
        return length.is(length_keyword::min_content) ? q.min_content() : q.max_content();
    }
    // A share of no room says nothing yet. Unset makes the caller skip the limit, where a
    // "max-width" of 0 pixels would press the box together.
    if (length.is_share() && !q.room.width) return unset_int;
    return to_pixels(q.view, q.child, length, axis::horizontal, q.room.width);
}

int automatic_max_width(const width_question& q) {
    // Asked before the float, so a floating table may still be as wide as its widest content.
    if (q.s.display == display::table) return q.max_content();
    if (q.child.float_side(q.view) || q.has_flexible_margin()) return q.min_content();
    return q.available();
}

// Takes the first of forced, automatic, flexible and fixed width that applies, then narrows it by
// the limits. In the end min lies within max, unless the floor itself is higher.
flex_item width_spring(const width_question& q) {
    const size_v& width = q.s.width;
    const element_extras* extras = q.child.extras_if_any();
    int forced = extras ? extras->forced_width : unset_int;
    flex_item w;
    if (is_set(forced)) {
        w.min = forced;
    } else if (width.is_undefined_or_auto()) {
        w = automatic_width(q);
    } else if (width.is_flex()) {
        w.flex = width.flex_weight();
        if (q.child.float_side(q.view)) w.max = q.max_content() - (q.room.width - q.available());
    } else {
        w.min = or_zero(keyword_or_pixels(q, width, 0));
    }

    int least = q.child.layout().inner_insets().horizontal();
    if (q.s.min_width.is_defined()) {
        int limit = keyword_or_pixels(q, q.s.min_width, q.min_content());
        if (is_set(limit)) least = limit;
    } else if (q.s.overflow_x.or_default() == overflow::none && !is_set(forced)) {
        // The content is the floor just for widths that can adapt and for displays from table on.
        // Another box with a width in pixels may be narrower than its content.
        bool grows = width.is_undefined_or_auto() || width.is_flex() || q.s.display >= display::table;
        if (grows) least = q.min_content();
    }
    if (q.s.max_width.is_defined() && !q.s.max_width.is_flex()) {
        int limit = keyword_or_pixels(q, q.s.max_width, automatic_max_width(q));
        if (is_set(limit)) w.max = limit;
    } else if (q.child.float_side(q.view)) {
        int most = std::max(q.max_content(), w.min);
        w.max = std::min(most, q.available());
    }
    int most = is_set(w.max) ? w.max : INT_MAX;
    // The floor beats max: a min of 100 with a floor of 40 and a max of 80 gives 80, but with a
    // floor of 120 it gives 120.
    w.min = least < most ? std::min(most, std::max(w.min, least)) : least;
    return w;
}

}  // namespace

void compute_child_width(view& v, element& container, element& child, int given_width, gool::size room) {
    child.ensure_layout(v);
    const style& s = child.used_style();
    // Before the insets are computed, since those take the same room as their measure.
    if (s.position == position::fixed && v.root()) room = get_client_size(*v.root());
    compute_horizontal_insets(v, child, room);
    compute_vertical_insets(v, child, room);

    const width_question q{v, child, s, room};
    const flex_item width = width_spring(q);
    bool is_inline =
        (s.display == display::inline_ || s.display == display::inline_block) && !is_inline_around_blocks(child);
    if (is_inline && container.is_text_block()) {
        // A spring has its share of the line, as in a block.
        const int room_in_line = is_picture_of_behavior(child) ? 0 : share_alone(q.available(), width.flex);
        child.layout().width = std::max(width.min, std::min(room_in_line, is_set(width.max) ? width.max : INT_MAX));
        return;
    }
    // A given width replaces the slot to be filled, while shares still refer to the room.
    int slot = is_set(given_width) ? given_width : room.width;
    child.layout().width = spread_box(v, child, axis::horizontal, slot, width, room.width, true).content;
}

}  // namespace html::layout

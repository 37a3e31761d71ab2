/*
 * Fits a box into a slot, across or down, by what its style and content ask for. The fit functions
 * turn minimum, maximum and springs into a flex_item, and spread_box() shares the room between
 * that and the insets. Across, automatic margins take what is left over before the alignment does.
 * spread_box() writes the insets into the child's record, and its place and size are set only
 * afterwards. The root element is fitted into the window in much the same way, and the last
 * functions share out a size among a box's inner insets and its content.
 */
#include "layout/box_fitting.h"

#include "dom/vocabulary.h"
#include "layout/baselines.h"
#include "layout/layout_flow.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html::layout {

using gool::is_set;
using gool::or_zero;
using gool::unset_int;

namespace {

// Automatic margins are springs of a hundredth. They take what is left when nothing else does, and are no springs here.
bool is_auto_margin(const style& s, int side) { return s.margin[side].flex_weight() == 10; }
// Weighing nothing here keeps an automatic margin out of the springs in spread_box(), so that the
// room for it shows up in left_over.
int margin_weight(const style& s, int side) { return is_auto_margin(s, side) ? 0 : s.margin[side].flex_weight(); }

void share_with_auto_margins(element& child, box_fit& fit) {
    const style& s = child.used_style();
    bool left = is_auto_margin(s, 0), right = is_auto_margin(s, 2);
    if (fit.left_over <= 0 || (!left && !right)) return;
    // The right margin takes what the left one hasn't, so an odd pixel isn't lost. left_over
    // becomes 0, and the alignment moves the box no further. A box that is too wide has nothing to
    // share and keeps its margins.
    int before = !left ? 0 : right ? half_of(fit.left_over) : fit.left_over;
    child.layout().margins.left += before;
    child.layout().margins.right += fit.left_over - before;
    fit.before += before;
    fit.left_over = 0;
}

int inset_weight(const style& s, axis a) {
    int sum = 0;
    for (int side : {start_side(a), end_side(a)})
        sum += s.border_or_zero(side).flex_weight() + s.padding_or_zero(side).flex_weight();
    return sum;
}

// What a flexible size gets of the room when it is the only spring.
int lone_spring(const flex_item& item, int room, bool fill) {
    // A share of 300 with a maximum of 200 becomes 200. The minimum is applied last and wins over
    // a smaller maximum.
    int share = fill ? share_alone(room, item.flex) : room;
    if (item.max != unset_int && share >= or_zero(item.max)) return std::max(item.max, item.min);
    return std::max(item.min, share);
}

}  // namespace

// The insets go straight into the child's record, but the size is only answered, and the caller
// has to set it. left_over is negative where the box needs more than the room.
box_fit spread_box(view& v, element& child, axis a, int room, const flex_item& content, int percentage_base, bool fill,
                   margins with) {
    layout_record& l = child.layout();
    const style& s = child.used_style();
    const int first = start_side(a), last = end_side(a);
    int margin_flex = with == margins::included ? margin_weight(s, first) + margin_weight(s, last) : 0;
    // Without springs at the edges only the content can give way. A room of 400 with insets of 10
    // on both sides has 380 for it, and content fixed at 300 leaves 80 over.
    if (margin_flex + inset_weight(s, a) == 0) {
        compute_insets(v, child, a, percentage_base);
        box_fit fit;
        auto insets_at = [&](int side) {
            return (with == margins::included ? l.margins[side] : 0) + l.border_widths[side] + l.padding[side];
        };
        fit.before = insets_at(first), fit.after = insets_at(last);
        int free = room - fit.before - fit.after;
        fit.content = content.flex ? lone_spring(content, free, fill) : content.min;
        fit.left_over = free - fit.content;
        return fit;
    }

    inset_limits limits;
    compute_insets(v, child, a, percentage_base, &limits);
    flex_distributor springs;
    auto add = [&](int& inset, int limit, const size_v& length) { springs.add(inset, limit, length.flex_weight()); };
    auto add_margin = [&](int side, int limit) {
        if (with == margins::included) springs.add(l.margins[side], limit, margin_weight(s, side));
    };
    add_margin(first, limits.margin[0]);
    add(l.border_widths[first], limits.border[0], s.border_or_zero(first));
    add(l.padding[first], limits.padding[0], s.padding_or_zero(first));
    // The springs are added from one edge to the other, so that results are found by their
    // distance from the content: padding 1, border 2, margin 3. That holds with margins, where the
    // content has index 3, and without them, where it has 2. Whoever changes the order above must
    // change the reading below.
    int content_at = springs.size();
    springs.add(content.min, content.max, content.flex);
    add(l.padding[last], limits.padding[1], s.padding_or_zero(last));
    add(l.border_widths[last], limits.border[1], s.border_or_zero(last));
    add_margin(last, limits.margin[1]);

    box_fit fit;
    fit.left_over = room - springs.distribute(room, fill);
    fit.content = springs.result(content_at);
    l.padding[first] = springs.result(content_at - 1), l.padding[last] = springs.result(content_at + 1);
    l.border_widths[first] = springs.result(content_at - 2), l.border_widths[last] = springs.result(content_at + 2);
    if (with == margins::included)
        l.margins[first] = springs.result(content_at - 3), l.margins[last] = springs.result(content_at + 3);
    for (int i = 0; i < springs.size(); ++i) {
        if (i != content_at) (i < content_at ? fit.before : fit.after) += springs.result(i);
    }
    return fit;
}

bool is_in_flex_mode(const element& container) {
    const style& s = container.used_style();
    return s.flow.or_default() >= flow::vertical && s.flow.or_default() <= flow::vertical_wrap &&
           s.flex_direction.is_set();
}

// ---- Across

namespace {

// Boxes that are as wide as their content, unless their style says more.
bool shrinks_to_fit(const element& e) {
    int d = e.used_style().display.or_default();
    return (d != display::block && d != display::list_item) || e.tag == tag::legend;
}

int max_used_width(view& v, element& child, int base, bool by_content) {
    const style& s = child.used_style();
    // Each step fills in only what the ones before have left unset. If it is still unset at the
    // end, the box has no maximum and may fill its slot.
    int most = get_preferred_width(v, child, base);
    const bool is_picture = is_picture_of_behavior(child) && s.width.is_undefined_or_auto();
    if (!is_set(most) && is_picture) most = get_behavior_size(v, child, axis::horizontal);
    if (!is_set(most) && s.aspect_ratio.is_set()) most = get_greatest_width_by_ratio(v, child);
    if (!is_set(most) && by_content) most = get_max_content_width(v, child, base);
    // A maximum makes no box wider than its content.
    if (by_content && s.max_width.is_defined() && !is_set(get_behavior_size(v, child, axis::horizontal)))
        most = std::min(most, get_max_content_width(v, child, base));
    // A preferred width counts the larger of "width" and "max-width". The box keeps the first and may not exceed the
    // second.
    const bool is_declared = !s.width.is_undefined_or_auto() && !s.width.is_flex() && !s.width.is_intrinsic_keyword();
    // With a width of 200 and a maximum of 300, the preferred width is 300, and this brings back
    // the 200. A width of 400 is cut to 300.
    if (is_declared || s.width.is(length_keyword::min_content) || s.width.is(length_keyword::max_content))
        most = clamp_to_limits(v, child, axis::horizontal, get_declared_width(v, child), base);
    if (!s.max_width.is_defined() || s.max_width.is_auto() || s.max_width.is_flex()) return most;
    int limit = s.max_width.is(length_keyword::min_content) ? get_min_content_width(v, child, base)
                : s.max_width.is(length_keyword::max_content)
                    ? get_max_content_width(v, child, base)
                    : to_pixels(v, child, s.max_width, axis::horizontal, base);
    return limit && is_set(most) ? std::min(most, limit) : most;
}

void place_across(view& v, element& child, int slot_start, const box_fit& fit, int alignment) {
    int x = slot_start + fit.before;
    if (fit.left_over > 0 && alignment == text_align::center) x += half_of(fit.left_over);
    const element* around = child.layout_parent();
    const bool from_right = around && around->used_style().direction == direction::rtl;
    // A box 50 pixels too wide begins where the slot does and runs over on the right. Only when it
    // is aligned to the right, in a container that reads from right to left, does it move back by
    // 50 and run over on the left.
    if (alignment == text_align::right && (fit.left_over > 0 || from_right)) x += fit.left_over;
    // First the place: floats inside the child are measured from their formatting root.
    child.layout().x = x;
    child.set_width(v, fit.content);
}

// Paper isn't wider than it is: words that don't fit are broken.
void fit_on_paper(view& v, element& child, slot room, flex_item& content) {
    const style& s = child.used_style();
    const bool is_fixed = s.width.is_definite_length() || s.min_width.is_defined() || child.is_atomic() ||
                          is_set(get_behavior_size(v, child, axis::horizontal));
    // The minimum is only ever lowered: on paper 600 wide, with extras of 20, a word of 700 gets
    // 580.
    if (v.is_print_view() && !is_fixed)
        content.min = std::min(content.min, std::max(0, room.size - get_horizontal_outer_extras(v, child)));
}

}  // namespace

void fit_child_horizontally(view& v, element& child, slot room, int alignment, margins with) {
    const style& s = child.used_style(v);
    int base = get_container_size(v, child).width;
    int springs = s.width.flex_weight() + margin_weight(s, 0) + margin_weight(s, 2) + inset_weight(s, axis::horizontal);
    flex_item content;
    content.flex = s.width.flex_weight();
    // Without springs the content becomes one itself, which is how a block of automatic width
    // fills its slot. A fixed width is held back by its maximum and leaves the rest over.
    if (alignment == text_align::stretch || springs == 0) content.flex = 1000;
    // Where long words are broken, none makes its box wider.
    const bool breaks_words = s.word_wrap.or_default() != overflow_wrap::normal && s.width.is_undefined_or_auto() &&
                              !shrinks_to_fit(child) && !is_set(get_behavior_size(v, child, axis::horizontal));
    // Starting from 0 lets words break, while a minimum in the style still holds through the
    // clamping.
    content.min =
        breaks_words ? clamp_to_limits(v, child, axis::horizontal, 0, base) : get_min_used_width(v, child, base);
    fit_on_paper(v, child, room, content);
    content.max = max_used_width(v, child, base, s.width.is_undefined_or_auto() && shrinks_to_fit(child));
    // Replaces minimum, maximum and weight at once, as the width is settled already, like the
    // share of a table that block_column has worked out.
    if (room.given) content = {room.given};
    box_fit fit = spread_box(v, child, axis::horizontal, room.size, content, base, true, with);
    // Boxes side by side are a pixel narrower now and then than the text that they are made for.
    if (fit.left_over == -1 && get_spare_width(v, child) > 0) --fit.content, fit.left_over = 0;
    // Must come before the alignment, which gets only what automatic margins leave.
    if (with == margins::included) share_with_auto_margins(child, fit);
    place_across(v, child, room.start, fit, alignment);
}

void stretch_child_horizontally(view& v, element& child, slot room, int alignment) {
    int base = get_container_size(v, child).width;
    flex_item content;
    // Whatever weight the style gives the width or the margins, the content is a spring of 1000
    // here. Unless the alignment is to stretch, its maximum may come from the content.
    content.flex = 1000;
    content.min = get_min_used_width(v, child, base);
    fit_on_paper(v, child, room, content);
    content.max = max_used_width(v, child, base, alignment != text_align::stretch);
    box_fit fit = spread_box(v, child, axis::horizontal, room.size, content, base, true);
    share_with_auto_margins(child, fit);
    place_across(v, child, room.start, fit, alignment);
}

// ---- Down

void fit_child_vertically(view& v, element& child, slot room, int alignment, int row_baseline, margins with) {
    const style& s = child.used_style(v);
    element* container = child.layout_parent();
    int base = get_container_size(v, child).height;
    flex_item content;
    content.flex = s.height.flex_weight();
    content.min = get_min_used_height(v, child, base);
    content.max = get_preferred_height(v, child, base);
    // A height that isn't given fills the slot if the box is to stretch, or if it stands in a
    // flexible container without an alignment. Otherwise the content's height becomes the maximum
    // where there is no other.
    if (s.height.is_undefined_or_auto()) {
        bool stretches =
            alignment == vertical_align::stretch || (!or_zero(alignment) && container && is_in_flex_mode(*container));
        content.flex = stretches ? 1000 : 1;
        if (!stretches && !is_set(content.max)) content.max = get_max_content_height(v, child);
    }
    box_fit fit = spread_box(v, child, axis::vertical, room.size, content, base, false, with);
    child.set_height(v, fit.content);
    int y = room.start + fit.before;
    if (fit.left_over > 0) {
        // In a room of 100, with 5 above, 5 below and a height of 40, the total is 50: "middle"
        // moves the box down by 25, "bottom" by 50. The height is the one that the child has after
        // set_height().
        int total = fit.before + fit.after + child.layout().height;
        if (alignment == vertical_align::middle) y += half_of(room.size - total);
        if (alignment == vertical_align::bottom) y += room.size - total;
        // In a row whose baseline is at 30, a box with an ascent of 18 moves down by 12. One with
        // a weight of 100 or more stays where it is.
        if (alignment == vertical_align::baseline && is_set(row_baseline) && content.flex < 100)
            y += row_baseline - get_line_box(v, child).ascent;
    }
    child.layout().y = y;
}

// ---- The root element

namespace {

box_fit fit_page_along(view& v, element& page, axis a, int room) {
    const style& s = page.used_style(v);
    const size_v& declared = a == axis::horizontal ? s.width : s.height;
    const bool is_given = declared.is_definite_length() || declared.is_share();
    flex_item content;
    // A given size is clamped and has no spring to grow by. Otherwise this is only the lower
    // limit, and the page grows from it to the size of the room, or to its own maximum if that is
    // smaller.
    content.min = clamp_to_limits(v, page, a, is_given ? to_pixels(v, page, declared, a, room) : 0, room);
    if (!is_given) {
        content.max = clamp_to_limits(v, page, a, room, room);
        content.flex = declared.is_flex() ? declared.flex_weight() : 1000;
    }
    return spread_box(v, page, a, room, content, room, false);
}

constexpr int low_line = 12;

// Whatever it holds: the rest is cut off, or scrolls inside.
bool has_height_of_its_own(const element& e) {
    const style& s = e.used_style();
    return s.clips_overflow() && !s.has_content_height();
}

// How high the measured content is at least, as far as its texts can tell; there may be more behind what is enough.
int estimate_height(const element& e, int width, int enough) {
    const layout_record& l = e.layout();
    const int flow = e.flow().code();
    // Each line counts 12 pixels: text of 1000 in a width of 300 makes 4 lines, or 48 pixels. The
    // divisor is at least 1, as a box may have no width.
    if (flow == flow_code::text) return (1 + or_zero(l.max_content_width) / std::max(width, 1)) * low_line;
    const bool is_column = flow == flow_code::block || flow == flow_code::vertical || flow == flow_code::table ||
                           flow == flow_code::table_body;
    int height = 0;
    for (const tool::handle<element>& item : l.items) {
        // A box that cuts off or scrolls its content counts as one line, however much it holds.
        // Heights add up in a column; in other flows the highest item counts.
        const int own = has_height_of_its_own(*item) ? low_line : estimate_height(*item, width, enough);
        height = is_column ? height + own : std::max(height, own);
        if (height >= enough) break;
    }
    return height;
}

bool is_much_longer(const element& e, gool::size room) {
    // For a window 600 pixels high this is 1200, or a hundred single lines in a column, and the
    // estimate needn't count beyond that.
    const int much = 2 * room.height;
    return estimate_height(e, room.width, much) >= much;
}

}  // namespace

bool is_much_longer_than_its_box(view& v, element& e, int width) {
    const style& s = e.used_style();
    const scroll_ctx* scroll = e.layout().scroll.get();
    // The question is only put for a box that may show a scrollbar and has none yet. Without a
    // fixed height it is compared with the window.
    if (!s.shows_scrollbar_y() || s.has_content_height() || (scroll && scroll->vertical)) return false;
    const int height = get_fixed_height(v, e);
    return is_much_longer(e, {width, height ? height : v.client_size().height});
}

void fit_page(view& v, element& page, gool::size room) {
    get_min_content_width(v, page);  // measuring it forgets the insets
    if (!page.layout().scroll && is_much_longer(page, room)) expect_scrollbar(v, page);
    compute_vertical_insets(v, page, room);
    box_fit across = fit_page_along(v, page, axis::horizontal, room.width);
    share_with_auto_margins(page, across);
    place_across(v, page, 0, across, text_align::left);
    // Room left over below isn't shared out, not even to automatic margins: the page stands at the
    // top.
    const box_fit down = fit_page_along(v, page, axis::vertical, room.height);
    page.layout().y = down.before;
    page.set_height(v, down.content);
}

// ---- Inside

namespace {

int distribute_inside(view& v, element& box, axis a, int size) {
    const style& s = box.used_style(v);
    layout_record& l = box.layout();
    const int first = start_side(a), last = end_side(a);
    // Where the size doesn't count the padding, all of it is the content's.
    if (!s.sizing_includes_padding(first)) return size;
    compute_insets(v, box, a, size);
    auto weight = [&](int side, bool border) {
        if (border) return s.sizing_includes_border(side) ? s.border_width_or_default(side).flex_weight() : 0;
        return s.padding[side].flex_weight();
    };
    int known = l.inner_insets()[first] + l.inner_insets()[last];
    // The least size counts the known insets too, so they are taken off to leave the content
    // alone: 120 with insets of 20 makes 100.
    int least = a == axis::horizontal ? l.min_content_width : l.min_content_height;
    flex_distributor springs;
    springs.add(l.inner_border_widths[first], unset_int, weight(first, true));
    springs.add(l.inner_padding[first], unset_int, weight(first, false));
    springs.add(std::max(0, or_zero(least) - known));
    springs.add(l.inner_padding[last], unset_int, weight(last, false));
    springs.add(l.inner_border_widths[last], unset_int, weight(last, true));
    springs.distribute(size, true);
    // Results come in the order of adding, with the content at 2. That one isn't read: the content
    // gets what the insets leave, so a size of 200 with paddings that have grown to 50 each
    // answers 100.
    l.inner_border_widths[first] = springs.result(0), l.inner_padding[first] = springs.result(1);
    l.inner_padding[last] = springs.result(3), l.inner_border_widths[last] = springs.result(4);
    return size - l.inner_insets()[first] - l.inner_insets()[last];
}

}  // namespace

int distribute_inner_width(view& v, element& box, int width) {
    return distribute_inside(v, box, axis::horizontal, width);
}
int distribute_inner_height(view& v, element& box, int height) {
    return distribute_inside(v, box, axis::vertical, height);
}

}  // namespace html::layout

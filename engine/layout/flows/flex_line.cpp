/*
 * Turns the styles of flexible boxes into sizes and positions along their line and across it.
 * share_row and share_column ask each box for a flex_box with its starting size, limits and
 * factors, take margins and outer insets from the room, and let share_line settle the sizes.
 * fit_into_row and fit_into_column size and place a single box across the line and write to its
 * layout record. place_lines does this for whole lines, and justify_line and spread_lines only
 * answer offsets. Sharing reads insets from the layout records, so these have to be computed
 * before.
 */
#include "layout/flows/flex_line.h"

#include "layout/baselines.h"
#include "layout/layout_flow.h"
#include "layout/margin_collapsing.h"
#include "layout/used_sizes.h"
#include "style/flex_factors.h"
#include "style/rare_style.h"
#include "view/view.h"

#include <algorithm>

namespace html::layout {

using gool::is_set;
using gool::or_zero;

namespace {

// Means that there is no upper limit. Up to four such values can be added without leaving the
// range of an int.
constexpr int unlimited = INT32_MAX / 4;

// Percentages are left to the content while the row has no width yet.
bool has_own_width(const style& s, int room) {
    return !s.width.is_undefined_or_auto() && (room || !s.width.is_share());
}

// The first source that has an answer wins: the flex basis, the declared width, the proportions of
// a picture stretched to the height of its row, the size the box has by its behavior, and last its
// widest content.
int natural_width(view& v, element& box, const size_v& basis, int room) {
    const style& s = box.used_style();
    if (!basis.is_undefined_or_auto())
        return basis.is(length_keyword::min_content)   ? get_min_content_width(v, box, room)
               : basis.is(length_keyword::max_content) ? get_max_content_width(v, box, room)
                                                       : to_pixels(v, box, basis, axis::horizontal, room);
    if (has_own_width(s, room)) return get_declared_width(v, box);
    const int own = get_behavior_size(v, box, axis::horizontal);
    const element* row = box.layout_parent();
    const int height = row && is_picture(box) && fills_its_row(*row, box) ? get_fixed_height(v, *row) : 0;
    const gool::image* picture = height ? box.flow().get_picture(box) : nullptr;
    // In a row 100 pixels high, a picture of 300 by 200 without outer insets becomes 100 * 300 /
    // 200 = 150 wide. A picture without a height is left out, as it would be the divisor.
    if (picture && picture->get_size().height > 0)
        return mul_div(height - box.layout().outer_insets().vertical(), picture->get_size().width,
                       picture->get_size().height);
    return is_set(own) ? own : get_max_content_width(v, box, room);
}

int natural_height(view& v, element& box, const size_v& basis, int room) {
    const size_v& height = box.used_style().height;
    const size_v& size = basis.is_undefined_or_auto() ? height : basis;
    // A percentage counts only if the room is known. With a room of 0 it falls through to the
    // content, as an undefined height does.
    if (size.is_definite_length() || (size.is_share() && room)) return to_pixels(v, box, size, axis::vertical, room);
    const int own = get_behavior_size(v, box, axis::vertical);
    return is_set(own) ? own : get_min_content_height(v, box) + get_horizontal_bar_height(v, box);
}

// Springs of the size weigh what they would in another flow.
flex_box make_flex_box(view& v, element& box, axis a, int basis, int content, int room) {
    const style& s = box.used_style();
    const flex_factors factors = flex_factors::of(s.flex);
    // A size in flex units makes a spring only while "flex" itself isn't defined. The box then
    // starts from its insets alone and grows by its weight in thousandths: a weight of 2000 is a
    // factor of 2.
    const bool is_spring = declared_size(s, a).is_flex() && !s.flex.is_defined();
    const gool::insets inner = box.layout().inner_insets();
    flex_box b;
    b.insets = inner[start_side(a)] + inner[end_side(a)];
    // The basis includes the insets and can't be less than them. Otherwise basis - insets, which
    // weighs the shrinking in share_line, would turn negative.
    b.basis = std::max(is_spring ? 0 : basis, b.insets);
    b.grow = is_spring ? declared_size(s, a).flex_weight() / 1000.0 : factors.grow;
    b.shrink = factors.shrink;
    // No box is smaller than its content, unless it scrolls or is told to be.
    const int overflow_code = (a == axis::horizontal ? s.overflow_x : s.overflow_y).or_default();
    // Relies on the order of the overflow codes: whatever ranks above visible lets the box get
    // smaller than its content.
    const bool may_be_small = declared_min(s, a).is_defined() || overflow_code > overflow::visible;
    b.least = clamp_to_limits(v, box, a, may_be_small ? 0 : content, room);
    b.most = clamp_to_limits(v, box, a, unlimited, room);
    return b;
}

}  // namespace

bool is_picture(const element& box) {
    return box.flow().code() == flow_code::image || box.flow().code() == flow_code::svg;
}

// What no box gets narrower than. A picture keeps its size, unless that is a share of a row whose width isn't known.
static int get_least_width(view& v, element& box, int room) {
    const style& s = box.used_style();
    // A width in flex units says how to share, not how wide to be, so it doesn't count as declared
    // here.
    const bool is_declared = has_own_width(s, room) && !s.width.is_flex();
    int content = get_min_content_width(v, box, room);
    // A control is its own content; and in given proportions, a box is as wide as its height asks for.
    if (const int own = get_behavior_size(v, box, axis::horizontal); is_set(own)) content = std::max(content, own);
    // For these boxes a declared width can only lower the limit: with content of 80, a width of 50
    // gives 50, and a width of 200 leaves 80. Pictures that get past this are held at their
    // declared width, or else at their own.
    if (!is_picture(box) || (!room && (s.width.is_share() || s.max_width.is_share())))
        return is_declared ? std::min(content, get_declared_width(v, box)) : content;
    return is_declared ? get_declared_width(v, box) : or_zero(get_behavior_size(v, box, axis::horizontal));
}

flex_box get_flexible_width(view& v, element& box, int room) {
    const style& s = box.used_style();
    const int content = get_least_width(v, box, room);
    const size_v& declared = flex_factors::of(s.flex).basis;
    flex_box b = make_flex_box(v, box, axis::horizontal, natural_width(v, box, declared, room), content, room);
    // As wide as its text, to the fraction.
    const bool is_declared = !s.width.is_undefined_or_auto();
    // Only a width that comes from the content has a fraction to give back; one from the basis or
    // the style is taken as it is.
    const double spare = declared.is_undefined_or_auto() && !is_declared ? get_spare_width(v, box) : 0;
    // Where the content sets both values, they go down together. If only the basis did, the
    // minimum would lift the box back to the rounded width: with 101 for both and 0.4 to spare,
    // both become 100.6. The comparison has to come before the basis changes.
    if (b.least == b.basis) b.least -= spare;
    b.basis -= spare;
    return b;
}

// Takes the declared width, or else the widest content, cuts it at the maximum, and never answers
// less than the box wants in its line. A wanted width of 120, a maximum of 200 and content of 260
// give 200.
double get_free_width(view& v, element& box, const flex_box& width) {
    const size_v& declared = box.used_style().width;
    const double own = declared.is_definite_length() ? get_declared_width(v, box)
                                                     : double(get_max_content_width(v, box)) - get_spare_width(v, box);
    return std::max(width.wanted(), std::min(width.most, own));
}

flex_box get_flexible_height(view& v, element& box, gool::size room) {
    const style& s = box.used_style();
    // Pictures can be smaller than they are, but none is squeezed that keeps its size.
    int content = is_picture(box) ? or_zero(get_behavior_size(v, box, axis::vertical)) : get_min_content_height(v, box);
    // This lowers the limit, not the basis: with content of 80 and a fixed height of 50, the box
    // may be as low as 50. A percentage doesn't lower it.
    if (s.height.is_definite_length()) content = std::min(content, to_pixels(v, box, s.height, axis::vertical, 0));
    const int basis = natural_height(v, box, flex_factors::of(s.flex).basis, room.height);
    return make_flex_box(v, box, axis::vertical, basis, content, room.height);
}

// The basis decides if there is one, and the width only if not, which is the precedence that
// natural_width has too.
bool is_part_of_row(const element& box) {
    const style& s = box.used_style();
    const size_v basis = flex_factors::of(s.flex).basis;
    return (basis.is_undefined_or_auto() ? s.width : basis).is_share();
}

// Works in rounds. The wanted sizes decide once whether the line grows or shrinks; then the boxes
// that aren't final share the free room by weight, and some that break a limit become final at it.
// A further round only follows if the last one has made a box final, so the loop ends.
void share_line(std::span<flex_box> boxes, int room) {
    double wanted = 0;
    for (flex_box& b : boxes) b.share = b.wanted(), b.is_final = false, wanted += b.share;
    const bool grows = wanted < room;
    // When shrinking, big boxes give more, and insets give nothing. Bases of 200 and 400 without
    // insets, with a factor of 1 each, miss 300 in a room of 300: they give 100 and 200, and keep
    // 100 and 200.
    auto weight_of = [&](const flex_box& b) { return grows ? b.grow : b.shrink * (b.basis - b.insets); };
    // Boxes without weight take no part, nor do those whose limit already works against the
    // direction: a basis cut by its maximum when growing, or raised by its minimum when shrinking.
    // They stay at the size they want.
    for (flex_box& b : boxes) b.is_final = weight_of(b) <= 0 || (grows ? b.basis > b.share : b.basis < b.share);

    // Whoever would leave its limits stays at them, and the others share anew.
    for (double free_at_first = NAN;;) {
        double free = room, weights = 0, factors = 0;
        for (const flex_box& b : boxes) {
            // The others count with their basis, not with the limited size that has chosen the
            // direction, because share_of adds to the basis.
            free -= b.is_final ? b.share : b.basis;
            if (!b.is_final) weights += weight_of(b), factors += grows ? b.grow : b.shrink;
        }
        if (weights <= 0) break;
        // Less than one whole share takes only its part.
        if (std::isnan(free_at_first)) free_at_first = free;
        // A single box with a basis of 100 and a grow factor of 0.5 in a room of 300 has 200 free,
        // but takes only 100 of it and ends at 200. The free room of the first round is used, so
        // that boxes which become final don't change what a fraction means.
        if (factors < 1 && std::abs(free_at_first * factors) < std::abs(free)) free = free_at_first * factors;
        // Sums up what the limits add to the ideal shares or take from them. Above 0 the minimums
        // prevail, below 0 the maximums, and at 0 the shares stand as they are.
        double beyond = 0;
        auto share_of = [&](const flex_box& b) { return b.basis + free * weight_of(b) / weights; };
        auto limited = [](const flex_box& b, double size) { return std::max(b.least, std::min(size, b.most)); };
        for (const flex_box& b : boxes) {
            if (!b.is_final) beyond += limited(b, share_of(b)) - share_of(b);
        }
        // First those that are held on the side that matters more.
        bool is_done = true;
        // Two boxes with a basis of 100 and a grow factor of 1 share 400, and the first has a
        // maximum of 120. Both would get 200, so beyond is -80 and the first becomes final at 120.
        // The next round gives the second 100 + 180 = 280.
        for (flex_box& b : boxes) {
            if (b.is_final) continue;
            const double size = share_of(b);
            b.share = limited(b, size);
            if ((beyond > 0 && b.share > size) || (beyond < 0 && b.share < size)) b.is_final = true, is_done = false;
        }
        if (is_done) break;
    }
    double position = 0;
    for (flex_box& b : boxes) {
        // Rounds the edges and not the sizes, so that errors don't add up. Three shares of 33.33
        // end at 33, 67 and 100, which makes sizes of 33, 34 and 33.
        const int start = int(std::floor(position + 0.5));
        position += b.share;
        b.size = int(std::floor(position + 0.5)) - start;
    }
}

std::vector<flex_box> share_row(view& v, element& container, const tool::array<element*>& boxes, int room) {
    std::vector<flex_box> widths;
    element* before = nullptr;
    // Percentages refer to the whole row, while room loses the margins and insets of one box after
    // the other.
    const int whole = room;
    for (element* box : boxes) {
        widths.push_back(get_flexible_width(v, *box, whole));
        room -=
            collapse_horizontal_margins(v, container, before, box).pixels + box->layout().outer_insets().horizontal();
        before = box;
    }
    room -= collapse_horizontal_margins(v, container, before, nullptr).pixels;
    share_line(widths, room);

    // Four quarters fill the row: the last ones give back what rounding has added.
    int excess = -room;
    for (const flex_box& b : widths) excess += b.size;
    // Each percentage is rounded up by half a pixel at most, so n of them explain an excess of n /
    // 2. What goes beyond that is a real overflow and stays. Four such boxes of 26 in a room of
    // 102 exceed it by 2, and the last two drop to 25.
    if (excess > std::count_if(boxes.begin(), boxes.end(), [](element* e) { return is_part_of_row(*e); }) / 2)
        return widths;
    for (size_t i = widths.size(); i-- && excess > 0;) {
        if (is_part_of_row(*boxes[int(i)])) --widths[i].size, --excess;
    }
    return widths;
}

std::vector<flex_box> share_column(view& v, element& container, const tool::array<element*>& boxes, gool::size base,
                                   int room) {
    // Unlike in share_row, percentages have a base apart from the room: a column whose height
    // isn't known yet still has a length to share.
    std::vector<flex_box> heights;
    element* before = nullptr;
    for (element* box : boxes) {
        heights.push_back(get_flexible_height(v, *box, base));
        room -= collapse_vertical_margins(v, container, before, box).pixels + box->layout().outer_insets().vertical();
        before = box;
    }
    share_line(heights, room - collapse_vertical_margins(v, container, before, nullptr).pixels);
    return heights;
}

namespace {

// Whether the lines of a container that wraps follow each other from its end.
bool is_reversed_across(const element& container) {
    return is_in_flex_mode(container) && container.used_style().flex_wrap == flex_wrap::wrap_reverse;
}

// Whether boxes that nobody aligns stand at the right of their column, or cell.
bool begins_at_right(const element& container) {
    // Either condition turns the side round, and both together cancel out: a reversed column in
    // right-to-left text begins at the left again.
    return (container.used_style().direction == direction::rtl) !=
           (is_flexible_column(container) && is_reversed_across(container));
}

}  // namespace

int align_in_row(const element& row, int alignment, int free) {
    if (alignment == vertical_align::middle) return half_of(free);
    // A reversed container swaps the ends. There a box at the bottom gets 0, and one with any
    // other alignment but middle gets all that is free.
    return (alignment == vertical_align::bottom) != is_reversed_across(row) ? free : 0;
}

int align_in_column(const element& column, int alignment, int free) {
    if (alignment == text_align::center) return half_of(free);
    // Left and right are taken literally; only codes that name no side follow begins_at_right.
    return alignment == text_align::right || (alignment != text_align::left && begins_at_right(column)) ? free : 0;
}

namespace {

// What both margins take together: rounded each by itself, they may be a pixel off.
int both_margins(view& v, const element& box) {
    const style& s = box.used_style();
    const size_v &above = s.margin[start_side(axis::vertical)], &below = s.margin[end_side(axis::vertical)];
    // Margins in other units are taken from the layout record. Two margins of 10.4 pixels make 21
    // here, and not 20.
    if (above.unit() != length_unit::em || below.unit() != length_unit::em) return box.layout().margins.vertical();
    return int(std::lround(pixels(v, box, above).y() + pixels(v, box, below).y()));
}

}  // namespace

void fit_into_row(view& v, element& box, slot room, int alignment, int row_baseline) {
    const style& s = box.used_style(v);
    layout_record& l = box.layout();
    const element* row = box.layout_parent();
    const bool is_cell = row && row->flow().code() == flow_code::w3grid;
    const bool has_springs = row && !is_in_flex_mode(*row) && !is_cell;
    // In other rows fit_child_vertically does the whole work. A box without a parent goes on
    // below.
    if (has_springs) return fit_child_vertically(v, box, room, alignment, row_baseline);
    // A row as high as its content gives its boxes nothing to take a percentage of. Those of a grid have their cell.
    const bool is_open = !row || !has_definite_height(*row);
    const gool::size base = {0, is_cell ? room.size : is_open ? 0 : get_client_size(*row).height};
    auto takes_rest = [&](int side) { return s.margin[side].is_auto() || s.margin[side].is_flex(); };
    const bool above = takes_rest(start_side(axis::vertical)), below = takes_rest(end_side(axis::vertical));
    const int free = room.size - l.outer_insets().vertical() - (is_open ? l.margins.vertical() : both_margins(v, box));

    const bool is_aligned = or_zero(alignment) && alignment != vertical_align::stretch;
    // An alignment that isn't set counts as stretch. A box without a height then fills the room,
    // unless a margin above or below claims the rest.
    const bool fills = s.height.is_flex() || (s.height.is_undefined_or_auto() && !is_aligned && !above && !below);
    box.set_height(v,
                   fills ? clamp_to_limits(v, box, axis::vertical, free, base.height) : get_used_height(v, box, base));

    // Has to follow set_height, as it needs the new height. It is negative for a box that is too
    // high for its room.
    const int left = free - l.height;
    l.y = room.start + l.margins.top + l.outer_insets().top;
    // Such margins go before any alignment. With 30 left, two of them move the box down by 15, one
    // above by 30, and one below not at all. A box that is too high isn't moved by them.
    if (above || below)
        l.y += !above ? 0 : std::max(0, below ? half_of(left) : left);
    else if (alignment == vertical_align::baseline && is_set(row_baseline))
        l.y += row_baseline - get_line_box(v, box).ascent;
    else if (row)
        l.y += align_in_row(*row, alignment, left);
}

void fit_into_column(view& v, element& box, slot room, int alignment, int base) {
    const style& s = box.used_style(v);
    if (s.width.is_flex()) return stretch_child_horizontally(v, box, room, alignment);
    layout_record& l = box.layout();
    // Percentages refer to the room unless the caller has a wider base, as column_pass does with
    // the width of its container.
    if (!base) base = room.size;
    // Has to come before free is computed, which reads these insets and margins.
    compute_horizontal_insets(v, box, {base, 0});
    const bool before = s.margin[start_side(axis::horizontal)].is_flex();
    const bool after = s.margin[end_side(axis::horizontal)].is_flex();
    const int free = room.size - l.outer_insets().horizontal() - l.margins.horizontal();

    int width = free;
    const int own = s.aspect_ratio.is_set() ? get_behavior_size(v, box, axis::horizontal) : gool::unset_int;
    // A declared width is taken as it is. Flexible margins, an alignment or a width that fits its
    // room make the box as wide as its content, and otherwise it fills the room. Content between
    // 80 and 300 wide gets 200 if 200 are free, and 80 if only 50 are.
    if (!s.width.is_undefined_or_auto() && !fits_its_room(s.width))
        width = s.width.is_intrinsic_keyword() ? get_declared_width(v, box)
                                               : to_pixels(v, box, s.width, axis::horizontal, base);
    else if (before || after || fits_its_room(s.width) || (or_zero(alignment) && alignment != text_align::stretch))
        width = is_set(own) ? own
                            : std::max(get_min_content_width(v, box, base),
                                       std::min(get_max_content_width(v, box, base), free));
    width = clamp_to_limits(v, box, axis::horizontal, width, base);

    const int left = free - width;
    l.x = room.start + l.margins.left + l.outer_insets().left;
    if (before || after)
        l.x += !before ? 0 : std::max(0, after ? half_of(left) : left);
    else if (const element* column = box.layout_parent())
        l.x += align_in_column(*column, alignment, left);
    box.set_width(v, width);
}

int get_alignment_in_column(const element& container, const element& box) {
    const style &s = box.used_style(), &around = container.used_style();
    int code;
    // A cell asks its own "justify-self" and then the grid. A box in a column asks "align-self",
    // then "align-items", and comes to "justify-items" only if that isn't set. The last resort is
    // to stretch, except for pictures in a cell, which stay at the start.
    if (container.flow().code() == flow_code::w3grid)
        code = s.rare->justify_self.or_default() ? s.rare->justify_self.or_default()
               : is_picture(box)                 ? around.justify_items.or_default(text_align::start)
                                                 : around.justify_items.or_default(text_align::stretch);
    else
        code = s.align_self.or_default()     ? s.align_self.or_default()
               : around.align_items.is_set() ? around.align_items.or_default()
                                             : around.justify_items.or_default(text_align::stretch);
    const bool from_right = begins_at_right(container);
    if (code == text_align::start) return from_right ? text_align::right : text_align::left;
    if (code == text_align::end) return from_right ? text_align::left : text_align::right;
    return code;
}

bool is_flexible_column(const element& container) {
    // Relies on the order of the codes: column and those after it are columns.
    return is_in_flex_mode(container) && container.used_style().flex_direction.or_default() >= flex_direction::column;
}

bool fills_its_row(const element& row, const element& box) {
    const style& s = box.used_style();
    if (!is_in_flex_mode(row) || is_flexible_column(row) || row.used_style().flex_wrap.or_default()) return false;
    const int alignment =
        s.align_self.or_default() ? s.align_self.or_default() : row.used_style().align_items.or_default();
    // Sides 1 and 3 are above and below. An auto margin there takes the rest of the height, so
    // nothing is left for the box to fill.
    const bool gives_way = s.margin[1].is_auto() || s.margin[3].is_auto();
    return !gives_way && (!alignment || alignment == vertical_align::stretch);
}

bool is_from_right(const element& row) {
    const style& s = row.used_style();
    const bool is_reversed = is_in_flex_mode(row) && s.flex_direction == flex_direction::row_reverse;
    return (s.direction == direction::rtl) != is_reversed;
}

bool is_from_bottom(const element& column) {
    return is_in_flex_mode(column) && column.used_style().flex_direction == flex_direction::column_reverse;
}

namespace {

// With 60 left over and three boxes, justify puts 30 between them, space_around 10 before and 20
// between, and space_evenly 15 each. The first test also keeps the divisors from being 0, and a
// single box can't be justified.
line_gaps spread(int code, double left_over, int count) {
    if (left_over <= 0 || count == 0) return {};
    if (code == text_align::justify && count > 1) return {0, left_over / (count - 1)};
    if (code == text_align::space_around) return {left_over / 2 / count, left_over / count};
    if (code == text_align::space_evenly) return {left_over / (count + 1), left_over / (count + 1)};
    return {};
}

}  // namespace

line_gaps spread_lines(const element& container, axis a, double left_over, int count) {
    const style& s = container.used_style();
    if (a == axis::horizontal) return spread(s.content_horizontal_align.or_default(), left_over, count);
    // Translated into the horizontal codes, the only ones that spread knows. Middle, bottom and
    // stretch get no gaps here, as place_lines handles them itself.
    switch (s.content_vertical_align.or_default()) {
        case vertical_align::justify: return spread(text_align::justify, left_over, count);
        case vertical_align::space_around: return spread(text_align::space_around, left_over, count);
        case vertical_align::space_evenly: return spread(text_align::space_evenly, left_over, count);
        default: return {};
    }
}

void place_lines(const element& container, axis across, int room, int gap, std::vector<slot>& lines) {
    const int count = int(lines.size()), align = container.used_style().content_vertical_align.or_default();
    int free = room - gap * (count - 1);
    for (const slot& line : lines) free -= line.size;
    const bool fills = !align || align == vertical_align::stretch;
    const line_gaps gaps = fills                             ? line_gaps()
                           : align == vertical_align::middle ? line_gaps{free / 2.0, 0}
                           : align == vertical_align::bottom ? line_gaps{double(free), 0}
                                                             : spread_lines(container, axis::vertical, free, count);
    const bool from_right = across == axis::horizontal && container.used_style().direction == direction::rtl;
    // Right-to-left columns and reversed lines are both mirrored, and together they cancel out.
    const bool is_reversed = is_reversed_across(container) != from_right;
    int at = 0;
    for (int i = 0; i < count; ++i) {
        slot& line = lines[size_t(i)];
        // Dividing by the number of lines still to come loses no pixel: 10 among three lines go
        // out as 3, 3 and 4.
        const int share = fills ? std::max(0, free) / (count - i) : 0;
        line.size += share, free -= share;
        line.start = at + gaps.offset(i);
        at += line.size + gap;
        // Only the result is mirrored, while at goes on counting from the near side. A line of 40
        // at 0 in a room of 300 comes to stand at 260.
        if (is_reversed) line.start = room - line.start - line.size;
    }
}

line_gaps justify_line(const element& container, int left_over, int count) {
    const bool is_column = is_flexible_column(container);
    const bool is_reversed = is_column ? is_from_bottom(container) : is_from_right(container);
    // A reversed line begins at the far end. If its boxes overflow, this is negative, and they
    // stick out on the near side.
    const double at_start = is_reversed ? left_over : 0;
    // Other rows are aligned as a whole.
    if (!is_in_flex_mode(container)) return {std::max(0.0, at_start), 0};
    const int code = container.used_style().content_horizontal_align.or_default();
    if (code == text_align::center) return {left_over / 2.0, 0};
    if (code == text_align::end) return {left_over - at_start, 0};
    if (code == text_align::left && !is_column) return {0, 0};
    if (code == text_align::right && !is_column) return {double(left_over), 0};
    // What overflows should stay within reach.
    if (code == text_align::space_around || code == text_align::space_evenly) return spread(code, left_over, count);
    // A single box, or a line that overflows, isn't justified and goes to its start.
    if (code == text_align::justify && count > 1 && left_over > 0) return spread(code, left_over, count);
    return {at_start, 0};
}

}  // namespace html::layout

#include "layout/flows/flex_line.h"

#include "layout/box_fitting.h"
#include "layout/margin_collapsing.h"
#include "layout/used_sizes.h"
#include "style/flex_factors.h"
#include "view/view.h"

namespace html::layout {

namespace {

constexpr int unlimited = INT32_MAX / 4;

int natural_width(view& v, element& box, const size_v& basis, int room) {
    const style& s = box.used_style();
    if (!basis.is_undefined_or_auto())
        return basis.is(length_keyword::min_content)   ? get_min_content_width(v, box)
               : basis.is(length_keyword::max_content) ? get_max_content_width(v, box)
                                                       : to_pixels(v, box, basis, axis::horizontal, room);
    if (!s.width.is_undefined_or_auto()) return get_declared_width(v, box);
    const int own = get_behavior_size(v, box, axis::horizontal);
    return gool::is_set(own) ? own : get_max_content_width(v, box);
}

}  // namespace

flex_box get_flexible_width(view& v, element& box, int room) {
    const style& s = box.used_style();
    const flex_factors factors = flex_factors::of(s.flex);
    flex_box b;
    b.grow = factors.grow, b.shrink = factors.shrink;
    if (s.width.is_flex() && !s.flex.is_defined())
        b.grow = s.width.flex_weight() / 1000.0;
    else
        b.basis = natural_width(v, box, factors.basis, room);
    // No box is narrower than a word in it, unless it scrolls or is told to be.
    int content = 0;
    if (!s.min_width.is_defined() && s.overflow_x.or_default() <= overflow::visible) {
        content = get_min_content_width(v, box);
        if (!s.width.is_undefined_or_auto() && !s.width.is_flex())
            content = std::min(content, get_declared_width(v, box));
    }
    b.least = clamp_to_limits(v, box, axis::horizontal, content, room);
    b.most = clamp_to_limits(v, box, axis::horizontal, unlimited, room);
    return b;
}

flex_box get_flexible_height(view& v, element& box, gool::size room) {
    const style& s = box.used_style();
    const flex_factors factors = flex_factors::of(s.flex);
    const int natural = get_used_height(v, box, room);
    flex_box b;
    b.grow = factors.grow, b.shrink = factors.shrink;
    if (s.height.is_flex() && !s.flex.is_defined())
        b.grow = s.height.flex_weight() / 1000.0;
    else if (factors.basis.is_definite_length() || (factors.basis.is_percent() && room.height))
        b.basis = to_pixels(v, box, factors.basis, axis::vertical, room.height);
    else
        b.basis = natural;
    int content = 0;
    if (!s.min_height.is_defined() && s.overflow_y.or_default() <= overflow::visible) {
        content = get_min_content_height(v, box);
        if (s.height.is_definite_length()) content = std::min(content, natural);
    }
    b.least = clamp_to_limits(v, box, axis::vertical, content, room.height);
    b.most = clamp_to_limits(v, box, axis::vertical, unlimited, room.height);
    return b;
}

void share_line(std::span<flex_box> boxes, int room) {
    int64_t wanted = 0;
    for (flex_box& b : boxes) b.size = b.wanted(), b.is_final = false, wanted += b.size;
    const bool grows = wanted < room;
    auto weight_of = [&](const flex_box& b) { return grows ? b.grow : b.shrink * b.basis; };
    for (flex_box& b : boxes) b.is_final = weight_of(b) <= 0 || (grows ? b.basis > b.size : b.basis < b.size);

    // Whoever would leave its limits stays at them, and the others share anew.
    for (;;) {
        double free = room, weights = 0, factors = 0;
        for (const flex_box& b : boxes) {
            free -= b.is_final ? b.size : b.basis;
            if (!b.is_final) weights += weight_of(b), factors += grows ? b.grow : b.shrink;
        }
        if (weights <= 0) return;
        // Less than one whole share takes only its part.
        free *= std::min(factors, 1.0);
        double beyond = 0;
        auto share_of = [&](const flex_box& b) { return b.basis + free * weight_of(b) / weights; };
        auto limited = [](const flex_box& b, double size) {
            return std::max<double>(b.least, std::min<double>(size, b.most));
        };
        for (const flex_box& b : boxes) {
            if (!b.is_final) beyond += limited(b, share_of(b)) - share_of(b);
        }
        // First those that are held on the side that matters more.
        bool is_done = true;
        double position = 0;
        for (flex_box& b : boxes) {
            if (b.is_final) continue;
            const double size = share_of(b), kept = limited(b, size);
            // Rounded so that the line is filled to the pixel.
            const int start = int(std::floor(position + 0.5));
            position += kept;
            b.size = int(std::floor(position + 0.5)) - start;
            if ((beyond > 0 && kept > size) || (beyond < 0 && kept < size))
                b.is_final = true, b.size = int(kept), is_done = false;
        }
        if (is_done) return;
    }
}

std::vector<flex_box> share_row(view& v, element& container, const tool::array<element*>& boxes, int room) {
    std::vector<flex_box> widths;
    element* before = nullptr;
    for (element* box : boxes) {
        widths.push_back(get_flexible_width(v, *box, room));
        room -=
            collapse_horizontal_margins(v, container, before, box).pixels + box->layout().outer_insets().horizontal();
        before = box;
    }
    share_line(widths, room - collapse_horizontal_margins(v, container, before, nullptr).pixels);
    return widths;
}

bool is_flexible_column(const element& container) {
    return is_in_flex_mode(container) && container.used_style().flex_direction.or_default() >= flex_direction::column;
}

bool is_from_right(const element& row) {
    const style& s = row.used_style();
    const bool is_reversed = is_in_flex_mode(row) && s.flex_direction == flex_direction::row_reverse;
    return (s.direction == direction::rtl) != is_reversed;
}

line_gaps justify_line(const element& container, int left_over, int count) {
    const bool is_column = is_flexible_column(container);
    const bool is_reversed =
        is_column ? container.used_style().flex_direction == flex_direction::column_reverse : is_from_right(container);
    const int at_start = is_reversed ? left_over : 0;
    // Other rows are aligned as a whole.
    if (!is_in_flex_mode(container)) return {std::max(0, at_start), 0};
    const int code = container.used_style().content_horizontal_align.or_default();
    if (code == text_align::center) return {left_over / 2, 0};
    if (code == text_align::end) return {left_over - at_start, 0};
    if (code == text_align::left && !is_column) return {0, 0};
    if (code == text_align::right && !is_column) return {left_over, 0};
    if (left_over <= 0 || count == 0) return {at_start, 0};
    if (code == text_align::justify && count > 1) return {0, left_over / (count - 1)};
    if (code == text_align::space_around) return {left_over / count / 2, left_over / count};
    if (code == text_align::space_evenly) return {left_over / (count + 1), left_over / (count + 1)};
    return {at_start, 0};
}

}  // namespace html::layout

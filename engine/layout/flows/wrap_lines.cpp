/*
 * Keeps the lines a wrapping flow has made on the element, and answers questions about them by
 * index. A line is only a range into the element's items, so the answers hold as long as those
 * items stay as they were in the last pass. The other helpers settle breaks, weights and the
 * places of positioned items while lines are being made.
 */
#include "layout/flows/wrap_lines.h"

#include "layout/box_fitting.h"
#include "layout/positioned_elements.h"
#include "view/view.h"

namespace html {

wrap_lines& wrap_lines::of(const element& e) {
    tool::handle<tool::resource>& state = e.layout().flow_state;
    // Made on first use, even by a mere question. The element must not hold the state of another
    // kind of flow, as the result of the cast is used at once.
    if (!state) state = new wrap_lines;
    return *tool::as<wrap_lines>(state.get());
}

int wrap_lines::longest() const {
    int most = 0;
    // The last index is part of the line, so 3 to 5 counts as three, and the default 0 to -1 as
    // none.
    for (const wrap_line& line : lines) most = std::max(most, line.last - line.first + 1);
    return most;
}

namespace layout {

element* item_in_line(const element& e, int line, int n) {
    const std::vector<wrap_line>& lines = wrap_lines::of(e).lines;
    if (line < 0 || line >= int(lines.size()) || n < 0) return nullptr;
    const int at = lines[size_t(line)].first + n;
    // In a line from 3 to 5, n = 2 gives item 5 and n = 3 gives null, which ends the loop in
    // items_in_line().
    return at <= lines[size_t(line)].last ? e.layout().items.at(at).get() : nullptr;
}

tool::array<element*> items_in_line(const element& e, int line) {
    tool::array<element*> items;
    for (int n = 0; element* item = item_in_line(e, line, n); ++n) items.push(item);
    return items;
}

tool::array<element*> items_across_lines(const element& e, int n) {
    tool::array<element*> items;
    for (int line = 0; line < int(wrap_lines::of(e).lines.size()); ++line) {
        // Lines that are too short are left out, so an index in the result need not be the line
        // number.
        if (element* item = item_in_line(e, line, n)) items.push(item);
    }
    return items;
}

bool find_extent(const tool::array<element*>& items, axis a, int& from, int& to) {
    extent all;
    for (const element* item : items) {
        const gool::rect box = item->layout().margin_box();
        a == axis::horizontal ? all.include(box.left, box.right) : all.include(box.top, box.bottom);
    }
    from = all.from, to = all.to;
    return !all.is_empty;
}

bool begins_line(const element& item, const element* before) {
    // In flex mode "clear" does not break lines.
    if (const element* wrap = item.layout_parent(); wrap && is_in_flex_mode(*wrap)) return false;
    return item.used_style().clear.or_default() & clear::left ||
           (before && before->used_style().clear.or_default() & clear::right);
}

int flex_weight_in_line(const element& container, const element& item, const size_v& size) {
    const style& s = item.used_style();
    if (is_in_flex_mode(container) && s.flex.is_number())
        return tool::value(std::max(0.0, s.flex.get_double()) * 1000).get_int();
    return size.flex_weight();
}

void leave_positioned(view& v, element& item, gool::size room, gool::point corner) {
    if (!item.has_box() || !item.is_positioned(v)) return;
    compute_horizontal_insets(v, item, room);
    compute_vertical_insets(v, item, room);
    // The insets and margins have just been computed for this room; they lead from the corner of
    // the margin box to the content.
    const gool::insets before = item.layout().outer_insets() + item.layout().margins;
    meet_positioned(v, item, {corner.x + before.left, corner.y + before.top});
}

}  // namespace layout
}  // namespace html

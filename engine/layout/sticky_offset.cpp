// Sticky boxes stand in the flow, and leave their place to stay in sight when it is scrolled.
#include "foundation/scope.h"
#include "layout/axis.h"
#include "layout/flows/table_structure.h"
#include "layout/paint/box_shape.h"
#include "layout/positioned_elements.h"
#include "layout/used_sizes.h"
#include "style/rare_style.h"
#include "view/view.h"

#include <unordered_map>

namespace html::layout {

namespace {

struct reach {
    int from, to;
};

// Away from the given edges of what can be seen, but not out of the room.
int find_sticky_offset(reach box, reach seen, reach room, const int* start, const int* end) {
    int offset = 0;
    if (end) offset = std::max(std::min(0, seen.to - *end - box.to), std::min(0, room.from - box.from));
    if (start && seen.from + *start > box.from)
        offset = std::min(seen.from + *start - box.from, std::max(0, room.to - box.to));
    return offset;
}

gool::point find_offset(view& v, element& e) {
    const style& s = e.used_style();
    element* around = e.layout_parent();
    element* scroller = around;
    while (!scroller->is_view_root() && !scroller->used_style().clips_overflow() && scroller->layout_parent())
        scroller = scroller->layout_parent();
    const layout_record& l = e.layout();
    const gool::rect seen = scroller->is_view_root()
                                ? get_view_area(v, *scroller)
                                : get_client_box(v, *scroller).inflated(scroller->layout().padding);
    const gool::point at = get_offset_from(v, e, *scroller);
    const gool::rect box = gool::rect::at(at, {l.width, l.height}).inflated(l.outer_insets());
    gool::point start = at - gool::point{l.x, l.y};
    // Heads of a table stay in sight until it ends, and not only their row.
    for (; around != scroller && is_table_part(*around) && around->layout_parent(); around = around->layout_parent())
        start = start - gool::point{around->layout().x, around->layout().y};
    // All that can be scrolled to is room.
    const layout_record& c = around->layout();
    const bool is_scroller = around == scroller;
    const gool::rect room = gool::rect{0, 0, is_scroller ? std::max(c.width, c.content_extent.right) : c.width,
                                       is_scroller ? std::max(c.height, c.content_extent.bottom) : c.height}
                                .deflated(c.inner_insets())
                                .translated(start)
                                .deflated(l.margins);
    auto along_axis = [&](const size_v& start, const size_v& end, axis a, reach box, reach seen, reach room) {
        const int from = to_pixels(v, e, start, a, seen.to - seen.from),
                  to = to_pixels(v, e, end, a, seen.to - seen.from);
        return find_sticky_offset(box, seen, room, start.is_undefined_or_auto() ? nullptr : &from,
                                  end.is_undefined_or_auto() ? nullptr : &to);
    };
    return {along_axis(s.left, s.right, axis::horizontal, {box.left, box.right}, {seen.left, seen.right},
                       {room.left, room.right}),
            along_axis(s.top, s.bottom, axis::vertical, {box.top, box.bottom}, {seen.top, seen.bottom},
                       {room.top, room.bottom})};
}

// Where a box stands depends on those around it that stick, and each of them asks for those around it.
using known_offsets = std::unordered_map<const element*, gool::point>;
thread_local known_offsets* known = nullptr;  // since the first one has asked

}  // namespace

gool::point get_sticky_offset(view& v, element& e) {
    if (!sticks(e.used_style()) || !e.layout_parent()) return {};
    known_offsets own;
    const bool is_first = !known;
    const tool::auto_state<known_offsets*> question(known, is_first ? &own : known);
    if (const auto found = known->find(&e); found != known->end()) return found->second;
    const gool::point offset = find_offset(v, e);
    if (!is_first) known->emplace(&e, offset);
    return offset;
}

}  // namespace html::layout

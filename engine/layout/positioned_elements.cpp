/*
 * Finds the box that each positioned element is placed in, keeps it listed there, and works out
 * its size and place. element::positioned_container is the hub: it looks for the container and
 * moves the element from the list of the old one to that of the new. Layout uses meet_positioned,
 * which notes where the flow would have put the box, and lay_out_one, which turns that and the
 * given offsets into a place. Changes of style are gathered by note_restacking until restack_noted
 * deals with them. get_place and get_place_in answer where a box is seen, climbing from container
 * to container.
 */
#include "layout/positioned_elements.h"

#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/vocabulary.h"
#include "foundation/scope.h"
#include "layout/box_fitting.h"
#include "layout/floats.h"
#include "layout/flows/column_sheets.h"
#include "layout/flows/css_grid_lines.h"
#include "layout/flows/flex_line.h"
#include "layout/layout_flow.h"
#include "layout/out_of_flow_list.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/paint_box.h"
#include "layout/text/inline_room.h"
#include "style/effects/filter_list.h"
#include "style/effects/transform.h"
#include "style/rare_style.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html {

// The container for positioned elements: the nearest that is positioned itself, or that paints its content as a whole.
namespace {

// Elsewhere, fixed boxes stay where they are when the page is scrolled.
bool holds_fixed(const style& s) {
    return layout::has_items(s.transform) || layout::has_items(s.filter) || layout::has_items(s.backdrop_filter);
}

// What people answer or edit covers nothing around it.
bool holds_fixed(view& v, element& e) { return holds_fixed(e.used_style(v)) || is_editor(e); }

// has_other_part_in_stack compares two styles by this, so whatever is added here also counts as a
// change of the stack.
bool contains_positioned(const style& s) {
    return s.is_positioned() || s.opacity.or_opaque() < 255 || holds_fixed(s) ||
           s.overflow_x.or_default() > overflow::none || s.overflow_y.or_default() > overflow::none;
}
// A box without a parent counts whatever its style, so a climb by this test stops at the top at
// the latest.
bool contains_positioned(view& v, element& e) {
    return e.is_document() || !e.layout_parent() || e.stored_state().has(element_state::popup) ||
           contains_positioned(e.used_style(v));
}
// What stays in the flow is cut with its column, and is a part of the picture that it stands in.
bool contains_moved(view& v, element& e) {
    return contains_positioned(v, e) || layout::is_column_sheet(e) || layout::is_one_picture(e.used_style(v));
}

// May be an inline element.
element* find_element_around(view& v, element& e) {
    // Fixed boxes pass everything but the document and what holds them. Of the others, those that
    // stay in the flow have the wider test: a column sheet or something painted as one picture
    // stops them too.
    element* container = e.layout_parent();
    if (e.used_style(v).position == position::fixed) {
        while (container && !container->is_document() && !holds_fixed(v, *container))
            container = container->layout_parent();
        return container;
    }
    const bool stays = !e.is_out_of_flow(v);
    while (container && !(stays ? contains_moved(v, *container) : contains_positioned(v, *container)))
        container = container->layout_parent();
    return container;
}

element* find_positioned_container(view& v, element& e) {
    if (e.is_shown_as_popup()) return v.root();
    // An inline element found first gives way to the nearest one around it that has a box; one
    // that is neither inline nor laid out yet is kept.
    element* container = find_element_around(v, e);
    // A line of text has no box of its own.
    auto has_none = [&v](element& c) { return !c.has_box() && (c.has_layout() || c.is_inline(v)); };
    while (container && has_none(*container) && container->layout_parent()) container = container->layout_parent();
    return container;
}

}  // namespace

// Not just a question: when the answer has changed, the element leaves the list of the former
// container and enters that of the new one. When it hasn't, nothing is touched.
element* element::positioned_container(html::view& v) {
    element* container = find_positioned_container(v, *this);
    element* before = extras().positioned_container.get();
    if (container == before) return container;
    tool::handle<element> keep(this);  // which may have left the page, and have nobody but that list
    if (before && before->layout().out_of_flow) before->layout().out_of_flow->remove(*this);
    // A container without a box isn't recorded, so the next call sees a difference and tries
    // again.
    extras().positioned_container.reset();
    if (container && container->has_box()) {
        layout_record& l = container->layout();
        if (!l.out_of_flow) l.out_of_flow = std::make_unique<out_of_flow_list>();
        l.out_of_flow->add(*this);
        extras().positioned_container = container;
        forget_paint_boxes(*container);
    }
    return container;
}

namespace layout {

using gool::is_set;
using gool::or_zero;

// Out of the flow, the static position is kept as the layout position. get_flow_place reads it
// there, and place_along falls back on it along an axis without offsets.
void meet_positioned(view& v, element& e, gool::point static_position) {
    e.positioned_container(v);
    if (!e.is_out_of_flow(v)) return;
    e.ensure_layout(v);
    e.set_layout_position(static_position.x, static_position.y);
}

// An unset z_index differs from one that is set to the default, though their numbers are equal.
bool has_other_part_in_stack(const style& a, const style& b) {
    return is_raised(a) != is_raised(b) || is_one_picture(a) != is_one_picture(b) || holds_fixed(a) != holds_fixed(b) ||
           contains_positioned(a) != contains_positioned(b) || a.is_hidden() != b.is_hidden() ||
           a.z_index.or_default() != b.z_index.or_default() || a.z_index.is_set() != b.z_index.is_set();
}

namespace {

// Weak, as an element may be gone before its turn; one list serves all views of the thread.
thread_local tool::array<tool::weak_handle<element>> restacked;

// Before anybody paints: the container may be around the last one, and have painted its own by the time that it gets
// another. What returns to the flow counts there.
void find_place_in_stack(view& v, element& box) {
    // A box that is still positioned or raised asks for its container anew. One that is neither
    // leaves its list and is recorded nowhere.
    if (box.is_positioned(v) || is_raised(box.used_style())) {
        box.positioned_container(v);
        return;
    }
    const element* last = box.extras().positioned_container.get();
    if (last && last->layout().out_of_flow) last->layout().out_of_flow->remove(box);
    box.extras().positioned_container.reset();
    forget_paint_boxes(box);
}

// All of them together, as there may be thousands in one container.
void restack(view& v, const tool::array<tool::handle<element>>& changed) {
    std::unordered_set<const element*> all, asked;
    for (const tool::handle<element>& e : changed) {
        note_raised(v, *e);
        all.insert(e.get());
    }
    tool::array<tool::handle<element>> boxes;
    for (const tool::handle<element>& e : changed) {
        // Climbing stops at the first box that was asked before, since everything above it was
        // asked then too: a thousand changed siblings go through the lists above them once, not a
        // thousand times.
        for (tool::handle<element> at = e; at && asked.insert(at.get()).second; at = at->layout_parent()) {
            if (out_of_flow_list* list = at->has_box() ? at->layout().out_of_flow.get() : nullptr)
                list->recheck_those_in(v, *at, all, boxes);
        }
    }
    for (const tool::handle<element>& e : changed) v.refresh_element(*e);
    for (const tool::handle<element>& box : boxes) {
        if (box->is_attached()) find_place_in_stack(v, *box);
    }
    // A new layout paints everything. Without one, this finds where they are now.
    const element* page = v.root();
    for (const tool::handle<element>& box : boxes) {
        if (page && page->is_layout_valid()) v.refresh_element(*box);
    }
}

}  // namespace

// Only repeats in a row are dropped, which costs one comparison; the sets in restack deal with the
// others.
void note_restacking(element& e) {
    if (restacked.is_empty() || !(restacked.back() == &e)) restacked.push(&e);
}

void restack_noted(view& v) {
    tool::array<tool::handle<element>> changed;
    // The list is emptied before the loop, as note_restacking adds to it again for elements of
    // other views. Those of this view that are no longer connected are dropped.
    for (const tool::weak_handle<element>& noted : std::exchange(restacked, {})) {
        const tool::handle<element> e = noted.lock();
        if (!e) continue;
        if (e->view() == &v && e->is_connected())
            changed.push(e);
        else if (e->view() != &v)
            note_restacking(*e);  // a view of another page does it
    }
    if (!changed.is_empty()) restack(v, changed);
}

// Parts of tables stand in their grid.
bool is_raised(const style& s) { return is_one_picture(s) && s.display <= display::inline_table && !s.is_positioned(); }

void note_raised(view& v, element& e) {
    if (is_raised(e.used_style()) && e.layout_parent()) e.positioned_container(v);
}

bool is_stacked(view& v, element& e) {
    return e.is_positioned(v) || (e.extras_if_any() && e.extras_if_any()->positioned_container.get());
}

gool::point get_relative_offset(view& v, const element& e) {
    const style& s = e.used_style();
    if (s.position != position::relative || sticks(s)) return {};
    const size_v* const sides[] = {&s.left, &s.top, &s.right, &s.bottom};
    if (std::ranges::all_of(sides, [](const size_v* side) { return side->is_undefined_or_auto(); })) return {};
    const element* around = e.layout_parent() ? &get_sized_block(*e.layout_parent()) : nullptr;
    gool::size base = around && !e.is_view_root() ? get_client_size(*around) : v.client_size();
    // Percentages of a height that isn't definite count from 0, and so move nothing.
    if (around && !has_definite_height(*around)) base.height = 0;
    // The start goes before the end, and an end offset moves backwards: "right: 10px" alone gives
    // -10. In a box written from right to left the sides change roles: left 5 with right 10 gives
    // -10 there, but 5 elsewhere.
    auto offset = [&](const size_v& start, const size_v& end, axis a) {
        if (!start.is_undefined_or_auto()) return to_pixels(v, e, start, a, along(base, a));
        return end.is_undefined_or_auto() ? 0 : -to_pixels(v, e, end, a, along(base, a));
    };
    const bool from_right = around && around->used_style().direction == direction::rtl;
    const int x = from_right ? -offset(s.right, s.left, axis::horizontal) : offset(s.left, s.right, axis::horizontal);
    return {x, offset(s.top, s.bottom, axis::vertical)};
}

namespace {

// Where the flow has put it. Floats stand where their formatting root has them.
place get_flow_place(view& v, element& e) {
    const layout_record& l = e.layout();
    element* container = e.layout_parent();
    if (e.float_side(v)) {
        while (container && !is_formatting_root(v, *container) && container->layout_parent())
            container = container->layout_parent();
    }
    return {container, gool::point{l.x, l.y} + get_relative_offset(v, e)};
}

gool::point scrolled_by(const element* container) {
    return container ? container->layout().content_offset : gool::point();
}

}  // namespace

// Answers the container with the place in it as seen, after its scrolling. Popups have no
// container, so a climb through get_place ends with them.
place get_place(view& v, element& e) {
    if (e.is_shown_as_popup()) {
        const popup* shown = (e.view() ? *e.view() : v).popups().find(e);
        return {nullptr, shown ? shown->position : gool::point()};
    }
    place found = get_flow_place(v, e);
    if (e.is_out_of_flow(v)) {
        found.container = e.positioned_container(v);
        out_of_flow_list* list = found.container ? found.container->layout().out_of_flow.get() : nullptr;
        // It may be another container than that of the last layout, as one that becomes transparent is.
        if (list && !v.laying_out()) list->in_painting_order(v, *found.container);
        // An entry in the list overrides the place in the flow; without one, that remains.
        if (const out_of_flow_list::entry* entry = list ? list->find(e) : nullptr)
            found.at = entry->get_place(v, *found.container);
    }
    if (!e.is_out_of_flow(v)) found.at = found.at + get_sticky_offset(v, e);
    found.at = found.at - scrolled_by(found.container);
    return found;
}

// The climb follows containers, which may skip layout parents. If it never meets the ancestor, the
// sum counts from the outermost container.
gool::point get_place_in(view& v, element& e, const element& ancestor) {
    gool::point sum;
    for (element* at = &e; at && at != &ancestor;) {
        const place next = get_place(v, *at);
        sum = sum + next.at;
        at = next.container;
    }
    return sum;
}

// Floats count from their formatting root, which may lie around the box that they are positioned in.
static bool find_offset_in_root(const element& box, const element* root, gool::point& offset) {
    // True only when the root is met on the way up; on false the offset may hold a partial sum and
    // mustn't be used.
    const element* at = &box;
    for (; at && at != root; at = at->layout_parent())
        offset = offset + gool::point{at->layout().x, at->layout().y} - scrolled_by(at->layout_parent());
    return at;
}

gool::point get_offset_from(view& v, element& e, const element& ancestor) {
    if (&e == &ancestor) return {};
    // Starts with the place in the flow even for a box out of it, as lay_out_one needs that to
    // find the final place.
    place next = get_flow_place(v, e);
    gool::point sum = next.at - scrolled_by(next.container);
    // A float at 100 in its root, in a box that begins at 30 there, lies at 70 in that box.
    if (gool::point inner; e.float_side(v) && find_offset_in_root(ancestor, next.container, inner)) return sum - inner;
    while (next.container && next.container != &ancestor) {
        next = get_place(v, *next.container);
        sum = sum + next.at;
    }
    return sum;
}

namespace {

struct offsets {
    const size_v *start, *end;
    bool start_given() const { return !start->is_undefined_or_auto(); }
    bool end_given() const { return !end->is_undefined_or_auto(); }
};

// The direction of writing turns "left" and "top" to where the text begins.
offsets offsets_along(const style& s, axis a) {
    // For 3 the horizontal axis starts on the right; for 4 the axes are exchanged, so that the
    // horizontal one takes "bottom" and "top".
    const int mode = s.mapping >> 24 & 7;
    const bool across = a == axis::horizontal;
    if (mode == 3 && across) return {&s.right, &s.left};
    if (mode == 4) return across ? offsets{&s.bottom, &s.top} : offsets{&s.left, &s.right};
    return across ? offsets{&s.left, &s.right} : offsets{&s.top, &s.bottom};
}

struct placement {
    int start;  // of the content box, in the container's coordinates
    int size;
};

// Between two given edges, margins that are flexible or automatic take what the box leaves, or what it lacks.
// Where nothing gives way, or a box in the middle would begin outside, it stands where the container's text begins.
int share_of_start_margin(const style& s, axis a, int free, bool from_end) {
    // With 100 free, two margins that give way yield 50, the start margin alone 100 and the end
    // margin alone 0. When neither does it is 0, or 100 from the end. With -40 on the horizontal
    // axis, two such margins don't centre: the answer is 0, or -40 from the end.
    auto gives_way = [&](int side) { return s.margin[side].is_flex() || s.margin[side].is_auto(); };
    const bool start = gives_way(start_side(a)), end = gives_way(end_side(a));
    if (start != end) return start ? free : 0;
    const bool is_in_middle = start && (free >= 0 || a == axis::vertical);
    return is_in_middle ? half_of(free) : from_end ? free : 0;
}

// Pictures, controls and tables keep their size between two edges.
bool has_size_of_its_own(view& v, element& e, axis a) {
    if (e.is_table()) return true;
    return !e.used_style().aspect_ratio.is_set() && gool::is_set(get_behavior_size(v, e, a));
}

// Places and sizes a box along one axis. "size" is what the content would take on its own; it
// stays unless flexible lengths share the room or two given offsets stretch the box.
placement place_along(view& v, element& e, axis a, int room_start, int room_size, int static_position, int size,
                      bool from_end = false) {
    const style& s = e.used_style();
    const layout_record& l = e.layout();
    const int first = start_side(a), last = end_side(a);
    offsets o = offsets_along(s, a);
    int before = l.margins[first] + l.border_widths[first] + l.padding[first];
    int after = l.margins[last] + l.border_widths[last] + l.padding[last];
    int start = to_pixels(v, e, *o.start, a, room_size), end = to_pixels(v, e, *o.end, a, room_size);

    if (o.start->is_flex() || o.end->is_flex() || declared_size(s, a).is_flex()) {
        bool across = a == axis::horizontal;
        int least = across ? get_min_used_width(v, e, room_size) : get_min_used_height(v, e, room_size);
        int most = across ? get_preferred_width(v, e, room_size) : get_preferred_height(v, e, room_size);
        flex_distributor springs;
        // The parts are added in their order along the axis, and the results are asked for by
        // number: 0 is the start offset and 2 the content.
        springs.add(start, gool::unset_int, o.start->flex_weight());
        springs.add(before);
        springs.add(least, most, declared_size(s, a).flex_weight());
        springs.add(after);
        springs.add(end, gool::unset_int, o.end->flex_weight());
        springs.distribute(room_size, false);
        return {room_start + springs.result(0) + before, springs.result(2)};
    }
    if (o.start_given() && o.end_given()) {
        // In a room of 500, offsets of 20 and 30 and insets of 10 on each side leave 430. An
        // automatic size takes that within its limits, unless the box is aligned or has a size of
        // its own; a width of 200 leaves 230 to share out.
        int free = room_size - start - end - before - after;
        const int align = (a == axis::horizontal ? int(s.rare->justify_self) : int(s.align_self));
        const bool is_aligned = gool::is_set(align) && align && align != text_align::stretch;
        if (declared_size(s, a).is_undefined_or_auto() && !is_aligned && !has_size_of_its_own(v, e, a))
            size = clamp_to_limits(v, e, a, free, room_size);
        start += share_of_start_margin(s, a, free - size, from_end);
        if (is_aligned)
            start += align == text_align::center ? half_of(free - size) : align == text_align::end ? free - size : 0;
    }
    if (o.start_given()) return {room_start + start + before, size};
    // In a room from 0 to 500, an end offset of 30, insets of 10 and a size of 200 put the content
    // at 260. The static position needs no insets, as it is already that of the content.
    if (o.end_given()) return {room_start + room_size - end - after - size, size};
    return {static_position, size};
}

// Of a box in given proportions whose height lies between "top" and "bottom"; unset for others.
int get_width_between_offsets(view& v, element& e, int room) {
    const style& s = e.used_style();
    const offsets o = offsets_along(s, axis::vertical);
    const bool is_open = s.width.is_undefined_or_auto() && s.height.is_undefined_or_auto();
    if (!s.aspect_ratio.is_set() || !is_open || !o.start_given() || !o.end_given()) return gool::unset_int;
    const gool::insets outside = e.layout().outer_insets() + e.layout().margins;
    // In a room of 300, offsets of 20 and 30 with insets and margins of 50 leave a height of 200;
    // a ratio of 1.5 makes the width 300. The sign of the ratio doesn't count here.
    const int height = room - outside.vertical() - to_pixels(v, e, *o.start, axis::vertical, room) -
                       to_pixels(v, e, *o.end, axis::vertical, room);
    return int(float(std::max(0, height)) * std::abs(s.aspect_ratio.or_default()) + 0.5f);
}

// In a grid, and in a flexible row or column, a box that isn't told where to be stands as if it were the only one.
// Answers its offset from the start of the room; the size is that of its content.
int align_alone(const element& e, axis a, int size) {
    const element* around = e.layout_parent();
    if (!around) return 0;
    const bool is_flexible = is_in_flex_mode(*around), is_across = a == axis::horizontal;
    if (!is_flexible && around->flow().code() != flow_code::w3grid) return 0;
    const layout_record& l = e.layout();
    const gool::insets outside = l.outer_insets() + l.margins;
    const int insets = is_across ? outside.horizontal() : outside.vertical();
    const int free = along(get_client_size(*around), a) - size - insets;
    // True along the main axis: down in a column, across in a row. There the box is justified as a
    // line of one; on the other axis, and in grids, its alignment decides.
    if (is_flexible && is_flexible_column(*around) != is_across) return justify_line(*around, free, 1).offset(0);
    return is_across
               ? align_in_column(*around, get_alignment_in_column(*around, e), free)
               : align_in_row(*around, e.used_style().align_self.or_default(around->used_style().align_items), free);
}

// What is positioned in an inline element has its room from there.
void take_inline_room(view& v, element& container, element& e, gool::rect& room) {
    // The room stays as it is unless the nearest container is an inline element without a box of
    // its own, and the positioned box is absolute.
    element *around = find_element_around(v, e), *block = nullptr;
    if (!around || around == &container || around->has_box() || !around->is_inline(v)) return;
    if (gool::rect inside; e.used_style().position == position::absolute && find_inline_room(v, *around, inside, block))
        room = inside.translated(get_offset_from(v, *block, container) + container.layout().content_offset);
}

// In text from right to left, a box without a place of its own ends where others begin.
int width_before_start(const element& e, int width) {
    const element* around = e.layout_parent();
    if (!around || around->used_style().direction != direction::rtl || is_in_flex_mode(*around) ||
        around->flow().code() == flow_code::w3grid)
        return 0;
    const layout_record& l = e.layout();
    const int outside = l.outer_insets().horizontal() + l.margins.horizontal();
    // With a width of 80 and 20 outside, a box in a text block moves back by 100. In another
    // container 500 wide the answer is -400, so a box from 0 moves to 400 and ends at the right
    // edge.
    return width + outside - (around->is_text_block() ? 0 : get_client_size(*around).width);
}

}  // namespace

// Only for relative boxes registered with this container that can be reached over layout parents,
// none of which would hold the box itself. On false, "place" may have been written and means
// nothing.
bool find_in_flow(view& v, const element& container, element& e, gool::point& place) {
    if (e.used_style(v).position != position::relative || e.float_side(v) || e.is_shown_as_popup()) return false;
    const element_extras* extras = e.extras_if_any();
    if (!extras || extras->positioned_container.get() != &container || !e.is_attached()) return false;
    e.ensure_layout(v);
    const layout_record& own = e.layout();
    place = gool::point{own.x, own.y} + get_relative_offset(v, e);
    element* above = e.layout_parent();
    for (; above && above != &container; above = above->layout_parent()) {
        if (contains_moved(v, *above) || above->float_side(v) || !above->is_attached()) return false;
        const layout_record& l = above->layout();
        // The content offset of each box on the way is taken off, but not that of the container.
        place = place + gool::point{l.x, l.y} - l.content_offset;
    }
    return above && contains_moved(v, *above);
}

// Sets the size of a box out of the flow and answers where its content goes. For one in the flow,
// only the place is answered.
gool::point lay_out_one(view& v, element& container, element& e) {
    e.ensure_layout(v);
    // Counted before the container's content offset, which get_place takes off again.
    gool::point where = get_offset_from(v, e, container) + container.layout().content_offset;
    if (!e.is_out_of_flow(v)) return where;

    const layout_record& l = container.layout();
    // The padding of the container is a part of the room, not just its content area.
    gool::rect room = get_client_box(v, container).deflated(l.inner_border_widths).inflated(l.padding);
    if (container.is_view_root() && e.used_style().position == position::fixed)
        room = get_view_area(v, container).deflated(container.layout().scrollbar_room());
    // Content that is aligned has moved; this has a place of its own.
    if (!container.layout().scroll) room = room.translated(container.layout().content_offset);
    // Only children of the grid itself are placed between its lines; deeper ones keep the whole
    // room.
    if (e.layout_parent() == &container && container.flow().code() == flow_code::w3grid)
        room = get_room_between_lines(container, e, room);
    take_inline_room(v, container, e, room);
    gool::size size = {room.width(), room.height()};
    get_min_content_width(v, e);  // measuring it forgets the insets
    compute_horizontal_insets(v, e, size);
    compute_vertical_insets(v, e, size);
    int taken = 0;  // beside it
    const offsets sides = offsets_along(e.used_style(), axis::horizontal);
    for (const size_v* side : {sides.start, sides.end}) {
        if (!side->is_undefined_or_auto()) taken += to_pixels(v, e, *side, axis::horizontal, size.width);
    }
    int width = get_shrink_to_fit_width(v, e, size.width, taken);
    // A box in given proportions between top and bottom takes its width from its height, not from
    // its content.
    if (const int own = get_width_between_offsets(v, e, size.height); is_set(own)) width = own;
    where.x += align_alone(e, axis::horizontal, width) - width_before_start(e, width);
    const bool from_right = container.used_style().direction == direction::rtl;
    placement across = place_along(v, e, axis::horizontal, room.left, size.width, where.x, width, from_right);
    // The width is set before the height is asked for, which may depend on how the content breaks
    // into lines.
    e.set_width(v, across.size);
    const int height = get_used_height(v, e, size);
    where.y += align_alone(e, axis::vertical, height);
    placement down = place_along(v, e, axis::vertical, room.top, size.height, where.y, height);
    e.set_height(v, down.size);
    return {across.start, down.start};
}

void lay_out_positioned(view& v, element& container) {
    if (out_of_flow_list* list = container.layout().out_of_flow.get()) list->lay_out(v, container);
}

// What the content wants is cut to the room on both axes. Flexible sizes are spread instead, with
// the room as their upper bound, and a forced width holds against a flexible one.
void size_to_available(view& v, element& e, gool::size available) {
    e.ensure_layout(v);
    const style& s = e.used_style();
    compute_horizontal_insets(v, e, available);
    compute_vertical_insets(v, e, available);
    int forced = e.extras_if_any() ? e.extras_if_any()->forced_width : gool::unset_int;

    int width = std::min(get_shrink_to_fit_width(v, e, available.width), available.width);
    if (s.width.is_flex() && !is_set(forced)) {
        flex_item spring = {get_min_used_width(v, e, available.width), available.width, 0, s.width.flex_weight()};
        width = spread_box(v, e, axis::horizontal, available.width, spring, available.width, true).content;
    }
    e.set_width(v, width);

    int height = std::min(get_used_height(v, e, available), available.height);
    if (get_vertical_flex_weight(e)) {
        flex_item spring = {get_min_used_height(v, e, available.height), available.height, 0, s.height.flex_weight()};
        height = spread_box(v, e, axis::vertical, available.height, spring, available.height, true).content;
    }
    e.set_height(v, height);
}

}  // namespace layout

}  // namespace html

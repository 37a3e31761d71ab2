// Scrolling on request: to a place, or until an element can be seen.
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/in_page.h"
#include "view/input/mouse.h"
#include "view/popups/popups.h"
#include "view/scrolling/scroll_animator.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html {

// What lies beside its owner doesn't move along. A menu at the mouse stays until people scroll: many a list does that
// by itself, when something new arrives.
bool view::scroll_to(element& e, gool::point at, bool smooth) {
    tool::handle<element> keep(&e);
    if (at != get_scroll_position(e)) popups().close_beside_owners(e);
    if (smooth && animations_enabled()) {
        if (at == get_scroll_position(e) && !e.find_animator(tool::type_of<scroll_animator>())) return true;
        scroll_animator::scroll_to_x(*this, e, at.x);
        scroll_animator::scroll_to_y(*this, e, at.y);
        return true;
    }
    stop_animations_if(e, [](const animation& a) { return a.is_type(tool::type_of<scroll_animator>()); });
    const gool::point before = get_scroll_position(e);
    if (!set_scroll_position(*this, e, at)) return false;
    tell_scrolled(*this, e, before);
    mouse().refresh(false);
    return true;
}

namespace {

// What hides its overflow has no scrollbar, but moves for those who ask: a strip of tabs.
bool can_move_x(const style& s) { return s.overflow_x.or_default() >= overflow::hidden; }
bool can_move_y(const style& s) { return s.overflow_y.or_default() >= overflow::hidden; }

// How far content has to go for this stretch of it to be seen. What is larger than the room is seen from its start on,
// unless a part of it is there already.
int find_way(int from, int to, int room_from, int room_to, bool end_first) {
    const int at_start = from - room_from, at_end = to - room_to;
    if (to - from > room_to - room_from) return from < room_to && to > room_from ? 0 : end_first ? at_end : at_start;
    return at_start < 0 ? at_start : std::max(0, at_end);
}

// As little as it takes for the box, in the view's coordinates, to be seen in the container; or until its top is that
// of the container. Answers how far the box has moved.
gool::point scroll_to_show(view& v, element& container, const gool::rect& wanted, const gool::rect& room, bool smooth,
                           bool to_top = false) {
    const style& s = container.used_style();
    const gool::point from = get_scroll_target(container);
    gool::point by;
    if (can_move_x(s)) by.x = find_way(wanted.left, wanted.right, room.left, room.right, s.direction == direction::rtl);
    if (can_move_y(s))
        by.y = to_top ? wanted.top - room.top : find_way(wanted.top, wanted.bottom, room.top, room.bottom, false);
    const gool::point to = fit_scroll_position(v, container, from + by, false);
    if (to != from) v.scroll_to(container, to, smooth);
    return from - to;
}

// Popups lie above their page, wherever that has been scrolled to.
element* container_of(const element& e) { return e.is_shown_as_popup() ? nullptr : e.layout_parent(); }

// Between its borders, and beside its bars.
gool::rect get_room(view& v, element& container) {
    const layout_record& l = container.layout();
    return layout::get_client_box(v, container)
        .translated(container.position_in_view(v) + gool::point{l.scrollbar_room().left, 0})
        .deflated(l.inner_border_widths);
}

// Without what covers the element there: the head and the foot of a table that stay in sight.
gool::rect get_room_for(view& v, element& container, element& shown) {
    gool::rect room = get_room(v, container);
    const int height = room.height();
    gool::insets covered;
    auto add = [&](element& beside, const size_v& distance, int& side) {
        if (distance.is_undefined_or_auto() || !sticks(beside.used_style(v)) || !beside.has_box()) return;
        side = std::max(side, layout::to_pixels(v, beside, distance, layout::axis::vertical, height) +
                                  beside.get_border_box(v, origin::view).height());
    };
    for (element* at = &shown; at && at != &container; at = container_of(*at)) {
        for (element* e = at->prev_element(); e; e = e->prev_element()) add(*e, e->used_style(v).top, covered.top);
        for (element* e = at->next_element(); e; e = e->next_element())
            add(*e, e->used_style(v).bottom, covered.bottom);
    }
    return covered.top + covered.bottom < height ? room.deflated(covered) : room;
}

// Each container on the way up moves, the innermost first: if not told, in the way of its style.
void scroll_until_seen(view& v, tool::handle<element> shown, tool::handle<element> outer, gool::rect wanted,
                       std::optional<bool> smooth, bool to_top = false) {
    // Whoever hears of it may take them away.
    const auto is_there = [&](const tool::handle<element>& e) { return bool(in_page(v, e.get())); };
    for (; is_there(outer) && is_there(shown); outer = container_of(*outer)) {
        const style& s = outer->used_style(v);
        if (!outer->has_box() || !(can_move_x(s) || can_move_y(s))) continue;
        const gool::rect room = get_room_for(v, *outer, *shown);
        wanted = wanted.translated(get_scroll_position(*outer) - get_scroll_target(*outer));  // when it is at rest
        const gool::point by = scroll_to_show(v, *outer, wanted, room, smooth.value_or(s.scroll_animation(1)), to_top);
        wanted = wanted.translated(by).intersect(room);
        if (wanted.is_empty()) return;
    }
}

}  // namespace

void show_in_container(view& v, element& container, element& e) {
    if (!container.is_visible_up_to(v)) return;
    v.flush_updates();
    if (!container.has_box() || !container.layout().scroll || !e.has_box()) return;
    const gool::point rest = get_scroll_position(container) - get_scroll_target(container);
    scroll_to_show(v, container, e.get_border_box(v, origin::view).translated(rest), get_room_for(v, container, e),
                   false);
}

void bring_into_view(view& v, element& e, bool to_top, bool smooth) {
    v.flush_updates();
    scroll_until_seen(v, &e, container_of(e), e.get_border_box(v, origin::view), smooth, to_top);
}

void view::bring_into_view(element& e) {
    flush_updates();
    scroll_until_seen(*this, &e, container_of(e), e.get_border_box(*this, origin::view), {});
}

void view::bring_into_view(element& e, gool::rect area) { scroll_until_seen(*this, &e, &e, area, false); }

gool::rect get_seen_box(view& v, element& e) {
    gool::rect seen = e.get_border_box(v, origin::view);
    // Popups leave what they belong to.
    for (element* at = &e; !at->is_shown_as_popup() && (at = at->containing_block(v));) {
        if (at->used_style(v).clips_overflow()) seen = seen.intersect(at->get_border_box(v, origin::view));
    }
    return seen;
}

// The innermost container that scrolls begins with it.
void view::go_to_anchor(element& e) {
    flush_updates();
    tool::handle<element> outer = e.layout_parent();
    while (outer && !(outer->has_box() && outer->layout().scroll)) outer = outer->layout_parent();
    if (outer) {
        const int way = e.get_border_box(*this, origin::view).top - get_room_for(*this, *outer, e).top;
        scroll_to(*outer, fit_scroll_position(*this, *outer, get_scroll_position(*outer) + gool::point{0, way}, false),
                  false);
    }
    bring_into_view(e);
}

}  // namespace html

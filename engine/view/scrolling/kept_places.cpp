#include "view/scrolling/kept_places.h"

#include "layout/hit_testing.h"
#include "layout/positioned_elements.h"
#include "view/events/event_way.h"
#include "view/scrolling/scroll_animator.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html {

namespace {

thread_local tool::array<tool::weak_handle<element>> noted;

int distance(view& v, element& list, element& e) { return e.position_in_view(v).y - list.position_in_view(v).y; }

bool is_in_flow(view& v, element& item) {
    return item.has_box() && item.is_visible(v) && !layout::is_stacked(v, item) && !item.float_side(v);
}

// The index of the first item that reaches below this place; −1 for none.
int find_first(view& v, element& container, int y) {
    const tool::array<tool::handle<element>>& items = container.layout().items;
    int i = layout::first_item_below(v, container, y);
    while (i < items.size() && !is_in_flow(v, *items[i])) ++i;
    return i < items.size() ? i : -1;
}

// The first thing that is seen, however deep it lies, and the first items: some of them may go, or be made anew.
void look_at_first(view& v, element& list) {
    std::vector<scroll_ctx::seen_thing>& seen = list.layout().scroll->seen_first;
    seen.clear();
    const auto note = [&](element& e) { seen.push_back({&e, distance(v, list, e)}); };
    int y = list.layout().scroll->position.y;
    const int first = find_first(v, list, y);
    element* at = &list;
    for (int i = first; i >= 0 && y > 0; i = find_first(v, *at, y)) {
        element* const item = at->layout().items[i].get();
        if (item->is_synthetic()) break;  // the next layout may make it of other text
        at = item;
        if (at->layout().scroll) break;
        y -= at->layout().y - at->layout().content_offset.y;
    }
    if (at != &list) note(*at);
    constexpr size_t most = 8;
    const tool::array<tool::handle<element>>& items = list.layout().items;
    for (int i = first; i >= 0 && i < items.size() && seen.size() < most; ++i) {
        if (is_in_flow(v, *items[i]) && !items[i]->is_synthetic()) note(*items[i]);
    }
}

// By how much it has moved since; nothing when it has left.
std::optional<int> way_of(view& v, element& list, const scroll_ctx::seen_thing& seen) {
    const tool::handle<element> e = seen.what.lock();
    if (!e || !e->has_box() || !e->is_connected() || !is_inside_in_view(*e, list)) return {};
    return distance(v, list, *e) - seen.at;
}

void keep_place(view& v, element& list) {
    scroll_ctx& scroll = *list.layout().scroll;
    const gool::point before = scroll.position;
    // Who stands at the beginning sees what comes there.
    if (!std::exchange(scroll.has_moved, false) && scroll.seen.y > 0 &&
        !(scroll.vertical && scroll.vertical->counts_from_end())) {
        std::optional<int> way;
        for (size_t i = 0; !way && i < scroll.seen_first.size(); ++i) way = way_of(v, list, scroll.seen_first[i]);
        if (way.value_or(0)) {
            show_scroll_position(v, list, fit_scroll_position(v, list, before + gool::point{0, *way}, false));
            auto* gliding = tool::as<scroll_animator>(list.find_animator(tool::type_of<scroll_animator>()));
            if (gliding) gliding->content_moved(scroll.position.y - before.y);
        }
    }
    scroll.seen = scroll.position;
    scroll.has_moved = scroll.is_noted = false;
    look_at_first(v, list);
    if (scroll.position != before) tell_scrolled(v, list, before);
}

}  // namespace

void note_place(element& scrolled) {
    if (!std::exchange(scrolled.layout().scroll->is_noted, true)) noted.push(&scrolled);
}

void keep_places(view& v) {
    for (const tool::weak_handle<element>& one : std::exchange(noted, {})) {
        const tool::handle<element> e = one.lock();
        if (!e || !e->has_box() || !e->layout().scroll) continue;
        if (e->view() && e->view() != &v)
            noted.push(e.get());  // that one does it
        else if (e->is_connected())
            keep_place(v, *e);
        else
            e->layout().scroll->is_noted = false;
    }
}

}  // namespace html

#include "view/scrolling/kept_places.h"

#include "layout/flow_members.h"
#include "layout/flows/flex_line.h"
#include "layout/hit_testing.h"
#include "layout/positioned_elements.h"
#include "layout/text/text_styles.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/scrolling/scroll_animator.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html {

namespace {

thread_local tool::array<tool::weak_handle<element>> noted;

int distance(view& v, element& list, element& e) { return e.position_in_view(v).y - list.position_in_view(v).y; }

// The items of a container from the top down. Those beside each other come as in the document.
class items_down {
public:
    explicit items_down(const element& container)
        : container_(container), items_(container.layout().items), is_from_bottom_(layout::is_from_bottom(container)) {}

    int size() const { return items_.size(); }
    element& operator[](int i) const { return *items_[is_from_bottom_ ? size() - 1 - i : i]; }

    // The index of the first one that reaches below this place; that behind the last one if none does.
    int find_first(view& v, int y) const {
        int i = layout::is_ordered_by_y(container_) ? layout::first_item_below(v, container_, y) : 0;
        while (i < size() && ((*this)[i].layout().border_box().bottom <= y || !layout::is_shown_in_flow(v, (*this)[i])))
            ++i;
        return i;
    }
    int find_next(view& v, int i) const {
        do ++i;
        while (i < size() && !layout::is_shown_in_flow(v, (*this)[i]));
        return i;
    }

private:
    const element& container_;
    const tool::array<tool::handle<element>>& items_;
    const bool is_from_bottom_;
};

// The block that is made for some text is known by the first element in it: the next layout may make another one.
element* known_by(element& item) {
    if (!item.is_synthetic()) return &item;
    for (const tool::handle<node>& n : item.children()) {
        if (element* e = n->as_element()) return e;
    }
    return nullptr;
}
element* box_of(element& e) {
    if (e.has_box()) return &e;
    element* const text = e.layout_parent();
    return text && text->is_synthetic() ? text : nullptr;
}

bool is_still_there(view& v, element& list, element& e) {
    if (!layout::is_shown_in_flow(v, e)) return false;
    const element* at = &e;
    while (at && at != &list && at->is_visible(v)) at = at->layout_parent();
    return at == &list;
}

// An item and its neighbours, the nearest first: some of them may go, be made anew or be moved.
void note_around(view& v, element& list, const items_down& items, int first, int depth) {
    const auto note = [&](element& e) {
        element* const known = layout::is_shown_in_flow(v, e) ? known_by(e) : nullptr;
        element* const box = known ? box_of(*known) : nullptr;
        if (box) list.layout().scroll->seen_first.push_back({known, distance(v, list, *box), depth});
        return bool(box);
    };
    constexpr int most_below = 8, most_above = 4;
    for (int i = first, left = most_below; left && i < items.size(); ++i) left -= note(items[i]);
    for (int i = first - 1, left = most_above; left && i >= 0; --i) left -= note(items[i]);
}

void look_at_field(view& v, element& list) {
    scroll_ctx& scroll = *list.layout().scroll;
    scroll.written_in = {};
    element* const field = v.focus().takes_text() ? v.focus_element() : nullptr;
    if (!field || field == &list || !is_still_there(v, list, *field)) return;
    const int at = distance(v, list, *field);
    if (at + field->layout().height > 0 && at < list.layout().height) scroll.written_in = {field, at};
}

// Among so many nodes; what has more of them isn't searched while people scroll.
bool may_have_words(const element& e, int& most) {
    return std::any_of(e.children().begin(), e.children().end(), [&](const tool::handle<node>& n) {
        if (most-- == 0) return true;
        return n->is_element() ? may_have_words(*n->as_element(), most) : n->is_text() && !n->is_space();
    });
}

// Whether somebody may be reading in it, below this place: at least one line.
bool is_read_below(view& v, element& e, int y) {
    const layout_record& l = e.layout();
    if (l.y >= y) return true;  // all of it is seen
    if (e.is_text_block() || l.items.is_empty()) {
        int most = 100;
        const bool has_line = l.y + l.height - y >= get_own_line_height(v, e);
        return e.is_focusable(v) || (has_line && may_have_words(e, most));
    }
    y -= l.y - l.content_offset.y;
    const items_down items(e);
    for (int i = items.find_first(v, y); i < items.size(); i = items.find_next(v, i)) {
        if (is_read_below(v, items[i], y)) return true;
    }
    return false;
}

// The rest of a picture, or of the line that stands there until it comes, may still grow: people read what follows, if
// that is seen.
int find_first_read(view& v, element& list, const items_down& items, int y) {
    const int first = items.find_first(v, y);
    if (first == items.size() || is_read_below(v, items[first], y)) return first;
    const int next = items.find_next(v, first);
    return next < items.size() && distance(v, list, items[next]) < list.layout().height ? next : first;
}

// There, people see what comes first. What is written from the bottom lies above it.
bool is_at_beginning(const element& list, int y) { return layout::is_from_bottom(list) ? y >= 0 : y <= 0; }

// The first thing that is seen of the list, the first one seen of that, and so on. Of what shows only its lower edge,
// it is the last thing above that. What fills the list is looked into even if it begins below a gap.
void look_at_first(view& v, element& list) {
    look_at_field(v, list);
    list.layout().scroll->seen_first.clear();
    int y = list.layout().scroll->position.y;
    if (is_at_beginning(list, y)) return;
    element* at = &list;
    for (int depth = 0; at == &list || y > 0 || at->layout().height > list.layout().height; ++depth) {
        const items_down items(*at);
        const int first = find_first_read(v, list, items, y);
        note_around(v, list, items, first, depth);
        if (first == items.size()) break;
        at = &items[first];
        if (at->is_synthetic() || at->layout().scroll) break;
        y -= at->layout().y - at->layout().content_offset.y;
    }
}

struct place {
    const element* whose;
    int before, now;
    int passed = 0;  // how many of its neighbours
};

// Who has passed the most neighbours was moved elsewhere; the others have stayed, whatever has grown between them. When
// most were moved, as in a list that is sorted anew, nobody has stayed.
void leave_out_moved(std::vector<place>& places) {
    const size_t all = places.size();
    for (int most = 1; most;) {
        most = 0;
        for (place& p : places) {
            p.passed = int(std::ranges::count_if(places, [&](const place& other) {
                return p.before < other.before ? p.now > other.now : p.before > other.before && p.now < other.now;
            }));
            most = std::max(most, p.passed);
        }
        if (most) std::erase_if(places, [&](const place& p) { return p.passed == most; });
    }
    if (places.size() * 2 < all) places.clear();
}

// By how much the first thing has moved that is still there. People who write stay with their field, wherever that
// goes.
int way_of_seen(view& v, element& list) {
    const scroll_ctx::seen_thing& written_in = list.layout().scroll->written_in;
    const tool::handle<element> field = written_in.what.lock();
    if (field && field == v.focus_element() && is_still_there(v, list, *field))
        return distance(v, list, *field) - written_in.at;
    const std::vector<scroll_ctx::seen_thing>& seen = list.layout().scroll->seen_first;
    int way = 0;
    std::vector<place> places;
    for (size_t from = 0, to; from < seen.size(); from = to) {
        places.clear();
        for (to = from; to < seen.size() && seen[to].depth == seen[from].depth; ++to) {
            const tool::handle<element> e = seen[to].what.lock();
            const tool::handle<element> box = e && e->is_connected() ? box_of(*e) : nullptr;
            if (box && is_still_there(v, list, *box)) places.push_back({e.get(), seen[to].at, distance(v, list, *box)});
        }
        const tool::handle<element> first = seen[from].what.lock();
        const auto is_there = [&] { return !places.empty() && places.front().whose == first.get(); };
        const bool was_there = is_there();
        leave_out_moved(places);
        if (!places.empty()) way = places.front().now - places.front().before;
        if (was_there && !is_there()) break;  // with all that it holds
    }
    return way;
}

// With the content, and so does the end of a way that it is on.
void follow(view& v, element& list, int way) {
    const gool::point before = get_scroll_position(list);
    show_scroll_position(v, list, fit_scroll_position(v, list, before + gool::point{0, way}, false));
    auto* gliding = tool::as<scroll_animator>(list.find_animator(tool::type_of<scroll_animator>()));
    if (gliding) gliding->content_moved(get_scroll_position(list).y - before.y);
}

void keep_place(view& v, element& list) {
    scroll_ctx& scroll = *list.layout().scroll;
    const gool::point before = scroll.position;
    if (!std::exchange(scroll.has_moved, false) && !is_at_beginning(list, scroll.seen.y) &&
        !(scroll.vertical && scroll.vertical->counts_from_end())) {
        if (const int way = way_of_seen(v, list)) follow(v, list, way);
    }
    scroll.seen = scroll.position;
    scroll.has_moved = scroll.is_noted = false;
    look_at_first(v, list);
    if (scroll.position != before) tell_sizes_and_scrolled(v, list, before);
}

}  // namespace

void note_place(element& scrolled) {
    if (!std::exchange(scrolled.layout().scroll->is_noted, true)) noted.push(&scrolled);
}

void note_field(element& field) {
    for (element* at = field.layout_parent(); at; at = at->layout_parent()) {
        if (at->has_box() && at->layout().scroll) note_place(*at);
    }
}

void keep_from_here(view& v, element& scrolled, int by) {
    scroll_ctx* const scroll = scrolled.layout().scroll.get();
    if (!scroll) return;
    // Something new may have its place above it already.
    const bool was_at_beginning = is_at_beginning(scrolled, scroll->position.y - by);
    const int way = was_at_beginning || scroll->seen_first.empty() ? 0 : way_of_seen(v, scrolled) + by;
    if (way) follow(v, scrolled, way);
    scroll->has_moved = false;
    look_at_first(v, scrolled);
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

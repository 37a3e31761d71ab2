/*
 * Turns keys and scroll commands into a new scroll position, and tells listeners when a position
 * has changed. A key is translated into a command and sent to the nearest container around the
 * focus that has room to move. There behaviors may take it first; otherwise a target is worked out
 * from where the element is already heading, kept within the content, and reached by a jump or a
 * glide. Reports of scrolling go out separately for each axis, after pending updates and new
 * sizes.
 */
#include "view/scrolling/scroll_commands.h"

#include "layout/layout_flow.h"
#include "layout/layout_record.h"
#include "style/computed_style.h"
#include "view/accessibility/roles.h"
#include "view/events/delivery.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/input/key_codes.h"
#include "view/popups/popups.h"
#include "view/scrolling/scroll_animator.h"
#include "view/scrolling/scroll_context.h"
#include "view/scrolling/scroll_settings.h"
#include "view/view.h"

namespace html {

namespace {

int along(gool::point p, bool vertical) { return vertical ? p.y : p.x; }

struct range {
    int first, last, page;
};
range get_range(view& v, element& e, bool vertical) {
    const auto [content, page] = get_scroll_info(v, e);
    // The last place isn't before the first, even if the content is smaller than the page. Both
    // are equal then, which callers take as no room to scroll.
    return vertical ? range{content.top, std::max(content.top, content.bottom - page.height), page.height}
                    : range{content.left, std::max(content.left, content.right - page.width), page.width};
}

bool is_scrollable(const element& e, bool vertical) {
    return e.has_style() && (vertical ? e.used_style().is_scrollable_y() : e.used_style().is_scrollable_x());
}

// The start of the row after or before the one that stands at the edge, unless rows are larger than the page.
int snap_to_row(view& v, element& e, bool vertical, int from, bool forth, bool by_page, int page) {
    const layout_flow& flow = e.flow();
    // By page, the row at the far edge is looked up: from 300 with a page of 200, forth asks for
    // the row at 499. If that one starts at 480, it comes to the top and is seen whole.
    const int edge = !by_page ? from : forth ? from + page - 1 : from - page + 1;
    int row = vertical ? flow.row_at(v, e, edge) : flow.column_at(v, e, edge);
    constexpr int most_rows = 2;
    // The row at the edge may start just where the view stands, so up to two more are tried in the
    // same direction.
    for (int i = 0; row >= 0 && i <= most_rows; ++i, row += forth ? 1 : -1) {
        int start, end;
        if (!(vertical ? flow.get_row_extent(e, row, start, end) : flow.get_column_extent(e, row, start, end))) break;
        if (end - start < page && (forth ? start > from : start < from)) return start;
    }
    return gool::unset_int;
}

int step_from(view& v, element& e, bool vertical, int from, bool forth, bool by_page, int page) {
    constexpr int steps_per_page = 10;
    const std::string_view what = by_page ? "page" : "step";
    if (snaps_to_rows(e, vertical, what)) {
        const int row = snap_to_row(v, e, vertical, from, forth, by_page, page);
        if (gool::is_set(row)) return row;
    }
    int distance = read_scroll_distance(v, e, vertical, what, page);
    // Without a distance from the style, a step is a tenth of the page: 50 for a page of 500.
    if (!gool::is_set(distance)) distance = by_page ? page : page / steps_per_page;
    return forth ? from + distance : from - distance;
}

// Keys that move a caret or a choice leave the page around it where it is, also when they lead no further.
bool stays_within_focus(view& v, int key) {
    using kind = accessibility::control_kind;
    const int is = v.focus_element() ? v.focus_element()->role() : 0;
    // Such controls keep all keys, while a text field lets the two page keys through.
    if (is == kind::drop_down || is == kind::list || is == kind::multiple_list || is == kind::tree) return true;
    return v.focus().takes_text() && key != key::page_up && key != key::page_down;
}

}  // namespace

gool::point get_scroll_target(const element& e) {
    const auto* running = tool::as<scroll_animator>(e.find_animator(tool::type_of<scroll_animator>()));
    // While a glide is running, its goal counts rather than the place that is shown. So a second
    // step of 50, pressed during a first one from 0, leads to 100.
    return running ? running->target(e) : get_scroll_position(e);
}

void tell_scrolled(view& v, element& e, gool::point before, scrolled_by what) {
    const gool::point now = get_scroll_position(e);
    for (bool vertical : {false, true}) {
        if (along(now, vertical) == along(before, vertical)) continue;
        event_scroll notice(&e, scroll_code::scroll, vertical, along(now, vertical), int(what), 0);
        v.send_event(notice);
    }
}

void tell_sizes_and_scrolled(view& v, element& scrolled, gool::point before, scrolled_by what) {
    // Listeners may remove the element. The handle keeps it alive until its view and box have been
    // checked below.
    const tool::handle<element> e(&scrolled);
    constexpr int most_rounds = 4;  // listeners may change sizes again
    for (int round = 0; round < most_rounds; ++round) {
        // Sizes are known to be new only after the update, so it comes first in each round. The
        // limit ends the exchange with listeners that change sizes every time.
        v.flush_updates();
        if (!v.has_new_sizes()) break;
        v.tell_new_sizes();
    }
    if (e->view() == &v && e->has_box()) tell_scrolled(v, *e, before, what);
}

element* find_scrolling_container(view& v, element* e, bool vertical) {
    for (; e; e = event_parent(*e)) {
        if (!is_scrollable(*e, vertical) || !e->has_box() || !e->layout().scroll) continue;
        const range r = get_range(v, *e, vertical);
        // A container whose content fits is passed over, so that one further out can scroll.
        if (r.last > r.first) return e;
    }
    return nullptr;
}

bool scroll_by_key(view& v, int key) {
    static constexpr struct {
        int key, command;
        bool vertical;
    } keys[] = {
        {key::right, scroll_code::step_plus, false},   {key::left, scroll_code::step_minus, false},
        {key::down, scroll_code::step_plus, true},     {key::up, scroll_code::step_minus, true},
        {key::page_up, scroll_code::page_minus, true}, {key::page_down, scroll_code::page_plus, true},
        {key::home, scroll_code::home, true},          {key::end, scroll_code::end, true},
    };
    for (const auto& row : keys) {
        if (row.key != key) continue;
        element* focus = v.focus_element() ? v.focus_element() : v.root();
        const tool::handle<element> container = find_scrolling_container(v, focus, row.vertical);
        // If the focused element scrolls itself, the key is still meant for it; a container around
        // it is left alone.
        if (container != focus && stays_within_focus(v, key)) return false;
        event_scroll scroll(container, row.command, row.vertical, 0, 0, 0);
        // With no container found, nothing is sent and the key counts as unused.
        return container && v.send_event(scroll);
    }
    return false;
}

bool handle_scroll(view& v, element& e, event_scroll& s) {
    if (offer_to_behaviors(v, e, s)) return true;
    const bool vertical = s.vertical;
    // On its way down to the target the event is left alone; the element acts on it later.
    if (s.is_sinking() || !is_scrollable(e, vertical) || !e.has_box() || !e.layout().scroll) return false;

    const range r = get_range(v, e, vertical);
    const gool::point rest = get_scroll_target(e);
    int to = along(rest, vertical);
    std::string_view pace = "home-animation";
    switch (s.code()) {
        case scroll_code::home: to = r.first; break;
        case scroll_code::end: to = r.last; break;
        case scroll_code::step_plus:
        case scroll_code::step_minus:
            to = step_from(v, e, vertical, to, s.code() == scroll_code::step_plus, false, r.page);
            pace = "step-animation";
            break;
        case scroll_code::page_plus:
        case scroll_code::page_minus:
            to = step_from(v, e, vertical, to, s.code() == scroll_code::page_plus, true, r.page);
            pace = "page-animation";
            break;
        case scroll_code::position:
            to = s.to;
            // An empty pace means a jump. It also lets the command pass the check below when the
            // place is the same.
            pace = {};
            break;
        default: return false;
    }
    to = std::clamp(to, r.first, r.last);
    // At the end already, or heading there: the command isn't used up here.
    if (to == along(rest, vertical) && !pace.empty()) return false;
    // The other axis gets its own goal again, so a glide that runs there isn't cut short.
    const gool::point target = vertical ? gool::point{rest.x, to} : gool::point{to, rest.y};
    const tool::handle<element> keep(&e);
    // Popups in the element close just when its content is really going to move.
    if (target != get_scroll_position(e)) v.popups().close_in(e);
    return v.scroll_to(e, target, !pace.empty() && glides(e, vertical, pace));
}

}  // namespace html

/*
 * Keeps the scroll position of an element and decides which bars stand beside its content. Layout
 * asks through update_scrollbars, which adds or drops bars, has the content laid out again when
 * the room they take changes, and then fits the position into the new range. Requests to move go
 * through set_scroll_position, which fits the place, and show_scroll_position, which applies it
 * and asks for a repaint. Both ways meet in apply_position, which keeps position, bars and content
 * offset in step. The shared state is the scroll_ctx in the layout record, made when first needed.
 */
#include "view/scrolling/scroll_context.h"

#include "foundation/scope.h"
#include "graphics/drawing_interface.h"
#include "layout/flows/flex_line.h"
#include "layout/paint/box_shape.h"
#include "layout/used_sizes.h"
#include "layout/width_pass.h"
#include "style/style_codes.h"
#include "view/scrolling/hanging_content.h"
#include "view/scrolling/kept_places.h"
#include "view/scrolling/scroll_animator.h"
#include "view/view.h"

#include <numbers>

namespace html {

namespace {

// Content that is aligned to its end, or written from the right, begins there and grows the other way.
bool starts_at_right(const element& e) {
    return layout::is_from_right(e) || e.used_style().get_content_halign() == text_align::right;
}
bool starts_at_bottom(const element& e) { return e.used_style().get_content_valign() == vertical_align::bottom; }
bool starts_at_end(const element& e, bool vertical) { return vertical ? starts_at_bottom(e) : starts_at_right(e); }

// Beyond the ends it moves ever less, and never by more than an eighth of a page.
int elastic_position(int at, int min, int max, int page) {
    if (max - min < page) return min;
    // With a page of 400 this is 100. Content from 0 to 1000 that is pulled to 700 is 100 beyond
    // its last place, 600, and comes to stand at 625, since atan(1) / pi is a quarter. The lower
    // bound of 1 keeps pages of less than 8 pixels from dividing by zero.
    const double elasticity = std::max(1, 2 * (page / 8));
    auto beyond = [&](int distance) { return std::atan(distance / elasticity) / std::numbers::pi * elasticity; };
    if (at < min) return min + int(beyond(at - min) - 0.5);
    if (at > max - page) return max - page + int(beyond(at + page - max) + 0.5);
    return at;
}

int clamped_position(int at, int min, int max, int page, bool elastic) {
    // The outer max lets min win when the content is shorter than the page: from 0 to 300 with a
    // page of 400, the last place would be -100, and the answer is 0.
    return elastic ? elastic_position(at, min, max, page) : std::max(min, std::min(at, max - page));
}

// A page that leaves room at the edge of its view has its bars there.
bool stands_in_margin(view& v, element& e, bool vertical, int thickness) {
    if (!e.is_view_root()) return false;
    const gool::rect all = get_view_area(v, e), own = border_box(e);
    if (!vertical) return all.bottom - own.bottom >= thickness;
    return (e.used_style().direction == direction::rtl ? own.left - all.left : all.right - own.right) >= thickness;
}

tool::handle<scrollbar> make_bar(const element& e, bool vertical) {
    const style& s = e.used_style();
    const int overflow_code = vertical ? s.overflow_y : s.overflow_x;
    const auto kind = overflow_code == overflow::scroll_indicator ? scrollbar::kind::indicator : scrollbar::kind::bar;
    return new scrollbar(vertical, starts_at_end(e, vertical), kind);
}

int room_for(view& v, element& e, scrollbar* bar) { return bar && !bar->is_overlay() ? bar->thickness(v, e) : 0; }

// What a bar takes from the content of its element.
int& taken_room(const element& e, bool vertical) {
    // The element must have its scroll_ctx by now. Callers write through the reference.
    gool::insets& room = e.layout().scroll->room_for_bars;
    return !vertical ? room.bottom : e.used_style().direction == direction::rtl ? room.left : room.right;
}

// Whether the room for the content has changed.
bool update_bar(view& v, element& e, bool vertical, bool only_add) {
    layout_record& l = e.layout();
    const style& s = e.used_style();
    tool::handle<scrollbar>& bar = vertical ? l.scroll->vertical : l.scroll->horizontal;
    int overflow_code = vertical ? s.overflow_y : s.overflow_x;
    scroll_info info = get_scroll_info(v, e);
    int min = vertical ? info.content.top : info.content.left,
        max = vertical ? info.content.bottom : info.content.right;
    int page = vertical ? info.page.height : info.page.width;

    bool shows = !v.is_print_view() && (vertical ? s.shows_scrollbar_y() : s.shows_scrollbar_x());
    bool wanted = shows && (overflow_code == overflow::scroll || max - min > page);
    if (only_add && bar) wanted = true;
    // This comes after the other rules, so that a bar that stands elsewhere drops the element's
    // own one even when bars may only be added.
    if (vertical ? l.scroll->external_vertical : l.scroll->external_horizontal) wanted = false;
    if (!wanted)
        bar = nullptr;
    else if (!bar || bar->counts_from_end() != starts_at_end(e, vertical)) {
        if (bar) (vertical ? l.scroll->seen.y : l.scroll->seen.x) = 0;  // what begins elsewhere shows its beginning
        bar = make_bar(e, vertical);
    }
    int room = room_for(v, e, bar.get());
    // The bar is there all the same, but the content keeps its full size.
    if (stands_in_margin(v, e, vertical, room)) room = 0;
    // The exchange stores the new room and hands back the old one: going from 0 to 16 answers
    // true, while an overlay bar that comes leaves 0 and answers false.
    return std::exchange(taken_room(e, vertical), room) != room;
}

// Whether the content, which is higher than the box beside a bar, may have room enough without it. What is much longer
// isn't laid out again to find out.
bool may_fit_without_bar(view& v, element& e) {
    const int taken = e.layout().scroll->room_for_bars.horizontal();
    if (!taken) return false;
    const scroll_info info = get_scroll_info(v, e);
    // The area at the present width stands for how high the content would be at the full one. With
    // a page of 380 by 400 beside a bar of 20, content up to 842 high gets another try: 842 * 380
    // is just within 2 * 400 * 400. The products are taken in 64 bits, as long content could
    // overflow an int.
    const int64_t area = int64_t(info.content.height()) * info.page.width;
    return area <= 2 * int64_t(info.page.height) * (info.page.width + taken);
}

bool is_table(const element& e) { return e.used_style().display == display::table; }

// The part of a table's body that its table shows, which may scroll sideways.
gool::rect shown_part(view& v, element& body, gool::rect inside) {
    element* table = body.layout_parent();
    if (!table || !is_table(*table) || !table->layout().scroll) return inside;
    // In the coordinates of the body: with the table scrolled by 50, a body at 0 that is 500 wide,
    // and 300 to be seen, what remains is 50 to 350. The body's bar so stays at the edge of the
    // table.
    const int left = table->layout().content_offset.x - body.layout().x;
    inside.left = std::max(inside.left, left);
    inside.right = std::min(inside.right, left + layout::get_client_box(v, *table).width());
    return inside;
}

void place_bars(view& v, element& e) {
    layout_record& l = e.layout();
    scroll_ctx& scroll = *l.scroll;
    if (is_table(e)) {
        // Where these bars stand depends on the table's content offset, so they are placed again
        // whenever the table's own are.
        for (const tool::handle<element>& body : l.items) {
            if (body->layout().scroll && body->layout().scroll->vertical) place_bars(v, *body);
        }
    }
    gool::rect inside =
        shown_part(v, e, gool::rect{0, 0, l.width, l.height}.inflated(l.padding).deflated(l.inner_border_widths));
    bool on_left = e.used_style().direction == direction::rtl;
    gool::rect rest = inside;
    if (scroll.vertical) {
        int across = scroll.vertical->thickness(v, e);
        if (stands_in_margin(v, e, true, across)) inside = get_view_area(v, e);
        gool::rect strip = inside;
        (on_left ? strip.right : strip.left) = on_left ? inside.left + across : inside.right - across;
        // The upright bar ends above the other one. The corner between them is left to
        // paint_scrollbars.
        strip.bottom -= scroll.horizontal ? scroll.horizontal->thickness(v, e) : 0;
        (on_left ? rest.left : rest.right) = on_left ? strip.right : strip.left;
        scroll.vertical->lay_out(v, e, strip);
    }
    if (scroll.horizontal) {
        // The strip of the vertical bar is already gone from the rest, which is why that bar goes
        // first: of 0 to 300 with 16 taken at the right, 0 to 284 is left.
        rest.top = rest.bottom - scroll.horizontal->thickness(v, e);
        scroll.horizontal->lay_out(v, e, rest);
    }
}

void apply_position(element& e, gool::point at, bool elastic) {
    layout_record& l = e.layout();
    scroll_ctx& scroll = *l.scroll;
    const gool::point before = std::exchange(scroll.position, at);
    auto move = [elastic](const tool::handle<scrollbar>& bar, int to) {
        // The external bars are moved as well, so that a control standing in for a bar follows the
        // content.
        if (bar) bar->set_position(to, elastic), bar->on_mirrored();
    };
    move(scroll.horizontal, at.x), move(scroll.external_horizontal, at.x);
    move(scroll.vertical, at.y), move(scroll.external_vertical, at.y);
    const style& s = e.used_style();
    // A bar at the left pushes the content to the right: at position 0 with a bar of 16, the
    // offset is -16. An axis that neither scrolls nor has moved keeps the offset it has.
    if (s.is_scrollable_x() || at.x != before.x || scroll.room_for_bars.left)
        l.content_offset.x = at.x - scroll.room_for_bars.left;
    if (s.is_scrollable_y() || at.y != before.y) l.content_offset.y = at.y;
}

// Somebody wants it to stand where it does, also if layout alone has brought it there.
void take_place(element& e) {
    e.layout().scroll->seen = e.layout().scroll->position;
    e.layout().scroll->has_moved = true;
    note_place(e);
}

}  // namespace

bool scroll_ctx::keeps_bars() {
    constexpr int most_changes = 6;
    const unsigned now = layout::pass_scope::current();
    // The count belongs to one pass of layout and starts again when the number of the pass
    // differs. From the sixth note_change on, the answer is true until that pass is over.
    if (std::exchange(pass_, now) != now) changes_ = 0;
    return changes_ >= most_changes;
}

scroll_info get_scroll_info(view& v, element& e) {
    const layout_record& l = e.layout();
    gool::size page = layout::get_client_box(v, e).size();
    // What overflows the root element is seen beside it.
    if (e.is_view_root()) page.width += get_view_area(v, e).right - l.width;
    const gool::insets inner = l.inner_insets();
    const gool::rect hanging = l.scroll ? l.scroll->hanging : gool::rect();
    // Never smaller than the page, so a range always exists. An extent down to 950 with an inset
    // of 10 gives 960; with a page of 400, positions go from 0 to 560.
    gool::rect content = {0, 0, std::max({page.width, l.content_extent.right + inner.right, hanging.right}),
                          std::max({page.height, l.content_extent.bottom + inner.bottom, hanging.bottom})};
    // Content that begins at its end reaches into the negative instead, and position 0 shows that
    // end. Only then does what lies before 0 count; otherwise it can't be scrolled to.
    if (starts_at_right(e)) content.left = std::min({0, l.content_extent.left - inner.left, hanging.left});
    if (starts_at_bottom(e) || layout::is_from_bottom(e))
        content.top = std::min({0, l.content_extent.top - inner.top, hanging.top});
    return {content, page};
}

gool::point get_scroll_position(const element& e) {
    return e.layout().scroll ? e.layout().scroll->position : gool::point();
}

gool::point fit_scroll_position(view& v, element& e, gool::point at, bool elastic) {
    const auto [content, page] = get_scroll_info(v, e);
    return {clamped_position(at.x, content.left, content.right, page.width, elastic),
            clamped_position(at.y, content.top, content.bottom, page.height, elastic)};
}

bool set_scroll_position(view& v, element& e, gool::point at, bool elastic) {
    // Boxes that hide their bars get a position when they first move. Scripts can scroll those that only cut off, too.
    const bool may_move = e.has_box() && e.used_style().clips_overflow();
    if (may_move && !e.layout().scroll) e.layout().scroll = std::make_unique<scroll_ctx>();
    if (!e.layout().scroll) return false;
    // Done before the comparison with the present place: asking for where it already stands counts
    // too, though nothing is moved or painted then.
    take_place(e);
    return show_scroll_position(v, e, fit_scroll_position(v, e, at, elastic));
}

bool show_scroll_position(view& v, element& e, gool::point at) {
    if (!e.layout().scroll || at == get_scroll_position(e)) return false;
    // The place is taken as it is and may lie beyond the ends. Callers who want it within them use
    // fit_scroll_position first.
    apply_position(e, at, true);
    take_place(e);
    place_bars(v, e);
    v.refresh_element(e);
    return true;
}

void set_external_scrollbar(view& v, element& e, bool vertical, tool::handle<scrollbar> bar) {
    e.ensure_layout(v);
    if (!e.has_box()) return;
    if (!e.layout().scroll) e.layout().scroll = std::make_unique<scroll_ctx>();
    (vertical ? e.layout().scroll->external_vertical : e.layout().scroll->external_horizontal) = std::move(bar);
    // update_bar finds the external bar in the next update and drops the own one, or, after a
    // null, may make it again.
    v.request_relayout(e);
}

void set_surroundings(view& v, element& e, int before, int after) {
    scroll_ctx* scroll = e.has_box() ? e.layout().scroll.get() : nullptr;
    if (!scroll) return;
    // Kept here as well as in the bars, since update_scrollbars hands them on to a bar that is
    // made later.
    scroll->before = before, scroll->after = after;
    for (const tool::handle<scrollbar>& bar : {scroll->vertical, scroll->external_vertical}) {
        if (bar) bar->set_surroundings(before, after), bar->on_mirrored();
    }
    place_bars(v, e);
    v.refresh_element(e);
}

void paint_scrollbars(view& v, element& e, gool::graphics& g, gool::point origin) {
    if (!e.layout().scroll) return;
    // These copies hold on to the bars while they draw, even if the element lets go of them
    // meanwhile.
    const tool::handle<scrollbar> vertical = e.layout().scroll->vertical, horizontal = e.layout().scroll->horizontal;
    for (const tool::handle<scrollbar>& bar : {vertical, horizontal}) {
        if (bar && bar->box().translated(origin).overlaps(g.clip_box)) bar->draw(v, e, g, origin);
    }
    if (!vertical || !horizontal || vertical->is_overlay()) return;
    gool::rect corner = {vertical->box().left, horizontal->box().top, vertical->box().right, horizontal->box().bottom};
    vertical->draw_part(v, e, g, scrollbar::corner, corner.translated(origin));
}

// ---- What layout asks for

namespace layout {

int get_horizontal_bar_height(view& v, element& e) {
    const style& s = e.used_style();
    if (!s.shows_scrollbar_x() || s.overflow_x == overflow::scroll_indicator) return 0;
    auto [content, page] = get_scroll_info(v, e);
    if (s.overflow_x != overflow::scroll && content.width() <= page.width) return 0;
    tool::handle<scrollbar> bar = e.layout().scroll ? e.layout().scroll->horizontal : nullptr;
    // Made only to be measured, and gone on return. Whether the element gets a bar is for
    // update_scrollbars to decide.
    if (!bar) bar = new scrollbar(false, false, scrollbar::kind::bar);
    return bar->is_overlay() ? 0 : bar->thickness(v, e);
}

int get_lasting_bar_width(view& v, element& e) {
    const style& s = e.used_style();
    // The columns of a table can't give way to a bar that comes when they have their widths.
    const bool is_expected = e.is_table_body() && s.shows_scrollbar_y() &&
                             (s.height.is_definite_length() || s.max_height.is_definite_length());
    // Other bars depend on how long the content turns out to be, so no width is promised for them
    // here.
    if ((s.overflow_y != overflow::scroll && !is_expected) || v.is_print_view()) return 0;
    tool::handle<scrollbar> bar = e.layout().scroll ? e.layout().scroll->vertical : nullptr;
    if (!bar) bar = make_bar(e, true);
    return room_for(v, e, bar.get());
}

void expect_scrollbar(view& v, element& e) {
    layout_record& l = e.layout();
    if (v.is_print_view() || !e.used_style().shows_scrollbar_y()) return;
    if (!l.scroll) l.scroll = std::make_unique<scroll_ctx>();
    if (l.scroll->external_vertical) return;
    if (!l.scroll->vertical) l.scroll->vertical = make_bar(e, true);
    // The first layout already leaves this room. If the content turns out to fit, update_bar takes
    // bar and room away again, unless bars may only come by then.
    taken_room(e, true) = room_for(v, e, l.scroll->vertical.get());
}

// A bar takes room from the content, which may then need the other bar too.
void update_scrollbars(view& v, element& e) {
    layout_record& l = e.layout();
    if (!l.scroll) {
        if (!e.used_style().is_scrollable_x() && !e.used_style().is_scrollable_y()) return;
        l.scroll = std::make_unique<scroll_ctx>();
    }
    // Setting the sizes below may lead back here for the same element. The outer call goes on
    // looking until the bars have settled, so the inner one has nothing to do.
    if (l.scroll->updating) return;
    tool::auto_state guard(l.scroll->updating, true);
    const bool only_add = l.scroll->keeps_bars();
    // The exchange comes first in the condition, so the flag is cleared even when bars may only be
    // added.
    if (std::exchange(l.scroll->content_changed, false) && !only_add) {
        // The bar at the bottom goes first, or its room alone would ask for the one at the side.
        const gool::insets before = l.scroll->room_for_bars;
        l.scroll->room_for_bars.bottom = 0;
        // Only the room is given up, not the bars. The loop below looks at the content at its full
        // width and puts back what is still needed.
        if (may_fit_without_bar(v, e)) l.scroll->room_for_bars = {};
        if (l.scroll->room_for_bars != before) {
            l.scroll->note_change();
            e.set_width(v, l.width);
            e.set_height(v, l.height);
        }
    }
    // The second look at an axis only adds a bar: content that fits just without one would have it come and go.
    bool looked_down = only_add, looked_across = only_add;
    constexpr int most_passes = 4;
    // When the vertical bar changes the room, the horizontal one waits until the content is laid
    // out again. Say 300 by 300 is shown and the content is 290 by 500: the first pass adds a
    // vertical bar of 16, the second finds 290 wider than 284 and adds the other bar, and the
    // third changes nothing and ends the loop.
    for (int pass = 0; pass < most_passes; ++pass) {
        if (!update_bar(v, e, true, std::exchange(looked_down, true)) &&
            !update_bar(v, e, false, std::exchange(looked_across, true)))
            break;
        l.scroll->note_change();
        e.set_width(v, l.width);
        e.set_height(v, l.height);
    }
    auto [content, page] = get_scroll_info(v, e);
    gool::point at = l.scroll->position;
    // The range must be set before place_in reads a position from the bar. The captures are
    // spelled out because lambdas can't capture structured bindings by name before C++20.
    auto show_range = [&, &content = content, &page = page](scrollbar& bar) {
        bar.set_range(content.top, content.bottom, page.height);
        bar.set_surroundings(l.scroll->before, l.scroll->after);
    };
    if (l.scroll->external_vertical) show_range(*l.scroll->external_vertical);
    if (l.scroll->external_horizontal)
        l.scroll->external_horizontal->set_range(content.left, content.right, page.width);
    const auto place_in = [](const scrollbar& bar, int seen) { return bar.counts_from_end() ? bar.position() : seen; };
    if (l.scroll->vertical) {
        show_range(*l.scroll->vertical);
        at.y = place_in(*l.scroll->vertical, l.scroll->seen.y);
    }
    if (l.scroll->horizontal) {
        l.scroll->horizontal->set_range(content.left, content.right, page.width);
        at.x = place_in(*l.scroll->horizontal, l.scroll->seen.x);
    }
    // Without elasticity, so layout ends any overshoot. If 700 was seen and the content now ends
    // at 960 with a page of 400, it stands at 560; seen keeps the 700, and a later update with
    // longer content can return there.
    at.x = clamped_position(at.x, content.left, content.right, page.width, false);
    at.y = clamped_position(at.y, content.top, content.bottom, page.height, false);
    apply_position(e, at, false);
    place_bars(v, e);
    if (l.holds_hanging) note_hanging_content(e);
    if (l.scroll->seen != gool::point()) note_place(e);
}

}  // namespace layout

}  // namespace html

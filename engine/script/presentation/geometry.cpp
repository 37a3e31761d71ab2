// Where an element stands, how large it is, and how far it is scrolled. Numbers are pixels of the page.
#include "layout/layout_record.h"
#include "layout/offset_measures.h"
#include "layout/used_sizes.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/presentation/measured_view.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace qjs {

namespace {

using gool::pointf, gool::rectf, gool::sizef;
using html::element;

// Others keep the boxes that they had, and these say nothing any more.
bool is_displayed(html::view& v, const element& e) {
    // After the loop, top is the last element of the chain. A subtree that was taken out of the
    // page ends in an ordinary element and not in a document, so it counts as not displayed even
    // when nothing in it is hidden.
    const element* top = &e;
    for (const element* at = &e; at; at = at->style_parent()) {
        // The popup state is asked before is_hidden, and it ends the walk. Whatever stands above a
        // popup, hidden or not, has no say in whether its content shows. An element hidden below
        // the popup has already answered false by then.
        if (at->stored_state().has(html::element_state::popup)) return true;
        if (at->is_hidden(v)) return false;
        top = at;
    }
    return top->is_document();
}

// The box comes in device pixels, and its two corners are converted one by one, so the four
// numbers are left, top, right and bottom and not a start and a size. An element that isn't
// displayed gets the default rectangle, since its old box may still be stored.
rectf bounding_rect(const xcontext& c, element& e) {
    html::view& v = measured_view(c, e);
    if (!is_displayed(v, e)) return {};
    const rectf box = html::layout::get_box_in_document(v, e);
    const pointf start = v.pixels_to_dips(box.left, box.top), end = v.pixels_to_dips(box.right, box.bottom);
    return {start.x, start.y, end.x, end.y};
}

// ---- The border box, from the offset parent

pointf offset_start(const xcontext& c, element& e) { return html::layout::get_offset_position(view_of(c, e), e); }
// Like offset_start, this asks only for the view and lays nothing out. Both are reached through
// measure, which has called measured_view before; a direct caller has to do that first.
sizef offset_size(const xcontext& c, element& e) { return html::layout::get_offset_size(view_of(c, e), e); }
// This one does its own layout and its own test, because measure is made for points and sizes.
// Null is the answer for an element that isn't displayed.
element* offset_parent(const xcontext& c, element& e) {
    html::view& v = measured_view(c, e);
    return is_displayed(v, e) ? e.offset_parent(v) : nullptr;
}

// ---- What its borders and bars leave

// Layout measures the content; borders may lie in it, and the padding around it.
gool::size within_borders(const element& e, gool::size content) {
    const gool::insets &padding = e.layout().padding, &borders = e.layout().inner_border_widths;
    // A content 100 wide, with 20 of horizontal padding and 4 of horizontal inner borders, gives
    // 100 + 20 - 4 = 116. These are device pixels; the callers convert the result.
    return {content.width + padding.horizontal() - borders.horizontal(),
            content.height + padding.vertical() - borders.vertical()};
}

pointf client_start(const xcontext& c, element& e) { return html::layout::get_border_origin(view_of(c, e), e); }
sizef client_size(const xcontext& c, element& e) {
    html::view& v = measured_view(c, e);
    const gool::size size = within_borders(e, html::layout::get_client_box(v, e).size());
    const pointf in_dips = v.to_dips(float(size.width), float(size.height));
    return {in_dips.x, in_dips.y};
}

// ---- Scrolling

pointf scroll_position(const xcontext& c, element& e) {
    html::view& v = measured_view(c, e);
    const gool::point at = html::get_scroll_position(e);
    return v.pixels_to_dips(float(at.x), float(at.y));
}
// The position is set whether or not the element is displayed, as this doesn't pass through
// measure. The false asks for a jump and not for a smooth scroll.
void set_scroll_position(const xcontext& c, element& e, pointf to) {
    html::view& v = measured_view(c, e);
    v.scroll_to(e, v.dips_to_pixels(to.x, to.y), false);
}
// One axis is set by setting both, so the other is read back first. It is read with
// scroll_position itself: measure would answer 0 for an element that isn't displayed, and that 0
// would then be written.
void set_scroll_left(const xcontext& c, element& e, double x) {
    set_scroll_position(c, e, {float(x), scroll_position(c, e).y});
}
void set_scroll_top(const xcontext& c, element& e, double y) {
    set_scroll_position(c, e, {scroll_position(c, e).x, float(y)});
}
// It differs from client_size in what it starts from: the whole content that can be scrolled, and
// not the part that the box shows.
sizef scroll_size(const xcontext& c, element& e) {
    html::view& v = measured_view(c, e);
    const gool::size size = within_borders(e, html::get_scroll_info(v, e).content.size());
    const pointf in_dips = v.pixels_to_dips(float(size.width), float(size.height));
    return {in_dips.x, in_dips.y};
}

// ---- Each number of these by itself

using point_measure = pointf(const xcontext&, element&);
using size_measure = sizef(const xcontext&, element&);
// The measure is a template argument, so each use is a plain function of context and element, as
// the table below takes them. The condition runs first and lays the element out, which lets
// Measure read boxes that are up to date. What isn't displayed answers a default value of the same
// type.
template <auto& Measure>
auto measure(const xcontext& c, element& e) {
    return is_displayed(measured_view(c, e), e) ? Measure(c, e) : decltype(Measure(c, e))();
}
template <point_measure& Measure>
float x_of(const xcontext& c, element& e) {
    return measure<Measure>(c, e).x;
}
template <point_measure& Measure>
float y_of(const xcontext& c, element& e) {
    return measure<Measure>(c, e).y;
}
template <size_measure& Measure>
float width_of(const xcontext& c, element& e) {
    return measure<Measure>(c, e).width;
}
template <size_measure& Measure>
float height_of(const xcontext& c, element& e) {
    return measure<Measure>(c, e).height;
}
// Start and size become two corners: a start of 10, 20 with a size of 30, 40 gives 10, 20, 40, 60.
// Both go through measure, so an element that isn't displayed has neither.
template <point_measure& Start, size_measure& Size>
rectf box_of(const xcontext& c, element& e) {
    const pointf start = measure<Start>(c, e);
    const sizef size = measure<Size>(c, e);
    return {start.x, start.y, start.x + size.width, start.y + size.height};
}

// Reading goes through measure, by way of x_of and its like or directly, except for the rectangle
// and the offset parent, which test the display themselves. The three setters are bound without
// that test.
constinit const auto rows =
    members(method<bounding_rect>("getBoundingClientRect", 0), getter<x_of<offset_start>>("offsetLeft"),
            getter<y_of<offset_start>>("offsetTop"), getter<width_of<offset_size>>("offsetWidth"),
            getter<height_of<offset_size>>("offsetHeight"), getter<box_of<offset_start, offset_size>>("offsetBox"),
            getter<offset_parent>("offsetParent"), getter<x_of<client_start>>("clientLeft"),
            getter<y_of<client_start>>("clientTop"), getter<width_of<client_size>>("clientWidth"),
            getter<height_of<client_size>>("clientHeight"), getter<box_of<client_start, client_size>>("clientBox"),
            accessor<x_of<scroll_position>, set_scroll_left>("scrollLeft"),
            accessor<y_of<scroll_position>, set_scroll_top>("scrollTop"), getter<width_of<scroll_size>>("scrollWidth"),
            getter<height_of<scroll_size>>("scrollHeight"),
            accessor<measure<scroll_position>, set_scroll_position>("scrollPosition"),
            getter<measure<scroll_size>>("scrollSize"));

}  // namespace

constinit const member_rows geometry_members = rows;

}  // namespace qjs

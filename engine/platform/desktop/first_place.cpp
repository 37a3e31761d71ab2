/*
 * Works out the rectangle of a new window, frame included, in three steps: the work area it
 * belongs to, its size, and its position. The creator's wishes go before those of the page, and
 * the page's before the defaults. The size has to be known before the position, because alignment
 * places a finished rectangle by one of its anchor points.
 */
#include "platform/desktop/first_place.h"

#include "platform/desktop/window_host.h"
#include "platform/wing/wing.h"
#include "view/window/root_attributes.h"
#include "view/window_params.h"

namespace xwing {

namespace {

// Tries the monitor asked for by number, then the one that holds the wanted position, then the one
// nearest the parent, and last the primary one. A number out of range is passed over, and so is a
// position with only one coordinate.
gool::rect find_work_area(const html::window_params& wanted, const wing::window* above) {
    const auto monitors = wing::get_monitors();
    if (wanted.monitor && *wanted.monitor >= 0 && *wanted.monitor < int(monitors.size()))
        return monitors[size_t(*wanted.monitor)]->work_area;
    for (const tool::handle<wing::monitor>& m : monitors) {
        if (wanted.x && wanted.y && m->rectangle.contains({*wanted.x, *wanted.y})) return m->work_area;
    }
    return (above ? above->nearest_monitor() : wing::get_primary_monitor()).work_area;
}

}  // namespace

gool::rect find_first_place(html::view& v, const html::window_params& wanted, const html::root_attributes& page,
                            gool::insets frame) {
    window_host* parent = wanted.parent ? window_host::of(*wanted.parent) : nullptr;
    const wing::window* above = parent ? parent->window() : nullptr;
    const gool::rect area = find_work_area(wanted, above);

    const gool::size of_page = page.size_in(v, area.size());
    const gool::insets around = wanted.is_client_area ? gool::insets() : frame;
    // This is the size without the frame, which is added below. With 8 pixels of frame on either
    // side, a wanted width of 800 becomes 784 and then 800 again; meant as client area it stays
    // 800 and ends as 816.
    gool::size size{wanted.width ? *wanted.width - around.horizontal() : of_page.width,
                    wanted.height ? *wanted.height - around.vertical() : of_page.height};
    const gool::rect window = gool::rect::at({}, size).inflated(frame);

    constexpr int middle = 5;
    // Zero counts as not given. The sign chooses what to align to and the absolute value is the
    // anchor, with 5 for the middle.
    const int alignment = wanted.alignment ? wanted.alignment : page.alignment.value_or(0);
    const auto point = gool::anchor(alignment ? std::abs(alignment) : middle);
    if (wanted.x && wanted.y) {
        const gool::point at{*wanted.x, *wanted.y};
        // With a positive alignment from the creator, the position is where that anchor of the
        // window goes. Otherwise it is the top left corner, of the client area if that was asked
        // for, hence the step back by the frame. Neither result is pushed into the work area.
        if (wanted.alignment > 0) return window.origin_for_anchor(point, at);
        return gool::rect::at(wanted.is_client_area ? at - gool::point{frame.left, frame.top} : at, window.size());
    }
    // A negative alignment refers to the parent window, so -5 centres over it. Without a parent
    // window it falls back to the work area.
    const gool::rect around_it = alignment < 0 && above ? above->rectangle() : area;
    return window.origin_for_anchor(point, around_it.point_of(point)).move_inside(area);
}

}  // namespace xwing

// What a view tells the scripts that listen to its window.
#include "layout/paint/box_shape.h"
#include "platform/application.h"
#include "script/context_parts.h"
#include "script/dom/element_stay.h"
#include "script/events/event_delivery.h"
#include "script/foreign_page.h"
#include "script/script_runtime.h"
#include "script/script_view.h"
#include "script/value_conversion.h"
#include "script/window/window_members.h"
#include "view/events/delivery.h"
#include "view/events/event_way.h"
#include "view/input/frame_areas.h"

namespace qjs {

// The sinking pass comes first and settles on the event itself whether scripts care for it; later
// passes rely on skips_scripts. Without a script runtime each event is marked to skip them. True
// means that a listener of the window dealt with it.
bool xview::offer_to_window(html::event& what) {
    if (what.is_sinking()) {
        const runtime* scripts = runtime::existing();
        script_groups = scripts && scripts->interest.covers_frames() ? ~0u : ~html::scripts_know_frames;
        what.skips_scripts |= !scripts || !scripts->interest.covers(what);
    }
    if (what.skips_scripts || what.ends_in_frame || runtime::is_ending()) return false;
    if (!hears_events() || !root() || html::is_input_to_others(what)) return false;
    context* scripts = context::of(*root());
    return scripts && !scripts->is_closed() && deliver_to_window(*scripts, *this, what);
}

// What its scripts have set up in the window goes with a page. The next one gets a Window of its own class.
void xview::page_closes(html::document& page) {
    // Listeners go by the context they were made in, so those set up by other pages stay. The
    // object is dropped only with the root page; a page inside a frame leaves it alone.
    end_stays_in(page);
    if (const tool::handle<context> scripts = context::existing(page)) window_listeners_.remove_made_in(*scripts);
    if (&page == root()) window_object.clear();
}

void xview::announce(tool::wchars name, int reason, bool at_once) {
    // Comes before the test for listeners, since an outline taken from an element must follow the
    // new size even when nobody listens.
    if (name == u"size" && shape_source_.get()) set_shape_source(shape_source_.get());
    if (!hears_events()) return;
    const html::subscription type(name);
    html::event_behavior e(nullptr, nullptr, type.code, reason);
    e.custom_name = type.name;
    if (at_once)
        send_event(e);
    else
        post_event(e, true);
}

// The outline is taken in a posted call and not here. Null is passed on too.
void xview::set_shape_source(html::element* e) {
    shape_source_ = e;
    post_function(tool::delegate(this, &xview::follow_shape_source), true);
}

void xview::follow_shape_source() {
    // Brings the layout up to date first, or the box read below could be an old one.
    flush_updates();
    const tool::handle<html::element> e = shape_source_.lock();
    wing::window* w = native_window(*this);
    if (!w) return;
    tool::handle<gool::path> outline = application().create_path();
    // An element that is gone, has moved to another view or has no box leaves the outline empty,
    // and the empty path is set. One with a box but no shape of its own gets its plain rectangle.
    if (e && e->view() == this && e->has_box()) {
        const gool::rect box = e->get_border_box(*this, html::origin::view);
        outline = html::box_shape(*this, *e, box);
        if (!outline) outline = html::rounded_path(box.to_rectf(), {});
    }
    w->set_shape(*outline);
}

// Also shown to each new page.
void xview::show_window_state() {
    html::view::show_window_state();
    // Stores the present state and compares it with the one told last, so showing the same state
    // again to a new page announces nothing.
    if (std::exchange(told_state_, get_window_state()) != get_window_state()) announce(u"statechange", 0, false);
}

// Empty without a root page, without a result, or when the page has no script context; none is
// created just for this.
tool::value xview::close_value() {
    context* scripts = root() && close_result.is_defined() ? context::existing(*root()) : nullptr;
    return scripts ? js_to_value(*scripts, as_known_to(*scripts, close_result).get()) : tool::value();
}

}  // namespace qjs

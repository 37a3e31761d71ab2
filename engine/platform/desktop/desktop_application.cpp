/*
 * Runs the event loop of threads that have windows, and answers what views ask about their native
 * window. Each thread has its own list of windows, loop depth and exit state, reached through
 * here(), so windows of different threads don't mix. Hosts enter and leave the list when they open
 * and close; the loop goes through the list, lets each window do its step and then sleeps until
 * the earliest thing due. Loops may be nested, and quitting reaches from an inner one to those
 * around it.
 */
#include "platform/desktop/desktop_application.h"

#include "foundation/thread_state.h"
#include "platform/accessibility/atk_bridge.h"
#include "platform/desktop/appearance.h"
#include "platform/desktop/settings_portal.h"
#include "platform/desktop/window_host.h"
#include "platform/desktop/windowed_element.h"
#include "platform/engine_options.h"
#include "platform/wing/wing.h"
#include "view/page_rights.h"

#include <climits>

namespace xwing {

// The static makes sure that one thread creates it while others wait. The extra reference is never
// given back, so no handle that is dropped can destroy it.
application& application::instance() {
    static application* const one = [] {
        html::application::instance();  // that of the process comes first
        auto* made = new application;
        made->add_ref();
        return made;
    }();
    return *one;
}

application::application() {
    platform::read_environment();
    register_windowed_element();
}
application::~application() = default;

thread_windows::thread_windows() = default;
thread_windows::~thread_windows() = default;

thread_windows& application::here() { return tool::state_of_thread<thread_windows>(); }

// The first window of a thread also starts the watchers for desktop settings and screen readers,
// on X11 alone. Later windows share them, hence the early return.
void application::window_opened(window_host& w) {
    thread_windows& all = here();
    all.open.push_back(&w);
    // Inside run() a pending quit must survive a window that opens late, so the flag is cleared
    // only outside of it.
    if (!all.depth) all.quits = false;  // hosts with a loop of their own open one main window after the other
    if (all.open.size() > 1 || wing::platform() != wing::platform_id::x11) return;
    const auto tell_windows = [this] {
        for (const tool::handle<window_host>& open : open_windows()) open->settings_changed();
    };
    all.settings = std::make_unique<settings_portal>(tell_windows);
    all.readers = std::make_unique<atk::reader_watch>(tell_windows);
}

void application::window_closed(window_host& w) {
    thread_windows& all = here();
    std::erase(all.open, &w);
    // The watchers go with the last window; the next one to open makes new ones.
    if (all.open.empty()) all.settings = nullptr, all.readers = nullptr;
}

// A copy made of handles: callers can go through it while windows open or close, and no host in it
// dies under them.
std::vector<tool::handle<window_host>> application::open_windows() const {
    const std::vector<window_host*>& open = here().open;
    return {open.begin(), open.end()};
}

bool application::is_needed() const { return !here().quits && !here().open.empty(); }

namespace {

// May be null, and the queries below provide for that with an empty size, the primary monitor or
// no answer.
wing::window* window_of(const html::view& v) {
    return wing::window_from_native(wing::native_id(v.get_native_handle()));
}

}  // namespace

void application::run_once(int64_t deadline) {
    const html::put_off_by nobody(static_cast<html::document*>(nullptr));  // a script may wait for a dialog
    // Each view does its step; what it puts off tells how long the thread may sleep.
    for (const tool::handle<window_host>& w : open_windows()) {
        // A negative answer means that the window has nothing due. Otherwise the deadline can only
        // move closer: 16 makes it 16 ms from now at the latest.
        if (const int due = w->update(); due >= 0) deadline = std::min(deadline, tool::async::clock_ms() + due);
    }
    if (here().quits) deadline = 0;  // one of them has ended the loop
    // Looks at the list afresh, since the updates above may have closed the last window.
    if (!here().open.empty()) return wing::pump(deadline);
    // Programs without windows need no display.
    const tool::handle<tool::async::dispatch> loop = tool::async::dispatch::current();
    // run() passes INT64_MAX, which wouldn't fit the int below, and a deadline in the past would
    // give a negative wait. The clamp takes care of both.
    const int64_t left = std::clamp<int64_t>(deadline - tool::async::clock_ms(), 0, INT32_MAX);
    loop->wait(int(left));
    loop->pump();
}

// The round is the last part of the `for`, so the conditions are checked before the first one as
// well. Before any window has shown, an empty list ends the loop only if has_more is missing or
// says no; afterwards it ends it at once.
int application::run(const std::function<bool()>& has_more) {
    thread_windows& all = here();
    all.quits = false;
    all.code = 0;
    ++all.depth;
    for (bool has_shown = false; !all.quits; run_once(INT64_MAX)) {
        has_shown |= !all.open.empty();
        if (all.open.empty() && (has_shown || !has_more || !has_more())) break;
    }
    // Only the outermost loop clears the flag. An inner loop that was quit leaves it set, and so
    // the loop around it ends too.
    if (!--all.depth) all.quits = false;
    return all.code;
}

// A thread with neither loop nor windows hands the call to the thread of the application's
// dispatch. The check for that thread keeps the call from being posted again and again. The wake
// at the end lets a sleeping loop notice the flag.
void application::quit(int code) {
    thread_windows& all = here();
    if (!all.depth && all.open.empty() && !dispatch().is_own_thread())
        return void(dispatch().post([this, code] { quit(code); }));
    all.code = code;
    all.quits = true;
    wing::wake();
}

gool::size application::client_size(const html::view& v) const {
    const wing::window* w = window_of(v);
    return w ? w->size() : gool::size();
}
gool::size application::frame_size(const html::view& v) const {
    const wing::window* w = window_of(v);
    return w ? w->rectangle().size() : gool::size();
}
gool::rect application::monitor_work_area(const html::view& v) const {
    const wing::window* w = window_of(v);
    return (w ? w->nearest_monitor() : wing::get_primary_monitor()).work_area;
}
std::optional<gool::point> application::cursor_position(const html::view& v) const {
    const wing::window* w = window_of(v);
    if (!w || !w->is_hovered()) return std::nullopt;  // a menu may have it
    return gool::point{int(w->cursor_position().x), int(w->cursor_position().y)};
}
gool::point application::position_on_screen(const html::view& v) const {
    const wing::window* w = window_of(v);
    return w ? w->position() : gool::point();
}
// Without windows on this thread the state of the keyboard is unknown, which is not the same as
// "not pressed".
std::optional<bool> application::is_key_down(int key) const {
    if (here().open.empty()) return std::nullopt;
    return wing::is_key_down(key);
}
// A resolution forced by the options wins over the monitor. Otherwise 96 is multiplied by the
// monitor's scale and cut to an integer: 1.25 gives 120.
gool::size application::pixels_per_inch(const html::view& v) const {
    if (const int forced = platform::options().window_resolution) return {forced, forced};
    const wing::window* w = window_of(v);
    const gool::sizef scale = (w ? w->nearest_monitor() : wing::get_primary_monitor()).content_scale;
    return {int(96 * scale.width), int(96 * scale.height)};
}

bool application::request_animation_frame(html::view& v) {
    window_host* w = window_host::of(v);
    return w && w->request_frame();
}

void application::add_media_vars(const html::view& v, tool::dictionary<tool::ustring, tool::value>& vars) const {
    if (const window_host* w = window_host::of(v)) add_window_media_vars(v, w->back_end(), vars);
}

}  // namespace xwing

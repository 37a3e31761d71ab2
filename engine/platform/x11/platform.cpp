/*
 * Joins one X11 connection to wing's windows, input, cursors, clipboard and monitors. next_due_ms
 * tells how long the thread may sleep, and pump then takes events from the queue. handle sends
 * each to the input code, to the window it names or to other listeners, and afterwards pump checks
 * the answers that are still awaited. Changes to the desktop only set desktop_is_old_ while events
 * are handled, so that windows hear of them once, at the end of the round. Questions to the server
 * that can wait are put off to look_around, after a window was first exposed.
 */
#include "platform/x11/platform.h"

#include "foundation/dispatch.h"
#include "platform/wing/library_state.h"
#include "platform/x11/ibus.h"
#include "platform/x11/input_source.h"

#include <algorithm>

namespace x11 {

platform::platform(std::unique_ptr<connection> c)
    : server(std::move(c)),
      keyboard(*server),
      input_method(keyboard),
      pointer(server.get()),
      focus(*this),
      frame_drag(*this),
      drops(*this),
      drags(*this),
      monitors_(*server) {
    // Asked for before looking, so that a manager or compositor that comes in between isn't
    // missed. StructureNotifyMask tells of a new size of the screen, PropertyChangeMask of the
    // properties that handle_root_property knows.
    x().XSelectInput(server->display, server->root, StructureNotifyMask | PropertyChangeMask);
    look_for_compositor();
    look_for_manager();
}

platform::~platform() = default;

// ---- Windows

tool::handle<wing::window> platform::open_window(const wing::window_hints& hints, wing::window* owner) {
    return new window(*this, hints, owner);
}

tool::handle<wing::window> platform::adopt_window(wing::native_id host) {
    tool::handle<window> w = new window(*this, Window(host));
    // A window without an id means that the host couldn't be adopted. The handle lets go of the
    // object, and the caller gets null.
    if (w->id()) return w;
    wing::report_error(wing::error_code::platform_error, "X11: There is no window 0x%lx", (unsigned long)host);
    return nullptr;
}

// Null for the root window, for windows of other programs and for those already forgotten. Callers
// rely on this to tell our own events from others.
window* platform::find_window(Window id) const {
    for (window* w : windows) {
        if (w->id() == id) return w;
    }
    return nullptr;
}

void platform::forget_window(window& w) {
    drops.remove(w);
    std::erase(windows, &w);
    if (w.kind() == wing::window_kind::popup) return watch_presses();  // no window manager has anything to take away
    // With a compositor, windows keep their contents when something above them goes, so no
    // exposure would come to wait for.
    const wing::window* below = has_compositor ? nullptr : w.owner();
    if (!below || below->state() == wing::window_state::hidden || below->state() == wing::window_state::minimized)
        return;
    // The serial that the next request will get. An exposure with this serial or a later one was
    // sent after the server had reached that request, which is how hand_over_uncovered tells it
    // from an older one.
    if (below->rectangle().overlaps(w.rectangle())) uncovers_since_ = NextRequest(server->display);
}

// A press on the desktop or on a panel may move no focus, and goes to them alone.
void platform::watch_presses() {
    const bool has_popup =
        std::any_of(windows.begin(), windows.end(), [](window* w) { return w->kind() == wing::window_kind::popup; });
    // The server is asked only when the first popup comes or the last one goes, not for each
    // window. use_xinput repeats the request if XInput is found while a popup is already open.
    if (std::exchange(watches_presses_, has_popup) != has_popup) select_presses(*server, has_popup);
}

void platform::on_raw_press() {
    pointer.flush();
    // A press on one of our windows arrives there as a normal button event. Only a press elsewhere
    // has to be told to the popups.
    if (std::any_of(windows.begin(), windows.end(), [](window* w) { return w->is_hovered(); })) return;
    for (window* w : std::vector(windows)) {
        // The handler may well close this popup; the handle keeps it alive until the call is over.
        const tool::handle<window> keep(w);
        if (w->kind() == wing::window_kind::popup) wing::handle_native_event(*w, wing::native::pressed_elsewhere{});
    }
}

// ---- Cursors

tool::handle<wing::cursor> platform::create_cursor(const wing::picture& p, gool::point hot_spot) {
    XcursorImage* image = x().XcursorImageCreate(p.size.width, p.size.height);
    if (!image) return nullptr;
    image->xhot = XcursorDim(hot_spot.x);
    image->yhot = XcursorDim(hot_spot.y);
    for (int i = 0; i < p.size.width * p.size.height; ++i) {
        const uint8_t* from = p.pixels.data() + i * 4;
        // Xcursor wants colours multiplied by their alpha, packed as alpha, red, green, blue,
        // while the picture has four bytes each in the order red, green, blue, alpha. Adding 127
        // rounds the division: red 200 at alpha 128 gives (25600 + 127) / 255 = 100.
        auto premultiplied = [from](int channel) { return uint32_t(from[channel] * from[3] + 127) / 255; };
        image->pixels[i] = uint32_t(from[3]) << 24 | premultiplied(0) << 16 | premultiplied(1) << 8 | premultiplied(2);
    }
    const Cursor id = x().XcursorImageLoadCursor(server->display, image);
    x().XcursorImageDestroy(image);
    return new cursor(id);
}

tool::handle<wing::cursor> platform::create_standard_cursor(wing::cursor_shape shape) {
    // As cursor themes call them, and as old ones do.
    static constexpr const char* names[][2] = {{"default", "left_ptr"},
                                               {"text", "xterm"},
                                               {"crosshair", "cross"},
                                               {"pointer", "hand2"},
                                               {"ew-resize", "sb_h_double_arrow"},
                                               {"ns-resize", "sb_v_double_arrow"},
                                               {"nwse-resize", "bd_double_arrow"},
                                               {"nesw-resize", "fd_double_arrow"},
                                               {"all-scroll", "fleur"},
                                               {"not-allowed", "crossed_circle"},
                                               {"pointer", "hand2"},
                                               {"wait", "watch"},
                                               {"help", "question_arrow"}};
    // The shape is the index into the table, so its rows must stay in the order of
    // wing::cursor_shape. A shape beyond the last row is reported and gives null.
    if (size_t(shape) >= std::size(names)) {
        wing::report_error(wing::error_code::cursor_unavailable);
        return nullptr;
    }
    Cursor id = none;
    // The second name is tried only if the theme lacks the first. If both are missing, the cursor
    // is still made, with the id none, and no error is reported.
    for (const char* name : names[size_t(shape)]) {
        if (!id) id = x().XcursorLibraryLoadCursor(server->display, name);
    }
    return new cursor(id);
}

Cursor platform::blank_cursor() {
    if (!blank_) {
        // A single pixel with alpha 0. It is made when first needed and kept for later calls.
        const wing::picture nothing{{1, 1}, {0, 0, 0, 0}};
        blank_ = create_cursor(nothing, {});
    }
    return static_cast<cursor&>(*blank_).id;
}

// ---- Copied and dragged data

selections& platform::selections() {
    // Made at the first use of the clipboard or of marked text, so a program that uses neither
    // never sets it up.
    if (!selections_) selections_.emplace(*server);
    return *selections_;
}

bool platform::put_on_clipboard(tool::handle<wing::exchange_data> data) {
    return selections().put_on_clipboard(std::move(data));
}
tool::handle<wing::exchange_data> platform::get_clipboard() { return selections().get_clipboard(); }
// Marked text is X's primary selection, apart from the clipboard: taking one leaves the other
// alone.
bool platform::put_marked(tool::handle<wing::exchange_data> data) {
    return selections().owner.take(XA_PRIMARY, std::move(data));
}
tool::handle<wing::exchange_data> platform::get_marked() { return selections().get_marked(); }

void platform::accept_drops(wing::window& w) { drops.add(static_cast<window&>(w)); }
void platform::start_drag(wing::window& w, tool::handle<wing::drag> drag) {
    drags.begin(static_cast<window&>(w), std::move(drag));
}

// ---- The desktop

tool::array<tool::handle<wing::monitor>> platform::find_monitors() { return monitors_.read(); }

void platform::look_for_manager() {
    const auto& a = server->atoms;
    auto check = server->get_property(server->root, a.NET_SUPPORTING_WM_CHECK, XA_WINDOW);
    // A dead one leaves its mark behind: only a living window names itself.
    has_manager = !check.empty() && server->get_property(check[0], a.NET_SUPPORTING_WM_CHECK, XA_WINDOW) == check;
    // Read anew even if the manager is the same, because handle_root_property also comes here when
    // only the supported list has changed. Without a manager the list is empty, and
    // manager_supports denies everything.
    supported_ =
        has_manager ? server->get_property(server->root, a.NET_SUPPORTED, XA_ATOM) : std::vector<unsigned long>();
    // exchange stores the new manager and returns the old one. Windows need to meet it only if the
    // two differ; a manager that has gone counts as a change to none.
    if (std::exchange(manager_, has_manager ? check[0] : none) == (has_manager ? check[0] : none)) return;
    had_manager_ = had_manager_ || has_manager;
    if (!windows.empty()) desktop_is_old_ = true;
    for (window* w : windows) w->meet_manager();
}

void platform::look_for_compositor() {
    // By convention, the compositor of screen 0 owns this selection for as long as it runs, so an
    // owner is proof of one.
    const bool is_there = server->selection_owner(server->atoms.NET_WM_CM_S0) != none;
    if (std::exchange(has_compositor, is_there) != is_there && !windows.empty()) desktop_is_old_ = true;
}

void platform::follow_focus() {
    wing::window* focused = wing::library_state::instance().focused.get();
    if (focused == input_method.focused()) return;
    input_method.follow_focus(focused);
    // True when one of our windows gets the focus, false when none has it. look_around uses it up
    // in the next round, and next_due_ms returns 0 meanwhile so that this round comes at once.
    is_new_to_user_ = focused;
}

// In place of the core protocol.
void platform::use_xinput() {
    server->find_xinput();
    // Without XInput, input goes on by the core protocol, which handle translates through
    // core_input.
    if (!server->xinput_opcode) return;
    select_device_changes(*server);
    if (watches_presses_) select_presses(*server, true);
    for (const window* w : windows) {
        select_input(*server, w->id());
        // The pointer is already inside this window, so no entering event will come to prompt the
        // reading of its devices.
        if (w->is_hovered()) pointer.read_devices();
    }
}

// What the desktop offers beyond windows is looked for when the user first comes to one of ours, and has seen it: over
// a slow line, each question takes its time.
void platform::look_around() {
    if (!is_seen_) return;
    if (!server->knows_xinput) use_xinput();
    // Done once for the life of the platform. The compositor's selection is watched before it is
    // looked for again, so that no change falls between the two.
    if (!std::exchange(watches_desktop_, true)) {
        if (server->randr_events)
            x().XRRSelectInput(server->display, server->root, RRScreenChangeNotifyMask | RROutputChangeNotifyMask);
        server->watch_selection(server->root, server->atoms.NET_WM_CM_S0);
        look_for_compositor();  // it may have come or gone meanwhile
    }
    // What follows runs once each time that the focus has come to another of our windows, though
    // most of it takes effect only the first time.
    if (!std::exchange(is_new_to_user_, false)) return;
    monitors_.read_modes();
    // The session has to exist before look_for_composer, which returns at once without it.
    if (!session_) {
        session_.emplace();
        keyboard.join_repeats();
    }
    look_for_composer();
    // The keyboard's own compositions are needed only where no input method composes.
    if (!input_method.has_composer()) keyboard.read_compositions();
}

// It may start after the program, and again: whoever goes to a field, or types there, gets the one of that time.
void platform::look_for_composer() {
    constexpr int between_looks_ms = 1000;
    const int64_t now = tool::async::clock_ms();
    // Each key press may come here, so a failed search isn't repeated within a second: after a
    // look at 5000 ms, the next is at 6000 at the earliest.
    if (!session_ || input_method.has_composer() || now < next_look_for_composer_) return;
    next_look_for_composer_ = now + between_looks_ms;
    input_method.set_composer(connect_ibus(input_method, input_method.has_silent_composer()));
}

bool platform::manager_supports(Atom what) const {
    return std::find(supported_.begin(), supported_.end(), what) != supported_.end();
}

void platform::desktop_changed() {
    const bool is_other_desktop = std::exchange(is_other_desktop_, false);
    // Taken before the monitors are refreshed, as there would be nothing to compare with
    // afterwards. If the scale has changed, windows hear of that first and of the settings second.
    const gool::sizef before = wing::get_primary_monitor().content_scale;
    wing::refresh_monitors();
    const gool::sizef scale = wing::get_primary_monitor().content_scale;
    for (window* w : std::vector(windows)) {
        tool::handle<window> keep(w);
        if (scale != before) wing::handle_native_event(*w, wing::native::scale_changed{scale.width, scale.height});
        wing::handle_native_event(*w, wing::native::settings_changed{is_other_desktop});
    }
}

void platform::handle_root_property(Atom name) {
    const auto& a = server->atoms;
    if (name == a.NET_SUPPORTING_WM_CHECK || name == a.NET_SUPPORTED) look_for_manager();
    // From now on the scale is read from the server, as the copy that Xlib holds dates from when
    // the connection was opened.
    if (name == a.RESOURCE_MANAGER) monitors_.resources_changed();
    // Only noted here. One change by the user can alter several properties, and pump answers them
    // together.
    if (name == a.RESOURCE_MANAGER || name == a.NET_WORKAREA || name == a.NET_CURRENT_DESKTOP) desktop_is_old_ = true;
    if (name == a.NET_CURRENT_DESKTOP) is_other_desktop_ = true;
}

// ---- Events

void platform::add_descriptors(std::vector<pollfd>& list) {
    if (server->is_lost) return;
    list.push_back({ConnectionNumber(server->display), POLLIN, 0});
}

int platform::next_due_ms() {
    // After a loss, windows still have to be told that they are destroyed, so pump must run at
    // once. With none left there is nothing to wait for, which -1 stands for.
    if (server->is_lost) return windows.empty() ? -1 : 0;
    // This sends our requests, too. Doing that later would also read events, and the thread would sleep over them.
    if (x().XEventsQueued(server->display, QueuedAfterFlush) ||
        (is_seen_ && (is_new_to_user_ || !server->knows_xinput)))
        return 0;
    int64_t soonest = 0;
    // A due time of 0 means that nothing is awaited and is passed over. Of 0, 500 and 300, the
    // soonest is 300.
    auto add = [&soonest](int64_t due) { soonest = due && (!soonest || due < soonest) ? due : soonest; };
    add(focus.answer_due());
    add(input_method.answer_due());
    add(pointer.held_due());
    add(drags.answer_due());
    for (const window* w : windows) add(w->answer_due());
    // Turned from a point in time into a wait: at 1000, a due time of 1250 gives 250, and one that
    // has passed gives 0, not a negative number, which would mean no limit.
    return soonest ? int(std::max<int64_t>(0, soonest - tool::async::clock_ms())) : -1;
}

void platform::pump() {
    server->begin_pump();
    // Windows that closed in an earlier round are no longer worth waiting for in
    // hand_over_uncovered.
    uncovers_since_ = 0;
    look_around();
    pointer.follow_devices();
    // What comes while these are handled waits for the next round, so that painting gets its turn. So does the rest of
    // them where each takes long: a key that is held sends more in that time, and there would be more in each round.
    // Whoever handles them may pump, too.
    constexpr int most_ms = 20;
    const int64_t end = tool::async::clock_ms() + most_ms;
    // The count is taken once, so events that arrive during the loop are left for later. The queue
    // is asked again before each event because a handler that pumps may have emptied it, and
    // XNextEvent would then block. QueuedAlready looks only at what Xlib has read and doesn't
    // touch the connection.
    for (int waiting = x().XEventsQueued(server->display, QueuedAfterFlush);
         waiting > 0 && !server->is_lost && !wing::is_closing_due() && tool::async::clock_ms() <= end &&
         x().XEventsQueued(server->display, QueuedAlready);
         --waiting) {
        XEvent e;
        x().XNextEvent(server->display, &e);
        handle(e);
        // A handler may have shut the library down, and this object with it. No member may be
        // touched after that.
        if (!wing::get_platform_table()) return;
    }
    pointer.flush();
    dbus::pump();
    // One reading of the clock for all checks below, so that they judge their due times alike.
    const int64_t now = tool::async::clock_ms();
    input_method.go_on();
    pointer.check_held(now);
    drags.check_answer(now);
    follow_focus();
    focus.check_answer(now);
    // The copy holds handles, so windows stay alive while handlers close them or others. Whether
    // each is still in the list is asked again before its turn.
    for (const tool::handle<window>& w : std::vector<tool::handle<window>>(windows.begin(), windows.end())) {
        if (std::ranges::find(windows, w.get()) == windows.end()) continue;  // another one has taken it along
        if (server->is_lost) {
            wing::handle_native_event(*w, wing::native::destroyed{});
            continue;
        }
        w->check_place();
        w->check_answer(now);
    }
    // Reset before the call, so that a change noted during it isn't lost but answered in the next
    // round.
    if (std::exchange(desktop_is_old_, false)) desktop_changed();
    server->end_pump();
}

// The window manager has a frame to take away, too. The first exposure after the request tells that it has done so.
void platform::hand_over_uncovered() {
    constexpr int most_ms = 500;  // on a machine that is busy
    const int64_t end = tool::async::clock_ms() + most_ms;
    const auto tells_of_it = [](Display*, XEvent* e, XPointer) -> int {
        return e->type == Expose || e->type == VisibilityNotify;
    };
    if (server->is_lost) return;
    x().XSync(server->display, false);  // has popups taken away
    // 0 if no window was uncovered since the round began. The loop then only handles the exposures
    // that are already there and returns without waiting.
    const unsigned long since = std::exchange(uncovers_since_, 0);
    for (bool is_waiting = since; !server->is_lost;) {
        XEvent e;
        // Takes exposures and visibility changes out of the queue and leaves all other events
        // there in their order, for pump. It doesn't block.
        if (x().XCheckIfEvent(server->display, &e, tells_of_it, nullptr)) {
            // If the noted serial is 120, an exposure with 118 is older than the request and the
            // wait goes on, while one with 121 ends it. Exposures still in the queue are handled
            // before the return.
            if (e.type == Expose && e.xany.serial >= since) is_waiting = false;
            handle(e);
            continue;
        }
        const int64_t left = end - tool::async::clock_ms();
        // The end is fixed beforehand, so other news on the connection may wake the poll often
        // without making the whole wait longer.
        if (!is_waiting || left <= 0) return;
        pollfd news{ConnectionNumber(server->display), POLLIN, 0};
        ::poll(&news, 1, int(left));
    }
}

void platform::handle(XEvent& e) {
    if (e.type == GenericEvent && server->xinput_opcode && e.xcookie.extension == server->xinput_opcode) {
        // The data of the event lives only until XFreeEventData, so nothing that handle_input
        // calls may keep a pointer into it.
        if (x().XGetEventData(server->display, &e.xcookie)) handle_input(e.xcookie);
        x().XFreeEventData(server->display, &e.xcookie);
        return;
    }
    // A button that has gone down before XInput was there also goes up by the core protocol.
    if (core_input input(*server, e); input.is_input()) return handle_input(input.cookie());
    if (e.type == server->xkb_events) return keyboard.on_layout_event(reinterpret_cast<XkbEvent&>(e));
    // Xlib's own key tables are refreshed by hand only where there is no XKB; otherwise the
    // keyboard hears of changes through the branch above.
    if (e.type == MappingNotify && !server->xkb_events) return void(x().XRefreshKeyboardMapping(&e.xmapping));
    // Extensions number their events from a base that the server assigns. Where RandR is missing
    // the base is 0, and the sums are 0 and 1, which match nothing, since X events begin at 2.
    if (e.type == server->randr_events + RRScreenChangeNotify || e.type == server->randr_events + RRNotify) {
        desktop_is_old_ = true;
        return;
    }
    if (e.type == server->fixes_events + XFixesSelectionNotify &&
        reinterpret_cast<XFixesSelectionNotifyEvent&>(e).selection == server->atoms.NET_WM_CM_S0) {
        // The event names the new owner, so the server needn't be asked again as in
        // look_for_compositor.
        has_compositor = reinterpret_cast<XFixesSelectionNotifyEvent&>(e).owner != none;
        desktop_is_old_ = true;
        return;
    }
    // There is no return here: events of the root window also go to the listeners, and a change of
    // its size to our windows, below.
    if (e.xany.window == server->root) {
        if (e.type == ConfigureNotify) desktop_is_old_ = true;
        if (e.type == PropertyNotify) handle_root_property(e.xproperty.atom);
    }
    tool::handle<window> w = find_window(e.xany.window);
    // Listeners get events of windows that aren't ours, and also those of ours for which the other
    // handle returns false.
    if (!w || !handle(*w, e)) server->offer_to_listeners(e);
    // A window that isn't ours may be one that ours lie in, such as the manager's frame. Each of
    // our windows is told, and decides for itself whether it is concerned.
    if (w || e.type != ConfigureNotify) return;
    for (window* inner : std::vector(windows)) inner->on_outer_configure(e.xconfigure);
}

// False for events that this layer doesn't know.
bool platform::handle(window& w, XEvent& e) {
    const auto& a = server->atoms;
    switch (e.type) {
        case ConfigureNotify: w.on_configure(e.xconfigure); return true;
        case ReparentNotify: w.on_reparent(e.xreparent.parent); return true;
        case MapNotify:
        case UnmapNotify: w.on_mapping(e.type == MapNotify); return true;
        case DestroyNotify:
            // The window learns that its X window has gone before the program does, so that
            // handlers already find it in that state.
            w.on_destroyed();
            wing::handle_native_event(w, wing::native::destroyed{});
            return true;
        case VisibilityNotify: w.on_visibility(e.xvisibility); return true;
        case Expose: {
            is_seen_ = true;  // once it is painted, after this pump
            const XExposeEvent& area = e.xexpose;
            wing::handle_native_event(
                w, wing::native::exposed{gool::rect::at({area.x, area.y}, {area.width, area.height})});
            return true;
        }
        // False although the window has seen it, so that those who listen for property changes get
        // it as well.
        case PropertyNotify: w.on_property(e.xproperty.atom); return false;
        case ClientMessage:
            if (e.xclient.message_type != a.WM_PROTOCOLS) return false;
            if (Atom(e.xclient.data.l[0]) == a.WM_DELETE_WINDOW) {
                input_method.catch_up();
                wing::handle_native_event(w, wing::native::close_requested{.is_by_user = true});
            }
            if (Atom(e.xclient.data.l[0]) == a.NET_WM_PING) {
                // The manager asks whether the program still responds. The answer is the same
                // message, sent back to the root window and naming it. As it is sent from here, a
                // program that has stopped pumping doesn't answer.
                e.xclient.window = server->root;
                x().XSendEvent(server->display, server->root, false, SubstructureNotifyMask | SubstructureRedirectMask,
                               &e);
            }
            return true;
        default: return false;
    }
}

void platform::handle_input(XGenericEventCookie& cookie) {
    switch (cookie.evtype) {
        case XI_HierarchyChanged: return pointer.read_devices();
        case XI_RawButtonPress: return on_raw_press();
        case XI_RawMotion:
            // Raw motion belongs to no window, so it goes to the one with the focus, and is
            // dropped if there is none.
            if (tool::handle<wing::window> w = wing::library_state::instance().focused.lock())
                pointer.on_raw_motion(*w, *static_cast<XIRawEvent*>(cookie.data));
            return;
        default: break;
    }
    // All others begin alike, up to their window.
    auto& e = *static_cast<XIDeviceEvent*>(cookie.data);
    tool::handle<wing::window> target = find_window(e.event);
    // Typed before the server heard that its window has closed: it is for the next one.
    const bool is_key = cookie.evtype == XI_KeyPress || cookie.evtype == XI_KeyRelease;
    // Only keys are passed on like this. Pointer events of a closed window have no meaning for
    // another one and end at the check below.
    if (!target && is_key) target = wing::library_state::instance().focused.lock();
    const tool::handle<window> w = static_cast<window*>(target.get());
    if (!w) return;
    // The latest time the server gave with input. Some events carry 0, which isn't a time and
    // mustn't overwrite it.
    if (e.time) server->last_time = e.time;
    switch (cookie.evtype) {
        case XI_KeyPress:
        case XI_KeyRelease:
            // A drag in progress gets keys first, and one that it uses goes no further.
            if (drags.on_key(e)) return;
            pointer.flush();
            // A key that the watcher claims reaches neither the input method nor the window. For
            // others, a composer is looked for before the key is offered, so that one which has
            // just started isn't passed over.
            if (const key_stroke k{e.detail, unsigned(e.mods.effective), unsigned(e.group.effective),
                                   cookie.evtype == XI_KeyPress};
                !keyboard.is_for_watcher(k, e.time)) {
                look_for_composer();
                input_method.offer(*w, k);
            }
            return;
        case XI_Motion:
            drags.on_motion(e);
            // While data is dragged, the frame isn't asked, so a window can't be moved or resized
            // by the same motion. Otherwise the pointer gets only what the frame leaves.
            if (drags.is_active() || !frame_drag.on_motion(*w, e)) pointer.on_motion(*w, e);
            return;
        case XI_ButtonPress:
        case XI_ButtonRelease:
            if (cookie.evtype == XI_ButtonPress) input_method.catch_up();
            if (cookie.evtype == XI_ButtonPress && w->host()) w->focus();  // nobody else gives it the keyboard
            drags.on_button(e);
            // Presses and releases take the same way: the drag sees each, then the frame may use
            // it up, and only the rest reaches the pointer.
            if (!frame_drag.on_button(*w, e)) pointer.on_button(*w, e);
            return;
        case XI_Enter:
        // Crossings, focus changes and pinches have layouts of their own beyond the common
        // beginning, so the data is cast anew for them. Touches share the layout of e.
        case XI_Leave: return pointer.on_crossing(*w, *static_cast<XIEnterEvent*>(cookie.data));
        case XI_FocusIn:
        case XI_FocusOut: pointer.flush(); return focus.on_event(*w, *static_cast<XIFocusInEvent*>(cookie.data));
        case XI_TouchBegin:
        case XI_TouchUpdate:
        case XI_TouchEnd: return pointer.on_touch(*w, e);
        case XI_GesturePinchBegin:
        case XI_GesturePinchUpdate:
        case XI_GesturePinchEnd: return pointer.on_pinch(*w, *static_cast<XIGesturePinchEvent*>(cookie.data));
        default: return;
    }
}

}  // namespace x11

std::unique_ptr<wing::platform_table> wing::create_x11_platform() {
    auto server = x11::connection::open();
    // The platform takes over the connection. Null means that no X server could be reached, and it
    // is up to the caller what comes next.
    return server ? std::make_unique<x11::platform>(std::move(server)) : nullptr;
}

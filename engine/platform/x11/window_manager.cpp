// What windows and the window manager say to each other. Without one, the windows see to everything themselves.
#include "foundation/dispatch.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "platform/x11/platform.h"

#include <unistd.h>

#include <cerrno>

namespace x11 {
namespace {

constexpr int answer_time = 500;  // ms that the desktop gets for what it is asked

}  // namespace

bool window::is_managed() const { return platform_.has_manager && !host_ && kind() != wing::window_kind::popup; }

void window::introduce() {
    const auto& a = connection_.atoms;
    apply_title();
    XClassHint program{program_invocation_short_name, program_invocation_short_name};
    x().XSetClassHint(server(), id_, &program);
    connection_.set_property(id_, a.WM_PROTOCOLS, XA_ATOM, {a.WM_DELETE_WINDOW, a.NET_WM_PING});
    connection_.set_property(id_, a.NET_WM_PID, XA_CARDINAL, {(unsigned long)getpid()});
    const tool::string machine = tool::utf8::from_wchars(tool::get_computer_name(false));  // where that process runs
    x().XChangeProperty(server(), id_, XA_WM_CLIENT_MACHINE, XA_STRING, 8, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(machine.c_str()), machine.length());
    Atom type = a.NET_WM_WINDOW_TYPE_NORMAL;
    if (kind() == wing::window_kind::popup) type = a.NET_WM_WINDOW_TYPE_POPUP_MENU;
    if (kind() == wing::window_kind::dialog) type = a.NET_WM_WINDOW_TYPE_DIALOG;
    if (kind() == wing::window_kind::tool) type = a.NET_WM_WINDOW_TYPE_UTILITY;
    connection_.set_property(id_, a.NET_WM_WINDOW_TYPE, XA_ATOM, {type});
    if (owner()) connection_.set_property(id_, XA_WM_TRANSIENT_FOR, XA_WINDOW, {owner()->drawable()});
    XWMHints hints{.flags = InputHint, .input = !attributes_.no_activate};
    x().XSetWMHints(server(), id_, &hints);
    set_size_hints(client_, attributes_.resizable);
    set_decorations(attributes_);
}

// Places are those of the client area, whatever frame lies around it.
void window::set_size_hints(const gool::rect& client, bool resizable) {
    XSizeHints hints{};
    hints.flags = PWinGravity | PMinSize;
    hints.win_gravity = StaticGravity;
    if (place_.is_chosen) hints.flags |= USPosition | PPosition;
    hints.x = client.left;
    hints.y = client.top;
    hints.min_width = std::max(smallest_.width, 1);
    hints.min_height = std::max(smallest_.height, 1);
    if (largest_.width >= 0 || largest_.height >= 0) {
        constexpr int any = 32767;
        hints.flags |= PMaxSize;
        hints.max_width = largest_.width >= 0 ? largest_.width : any;
        hints.max_height = largest_.height >= 0 ? largest_.height : any;
    }
    if (!resizable && !fills_) {
        hints.flags |= PMaxSize;
        hints.min_width = hints.max_width = client.width();
        hints.min_height = hints.max_height = client.height();
    }
    if (ratio_numerator_ > 0 && ratio_denominator_ > 0) {
        hints.flags |= PAspect;
        hints.min_aspect.x = hints.max_aspect.x = ratio_numerator_;
        hints.min_aspect.y = hints.max_aspect.y = ratio_denominator_;
    }
    x().XSetWMNormalHints(server(), id_, &hints);
}

void window::apply_size_limits() { set_size_hints(normal_client_, attributes_.resizable); }

// A frame, and what its buttons and edges may do.
void window::set_decorations(const wing::window_attributes& wanted) {
    enum : unsigned long { functions_count = 1, decorations_count = 2 };
    enum : unsigned long { resize = 2, move = 4, minimize = 8, maximize = 16, close = 32 };
    const unsigned long functions = move | (wanted.resizable || fills_ ? resize : 0) |
                                    (wanted.minimizable ? minimize : 0) |
                                    (wanted.maximizable || fills_ ? maximize : 0) | (wanted.closable ? close : 0);
    const Atom name = connection_.atoms.MOTIF_WM_HINTS;
    connection_.set_property(
        id_, name, name,
        {functions_count | decorations_count, functions, wanted.decorated && !wanted.custom_frame, 0, 0});
    knows_frame_ = false;
}

void window::apply_attributes(const wing::window_attributes& wanted) {
    set_size_hints(normal_client_, wanted.resizable);
    set_decorations(wanted);
    if (wanted.floating != attributes_.floating) switch_state(wanted.floating, connection_.atoms.NET_WM_STATE_ABOVE);
    if (wanted.mouse_passthrough != attributes_.mouse_passthrough) let_mouse_through(wanted.mouse_passthrough);
    XWMHints hints{.flags = InputHint, .input = !wanted.no_activate};
    x().XSetWMHints(server(), id_, &hints);
}

// Without an input shape, clicks go to what lies below. Only who needs it sets one: some window managers then forget to
// let it grow with the window.
void window::let_mouse_through(bool on) {
    const XserverRegion nothing = on ? x().XFixesCreateRegion(server(), nullptr, 0) : none;
    x().XFixesSetWindowShapeRegion(server(), id_, ShapeInput, 0, 0, nothing);
    if (nothing) x().XFixesDestroyRegion(server(), nothing);
}

// ---- State

void window::apply_state(const wing::native::state_changed& wanted) {
    if (!id_) return;
    const bool was_full_screen = std::exchange(is_full_screen_, bool(monitor_));
    Display* display = server();
    focus_waits_ = focus_waits_ && wanted.visible;
    if (!is_managed()) {
        const bool seen = wanted.visible && !wanted.minimized;
        if (seen != is_mapped_) (seen ? x().XMapWindow : x().XUnmapWindow)(display, id_);
        if (seen && is_full_screen_) x().XRaiseWindow(display, id_);
        is_mapped_ = seen;
        return;
    }
    answer_due_ = tool::async::clock_ms() + answer_time;
    if (!wanted.visible) {
        x().XWithdrawWindow(display, id_, DefaultScreen(display));
        place_.is_chosen = place_.is_chosen || visible_;  // it comes back where it was
        return;
    }
    let_fill(wanted.maximized || is_full_screen_);
    // It fills the monitor on which it lies.
    const bool is_elsewhere = is_full_screen_ && !monitor_->rectangle.contains(normal_client_.origin());
    if (!visible_) {
        set_initial_state(wanted);
        // Where it belongs, also when it is to fill the screen first: the window manager gives it back that place.
        ask_for_place(is_elsewhere ? monitor_->rectangle : normal_client_);
        ask_to_show();
        return;
    }
    fills_alone_ = !connection_.is_trusted() && (wanted.maximized || is_full_screen_);
    if (is_elsewhere && !was_full_screen) {
        XWindowChanges place{.x = monitor_->rectangle.left, .y = monitor_->rectangle.top};
        x().XConfigureWindow(display, id_, CWX | CWY, &place);
    }
    const auto& a = connection_.atoms;
    // First the last one that came. Some window managers bring back then what was below it, and don't tell of that
    // before.
    const bool leaves_full_screen = was_full_screen && !is_full_screen_;
    if (is_full_screen_ != was_full_screen) switch_state(is_full_screen_, a.NET_WM_STATE_FULLSCREEN);
    if (wanted.maximized != maximized_ || leaves_full_screen)
        switch_state(wanted.maximized, a.NET_WM_STATE_MAXIMIZED_VERT, a.NET_WM_STATE_MAXIMIZED_HORZ);
    if (wanted.minimized == minimized_) return;
    if (wanted.minimized)
        x().XIconifyWindow(display, id_, DefaultScreen(display));
    else
        x().XMapWindow(display, id_);
}

// A window manager that is just starting loses such requests: it is asked again until it has taken care of the window.
void window::ask_to_show() {
    x().XMapWindow(server(), id_);
    is_taken_ = false;
    answer_due_ = tool::async::clock_ms() + answer_time;
}

void window::let_fill(bool on) {
    if (std::exchange(fills_, on) == on || (attributes_.resizable && attributes_.maximizable)) return;
    set_size_hints(normal_client_, attributes_.resizable);
    set_decorations(attributes_);
}

// Before it is mapped, a window writes its state itself.
void window::set_initial_state(const wing::native::state_changed& wanted) {
    write_state(wanted);
    XWMHints hints{.flags = InputHint | StateHint,
                   .input = !attributes_.no_activate,
                   .initial_state = wanted.minimized ? IconicState : NormalState};
    x().XSetWMHints(server(), id_, &hints);
    const Atom user_time = connection_.atoms.NET_WM_USER_TIME;
    if (takes_focus_)
        x().XDeleteProperty(server(), id_, user_time);
    else
        connection_.set_property(id_, user_time, XA_CARDINAL, {0});  // a time that asks for no focus
}

void window::write_state(const wing::native::state_changed& wanted) {
    const auto& a = connection_.atoms;
    std::vector<unsigned long> states;
    if (wanted.maximized && platform_.manager_supports(a.NET_WM_STATE_MAXIMIZED_VERT))
        states = {a.NET_WM_STATE_MAXIMIZED_VERT, a.NET_WM_STATE_MAXIMIZED_HORZ};
    if (is_full_screen_) states.push_back(a.NET_WM_STATE_FULLSCREEN);
    if (attributes_.floating) states.push_back(a.NET_WM_STATE_ABOVE);
    if (kind() == wing::window_kind::dialog && owner()) states.push_back(a.NET_WM_STATE_MODAL);
    connection_.set_property(id_, a.NET_WM_STATE, XA_ATOM, {states.data(), states.size()});
}

// It reads what is written on a window when it takes care of it, which it may have done already.
void window::meet_manager() {
    knows_frame_ = false;
    if (!id_ || !is_managed()) return;
    set_decorations(attributes_);
    if (!visible_) return;
    write_state({true, minimized_, maximized_});
    const auto& a = connection_.atoms;
    if (maximized_) switch_state(true, a.NET_WM_STATE_MAXIMIZED_VERT, a.NET_WM_STATE_MAXIMIZED_HORZ);
    if (is_full_screen_) switch_state(true, a.NET_WM_STATE_FULLSCREEN);
    if (!minimized_) ask_to_show();
    if (is_focused()) apply_focus();  // it was hidden while it got its frame, and can't have had the keys
}

void window::switch_state(bool on, Atom first, Atom second) {
    constexpr long by_program = 1;
    connection_.ask_manager(id_, connection_.atoms.NET_WM_STATE, {on, long(first), long(second), by_program});
    connection_.touch();
}

void window::on_property(Atom name) {
    const auto& a = connection_.atoms;
    if (name == a.NET_FRAME_EXTENTS) knows_frame_ = false;
    if (name == a.WM_STATE) is_taken_ = true;
    if (name == a.NET_WM_STATE || name == a.WM_STATE) read_state();
}

// While an answer is awaited, only the one that grants the request counts: others were on their way before it.
void window::read_state() {
    if (!visible_ || !is_managed()) return;
    const auto& a = connection_.atoms;
    const std::vector<unsigned long> states = connection_.get_property(id_, a.NET_WM_STATE, XA_ATOM);
    auto has = [&states](Atom s) { return std::find(states.begin(), states.end(), s) != states.end(); };
    wing::native::state_changed now{true, has(a.NET_WM_STATE_HIDDEN), has(a.NET_WM_STATE_MAXIMIZED_VERT)};
    if (!platform_.manager_supports(a.NET_WM_STATE_HIDDEN)) {
        const std::vector<unsigned long> state = connection_.get_property(id_, a.WM_STATE, a.WM_STATE);
        now.minimized = !state.empty() && state[0] == IconicState;
    }
    const bool full_screen = has(a.NET_WM_STATE_FULLSCREEN) || (fills_alone_ && is_full_screen_);
    now.maximized = now.maximized || (fills_alone_ && maximized_);
    const bool granted = now.minimized == minimized_ && now.maximized == maximized_ && full_screen == is_full_screen_;
    if (granted && is_taken_) answer_due_ = 0;
    if (answer_due_) return;
    if (!now.maximized && !full_screen) {
        if (const auto wanted = place_.take_kept()) ask_for_place(*wanted);
    }
    if (granted) return;
    place_.doubt();
    let_fill(now.maximized || full_screen);
    is_full_screen_ = full_screen;
    monitor_ = full_screen ? &nearest_monitor() : nullptr;
    wing::handle_native_event(*this, now);
}

void window::check_answer(int64_t now) {
    if (!answer_due_ || now < answer_due_) return;
    answer_due_ = 0;
    if (visible_ && is_managed() && !is_taken_) return ask_to_show();
    read_state();
}

void window::apply_focus() {
    platform_.focus.ask(*this);
    if (is_managed()) {
        constexpr long by_program = 1;
        connection_.ask_manager(id_, connection_.atoms.NET_ACTIVE_WINDOW, {by_program, long(connection_.last_time), 0});
        connection_.touch();
        return;
    }
    if (!host_) x().XRaiseWindow(server(), id_);
    // The server refuses it to windows that nobody can see yet, as those that a starting window manager takes over.
    focus_waits_ = !is_viewable_;
    if (is_viewable_) x().XSetInputFocus(server(), id_, RevertToParent, CurrentTime);
}

bool window::is_in_focused_host() const {
    if (!host_) return false;
    Window focused = none;
    int unused;
    x().XGetInputFocus(server(), &focused, &unused);
    return focused == PointerRoot || (focused && connection_.find_top(focused) == connection_.find_top(host_));
}

// The window manager learns of it as of any other change. Whoever has got the keyboard since the last key keeps it.
void window::hand_keys_to(wing::window& heir) {
    const auto& next = static_cast<const window&>(heir);
    if (next.is_viewable_) x().XSetInputFocus(server(), next.id_, RevertToParent, connection_.last_time);
}

bool window::is_active() const {
    const auto active = connection_.get_property(connection_.root, connection_.atoms.NET_ACTIVE_WINDOW, XA_WINDOW);
    return is_managed() && !active.empty() && active[0] == id_;
}

void window::request_attention(attention wanted) {
    switch_state(wanted != attention::none, connection_.atoms.NET_WM_STATE_DEMANDS_ATTENTION);
}

// ---- The frame

gool::insets window::frame_insets() const {
    if (!is_managed() || !attributes_.decorated || attributes_.custom_frame || monitor_) return {};
    // A window that leaves the full screen still has no frame, and gets the one that it had.
    if (knows_frame_ || (answer_due_ && frame_ != gool::insets{})) return frame_;
    const auto& a = connection_.atoms;
    const bool can_ask = connection_.is_trusted() && platform_.manager_supports(a.NET_REQUEST_FRAME_EXTENTS);
    // Nobody has told a window that hasn't shown yet: over a slow line, the answer comes while we look for it.
    const bool asks_first = can_ask && !is_mapped_;
    if (asks_first) connection_.ask_manager(id_, a.NET_REQUEST_FRAME_EXTENTS, {});
    const int64_t start = tool::async::clock_ms();
    auto extents = connection_.get_property(id_, a.NET_FRAME_EXTENTS, XA_CARDINAL);
    if (extents.size() != 4 && can_ask) {
        if (!asks_first) connection_.ask_manager(id_, a.NET_REQUEST_FRAME_EXTENTS, {});
        // It answers within a millisecond, or never; the line to it may take longer, as it just has.
        const int patience = 100 + 2 * int(tool::async::clock_ms() - start);
        if (connection_.await_property(id_, a.NET_FRAME_EXTENTS, patience))
            extents = connection_.get_property(id_, a.NET_FRAME_EXTENTS, XA_CARDINAL);
    }
    knows_frame_ = true;
    if (extents.size() == 4) frame_ = {int(extents[0]), int(extents[2]), int(extents[1]), int(extents[3])};
    return frame_;
}

}  // namespace x11

#include "platform/x11/focus.h"

#include "foundation/dispatch.h"
#include "platform/x11/platform.h"

namespace x11 {

namespace {

constexpr int patience = 500;  // milliseconds

}  // namespace

void focus::ask(window& w) {
    asked_ = &w;
    due_ = tool::async::clock_ms() + patience;
}

void focus::on_event(window& w, const XIFocusInEvent& e) {
    // Within our window, or because the pointer is in it: the keys still reach us.
    if (e.detail >= NotifyPointer || e.detail == NotifyInferior) return;
    if (e.mode == NotifyGrab || e.mode == NotifyUngrab) return on_grab(w, e);
    if (e.evtype == XI_FocusIn)
        holder_ = &w;
    else if (holder_ == &w)
        holder_ = nullptr;
    if (asked_.get() && holder_ != asked_.get()) return;
    if (holder_.get()) return follow_server();
    // Window managers take the keys away for a moment when a window opens or closes, and give them back.
    constexpr int a_moment = 50;  // milliseconds
    due_ = tool::async::clock_ms() + a_moment;
}

void focus::follow_server() {
    asked_ = nullptr;
    due_ = 0;
    if (tool::handle<window> w = holder_.lock()) {
        wing::handle_native_event(*w, wing::native::focus_changed{true});
        return;
    }
    for (window* w : std::vector(platform_.windows)) {
        if (w->is_focused()) return void(wing::handle_native_event(*w, wing::native::focus_changed{false}));
    }
}

void focus::check_answer(int64_t now) {
    if (!due_ || now < due_) return;
    const tool::handle<window> w = asked_.lock();
    if (!w || holder_.get() || !w->is_active()) return follow_server();
    // A window manager that is starting gives it the keys before it can have them, and then believes that it has them.
    asked_ = nullptr;
    due_ = now + patience;
    x().XSetInputFocus(platform_.server->display, w->id(), RevertToParent, CurrentTime);
    platform_.server->touch();
}

// The window manager takes the keyboard while it moves or sizes a window, and while the user chooses another one. What
// is released meanwhile, nobody tells.
void focus::on_grab(window& w, const XIFocusInEvent& e) {
    if (e.evtype == XI_FocusOut) {
        const bool button_down = e.buttons.mask_len > 0 && (e.buttons.mask[0] & 0x0E);
        if (!button_down || !w.is_focused()) return;
        moving_ = &w;
        wing::handle_native_event(w, wing::native::move_size_loop{true, true});
        return;
    }
    platform_.keyboard.release_lost_keys(w);
    platform_.pointer.release_lost_buttons(w, e.buttons);
    if (tool::handle<window> moved = moving_.lock()) {
        moving_ = nullptr;
        wing::handle_native_event(*moved, wing::native::move_size_loop{true, false});
    }
}

}  // namespace x11

/*
 * Turns what the desktop reports into state of the layer and events for the window's controller.
 * handle_native_event picks the overload of native_event_table for the kind of event; where it
 * keeps state, it mostly does so before it sends, so that a handler who asks finds the new values.
 * Keys, buttons and focus are shared by the windows of the thread, while place, hover and gestures
 * belong to the window. Some overloads pass further events through handle_native_event, so that
 * releases made here are treated like real ones.
 */
#include "platform/wing/native_events.h"

#include "platform/wing/library_state.h"

namespace wing {
namespace {

// Other keys give 0, which changes nothing when it is added to the modifiers or masked out of
// them.
int modifier_of(int key) {
    switch (key) {
        case keys::left_shift: return left_shift;
        case keys::right_shift: return right_shift;
        case keys::left_control: return left_control;
        case keys::right_control: return right_control;
        case keys::left_alt: return left_alt;
        case keys::right_alt: return right_alt;
        case keys::left_super: return left_super;
        case keys::right_super: return right_super;
        case keys::num_lock: return num_lock;
        case keys::caps_lock: return caps_lock;
        default: return 0;
    }
}

}  // namespace

// One function for each kind: it keeps what the layer knows of the window, and tells the owner.
class native_event_table {
public:
    explicit native_event_table(window& w) : w_(w) {}

    native_answer operator()(native::destroyed&) {
        destroy_window(w_);
        return {true};
    }

    // ---- Place and state

    native_answer operator()(native::moved& e) {
        if (e.position == w_.position()) return {true};
        set_client(gool::rect::at(e.position, w_.size()));
        send({.kind = event_kind::move, .move = {e.position.x, e.position.y}});
        return {true};
    }

    native_answer operator()(native::resized& e) {
        if (e.size == w_.size()) return {true};
        set_client(gool::rect::at(w_.position(), e.size));
        w_.invalidate();
        w_.next_refresh_ = 0;  // nothing fills the new area until then
        send({.kind = event_kind::framebuffer_size, .size = {e.size.width, e.size.height}});
        if (library_.platform->id() == platform_id::null)
            send({.kind = event_kind::refresh_without_answer, .refresh = {0, 0, e.size.width, e.size.height}});
        send({.kind = event_kind::size, .size = {e.size.width, e.size.height}});
        return {true};
    }

    native_answer operator()(native::state_changed& e) {
        w_.visible_ = e.visible;
        w_.minimized_ = e.minimized;
        w_.maximized_ = e.maximized;
        const window_state now = w_.state();
        // Sent only when the state as a whole differs from the one last reported, so repeated
        // reports stay silent.
        if (std::exchange(w_.reported_state_, now) != now) send({.kind = event_kind::state, .state = {now}});
        return {true};
    }

    native_answer operator()(native::move_size_loop& e) {
        w_.in_move_size_loop_ = e.entering;
        w_.apply_cursor();
        send({.kind = event_kind::move_size_loop, .move_size = {e.moving, e.entering}});
        return {true};
    }

    native_answer operator()(native::hit_test& e) {
        // Without a custom frame, or when the controller declines, the answer is empty and names
        // no area.
        if (!w_.attributes_.custom_frame) return {};
        window_event out{.kind = event_kind::hit_test, .hit_test = {e.x, e.y, frame_area::client}};
        if (!send(out)) return {};
        frame_area area = out.hit_test.area;
        if (area == frame_area::system_menu && !w_.is_focused()) area = frame_area::caption;
        return {true, int(area)};
    }

    // The controller may set the rectangle itself. Otherwise the window's limits apply: they are
    // for the client area, so the frame is taken off before the check and added again after it.
    native_answer operator()(native::sizing& e) {
        window_event out{.kind = event_kind::adjust_sizing, .sizing = {e.edge, e.rectangle}};
        if (send(out)) {
            e.rectangle = out.sizing.rectangle;
            return {true, 1};
        }
        const gool::insets frame = w_.frame_insets();
        const gool::size wanted = e.rectangle.deflated(frame).size(), size = w_.within_limits(wanted, e.edge);
        if (size == wanted) return {};
        // The dragged side gives way and the opposite one stays. Edges 1, 4 and 7 count as left,
        // since one less divides by 3; with the right side at 500 and a width of 300, the left
        // side goes to 200.
        const bool left = (int(e.edge) - 1) % 3 == 0, top = int(e.edge) >= int(gool::anchor::top_left);
        const int width = size.width + frame.horizontal(), height = size.height + frame.vertical();
        (left ? e.rectangle.left : e.rectangle.right) = left ? e.rectangle.right - width : e.rectangle.left + width;
        (top ? e.rectangle.top : e.rectangle.bottom) = top ? e.rectangle.bottom - height : e.rectangle.top + height;
        return {true, 1};
    }

    // ---- Focus. What is still down is released for the window that loses it.

    native_answer operator()(native::focus_changed& e) {
        // Repeated reports end here, so each loss releases the keys once.
        if (e.focused == w_.is_focused()) return {true};

        tool::handle<window> before = library_.focused.lock();
        // The window that had the focus loses it first, by this same function, so its keys are up
        // before this window hears of its focus.
        if (e.focused && before) handle_native_event(*before, native::focus_changed{false});
        library_.focused = e.focused ? &w_ : nullptr;
        library_.focus_changed = true;
        if (!e.focused && w_.monitor_ && w_.attributes_.auto_iconify) w_.minimize();
        w_.apply_cursor();
        send({.kind = event_kind::focus, .focus = {e.focused}});
        // Comes after the focus event, so the controller gets these releases when it already knows
        // that the focus is gone.
        if (!e.focused) release_all();
        return {true};
    }

    native_answer operator()(native::activated& e) {
        send({.kind = event_kind::activation, .activation = {e.how}});
        return {};
    }

    // ---- Keys

    native_answer operator()(native::key& e) {
        key_action action = e.down ? key_action::press : key_action::release;
        // Keys outside the table have no state: they go out as a press each time, never as a
        // repeat.
        if (e.key >= 0 && e.key < keys::count) {
            bool& down = library_.input.keys[size_t(e.key)];
            // A release without a known press is dropped, such as the real one that follows after
            // a loss of focus has already released the key.
            if (!e.down && !down) return {true};
            if (e.down && down) action = key_action::repeat;
            down = e.down;
            const int bit = modifier_of(e.key);
            // Changed before the event is sent, so the press of a shift key carries its own bit
            // and its release doesn't.
            library_.input.modifiers = e.down ? library_.input.modifiers | bit : library_.input.modifiers & ~bit;
        }
        // Dialogs hold back presses only, after the state is kept. A key that was down when the
        // dialog opened still gets its release.
        if (e.down && w_.open_dialogs_) return {true};
        send({.kind = event_kind::key, .key = {e.key, e.scan_code, action, library_.input.modifiers, e.character}});
        return {true};
    }

    native_answer operator()(native::character& e) {
        // Codes 0 to 31 and 127 to 159 are control characters, such as 13 for Enter, and aren't
        // sent as text.
        const bool is_control = e.code_point < 32 || (e.code_point >= 127 && e.code_point < 160);
        if (!is_control && !w_.open_dialogs_) send({.kind = event_kind::character, .character = {e.code_point}});
        return {true};
    }

    native_answer operator()(native::composition& e) {
        window_event out{.kind = event_kind::text_input,
                         .text_input = {e.step, e.text, e.cursor, e.converted, e.caret}};
        send(out);
        // The controller answers through the event, and the caret that it sets goes back to the
        // caller.
        e.caret = out.text_input.caret;
        return {true};
    }

    native_answer operator()(native::context_menu& e) {
        if (!w_.open_dialogs_) send({.kind = event_kind::context_menu, .position = {e.x, e.y}});
        return {true};
    }

    // ---- Mouse and touch

    native_answer operator()(native::pointer_moved& e) {
        const gool::geom::point_t<double> place{e.x, e.y};
        // The same place counts as news when the pointer is only now entering, so both the entry
        // and the position are sent then.
        if (w_.hovered_ && place == w_.cursor_position_) return {true};
        w_.cursor_position_ = place;  // who hears that it has entered asks for it
        if (!std::exchange(w_.hovered_, true)) send({.kind = event_kind::cursor_enter, .cursor_enter = {true}});
        return move_pointer(place);
    }

    native_answer operator()(native::pointer_pushed& e) {
        // Adds to the last known place: from 100, 50 a push of -3, 2 gives 97, 52. It doesn't mark
        // the window as hovered.
        return move_pointer(w_.cursor_position_ + gool::geom::point_t<double>{e.dx, e.dy});
    }

    native_answer operator()(native::pointer_left&) {
        if (std::exchange(w_.hovered_, false)) send({.kind = event_kind::cursor_enter, .cursor_enter = {false}});
        return {true};
    }

    native_answer operator()(native::button& e) {
        // There are eight slots, so button 9 shares that of button 1, though the event still
        // carries 9.
        bool& down = library_.input.buttons[size_t(e.button) % library_.input.buttons.size()];
        // Drops a release whose press isn't known. The slot is updated either way, also when a
        // dialog keeps the event from the controller.
        if (!std::exchange(down, e.down) && !e.down) return {true};
        if (w_.open_dialogs_) {
            // A press on a window that waits for a dialog brings the dialog forward; the release
            // does nothing more.
            if (e.down) focus_dialog();
            return {true};
        }
        send({.kind = event_kind::mouse_button, .button = {e.button, e.down, library_.input.modifiers, e.time}});
        return {true};
    }

    native_answer operator()(native::pressed_elsewhere&) {
        send({.kind = event_kind::pressed_elsewhere});
        return {true};
    }

    native_answer operator()(native::wheel& e) {
        if (!w_.open_dialogs_) send({.kind = event_kind::scroll, .scroll = {e.x, e.y}});
        return {true};
    }

    native_answer operator()(native::gesture& e) {
        gesture_sample& sample = e.sample;
        sample.x = w_.cursor_position_.x;
        sample.y = w_.cursor_position_.y;
        if (e.step == gesture_sample::begin) {
            w_.gesture_ = sample.kind;
        } else if (e.step == gesture_sample::end) {
            w_.gesture_ = gesture_sample::none;
        } else {
            // Steps between begin and end take the kind that begin stored, and the time since the
            // sample before: 1016 after 1000 gives 16.
            sample.kind = w_.gesture_;
            sample.time_delta = sample.time - w_.gesture_time_;
        }
        w_.gesture_time_ = sample.time;
        return {send({.kind = event_kind::gesture, .gesture = {e.step, &sample}})};
    }

    native_answer operator()(native::exchange& e) {
        window_event out{.kind = event_kind::exchange, .exchange = {e.step, e.x, e.y, e.data, 0}};
        const bool is_taken = send(out);
        // The effect counts only when the controller took the event; otherwise it is 0.
        return {is_taken, is_taken ? out.exchange.effect : 0};
    }

    // ---- The desktop

    native_answer operator()(native::exposed& e) {
        w_.invalidate(e.area);
        // Zero is earlier than the clock, so the next round paints without waiting for a frame.
        w_.next_refresh_ = 0;
        return {true};
    }

    native_answer operator()(native::close_requested& e) {
        // A user can't close a window past its open dialogs and is led to them instead. Other
        // requests go on.
        if (e.is_by_user && w_.open_dialogs_) return focus_dialog(), native_answer{true};
        // Set before the event, so the controller finds it set while it decides.
        w_.should_close_ = true;
        send({.kind = event_kind::close, .close = {false, e.reason}});
        return {true};
    }

    native_answer operator()(native::scale_changed& e) {
        send({.kind = event_kind::content_scale, .content_scale = {e.x, e.y}});
        return {true};
    }

    native_answer operator()(native::settings_changed& e) {
        send({.kind = event_kind::settings_changed, .settings = {e.is_other_desktop}});
        return {true};
    }

    native_answer operator()(native::session_changed& e) {
        send({.kind = event_kind::system, .system = {e.notice}});
        return {true};
    }

private:
    // False both when there is no controller and when it declines, so callers need one fallback
    // for the two.
    bool send(window_event& e) {
        e.window = &w_;
        return w_.controller_ && w_.controller_->on_window_event(e);
    }
    // A named parameter is an lvalue, so this calls the overload above and not itself.
    bool send(window_event&& e) { return send(e); }

    void set_client(const gool::rect& client) {
        w_.client_ = client;
        // The normal place is left alone while the window is maximized or full-screen, so that it
        // remains the one from before.
        if (!w_.maximized_ && !w_.monitor_) w_.normal_client_ = client;
        w_.apply_cursor();
    }

    // Each release takes the usual path, which clears its slot and modifier bit and tells the
    // controller.
    void release_all() {
        input_state& input = library_.input;
        for (int key = 0; key < keys::count; ++key) {
            if (input.keys[size_t(key)])
                handle_native_event(w_, native::key{key, library_.platform->scan_code(key), false});
        }
        for (size_t i = 0; i < input.buttons.size(); ++i) {
            if (input.buttons[i]) handle_native_event(w_, native::button{mouse_button(i), false});
        }
    }

    void focus_dialog() {
        for (const tool::handle<window>& other : std::vector(library_.windows)) {
            // Only visible dialogs that this window owns directly are meant, not those of its
            // dialogs.
            if (other->owner() == &w_ && other->kind() == window_kind::dialog && other->visible_) other->focus();
        }
    }

    native_answer move_pointer(gool::geom::point_t<double> to) {
        w_.cursor_position_ = to;
        send({.kind = event_kind::cursor_position, .position = {to.x, to.y}});
        return {true};
    }

    window& w_;
    library_state& library_ = library_state::instance();
};

native_answer handle_native_event(window& w, native_event& e) {
    // A handler may destroy the window, and this keeps it in memory until the overload has
    // returned.
    tool::handle<window> keep(&w);
    return std::visit(native_event_table(w), e);
}

}  // namespace wing

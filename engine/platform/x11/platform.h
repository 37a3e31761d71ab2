// The desktop of the X server, for the windowing layer.
#pragma once

#include "platform/exchange/x11_drag_source.h"
#include "platform/exchange/x11_drop_target.h"
#include "platform/exchange/x11_selections.h"
#include "platform/wing/platform_table.h"
#include "platform/x11/focus.h"
#include "platform/x11/frame_drag.h"
#include "platform/x11/input_method.h"
#include "platform/x11/keyboard.h"
#include "platform/x11/monitors.h"
#include "platform/x11/pointer.h"
#include "platform/x11/session.h"
#include "platform/x11/windows.h"

namespace x11 {

// Presents an X server's desktop to the windowing layer, by answering its platform table over one
// connection that it owns. It holds what windows share: the list of them, the input helpers, drops
// and drags, and what is known of the window manager. Control also comes back from the windows,
// which read has_manager to choose between asking the manager and acting on the server themselves,
// and which go through focus.ask() when they want the keyboard. Small questions, such as
// has_frames(), are answered in place from that state.
class platform final : public wing::platform_table {
public:
    explicit platform(std::unique_ptr<connection>);
    ~platform() override;

    wing::platform_id id() const override { return wing::platform_id::x11; }
    tool::handle<wing::window> open_window(const wing::window_hints&, wing::window* owner) override;
    tool::handle<wing::window> adopt_window(wing::native_id) override;
    std::unique_ptr<wing::embedded_window> embed(wing::window& into, wing::native_id) override;
    bool can_be_transparent() const override { return has_compositor; }
    bool can_be_shaped() const override { return server->can_shape(); }
    // One that ends is soon followed by another.
    bool has_frames() const override { return has_manager || had_manager_; }
    tool::handle<wing::cursor> create_cursor(const wing::picture&, gool::point hot_spot) override;
    tool::handle<wing::cursor> create_standard_cursor(wing::cursor_shape) override;
    tool::array<tool::handle<wing::monitor>> find_monitors() override;
    tool::string key_name(int scan_code) const override { return keyboard.name(scan_code); }
    int scan_code(int key) const override { return keyboard.scan_code(key); }
    bool put_on_clipboard(tool::handle<wing::exchange_data>) override;
    tool::handle<wing::exchange_data> get_clipboard() override;
    bool put_marked(tool::handle<wing::exchange_data>) override;
    tool::handle<wing::exchange_data> get_marked() override;
    void accept_drops(wing::window&) override;
    void start_drag(wing::window&, tool::handle<wing::drag>) override;
    void cancel_drag() override { drags.cancel(); }
    void pump() override;
    void hand_over_uncovered() override;
    void add_descriptors(std::vector<pollfd>&) override;
    int next_due_ms() override;

    Cursor blank_cursor();
    window* find_window(Window) const;  // by its own id
    void forget_window(window&);
    void watch_presses();  // anywhere on the screen, while there are popups
    void look_for_composer();
    // Windows ask this before they rely on a state: write_state() leaves out maximized where it is
    // false, and read_state() looks at WM_STATE for minimized when the hidden state isn't
    // supported.
    bool manager_supports(Atom) const;
    x11::selections& selections();

    // Stands before the other members, so it is built first and destroyed last: pointer, for one,
    // keeps a bare pointer to the connection.
    const std::unique_ptr<connection> server;
    // These own nothing, so no entry may outlast its window.
    std::vector<window*> windows;
    x11::keyboard keyboard;
    x11::input_method input_method;
    // Holds back the latest move until flush() and a resting finger until check_held(), so both
    // must be called again and again, or the end of a movement goes untold.
    x11::pointer pointer;
    x11::focus focus;
    x11::frame_drag frame_drag;
    drop_target drops;
    drag_source drags;
    // window::is_managed() reads has_manager at each call, so windows go by a change of it at
    // once.
    bool has_manager = false, has_compositor = false;

private:
    void handle(XEvent&);
    bool handle(window&, XEvent&);
    void handle_input(XGenericEventCookie&);
    void on_raw_press();
    void handle_root_property(Atom);
    void look_for_manager();
    void look_for_compositor();
    void desktop_changed();
    void follow_focus();
    void look_around();
    void use_xinput();

    std::vector<unsigned long> supported_;  // by the window manager
    monitor_list monitors_;
    Window manager_ = none;  // by which it is known
    bool had_manager_ = false;
    bool is_seen_ = false, is_new_to_user_ = false;
    bool watches_presses_ = false, watches_desktop_ = false;
    unsigned long uncovers_since_ = 0;  // the request that has closed a window over its owner, until the next pump
    bool desktop_is_old_ = false;       // what the layer knows of it
    bool is_other_desktop_ = false;
    std::optional<x11::session> session_;
    int64_t next_look_for_composer_ = 0;
    std::optional<x11::selections> selections_;  // once somebody copies or pastes
    tool::handle<wing::cursor> blank_;
};

}  // namespace x11

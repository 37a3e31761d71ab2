// A window of the X server.
#pragma once

#include "platform/wing/window.h"
#include "platform/x11/connection.h"
#include "platform/x11/window_place.h"

namespace x11 {

class platform;

// A cursor of the server, freed with the last window that shows it.
class cursor final : public tool::resource_x<cursor, wing::cursor> {
public:
    explicit cursor(Cursor id) : id(id) {}
    ~cursor() override;
    const Cursor id;
};

// How pixels are laid out. Those with alpha need a depth of 32.
struct pixel_format {
    Visual* visual = nullptr;
    int depth = 0;
    Colormap colormap = none;
};

// Popups are their own masters; all others are framed, moved and focused by the window manager, if there is one.
class window final : public tool::resource_x<window, wing::window> {
public:
    window(platform&, const wing::window_hints&, wing::window* owner);
    window(platform&, Window host);  // fills a window of somebody else
    ~window() override;

    Window id() const { return id_; }
    Window host() const { return host_; }
    const pixel_format& format() const { return format_; }
    wing::native_id native() const override { return host_ ? host_ : id_; }
    wing::native_id drawable() const override { return id_; }
    bool is_transparent() const override;
    gool::insets frame_insets() const override;
    void request_attention(attention) override;
    void set_input_method(const gool::rect* caret) override;
    bool takes_text = true;  // as its page has said last
    bool is_active() const;  // for the window manager
    wing::cursor_mode cursor_mode() const { return active_cursor_mode(); }

    void show_cursor(wing::cursor*);  // null for its own

    // ---- What the server tells of it
    void on_configure(const XConfigureEvent&);
    void on_outer_configure(const XConfigureEvent&);  // of whatever window may lie around it
    void on_mapping(bool mapped);
    void on_visibility(const XVisibilityEvent&);
    void on_reparent(Window parent);
    void on_property(Atom);
    void on_destroyed() { id_ = none; }
    void check_place();  // once all events that tell it are read

    // There is a window manager, or another one: it hasn't heard yet what the window wants.
    void meet_manager();
    // Once the desktop has had the time to answer a request, what it says counts again.
    void check_answer(int64_t now);
    int64_t answer_due() const { return answer_due_; }

private:
    void apply_attributes(const wing::window_attributes& wanted) override;
    void apply_title() override;
    void apply_icon(const tool::array<wing::picture>&) override;
    void apply_opacity() override;
    void apply_shape(const gool::path&) override;
    void apply_place(const gool::rect& client) override;
    void apply_size_limits() override;
    void apply_state(const wing::native::state_changed& wanted) override;
    void apply_focus() override;
    bool is_in_focused_host() const override;
    void hand_keys_to(wing::window&) override;
    void apply_cursor() override;
    void close_native() override;

    void create(Window parent, const gool::rect&);
    void ask_for_place(const gool::rect& client);
    Display* server() const;  // for requests

    // ---- window_manager.cpp
    bool is_managed() const;
    void introduce();  // to the window manager, once
    void set_size_hints(const gool::rect& client, bool resizable);
    void set_decorations(const wing::window_attributes&);
    void set_initial_state(const wing::native::state_changed&);
    void write_state(const wing::native::state_changed&);
    void ask_to_show();
    void let_fill(bool);
    void let_mouse_through(bool);
    void switch_state(bool on, Atom first, Atom second = none);
    void read_state();

    platform& platform_;
    connection& connection_;
    pixel_format format_;
    Window id_ = none;
    const Window host_ = none;
    Cursor shown_cursor_ = none;
    bool is_mapped_ = false, is_full_screen_ = false;
    bool is_taken_ = false;  // the window manager has taken care of it since it was to show
    bool is_viewable_ = false, had_focus_ = false, focus_waits_ = false;
    bool fills_ = false;  // its monitor, or what panels leave of it: also a window whose size is fixed may do that
    bool fills_alone_ = false;  // by its size, as the window manager doesn't hear us
    window_place place_;
    int64_t answer_due_ = 0;  // 0 when no answer is awaited
    mutable gool::insets frame_;
    mutable bool knows_frame_ = false;
};

}  // namespace x11

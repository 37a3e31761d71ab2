// What lies between a view and its native window.
#pragma once

#include "platform/desktop/cursors.h"
#include "platform/desktop/window_frames.h"
#include "view/view.h"

namespace html {
struct window_params;
}

namespace xwing {

class hosted_window;
class tray_icon;

// Belongs to its view. While the window is open, it keeps the view as well.
class window_host final : public tool::resource_x<window_host>, public tool::weakable, public wing::window_controller {
public:
    explicit window_host(html::view& v);
    ~window_host() override;
    std::string_view class_name() const override { return "xwing.window_host"; }

    // Null for a view without an open window of its own.
    static window_host* of(const html::view&);

    html::view& view() const { return view_; }
    wing::window* window() const { return window_.get(); }
    xskia::backend_kind back_end() const { return frames_ ? frames_->back_end() : xskia::backend_kind::unknown; }

    // ---- window_creation.cpp
    // Hidden, until it is shown; with the page that it is to have. False when there can be no window.
    bool open(const html::window_params&);
    // In a window that somebody else has made, and keeps: it is filled, wherever it lies. False when there is none.
    bool adopt(wing::native_id);
    // In the state that its creator wanted, as soon as there is a page to see, or has been none for a moment. Until
    // then it counts as shown.
    void show();
    void meet_page();  // page_wishes.cpp
    void follow_page();

    // ---- place_and_caption.cpp
    // What isn't given stays. As long as the first page isn't there, it may still have a say in that.
    void move(std::optional<gool::point> on_screen, std::optional<gool::size>, bool is_client_area);
    void title_changed();  // that of the page, if it has one
    void set_caption(tool::string utf8);

    // ---- window_operations.cpp. Without a window, they do nothing.
    using state = html::iwindow::state;
    // A main window of a program that runs in full screen only fills the screen, or hides.
    bool set_state(state);
    void activate();  // in front of the others, and with the keyboard
    void apply_attributes();
    void settings_changed();  // those of the desktop, or of the window's looks
    void apply_limits();      // those of size and aspect ratio
    void show_cursor(const gool::cursor*);
    void use_input_method(bool on);  // at the caret, for what is composed from now on
    // The mouse stays where it is, unseen, and all its moves go to the element.
    void lock_pointer(html::element&, bool raw_motion);
    bool unlock_pointer();  // whether it was locked
    bool is_pointer_locked() const { return is_pointer_locked_; }

    void set_icon(gool::image*);  // null for the desktop's own
    // In the panel; each keeps what it isn't given. False without a panel: it appears as soon as there is one.
    bool set_tray_icon(gool::image*, const tool::ustring& tip);
    void remove_tray_icon();

    // ---- closing_windows.cpp
    // Soon. The page is asked; with a value, run_modal answers true.
    void request_close(bool with_value = false);
    // At once. The page may refuse, unless it is forced.
    bool close(bool force = false, int reason = 0);

    // ---- modal_windows.cpp
    // Shows the window, and returns when it has closed or the program ends. Its parent takes no input meanwhile.
    // Answers whether the page has closed it, with a value.
    bool run_modal();
    void look_like(html::document* asking);  // a question has the theme of its page, and is read from the same side
    // For something outside of the program: this window takes no input until it is done, the time is over, the window
    // closes, or the program ends.
    void wait(const std::function<bool()>& done, int64_t until = INT64_MAX);  // as async::clock_ms counts
    enum class loop { one_round, without_waiting, until_closed, until_mouse_up };
    bool do_events(loop);

    // Of elements; those that are open now.
    std::vector<hosted_window*> hosted_windows;

    // ---- Painting
    void invalidate(gool::rect area);
    void update_now();
    // One step of the view. Milliseconds until the next one is due; -1 when nothing is.
    int update();
    // The view hears its heartbeat when the monitor begins its next picture.
    bool request_frame();

    // wing::window_controller
    void attach_window(wing::window&) override;
    void detach_window() override;
    bool on_window_event(wing::window_event&) override;
    tool::resource& controller_object() override { return *this; }

private:
    bool paint(gool::rect area);
    std::vector<tool::handle<window_host>> children() const;  // which close with it
    bool may_close(int reason);
    void place_hosted_windows();
    state first_state();
    void appear_if_ready();
    void appear();
    void place_first();
    void load_icon(html::document&);

    html::view& view_;
    tool::handle<html::view> kept_;  // while the window is open
    tool::handle<wing::window> window_;
    std::optional<window_frames> frames_;
    window_cursor cursor_;
    std::optional<int64_t> wanted_frame_;  // when it begins, by async::clock_ms
    state first_state_ = state::none;
    std::optional<int64_t> show_by_;                     // by async::clock_ms, while it waits for its first picture
    std::unique_ptr<html::window_params> first_params_;  // until the first page is there
    tool::weak_handle<html::element> followed_;          // the root whose wishes count already
    tool::weak_handle<html::element> titled_;            // the page that had this title
    tool::ustring title_;
    int backdrop_ = 0;  // that is shown
    std::unique_ptr<tray_icon> tray_icon_;
    bool is_closing_ = false, closes_with_value_ = false, is_pointer_locked_ = false;
    bool keeps_caption_ = false;  // when the first title comes
};

}  // namespace xwing

// A native window. What its owner asks for counts at once, and is reported as an event; what the desktop makes of it
// may correct it later.
#pragma once

#include "foundation/weak_handle.h"
#include "platform/wing/cursor.h"
#include "platform/wing/monitor.h"
#include "platform/wing/native_events.h"
#include "platform/wing/window_hints.h"

#include <atomic>

namespace gool {
class path;
}

namespace wing {

// The system's own name for a window: an X11 id, or an address where nothing shows the windows.
using native_id = uintptr_t;

enum class cursor_mode {
    normal,
    hidden,
    disabled,  // hidden and held in place; its moves are reported without end
    captured,  // can't leave the window
};

// Lives on the thread that opened it, until it is destroyed and the last handle has gone; the layer holds one.
class window : public tool::resource_x<window>, public tool::weakable {
public:
    int id() const { return id_; }
    window_kind kind() const { return kind_; }
    window* owner() const { return owner_.get(); }
    window_controller* controller() const { return controller_; }
    // The window as its host knows it: the host's own one, when ours lies inside it.
    virtual native_id native() const { return native_id(this); }
    virtual native_id drawable() const { return native(); }

    const window_attributes& attributes() const { return attributes_; }
    void set_attributes(const window_attributes&);
    const tool::string& title() const { return title_; }
    void set_title(tool::string utf8);
    void set_icon(const tool::array<picture>& sizes);  // none for the desktop's own
    float opacity() const { return opacity_; }
    void set_opacity(float);
    // Whether what the pixels leave out shows what is behind.
    virtual bool is_transparent() const { return false; }
    // Nothing of the window exists outside the path; an empty one gives all of it back.
    void set_shape(const gool::path&);

    // ---- Place and size, in pixels. The client area is what the owner draws on; places are those on the screen.
    gool::point position() const { return client_.origin(); }
    void set_position(gool::point);
    gool::size size() const { return client_.size(); }
    void set_size(gool::size);
    virtual gool::insets frame_insets() const { return {}; }
    gool::rect rectangle() const { return client_.inflated(frame_insets()); }
    void set_rectangle(gool::rect with_frame);
    monitor& nearest_monitor() const;
    // Extents below 0 have no limit.
    void set_size_limits(gool::size smallest, gool::size largest);
    void set_aspect_ratio(int numerator, int denominator);  // -1 for none

    // ---- State
    window_state state() const;
    void show(bool take_focus = true);  // unless its attributes say that it never does
    void hide();
    void minimize();
    void maximize();
    void restore();
    monitor* full_screen_monitor() const { return monitor_.get(); }
    // Fills the monitor. Without one, the window gets its frame back, and with it this rectangle or its normal place.
    void set_monitor(monitor*, gool::rect with_frame = {});
    // Other windows hide all of it: nothing is painted until it shows again.
    bool is_covered() const { return covered_; }
    bool is_focused() const;
    // The program has the keyboard, here, in another window, or in one of the host around this one.
    bool is_program_focused() const;
    void focus();
    enum class attention { none, wanted, urgent };
    virtual void request_attention(attention) {}
    // The owner is asked, in the next pump, and may refuse.
    void request_close(int reason = 0);
    bool should_close() const { return should_close_; }

    // ---- Painting: a refresh event follows in the next pump, after input and updates.
    void invalidate(gool::rect area = {});  // all, when it is empty: the screen has lost it
    void request_refresh();                 // whoever paints knows what has changed
    void update_now();                      // without waiting for the pump
    // An update event follows in the next pump: one, however often it was asked for. From any thread.
    void request_update();

    // ---- Mouse and text
    bool is_hovered() const { return hovered_; }
    gool::geom::point_t<double> cursor_position() const { return cursor_position_; }
    void set_cursor(tool::handle<cursor>);  // null for the arrow
    void set_cursor_mode(cursor_mode);
    void set_raw_mouse_motion(bool);  // moves as the device counts them, while the cursor is disabled
    // Where the user's text is composed; null when no text is wanted.
    virtual void set_input_method(const gool::rect* /*caret*/) {}

protected:
    window(const window_hints&, window* owner);
    ~window() override = default;

    // ---- What a platform does to the native window. Events and the fields below follow when it has done it.
    virtual void apply_attributes(const window_attributes& /*wanted*/) {}
    virtual void apply_title() {}
    virtual void apply_icon(const tool::array<picture>&) {}
    virtual void apply_opacity() {}
    virtual void apply_shape(const gool::path&) {}
    virtual void apply_place(const gool::rect& /*client*/) {}
    virtual void apply_size_limits() {}
    virtual void apply_state(const native::state_changed& /*wanted*/) {}  // monitor_ is set already
    virtual void apply_focus() {}
    virtual bool is_in_focused_host() const { return false; }
    // Before it goes: what people type while the desktop looks for the next window is for that one.
    virtual void hand_keys_to(window&) {}
    virtual void apply_cursor() {}  // by cursor_ and active_cursor_mode
    virtual void close_native() {}

    // Disabling and capturing hold only while the window has the focus, and isn't being moved or sized.
    cursor_mode active_cursor_mode() const;
    // The ratio follows the side that the user drags.
    gool::size within_limits(gool::size, gool::anchor dragged = gool::anchor::bottom_right) const;

    window_attributes attributes_;
    tool::string title_;
    float opacity_ = 1;
    // Normal: to which a maximised or full-screen window returns. Nobody else remembers that.
    gool::rect client_, normal_client_;
    gool::size smallest_{-1, -1}, largest_{-1, -1};
    int ratio_numerator_ = -1, ratio_denominator_ = -1;
    bool visible_ = false, minimized_ = false, maximized_ = false, covered_ = false;
    tool::handle<monitor> monitor_;  // that it fills
    tool::handle<cursor> cursor_;
    cursor_mode cursor_mode_ = cursor_mode::normal;
    bool raw_motion_ = false;
    bool takes_focus_ = true;  // when it is shown now

private:
    friend class native_event_table;
    friend class window_registry;
    friend class event_loop;

    bool is_seen() const { return visible_ && !minimized_ && !covered_; }

    void set_client_rectangle(const gool::rect&);
    void limits_changed();
    void change_state(native::state_changed wanted);

    const int id_;
    const window_kind kind_;
    const tool::weak_handle<window> owner_;
    window_controller* controller_ = nullptr;
    tool::handle<tool::resource> controller_object_;

    window_state reported_state_ = window_state::hidden;
    bool should_close_ = false, hovered_ = false, in_move_size_loop_ = false;
    int open_dialogs_ = 0;  // while there are some, it takes no input
    gool::geom::point_t<double> cursor_position_;
    gesture_sample::gesture_kind gesture_ = gesture_sample::none;
    double gesture_time_ = 0;

    std::atomic<bool> update_requested_ = false;
    std::optional<int> close_requested_;
    gool::rect damage_;
    bool wants_refresh_ = false;
    int64_t next_refresh_ = 0;  // no earlier than at this time of async::clock_ms
};

}  // namespace wing

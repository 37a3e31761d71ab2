// What a native window tells its owner: one record for everything that user and desktop do to it.
#pragma once

#include "foundation/resource.h"
#include "graphics/geometry.h"

#include <cstdint>

namespace wing {

class exchange_data;
class window;

enum class window_state { hidden = 1, shown, minimized, maximized, full_screen };

// Which modifier keys are held down: Num Lock and Caps Lock, too, whether or not they are switched on.
enum modifiers : int {
    left_shift = 0x1,
    right_shift = 0x2,
    left_control = 0x40,
    right_control = 0x80,
    left_alt = 0x100,
    right_alt = 0x200,
    left_super = 0x400,
    right_super = 0x800,
    num_lock = 0x1000,
    caps_lock = 0x2000,
};

enum class key_action { release, press, repeat };
enum class mouse_button { left, right, middle, back, forward };  // up to 7
enum class session_notice { suspend = 1, resume, ending, locked, unlocked, monitors_changed, log_off };
enum class composition_step { started, changed, committed, ended };
struct text_part {
    int from = 0, to = 0;
};
enum class exchange_step { enter, leave, over, drop };

// What the point of a window with a frame of its own is for. The corners and edges size the window.
enum class frame_area {
    client = 1,
    caption,
    top_left,
    top,
    top_right,
    right,
    bottom_right,
    bottom,
    bottom_left,
    left,
    system_menu,
    maximize_button,
    minimize_button,
};

// Fingers on a touchpad or a screen. Pans tell how far they went since the last record, pinches how they stand against
// their beginning.
struct gesture_sample {
    enum step_kind { end, begin, pan, swipe, pinch, press };
    enum gesture_kind { none, panning = 2, pinching = 4 };

    double x = 0, y = 0;  // the mouse pointer, in the client area
    gesture_kind kind = none;
    double time = 0, time_delta = 0;  // seconds; the delta since the gesture's last record
    double dx = 0, dy = 0;            // at the end of a pan: its speed, in pixels a second
    double rotation = 0, scale = 1;   // radians
};

enum class event_kind {
    move,
    size,
    framebuffer_size,  // comes before size
    close,             // the owner may refuse
    refresh,           // paint, and say whether more is to come
    refresh_without_answer,
    heartbeat,
    focus,
    activation,
    state,
    content_scale,
    mouse_button,
    scroll,
    cursor_position,
    cursor_enter,
    context_menu,
    tray_icon_click,
    adjust_sizing,  // of windows with a frame of their own, while the user drags an edge
    hit_test,       // of the same; answered with true, or the window has no frame there
    move_size_loop,
    settings_changed,
    update,  // somebody has asked for it, by window::request_update
    key,
    character,
    text_input,
    gesture = 26,
    exchange,
    system,
    pressed_elsewhere,  // for popups: a mouse button went down outside all of our windows
};

// Lives on the sender's stack while the owner handles it. Coordinates are pixels of the client area, unless it says
// otherwise.
struct window_event {
    event_kind kind;
    wing::window* window = nullptr;
    union {
        struct {
            int x, y;  // of the client area, on the screen
        } move;
        struct {
            int width, height;
        } size;  // and framebuffer_size
        struct {
            bool forced;
            int reason;
        } close;
        struct {
            int x, y, width, height;
            bool more;  // answer: the next frame is wanted as soon as the monitor can show one
        } refresh;      // and refresh_without_answer
        struct {
            bool focused;
        } focus;
        struct {
            int active;  // 2 when by a click
        } activation;
        struct {
            window_state state;
        } state;
        struct {
            float x, y;
        } content_scale;
        struct {
            mouse_button button;
            bool down;
            int modifiers;
            unsigned time;  // when it happened, in milliseconds; 0 if nobody knows
        } button;
        struct {
            double x, y;  // notches: 1 is up, and to the left
        } scroll;
        struct {
            double x, y;
        } position;  // cursor_position and context_menu, which is at (-1, -1) when a key asks for it
        struct {
            bool entered;
        } cursor_enter;
        struct {
            double x, y;  // on the screen
            int click;
        } tray_icon;
        struct {
            gool::anchor edge;
            gool::rect rectangle;  // the window's on the screen; in and out
        } sizing;
        struct {
            double x, y;
            frame_area area;  // answer
        } hit_test;
        struct {
            bool moving, entering;
        } move_size;
        struct {
            int key;        // a code of wing/keys.h; -1 for keys that have none
            int scan_code;  // the system's own
            key_action action;
            int modifiers;
            char32_t character;  // that it stands for; 0 for keys that write nothing
        } key;
        struct {
            char32_t code_point;  // never a control character
        } character;
        struct {
            composition_step step;
            const char16_t* text;  // zero-terminated, or null; with "ended", the word that stays
            int cursor;            // in the text; -1 when unknown
            text_part converted;   // for which people are choosing signs; often none
            gool::rect caret;      // answer to "changed": there the candidates are shown
        } text_input;
        struct {
            gesture_sample::step_kind step;
            const gesture_sample* sample;
        } gesture;
        struct {
            exchange_step step;
            double x, y;
            exchange_data* data;  // null when it leaves
            int effect;           // answer: 0 none, 1 copy, 2 move, 3 either
        } exchange;
        struct {
            bool is_other_desktop;
        } settings;  // settings_changed
        struct {
            session_notice notice;
        } system;
    };
};

// The owner of a window: a view, a popup. The window holds it from attach to detach, and calls it on its own thread,
// while the event happens. It may destroy the window from within.
class window_controller {
public:
    virtual void attach_window(window&) = 0;
    virtual void detach_window() = 0;
    // Whether it has handled the event.
    virtual bool on_window_event(window_event&) = 0;
    // The object that this interface belongs to.
    virtual tool::resource& controller_object() = 0;

protected:
    ~window_controller() = default;
};

}  // namespace wing

// What a platform hears from its system, in the same words everywhere. One table turns it into the events of the owner.
#pragma once

#include "platform/wing/window_events.h"

#include <variant>

namespace wing {

namespace native {

struct destroyed {};  // by somebody else
struct moved {
    gool::point position;
};
struct resized {
    gool::size size;
};
struct state_changed {
    bool visible = true, minimized = false, maximized = false;
};
struct focus_changed {
    bool focused;
};
struct activated {  // hosts tell this of their own windows
    int how;
};
struct exposed {
    gool::rect area;
};
struct close_requested {
    int reason = 0;
    bool is_by_user = false;  // who has a dialog to answer first
};
struct scale_changed {
    float x, y;
};
struct settings_changed {
    bool is_other_desktop = false;  // the user has gone to another virtual desktop
};
struct session_changed {
    session_notice notice;
};

struct key {
    int key, scan_code;
    bool down;
    char32_t character = 0;  // that it stands for with the modifiers that are held
};
struct character {
    char32_t code_point;
};
struct composition {
    composition_step step;
    const char16_t* text = nullptr;
    int cursor = -1;
    text_part converted;
    gool::rect caret;  // answer
};
struct context_menu {
    double x, y;
};

struct pointer_moved {
    double x, y;
};
struct pointer_pushed {  // while the cursor is disabled
    double dx, dy;
};
struct pointer_left {};
struct button {
    mouse_button button;
    bool down;
    unsigned time = 0;  // by the system's clock, in milliseconds; 0 where nobody says it
};
struct pressed_elsewhere {};  // than in our windows
struct wheel {
    double x, y;
};
struct gesture {
    gesture_sample::step_kind step;
    gesture_sample sample;
};

// Data that the user drags over the window, or drops there. Answers with the effect that the owner wants.
struct exchange {
    exchange_step step;
    double x = 0, y = 0;
    exchange_data* data = nullptr;
};

struct hit_test {  // of windows with a frame of their own; answers the area
    double x, y;
};
struct sizing {
    gool::anchor edge;
    gool::rect rectangle;  // in and out
};
struct move_size_loop {
    bool moving, entering;
};

}  // namespace native

using native_event =
    std::variant<native::destroyed, native::moved, native::resized, native::state_changed, native::focus_changed,
                 native::activated, native::exposed, native::close_requested, native::scale_changed,
                 native::settings_changed, native::session_changed, native::key, native::character, native::composition,
                 native::context_menu, native::pointer_moved, native::pointer_pushed, native::pointer_left,
                 native::button, native::pressed_elsewhere, native::wheel, native::gesture, native::exchange,
                 native::hit_test, native::sizing, native::move_size_loop>;

struct native_answer {
    bool handled = false;  // else the system goes on as it would without us
    int answer = 0;
};

// The window stays alive while it is called, whatever its owner does.
native_answer handle_native_event(window&, native_event&);
inline native_answer handle_native_event(window& w, native_event&& e) { return handle_native_event(w, e); }

}  // namespace wing

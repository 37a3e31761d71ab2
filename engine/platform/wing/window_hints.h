// What a new window is to be.
#pragma once

#include "foundation/text.h"
#include "graphics/geometry.h"
#include "platform/wing/window_events.h"

#include <optional>

namespace wing {

enum class window_kind {
    application,
    popup,   // never takes the focus by a click
    dialog,  // while it shows, its owner takes no input
    tool,
};

// What may change as long as a window lives.
struct window_attributes {
    bool resizable = true;
    bool decorated = true;
    bool minimizable = true;  // by the buttons of the frame, as the next two
    bool maximizable = true;
    bool closable = true;
    bool custom_frame = false;  // the owner draws the frame, and is asked what its points are for
    bool floating = false;      // above the others
    bool auto_iconify = false;  // a full-screen window that loses the focus becomes an icon
    bool focus_on_show = true;
    bool mouse_passthrough = false;
    bool no_activate = false;  // never takes the focus
    friend bool operator==(const window_attributes&, const window_attributes&) = default;
};

// Of a drawing context that the layer would make itself. It makes none yet: the engine draws with contexts of its own.
struct context_settings {
    int client_api = 0;  // 0 none, 1 OpenGL, 2 OpenGL ES
    int creation_api = 0;
    int major = 1, minor = 0;
    int profile = 0;
    bool forward_compatible = false;
    int robustness = 0, release_behavior = 0;
};
// Reports what is wrong with them.
bool check_context_settings(const context_settings&);

struct window_hints {
    tool::string title;
    window_kind kind = window_kind::application;
    window_state state = window_state::shown;  // hidden, shown or maximized
    bool focused = true;                       // takes the focus when it is shown at once
    std::optional<gool::point> position;       // of the client area; without it, the desktop chooses
    gool::size size;                           // of the client area; 0 becomes 10
    bool transparent = false;                  // what its pixels leave out shows through
    bool scale_to_monitor = false;             // the size is meant for 96 dots per inch
    window_attributes attributes;
    context_settings context;
};

}  // namespace wing

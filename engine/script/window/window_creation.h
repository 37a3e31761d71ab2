// Windows that scripts open.
#pragma once

#include "platform/desktop/engine_window.h"
#include "script/window/script_window.h"
#include "view/window_params.h"

namespace qjs {

inline constexpr int middle_of_parent = -5;  // by html::window_params::alignment

// What a script says of a new window, and what the page in it finds as `parameters`.
struct wanted_window {
    html::window_params window;
    tool::string markup;
    hvalue content;  // a virtual node in the place of markup
    hvalue parameters;
};

// Sizes and places are CSS lengths; their percentages count from the work area of the parent's screen.
wanted_window read_window(call&, JSValueConst options, html::window_kind, xview* parent);

// Hidden, with its page in it. Throws when there can't be a window.
void open_window(xwing::view<xview>&, wanted_window&);

// The same question as that of a script's Window.this.modal({…}). Waits for the answer: the id of a button, or nothing.
tool::string ask_user(xview& parent, const tool::value& question);

}  // namespace qjs

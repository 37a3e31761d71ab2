// What a new window is to be and to show.
#pragma once

#include "net/request.h"
#include "view/view.h"

namespace html {

struct window_params {
    window_kind kind = window_kind::frame;
    tool::handle<view> parent;
    std::optional<bool> debug;  // a parent's counts first
    tool::string url;
    tool::bytes markup;               // in the place of what the address has
    tool::handle<request> page;       // likewise: it has come already
    tool::handle<document> asked_by;  // which may not see every address
    tool::ustring caption;
    bool is_main = false;  // the program's loop ends with it
    bool outlives_parent = false;

    // In pixels of the screen. What isn't given follows from the page.
    std::optional<int> x, y, width, height;
    bool is_client_area = false;  // it is the page that has this place and size, not the window with its frame
    // A corner, edge or middle (gool::anchor) of the work area where the window lies; negative: of its parent.
    int alignment = 0;
    std::optional<int> monitor;
    iwindow::state state = iwindow::state::none;  // without one, the page decides
};

}  // namespace html

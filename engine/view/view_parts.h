// What a view consists of. Each part has its own state, and a file that works with it.
#pragma once

#include "foundation/dispatch.h"
#include "foundation/mounted_archives.h"
#include "layout/paint/box_shadows.h"
#include "net/request.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "view/focus/focus.h"
#include "view/input/gestures.h"
#include "view/input/keyboard.h"
#include "view/input/mouse.h"
#include "view/pending_updates.h"
#include "view/popups/popups.h"
#include "view/posted_work.h"
#include "view/view.h"
#include "view/view_animations.h"
#include "view/view_debug_output.h"

#include <set>
#include <string>

namespace html {

// Whose timers lie on the view's own loop.
struct view_timers final : tool::async::timer_cb {
    bool on_timer(const tool::async::timer_def_t&) override;
};

struct view::parts {
    parts(view& v, html::application* a)
        : application(a ? a : &html::application::instance()),
          mouse(v),
          keyboard(v),
          gestures(v),
          focus(v),
          popups(v) {}

    tool::handle<html::application> application;
    tool::weak_handle<view> parent;
    bool closing = false, is_torn_down = false, debug = false;

    tool::handle<tool::async::dispatch> thread_dispatch = tool::async::dispatch::current();
    view_timers timers;
    tool::handle<tool::async::dispatch> dispatch = new tool::async::dispatch(&timers, thread_dispatch.get());
    tool::handle<posted_work> posted = new posted_work(dispatch);
    view_debug_output debug_output;

    tool::handle<document> root;
    std::set<std::string> own_addresses;  // that the host has opened here
    struct waiting_page {
        tool::handle<document> page;
        bool is_next;
        int64_t patience_ends;         // by async::clock_ms
        tool::handle<request> markup;  // that isn't read yet, since parts of it are on their way
    };
    tool::array<waiting_page> waiting_pages;  // of the view, and of its frames
    tool::array<tool::weak_handle<document>> framed_pages;
    tool::array<tool::weak_handle<view>> framed;  // for pages of others in its frames; these hold them
    bool settles_framed = false;                  // now
    const document* being_finished = nullptr;
    bool is_page_leaving = false;  // now, and leads nowhere any more: it would have to go again
    gool::size client_size, pixels_per_inch;

    pending_updates updates;
    bool committing = false, laying_out = false;  // now, whatever becomes of the page
    int open_guards = 0;
    view_animations animations;
    mouse_input mouse;
    keyboard_input keyboard;
    gesture_input gestures;
    view_focus focus;
    view_popups popups;
    bool enabled = true;
    tool::handle<gool::cursor> cursor;
    tool::handle<ctl> behaviors;  // of the window itself
    gool::graphics* current_graphics = nullptr;
    html::shadow_cache shadows;

    tool::handle<const style> root_style;
    tool::dictionary<tool::ustring, tool::value> media_vars;
    bool viewport_dependent = false;
    tool::mounted_archives archives;
};

}  // namespace html

// The windowing layer: it starts with the first window, and ends with the process or when it is told to.
// Everything here belongs to the thread that opens the windows, but for `wake`.
#pragma once

#include "platform/wing/errors.h"
#include "platform/wing/platform_table.h"

namespace wing {

// Does nothing when it has started already. Without a display, any platform means the null platform.
bool init(platform_id = platform_id::any);
void terminate();  // destroys all windows
// Any, before the start.
platform_id platform();
platform_table* get_platform_table();

// Starts the layer when nobody has. The controller is attached before the window shows. Null, with an error, when there
// can be no such window.
tool::handle<window> open_window(const window_hints&, window_controller&, window* owner = nullptr);
// Fills a window that a host has made. Its id stays the handle of the new one.
tool::handle<window> adopt_window(native_id, window_controller&);
void destroy_window(window&);
window* window_from_native(native_id);
const std::vector<tool::handle<window>>& all_windows();

// ---- The keyboard and mouse of the user
bool is_key_down(int key);
bool is_button_down(mouse_button);
int held_modifiers();
double get_time();  // seconds since the start

// ---- The loop: wing/event_loop.cpp
// Handles what has come: the desktop's events, posted work and timers of the thread, updates, painting. When there is
// nothing, it first sleeps until there is, or until this time of async::clock_ms.
void pump(int64_t deadline = 0);
// For whoever goes on without the loop after a window has closed: shows what lay below it, and hands nothing else over.
void paint_uncovered();
// Ends the sleep. From any thread.
void wake();
// For hosts with a loop of their own: readable when `pump` has something to do, due times included.
int event_descriptor();

}  // namespace wing

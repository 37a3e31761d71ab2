// What each platform does in its own way. There is one of it, from the first window on.
#pragma once

#include "platform/exchange/drag.h"
#include "platform/wing/window.h"

#include <poll.h>
#include <map>
#include <memory>
#include <vector>

namespace wing {

enum class platform_id { any = 0, windows, macos, wayland, x11, gtk, null };

// A window of somebody else that lies inside one of ours. It goes back to the desktop, hidden, when this ends.
class embedded_window {
public:
    virtual ~embedded_window() = default;
    // In pixels of our window's client area. Only the part that is visible shows; an empty one hides it.
    virtual void show(const gool::rect& box, const gool::rect& visible) = 0;
};

class platform_table {
public:
    virtual ~platform_table() = default;
    virtual platform_id id() const = 0;

    // Null, with an error, when there can be no such window.
    virtual tool::handle<window> open_window(const window_hints&, window* owner) = 0;
    // Fills a host's window with one of ours.
    virtual tool::handle<window> adopt_window(native_id) { return nullptr; }
    // Null when there is no such window.
    virtual std::unique_ptr<embedded_window> embed(window& /*into*/, native_id) { return nullptr; }
    virtual bool can_be_transparent() const { return true; }
    virtual bool can_be_shaped() const { return true; }  // other than as rectangles
    virtual bool has_frames() const { return false; }    // that somebody draws around windows

    virtual tool::handle<cursor> create_cursor(const picture&, gool::point /*hot_spot*/) { return new cursor; }
    virtual tool::handle<cursor> create_standard_cursor(cursor_shape) { return new cursor; }
    // Kept until the platform ends: by the number of the picture and its width; 0 for the standard ones.
    std::map<std::pair<int, int>, tool::handle<cursor>> cursors;

    // The list as it is now; empty when there are none.
    virtual tool::array<tool::handle<monitor>> find_monitors() { return {}; }

    // What a key writes without modifiers; empty for none.
    virtual tool::string key_name(int scan_code) const = 0;
    virtual int scan_code(int key) const = 0;  // -1 for none

    // What programs copy. Null when there is nothing.
    virtual bool put_on_clipboard(tool::handle<exchange_data>) = 0;
    virtual tool::handle<exchange_data> get_clipboard() = 0;
    // What people have marked last, in any program, for whoever presses the middle button.
    virtual bool put_marked(tool::handle<exchange_data>) = 0;
    virtual tool::handle<exchange_data> get_marked() = 0;
    // The window's owner hears of what is dragged over it.
    virtual void accept_drops(window&) {}
    // From a window in which a button is down. It goes on while the platform pumps.
    virtual void start_drag(window&, tool::handle<drag> d) { d->effect = 0; }
    virtual void cancel_drag() {}

    // Hands over what has arrived, without waiting.
    virtual void pump() {}
    // Waits a moment until the desktop has taken a closed window away, and tells only what that has uncovered.
    virtual void hand_over_uncovered() {}
    // What ends the sleep of the thread, and how long it may last: 0 while something waits to be handed over, -1 for as
    // long as nothing comes.
    virtual void add_descriptors(std::vector<pollfd>&) {}
    virtual int next_due_ms() { return -1; }
};

std::unique_ptr<platform_table> create_null_platform();
// Null without a display.
std::unique_ptr<platform_table> create_x11_platform();

}  // namespace wing

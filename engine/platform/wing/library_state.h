// What the windowing layer knows, for its own files. Each thread has its own: its windows, and its way to the desktop.
#pragma once

#include "foundation/dispatch.h"
#include "platform/wing/keys.h"
#include "platform/wing/wing.h"

#include <array>

namespace wing {

struct input_state {
    std::array<bool, keys::count> keys{};
    std::array<bool, 8> buttons{};
    int modifiers = 0;
};

struct library_state {
    static library_state& instance();
    ~library_state();

    std::shared_ptr<platform_table> platform;   // a pump keeps it when somebody ends the layer
    std::string why_unseen;                     // why no window can show, while one that shows nothing stands in
    std::vector<tool::handle<window>> windows;  // as they were opened
    tool::array<tool::handle<monitor>> monitors;
    input_state input;
    // The owner hears of the focus at once, and of the activation after the pump: the focus may only be passing
    // through.
    tool::weak_handle<window> focused, active;
    bool focus_changed = false;
    tool::handle<tool::async::dispatch> dispatch = tool::async::dispatch::current();
};

// Finds out which monitors have come and gone.
void refresh_monitors();
void send_activations();
// Somebody has asked a window to close. Keys wait until that is decided: they are for those who stay.
bool is_closing_due();
void start_event_loop();
void stop_event_loop();

}  // namespace wing

// A display of its own for a test, with a user who moves the mouse and types. It is the one that the engine opens.
#pragma once

#include "platform/wing/wing.h"

#include <functional>
#include <string>
#include <vector>

typedef struct _XDisplay Display;

namespace tests {

// A program that runs as long as the object lives.
class child_process {
public:
    explicit child_process(const std::vector<std::string>& command);
    ~child_process();
    child_process(const child_process&) = delete;
    void send(int signal) const;
    void limit_files(size_t size) const;  // none may grow beyond it; RLIM_INFINITY ends that

private:
    int id_;
};

class x11_desktop {
public:
    explicit x11_desktop(bool with_window_manager = true);
    ~x11_desktop();

    // What the user does, in pixels of the screen. Buttons and keys as X11 names them: 1 is the left one; "Alt_L", "a".
    void move_mouse(int x, int y);
    void push_mouse(int dx, int dy);
    void press(int button, bool down);
    void click(int x, int y, int button = 1);
    void key(const char* name, bool down);
    void type(const char* name) { key(name, true), key(name, false); }
    // The window manager has taken note that the button of a drag is up. Until then, presses go to it.
    bool has_free_pointer();

    Display* user() const { return user_; }  // another program's connection

private:
    std::unique_ptr<child_process> server_, manager_;
    Display* user_ = nullptr;
};

// Handles events until the condition holds; false after five seconds.
bool wait_until(const std::function<bool()>&);
void pump_for(int milliseconds);

}  // namespace tests

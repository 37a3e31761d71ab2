// Which window has the keyboard, and what the window manager does to it meanwhile.
#pragma once

#include "platform/x11/connection.h"

#include "foundation/weak_handle.h"

namespace x11 {

class platform;
class window;

class focus {
public:
    explicit focus(platform& p) : platform_(p) {}

    // It counts as focused from now on. When the desktop doesn't agree, it loses the focus again.
    void ask(window&);
    void on_event(window&, const XIFocusInEvent&);
    void check_answer(int64_t now);
    int64_t answer_due() const { return due_; }

private:
    void follow_server();
    void on_grab(window&, const XIFocusInEvent&);

    platform& platform_;
    tool::weak_handle<window> holder_, asked_, moving_;
    int64_t due_ = 0;
};

}  // namespace x11

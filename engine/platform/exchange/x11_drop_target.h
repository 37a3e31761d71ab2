// What other programs drag over our windows. They tell it in messages, and give the data to whoever asks.
#pragma once

#include "platform/exchange/exchange_data.h"
#include "platform/wing/native_events.h"
#include "platform/x11/libraries.h"

#include "foundation/weak_handle.h"

#include <map>

namespace x11 {

class platform;
class window;

class drop_target {
public:
    explicit drop_target(platform&);

    // Has other programs know that the window takes drops. They find only the top-level window of a host: unless it
    // takes them itself, it names ours.
    void add(window&);
    void remove(window&);

    // To the window's owner, at a place on the screen. Drags of this program call it, too.
    wing::native_answer tell(window&, wing::exchange_step, gool::point, wing::exchange_data*);

private:
    struct visit {
        Window source = none;
        tool::handle<wing::exchange_data> data;
        tool::weak_handle<window> over;
        bool has_entered = false;  // only its first place tells
        gool::point at;
        int effect = 0;
    };

    bool handle(const XClientMessageEvent&);
    void enter(const XClientMessageEvent&);
    void move(const XClientMessageEvent&);
    void drop(const XClientMessageEvent&);
    void leave();
    Atom action() const;

    platform& platform_;
    std::map<Window, tool::weak_handle<window>> known_as_;  // to other programs
    visit visit_;
};

}  // namespace x11

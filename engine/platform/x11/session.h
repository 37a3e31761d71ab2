// What happens to the user's session: sleep, shutdown, a locked screen.
#pragma once

#include "platform/dbus/bus.h"

namespace x11 {

// Tells every window. Without the system's bus, nothing is known of it.
class session {
public:
    session();

private:
    const tool::handle<dbus::bus> bus_;
};

}  // namespace x11

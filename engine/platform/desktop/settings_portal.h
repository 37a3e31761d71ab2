// The user's choice of looks, as the desktop tells it to all programs.
#pragma once

#include "platform/dbus/bus.h"

#include <functional>

namespace xwing {

// Keeps platform::desktop_look and the theme of the icons up to date. Without such a service, they stay as they are.
class settings_portal {
public:
    explicit settings_portal(std::function<void()> changed);

private:
    const tool::handle<dbus::bus> bus_;
    const std::function<void()> changed_;
};

}  // namespace xwing

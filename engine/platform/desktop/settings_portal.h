// The user's choice of looks, as the desktop tells it to all programs.
#pragma once

#include "platform/dbus/bus.h"
#include "platform/system_services.h"

#include <functional>

namespace xwing {

// Keeps platform::desktop_look up to date. Without such a service, it stays as it is.
class settings_portal {
public:
    explicit settings_portal(std::function<void()> changed);

private:
    void publish(const platform::desktop_look&);

    const tool::handle<dbus::bus> bus_;
    const std::function<void()> changed_;
};

}  // namespace xwing

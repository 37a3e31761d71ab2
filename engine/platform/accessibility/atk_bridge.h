// The pages in windows, told to screen readers and other assistive programs.
#pragma once

#include "platform/dbus/bus.h"

#include <functional>

namespace atk {

// Waits until the desktop says that somebody assists; only then is anything loaded.
class reader_watch {
public:
    explicit reader_watch(std::function<void()> changed);  // platform::desktop_look, by whether a screen reader runs

private:
    void take(const dbus::message& properties);

    const tool::handle<dbus::bus> bus_;
    const std::function<void()> changed_;
};

}  // namespace atk

// The pages in windows, told to screen readers and other assistive programs.
#pragma once

#include "platform/dbus/bus.h"

namespace atk {

// Waits until the desktop says that somebody assists; only then is anything loaded.
class reader_watch {
public:
    reader_watch();

private:
    tool::handle<dbus::bus> bus_;
};

}  // namespace atk

// Who sees the keys before any window does, as screen readers have their commands on them.
#pragma once

#include "foundation/text.h"

#include <functional>

namespace wing {

struct watched_key {
    unsigned symbol, modifiers;  // as X counts them
    int scan_code;
    bool down;
    tool::string text;
    unsigned time;
};

// Answers whether the key was a command, which no window hears then.
inline std::function<bool(const watched_key&)> key_watcher;

}  // namespace wing

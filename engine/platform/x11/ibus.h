// The composer of most desktops, reached over a bus of its own.
#pragma once

#include "platform/x11/input_method.h"

namespace x11 {

// Null when it isn't running. It may come later: ask again.
std::unique_ptr<composer> connect_ibus(input_method&);

}  // namespace x11

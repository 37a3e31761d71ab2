// The composer of most desktops, reached over a bus of its own.
#pragma once

#include "platform/x11/input_method.h"

namespace x11 {

// Null when it isn't running. It may come later: ask again.
// Where the one before has fallen silent, keys don't wait for it until it has answered something.
std::unique_ptr<composer> connect_ibus(input_method&, bool is_doubted);

}  // namespace x11

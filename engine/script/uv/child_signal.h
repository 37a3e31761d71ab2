// The signal by which the system tells that a program has ended.
#pragma once

namespace qjs {

// Before libuv starts a program: it takes the signal for itself, and later gives it to nobody. From now on, the host's
// own handler hears of it, too.
void share_child_signal();

}  // namespace qjs

// Who goes on without a pause goes on with the same step, and takes all of it back at once.
#pragma once

#include "foundation/dispatch.h"

namespace html::behavior {

class typing_pace {
public:
    // Whether the edit that is made now comes soon after the last one.
    bool goes_on() {
        constexpr int pause_ms = 1000;
        const int64_t now = tool::async::clock_ms();
        return now - std::exchange(last_, now) < pause_ms;
    }

private:
    int64_t last_ = INT64_MIN / 2;
};

}  // namespace html::behavior

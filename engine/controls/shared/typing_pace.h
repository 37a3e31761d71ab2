// Whoever types on without a pause means the same word, or the same step to take back.
#pragma once

#include "foundation/dispatch.h"

namespace html::behavior {

class typing_pace {
public:
    // Whether what is typed now comes soon after the last letter.
    bool goes_on() {
        constexpr int pause_ms = 1000;
        const int64_t now = tool::async::clock_ms();
        return now - std::exchange(last_, now) < pause_ms;
    }

    void pause() { last_ = long_ago; }

private:
    static constexpr int64_t long_ago = INT64_MIN / 2;
    int64_t last_ = long_ago;
};

}  // namespace html::behavior

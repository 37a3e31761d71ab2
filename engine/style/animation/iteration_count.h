// How often an animation goes through its keyframes, as the integer of the style holds it.
#pragma once

#include "style/style_codes.h"

#include <algorithm>
#include <cmath>

namespace html {

// Whole rounds are their own code, and 0 is the usual one. What else there is counts in thousandths, below −1000.
inline int iteration_code(double rounds) {
    constexpr double most = 1e6;
    rounds = std::clamp(rounds, 0.0, most);
    return rounds && rounds == std::floor(rounds) ? int(rounds) : -1000 - int(rounds * 1000);
}
inline double iterations_of(int code) {
    if (code == endless_iterations) return HUGE_VAL;
    return code <= -1000 ? (-1000 - code) / 1000.0 : code ? code : 1;
}

}  // namespace html

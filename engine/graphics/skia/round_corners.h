// A page has the same few round corners again and again.
#pragma once

#include "graphics/rounded_box.h"

#include "include/core/SkCanvas.h"

#include <vector>

namespace xskia {

// Draws each kind of corner once, and copies it into frames from then on.
class round_corners {
public:
    static round_corners& of_thread();

    // False for what the canvas has to draw.
    bool fill(SkCanvas&, gool::argb, const gool::rounded_box& outer, const gool::rounded_box& inner);

private:
    // A small ring with these corners. Between them, all such rings are straight.
    struct sample {
        gool::rounded_box outer, inner;
        std::vector<uint8_t> coverage;
    };
    const uint8_t* coverage_of(const gool::rounded_box& outer, const gool::rounded_box& inner);

    std::vector<sample> samples_;
};

}  // namespace xskia

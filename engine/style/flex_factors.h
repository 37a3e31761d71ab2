// How a box takes part in sharing the length of a flexible line.
#pragma once

#include "style/length.h"

namespace html {

struct flex_factors {
    double grow = 0, shrink = 1;
    size_v basis = length_keyword::automatic;

    // What "flex" holds: "2", "1 0 100px", "none"; without a value, boxes shrink but don't grow.
    static flex_factors of(const tool::value& flex);
    bool set_basis(const tool::value&);
    tool::value to_value() const;  // undefined for the usual ones
};

}  // namespace html

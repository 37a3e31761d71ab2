// Easing: maps the linear progress of an animation onto a curve.
#pragma once

#include "foundation/value.h"

namespace html {

struct easing {
    using curve = float (*)(const easing&, float progress);

    // One of 43 names, cubic-bezier(x1, y1, x2, y2), steps(n, place), or none: a null function.
    static easing from_value(const tool::value&);
    static easing from_name(tool::chars);

    bool is_given() const { return function; }
    // "ease" where none was given.
    easing or_default() const;
    // Progress is brought into 0 to 1.
    float at(float progress) const;

    uint32_t hash() const;
    friend bool operator==(const easing&, const easing&) = default;

    curve function = nullptr;
    bool reverse = false;
    float x1 = 0, y1 = 0, x2 = 0, y2 = 0;
};

}  // namespace html

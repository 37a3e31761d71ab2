// Angles and durations, with the unit that they were written in.
#pragma once

#include <limits>

namespace tool {

// Infinity equals itself, which NaN doesn't, so is_set() and the comparisons work with plain
// operators.
inline constexpr double unset_number = std::numeric_limits<double>::infinity();

enum class angle_unit { rad, deg, grad, turn };

// The unit counts in comparisons: 180 deg and the same angle in rad are not equal.
struct angle {
    double radians = unset_number;
    angle_unit unit = angle_unit::rad;

    static constexpr double radians_per(angle_unit unit) {
        constexpr double pi = 3.14159265358979323846;
        return unit == angle_unit::deg    ? pi / 180
               : unit == angle_unit::grad ? pi / 200
               : unit == angle_unit::turn ? 2 * pi
                                          : 1;
    }
    static constexpr angle of(double number, angle_unit unit) { return {number * radians_per(unit), unit}; }
    constexpr bool is_set() const { return radians != unset_number; }
    // An unset angle gives infinity here too; others may come back with a rounding error.
    constexpr double number() const { return radians / radians_per(unit); }
    friend constexpr bool operator==(angle, angle) = default;
};

// The order is that of the table in seconds_per(), which is indexed by it.
enum class time_unit { ms, s, min, h, day };

struct duration {
    double seconds = unset_number;
    time_unit unit = time_unit::ms;

    static constexpr double seconds_per(time_unit unit) {
        constexpr double per[] = {0.001, 1, 60, 3600, 86400};
        return per[int(unit)];
    }
    static constexpr duration of(double number, time_unit unit) {
        // Milliseconds are divided because 0.001 has no exact double, while 1000 has: 1500 ms give
        // 1.5, and 2 min give 120.
        return {unit == time_unit::ms ? number / 1000 : number * seconds_per(unit), unit};
    }
    constexpr bool is_set() const { return seconds != unset_number; }
    friend constexpr bool operator==(duration, duration) = default;
};

}  // namespace tool

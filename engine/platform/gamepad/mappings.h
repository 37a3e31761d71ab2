// What the numbered buttons and axes of each game controller mean.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace wing {

// The standard layout, as scripts know it from browsers.
enum gamepad_button : int {
    button_a,
    button_b,
    button_x,
    button_y,
    left_shoulder,
    right_shoulder,
    button_back,
    button_start,
    button_guide,
    left_stick,
    right_stick,
    pad_up,
    pad_right,
    pad_down,
    pad_left,
    gamepad_button_count,
};
enum gamepad_axis : int { left_x, left_y, right_x, right_y, left_trigger, right_trigger, gamepad_axis_count };

struct gamepad_mapping {
    struct source {
        enum { none, axis, button, hat } kind = none;
        int index = 0;                 // of a hat: 16 times its number, and the bit of the direction
        int8_t scale = 0, offset = 0;  // of an axis, so that what counts lies between -1 and 1
    };
    std::string id, name;
    std::array<source, gamepad_button_count> buttons;
    std::array<source, gamepad_axis_count> axes;
};

// From a line as "ID,NAME,a:b0,leftx:a0,dpup:h0.1,…". Nothing for those of other systems.
std::optional<gamepad_mapping> parse_gamepad_mapping(std::string_view line);
// By the 32 characters of the device's id. Null when nobody knows it.
const gamepad_mapping* find_gamepad_mapping(std::string_view id);

}  // namespace wing

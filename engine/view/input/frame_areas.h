// Pages may draw the frame of their window. They say which of their places belong to it.
#pragma once

#include "graphics/geometry.h"

#include <optional>

namespace html {

class element;
class view;

// By the numbers that handlers of "mousehittest" answer with, or by their names.
struct frame_area {
    enum : int {
        transparent = -1,
        nowhere = 0,
        client = 1,
        caption = 2,
        system_menu = 3,
        minimize = 8,
        maximize = 9,
        left = 10,
        right = 11,
        top = 12,
        top_left = 13,
        top_right = 14,
        bottom = 15,
        bottom_left = 16,
        bottom_right = 17,
        automatic = 18,
        close = 20
    };
};

// In view::script_groups: a script waits for the question.
inline constexpr unsigned scripts_know_frames = 0x10000;

// None when nobody answers.
std::optional<int> ask_frame_area(view&, element* hit, gool::point);

}  // namespace html

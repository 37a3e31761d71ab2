// What films tell their page, and each other.
#pragma once

namespace html::behavior {

struct video_event {
    enum : int {
        ready = 209,
        start = 210,
        stop = 211,
        coordinate = 214,   // whoever repaints several films together answers with its element
        frame_ready = 215,  // to that one
        frame_change = 217,
        paused = 218,
        ended = 219,
        failed = 220
    };
};

}  // namespace html::behavior

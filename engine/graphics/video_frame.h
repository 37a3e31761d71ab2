// Frames of a video as the media pipeline gives them, for a bitmap.
#pragma once

#include "graphics/bitmap.h"

namespace gool {

// The numbers that video sources use; any other counts as rgb32. Rows go from the top down, without gaps.
enum class video_format {
    yv12 = 1,  // brightness, then V and U at half the size
    i420,      // the same with U first
    nv12,      // U and V in pairs
    yuy2,      // two pixels in four bytes: Y U Y V
    rgb24,     // red first
    rgb555,    // words with blue in the lowest bits
    rgb565,
    rgb32,  // as in a bitmap
    bgr32   // red first
};

// The bitmap gets the frame of its own size. Odd sizes share the last colour sample. False, and nothing is changed,
// when the frame is too short; of the two formats with 32 bits, what is there is taken.
bool convert_video_frame(video_format, tool::bytes frame, bitmap&);

}  // namespace gool

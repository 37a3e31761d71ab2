// Colours of screens that don't have eight bits for each channel: 16 for all of them on slow lines, or 30.
#pragma once

#include "graphics/geometry.h"
#include "platform/x11/libraries.h"

#include <array>
#include <optional>

namespace x11 {

class screen_colors {
public:
    // None where the image's pixels are laid out as ours.
    static std::optional<screen_colors> of(const XImage&);

    // This part of both pictures, which are equally wide. The image has its bytes in our order.
    void copy(const uint32_t* from, int width, const gool::rect& part, XImage& to) const;

private:
    explicit screen_colors(const XImage&);
    std::array<std::array<uint32_t, 256>, 3> levels_;  // of blue, green and red, where the pixel has them
};

}  // namespace x11

#include "layout/paint/shadow_blur.h"

#include <algorithm>
#include <vector>

namespace html {

namespace {

// The weights are 1, 2, … radius + 1, … 2, 1. Moving on by one takes away the sum of the values to the left and adds
// that of the values to the right.
void blur_line(uint8_t* line, int count, std::ptrdiff_t step, int radius, std::vector<uint8_t>& copy) {
    for (int i = 0; i < count; ++i) copy[size_t(i)] = line[i * step];
    auto at = [&](int i) { return uint32_t(copy[size_t(std::clamp(i, 0, count - 1))]); };
    uint32_t sum = 0, left = 0, right = 0;
    for (int k = -radius; k <= radius; ++k) {
        sum += at(k) * uint32_t(radius + 1 - std::abs(k));
        (k <= 0 ? left : right) += at(k);
    }
    const uint32_t weight = uint32_t(radius + 1) * uint32_t(radius + 1);
    for (int i = 0; i < count; ++i) {
        line[i * step] = uint8_t(sum / weight);
        right += at(i + radius + 1);
        sum += right - left;
        left += at(i + 1) - at(i - radius);
        right -= at(i + 1);
    }
}

}  // namespace

void blur(uint8_t* values, gool::size size, int horizontal_radius, int vertical_radius) {
    std::vector<uint8_t> copy(size_t(std::max({size.width, size.height, 1})));
    if (horizontal_radius > 0) {
        for (int y = 0; y < size.height; ++y)
            blur_line(values + std::ptrdiff_t(y) * size.width, size.width, 1, horizontal_radius, copy);
    }
    if (vertical_radius > 0) {
        for (int x = 0; x < size.width; ++x) blur_line(values + x, size.height, size.width, vertical_radius, copy);
    }
}

}  // namespace html

// Frames in memory: what is known already is copied there, and needs no drawing.
#pragma once

#include "include/core/SkCanvas.h"
#include "include/core/SkColor.h"

namespace xskia {

// How much of a colour each pixel gets.
struct mask {
    const uint8_t* coverage;
    uint32_t row_size;
    SkIRect area;  // in the frame
};

// Of a canvas, for as long as nobody else draws on it.
class plain_frame {
public:
    explicit plain_frame(SkCanvas&);

    // Nowhere else: a layer, a round clip or a graphics card asks for more than to copy pixels.
    bool is_ready() const { return pixels_; }
    void copy(const mask&, SkColor) const;
    void fill(SkIRect, SkColor) const;

private:
    SkPMColor* at(int x, int y) const {
        return reinterpret_cast<SkPMColor*>(static_cast<char*>(pixels_) + size_t(y) * row_size_) + x;
    }

    void* pixels_;
    size_t row_size_ = 0;
    SkIRect clip_;
};

}  // namespace xskia

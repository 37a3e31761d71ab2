// Pages fill the same place again and again: their own ground, that of a part, that of a box in it.
#pragma once

#include "foundation/color.h"

#include "include/core/SkCanvas.h"
#include "include/core/SkPixmap.h"

#include <vector>

namespace xskia {

// Opaque boxes of a frame wait until something else is drawn. What the next one covers is never filled. Belongs to the
// drawing of a frame, on a canvas in memory; elsewhere nothing waits.
class waiting_fills {
public:
    explicit waiting_fills(SkCanvas& canvas) : canvas_(canvas) { canvas.peekPixels(&frame_); }
    ~waiting_fills() { fill(); }
    waiting_fills(const waiting_fills&) = delete;

    // False for what has to be drawn at once, like everything else.
    bool add(gool::argb, const SkRect&);
    void fill() {
        if (!boxes_.empty()) fill_all();
    }

private:
    struct box {
        SkIRect area;  // in pixels of the frame
        gool::argb color;
    };

    void leave_out(const SkIRect& covered);
    void fill_all();

    SkCanvas& canvas_;
    SkPixmap frame_;
    std::vector<box> boxes_, rest_;
};

}  // namespace xskia

/*
 * Keeps opaque fills back as boxes in pixels, then writes them straight into the frame's memory.
 * add first has leave_out cut the new area out of the boxes that wait, then appends it. Small
 * overlaps are left in, so the boxes must be filled in the order they came.
 */
#include "graphics/skia/waiting_fills.h"

#include "src/core/SkMemset.h"

#include <algorithm>
#include <utility>

namespace xskia {

bool waiting_fills::add(gool::argb color, const SkRect& r) {
    // A layer or a round clip may leave out parts of the box: then it covers less than its area.
    if (gool::color(color).alpha() != 255 || frame_.colorType() != kN32_SkColorType || !canvas_.isClipRect() ||
        canvas_.accessTopLayerPixels(nullptr, nullptr) != frame_.addr())
        return false;
    SkIRect area = canvas_.getTotalMatrix().mapRect(r).round();
    if (!area.intersect(canvas_.getDeviceClipBounds())) return true;
    constexpr size_t worth_waiting_for = 64;
    if (boxes_.size() > worth_waiting_for) fill_all();
    leave_out(area);
    boxes_.push_back({area, color});
    return true;
}

// Cuts a box into up to four parts around what is covered: strips of full width above and below,
// pieces to the left and right between them. Of 200 by 200 pixels, covered from 50 to 150 both
// ways, the strips have 10000 pixels each and the sides 5000. A box that is covered wholly leaves
// no part.
void waiting_fills::leave_out(const SkIRect& covered) {
    constexpr int worth_a_cut = 4096;  // pixels
    rest_.clear();
    for (const box& b : boxes_) {
        const SkIRect& a = b.area;
        SkIRect both;
        if (!both.intersect(a, covered) || (both != a && both.width() * both.height() < worth_a_cut)) {
            rest_.push_back(b);
            continue;
        }
        for (const SkIRect& part :
             {SkIRect{a.fLeft, a.fTop, a.fRight, both.fTop}, SkIRect{a.fLeft, both.fTop, both.fLeft, both.fBottom},
              SkIRect{both.fRight, both.fTop, a.fRight, both.fBottom},
              SkIRect{a.fLeft, both.fBottom, a.fRight, a.fBottom}}) {
            if (!part.isEmpty()) rest_.push_back({part, b.color});
        }
    }
    std::swap(boxes_, rest_);
}

void waiting_fills::fill_all() {
    constexpr int wide = 256;  // for rows that take longer than what begins and ends them
    for (const box& b : boxes_) {
        if (b.area.width() < wide) {
            // add lets in only alpha 255, so the colour is the same when premultiplied.
            SkOpts::rect_memset32(frame_.writable_addr32(b.area.left(), b.area.top()), SkPMColor(b.color),
                                  b.area.width(), frame_.rowBytes(), b.area.height());
            continue;
        }
        for (int y = b.area.top(); y < b.area.bottom(); ++y)
            std::fill_n(frame_.writable_addr32(b.area.left(), y), b.area.width(), SkPMColor(b.color));
    }
    boxes_.clear();
}

}  // namespace xskia

// What of a picture has to be drawn anew.
#pragma once

#include "graphics/geometry.h"

#include <algorithm>
#include <array>

namespace gool {

// A few rectangles: of two small changes far from each other, nothing between them is drawn.
class damage {
public:
    void add(rect r) {
        if (r.is_empty()) return;
        // Joined with those that hardly grow by it, or with the nearest one when there are too many.
        while (count_) {
            auto growth = [&](const rect& part) { return area(part.unite(r)) - area(part) - area(r); };
            rect* nearest = std::min_element(parts_.data(), parts_.data() + count_,
                                             [&](const rect& x, const rect& y) { return growth(x) < growth(y); });
            if (growth(*nearest) > cost_of_another && count_ < parts_.size()) break;
            r = r.unite(*nearest);
            *nearest = parts_[--count_];
        }
        parts_[count_++] = r;
    }

    bool is_empty() const { return !count_; }
    const rect* begin() const { return parts_.data(); }
    const rect* end() const { return parts_.data() + count_; }
    rect bounds() const {
        rect all;
        for (const rect& r : *this) all = all.unite(r);
        return all;
    }

private:
    static constexpr int64_t cost_of_another = 4096;  // pixels drawn in the time that going through a page takes
    static int64_t area(const rect& r) { return int64_t(r.width()) * r.height(); }

    std::array<rect, 4> parts_;
    size_t count_ = 0;
};

}  // namespace gool

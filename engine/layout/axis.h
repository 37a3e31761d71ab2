// Layout does the same along both axes; these pick the fields of one of them.
#pragma once

#include "layout/layout_record.h"
#include "style/computed_style.h"

namespace html::layout {

enum class axis { horizontal, vertical };

// Sides are numbered left, top, right, bottom.
constexpr int start_side(axis a) { return int(a); }
constexpr int end_side(axis a) { return int(a) + 2; }

inline int along(gool::size s, axis a) { return a == axis::horizontal ? s.width : s.height; }

inline const size_v& declared_size(const style& s, axis a) { return a == axis::horizontal ? s.width : s.height; }
inline const size_v& declared_min(const style& s, axis a) { return a == axis::horizontal ? s.min_width : s.min_height; }
inline const size_v& declared_max(const style& s, axis a) { return a == axis::horizontal ? s.max_width : s.max_height; }

inline int content_size(const layout_record& l, axis a) { return a == axis::horizontal ? l.width : l.height; }

// On each side of what stands in the middle. Browsers draw half a pixel on the next whole one.
constexpr int half_of(int room) { return (room + 1) >> 1; }

// Grows with what is included; nothing yet while it is empty.
struct extent {
    int from = 0, to = 0;
    bool is_empty = true;
    void include(int start, int end) {
        from = is_empty ? start : std::min(from, start);
        to = is_empty ? end : std::max(to, end);
        is_empty = false;
    }
};

}  // namespace html::layout

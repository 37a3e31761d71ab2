// Shadows of boxes. A blurred one is made once, small, and stretched around every box that is large enough.
#pragma once

#include "dom/element.h"
#include "graphics/bitmap.h"
#include "graphics/path.h"

#include <unordered_map>

namespace html {

struct shadow_shape {
    bool inset = false;
    bool is_covered = false;  // it goes on below the soft edge of an opaque box
    int x = 0, y = 0, blur = 0, spread = 0;
    gool::color color;
    gool::corner_radii radii;
    gool::insets borders;  // of an inset one, which lies inside them
    gool::size size;

    // What of the box the shadow lies below, too.
    gool::insets soft_edge() const { return is_covered ? gool::insets{1, 1, 1, 1} : gool::insets(); }
    // For a value of the blurred shape, and how much of it shows there.
    uint32_t pixel(int value, int shows = 255) const;

    friend bool operator==(const shadow_shape&, const shadow_shape&) = default;
    uint32_t hash() const;
};

struct shadow_picture {
    tool::handle<gool::bitmap> pixels;
    gool::rect area;  // around a box of the shape's size
    int64_t bytes() const { return int64_t(area.width()) * area.height() * 4; }
};

// A view's own. Those that weren't painted for the longest time go when all take too much.
class shadow_cache {
public:
    const shadow_picture& find(const shadow_shape&);

private:
    struct by_hash {
        size_t operator()(const shadow_shape& s) const { return s.hash(); }
    };
    struct kept {
        shadow_picture picture;
        uint64_t last_use = 0;
    };
    std::unordered_map<shadow_shape, kept, by_hash> pictures_;
    uint64_t uses_ = 0;
    int64_t bytes_ = 0;
};

// Those that a box throws lie below its background, and those that its border throws into it lie above.
enum class shadow_side { outside, inside };
void paint_box_shadows(view&, element&, gool::graphics&, gool::point origin, shadow_side);
// An outline that fades away.
void paint_glow(view&, element&, gool::graphics&, const gool::rect& border_box, int width, int offset, gool::color);

}  // namespace html

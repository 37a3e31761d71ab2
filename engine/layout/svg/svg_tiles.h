// The tiles of patterns. Shapes in a tile may be filled with patterns, and those in their tiles again: each tile is
// painted anew where the one around it is, so that a few lines of a drawing could ask for hours.
#pragma once

#include "dom/element.h"
#include "graphics/brush.h"
#include "graphics/geometry.h"

#include <vector>

namespace html::svg {

// What is drawn on a tile. Two shapes in the same tile that look at the same picture share it: it is painted once.
struct tile_content {
    const element* pattern;
    gool::sizef size;
    gool::affine_t plane;  // of the pattern's content, in the tile
    int opacity;

    friend bool operator==(const tile_content&, const tile_content&) = default;
};

struct known_tile {
    tool::handle<gool::image> picture;
    double pixels = 0;  // that are painted for it, with the tiles in it
};

// Lives while a tile is drawn, with all that fills its shapes.
class open_tile {
public:
    // A unit of the tile covers so many pixels.
    explicit open_tile(float scale) : scale_(scale), around_(std::exchange(innermost_, this)) {}
    ~open_tile() { innermost_ = around_; }
    open_tile(const open_tile&) = delete;

    // For the brush that a shape has, wherever it stands.
    static float scale_at(view&, const element& shape);
    static known_tile find(const tile_content&);
    static void keep(const tile_content&, const known_tile&);
    // The same brush; null for a tile that would take too long within the others.
    static tool::handle<gool::brush> paid(const tool::handle<gool::brush>&);

    // That are painted for all tiles in this one.
    double pixels() const { return pixels_; }

private:
    inline static constinit thread_local open_tile* innermost_ = nullptr;

    const float scale_;
    open_tile* const around_;
    std::vector<std::pair<tile_content, known_tile>> known_;
    const gool::image* last_ = nullptr;
    double pixels_ = 0;
};

// In one tile, for those in it: a second's work. What is beyond isn't shown.
inline double most_inner_pixels = 2e8;

// How much longer a line becomes, on average.
inline float scale_of(const gool::affine_t& m) { return std::sqrt(std::abs(m.a * m.d - m.b * m.c)); }

}  // namespace html::svg

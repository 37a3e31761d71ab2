// Transforms in space, in which planes are seen from the front.
#pragma once

#include "graphics/geometry.h"

#include <array>

namespace gool {

struct space_matrix {
    struct point {
        double x, y, z, w;
    };
    // Four columns of four, as "matrix3d()" lists them.
    std::array<double, 16> parts{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    static space_matrix of_plane(const affine_t&);
    static space_matrix translation(double x, double y, double z);
    static space_matrix scaling(double x, double y, double z);
    // About an axis through the origin.
    static space_matrix rotation(std::array<double, 3> axis, double radians);
    // Seen from this distance; from nowhere near for 0.
    static space_matrix perspective(double distance);

    // On a point, the second one acts first.
    friend space_matrix operator*(const space_matrix&, const space_matrix&);
    friend bool operator==(const space_matrix&, const space_matrix&) = default;

    point map(double x, double y, double z = 0) const;
    // Around what a box in the plane looks like; empty where that isn't in front of the viewer as a whole.
    rectf map_box(const rectf&) const;
    // What comes closest to it near a point, without perspective.
    affine_t in_plane(pointf near) const;
    // What comes next lies in the plane that is seen.
    space_matrix flattened() const;
    // Whether the viewer looks at the back of the plane.
    bool shows_back() const;
};

}  // namespace gool

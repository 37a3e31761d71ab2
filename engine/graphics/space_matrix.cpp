/*
 * Builds 4 by 4 transforms and applies them to points and boxes of a plane. The number in row r
 * and column c is parts[c * 4 + r], so 12 to 14 hold the translation and 3, 7 and 11 the
 * perspective. map leaves its result undivided; map_box and in_plane divide by w.
 */
#include "graphics/space_matrix.h"

#include <cmath>

namespace gool {

space_matrix space_matrix::of_plane(const affine_t& m) {
    return {{m.a, m.b, 0, 0, m.c, m.d, 0, 0, 0, 0, 1, 0, m.tx, m.ty, 0, 1}};
}

space_matrix space_matrix::translation(double x, double y, double z) {
    return {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1}};
}

space_matrix space_matrix::scaling(double x, double y, double z) {
    return {{x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1}};
}

// The axis is brought to length 1 first; one without length gives the identity. For a quarter turn
// about (0, 0, 1), c is 0 and s is 1, and (1, 0) goes to (0, 1).
space_matrix space_matrix::rotation(std::array<double, 3> axis, double radians) {
    const double length = std::hypot(axis[0], axis[1], axis[2]);
    if (!length) return {};
    const double x = axis[0] / length, y = axis[1] / length, z = axis[2] / length;
    const double c = std::cos(radians), s = std::sin(radians), rest = 1 - c;
    return {{c + x * x * rest, x * y * rest + z * s, x * z * rest - y * s, 0,  //
             x * y * rest - z * s, c + y * y * rest, y * z * rest + x * s, 0,  //
             x * z * rest + y * s, y * z * rest - x * s, c + z * z * rest, 0,  //
             0, 0, 0, 1}};
}

space_matrix space_matrix::perspective(double distance) {
    space_matrix m;
    // Makes w = 1 - z / distance. From 1000 away, a point at z = 500 gets w = 0.5 and is seen
    // twice as large; from z = 1000 on, w is no longer above 0.
    if (distance > 0) m.parts[11] = -1 / distance;
    return m;
}

space_matrix operator*(const space_matrix& a, const space_matrix& b) {
    space_matrix product;
    for (size_t column = 0; column < 4; ++column) {
        for (size_t row = 0; row < 4; ++row) {
            double sum = 0;
            for (size_t k = 0; k < 4; ++k) sum += a.parts[k * 4 + row] * b.parts[column * 4 + k];
            product.parts[column * 4 + row] = sum;
        }
    }
    return product;
}

space_matrix::point space_matrix::map(double x, double y, double z) const {
    auto row = [&](size_t i) { return parts[i] * x + parts[4 + i] * y + parts[8 + i] * z + parts[12 + i]; };
    return {row(0), row(1), row(2), row(3)};
}

rectf space_matrix::map_box(const rectf& box) const {
    rectf all;
    for (int corner = 0; corner < 4; ++corner) {
        const point p = map(double(corner & 1 ? box.right : box.left), double(corner & 2 ? box.bottom : box.top));
        // A corner level with the viewer or behind has no place in the picture, so the whole box
        // is given up.
        if (p.w <= 0) return {};
        const float x = float(p.x / p.w), y = float(p.y / p.w);
        all = corner
                  ? rectf{std::min(all.left, x), std::min(all.top, y), std::max(all.right, x), std::max(all.bottom, y)}
                  : rectf{x, y, x, y};
    }
    return all;
}

affine_t space_matrix::in_plane(pointf near) const {
    const point p = map(double(near.x), double(near.y));
    const double w = p.w > 0 ? p.w : 1, x = p.x / w, y = p.y / w;
    // The slopes of x / w and y / w at this point. With w above 0, tx and ty then make the point
    // itself land where map puts it.
    affine_t m{float((parts[0] - x * parts[3]) / w),
               float((parts[1] - y * parts[3]) / w),
               float((parts[4] - x * parts[7]) / w),
               float((parts[5] - y * parts[7]) / w),
               0,
               0};
    m.tx = float(x) - m.a * near.x - m.c * near.y;
    m.ty = float(y) - m.b * near.x - m.d * near.y;
    return m;
}

space_matrix space_matrix::flattened() const {
    space_matrix flat = *this;
    // Clears the row and the column of z, so depth neither comes out nor goes in. 3 and 7 stay:
    // the plane keeps its perspective.
    for (size_t i : {2, 6, 8, 9, 11, 14}) flat.parts[i] = 0;
    flat.parts[10] = 1;
    return flat;
}

namespace {

// Of what is left without one row and one column.
double minor_of(const space_matrix& m, size_t row, size_t column) {
    std::array<double, 9> left{};
    size_t n = 0;
    for (size_t c = 0; c < 4; ++c) {
        for (size_t r = 0; r < 4; ++r) {
            if (c != column && r != row) left[n++] = m.parts[c * 4 + r];
        }
    }
    return left[0] * (left[4] * left[8] - left[5] * left[7]) - left[3] * (left[1] * left[8] - left[2] * left[7]) +
           left[6] * (left[1] * left[5] - left[2] * left[4]);
}

}  // namespace

bool space_matrix::shows_back() const {
    double determinant = 0;
    for (size_t row = 0; row < 4; ++row) determinant += (row % 2 ? -1 : 1) * parts[row] * minor_of(*this, row, 0);
    // Has the sign of the inverse's number in row 2, column 2, without dividing by a determinant
    // that may be 0. Half a turn about y gives -1 times 1, the back; mirroring x gives -1 times
    // -1, still the front.
    return minor_of(*this, 2, 2) * determinant < 0;
}

}  // namespace gool

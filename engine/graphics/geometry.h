// Points, sizes, rectangles and the affine matrix. Plain values; none allocates.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace gool {

// An integer measure that isn't set, or is inherited; both count as 0 where a number is needed.
inline constexpr int unset_int = int(0x80000000);
inline constexpr int inherit_int = int(0x80000001);
constexpr bool is_set(int n) { return n != unset_int && n != inherit_int; }
constexpr int or_zero(int n) { return is_set(n) ? n : 0; }

// Of a number from anywhere: none where it isn't one. What lies too far away to be seen stays near
// enough for sums of places to be right.
constexpr int whole_pixels(double n) {
    constexpr double farthest = 1 << 28;
    return n != n ? 0 : int(std::clamp(n, -farthest, farthest));
}

inline constexpr float unset_float = std::numeric_limits<float>::infinity();

namespace geom {

template <class T>
struct point_t {
    T x = 0, y = 0;

    friend constexpr point_t operator+(point_t a, point_t b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr point_t operator-(point_t a, point_t b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr bool operator==(point_t, point_t) = default;
};

template <class T>
struct size_t_ {
    T width = 0, height = 0;
    friend constexpr bool operator==(size_t_, size_t_) = default;
};

template <class T>
struct insets_t {
    T left = 0, top = 0, right = 0, bottom = 0;

    constexpr T horizontal() const { return left + right; }
    constexpr T vertical() const { return top + bottom; }
    // By side: 0 left, 1 top, 2 right, 3 bottom.
    constexpr T& operator[](int side) { return side == 0 ? left : side == 1 ? top : side == 2 ? right : bottom; }
    constexpr T operator[](int side) const { return const_cast<insets_t&>(*this)[side]; }
    friend constexpr insets_t operator+(const insets_t& a, const insets_t& b) {
        return {a.left + b.left, a.top + b.top, a.right + b.right, a.bottom + b.bottom};
    }
    friend constexpr bool operator==(const insets_t&, const insets_t&) = default;
};

// The nine points of a box, as on a numeric keypad; other codes name none.
enum class anchor { bottom_left = 1, bottom, bottom_right, left, center, right, top_left, top, top_right };

// Empty when left ≥ right or top ≥ bottom, while a point on the right or bottom edge still counts as inside.
template <class T>
struct rect_t {
    T left = 0, top = 0, right = 0, bottom = 0;

    static constexpr rect_t at(point_t<T> origin, size_t_<T> size) {
        return {origin.x, origin.y, origin.x + size.width, origin.y + size.height};
    }

    constexpr T width() const { return right - left; }
    constexpr T height() const { return bottom - top; }
    constexpr size_t_<T> size() const { return {width(), height()}; }
    constexpr point_t<T> origin() const { return {left, top}; }
    constexpr bool is_empty() const { return left >= right || top >= bottom; }
    constexpr bool contains(point_t<T> p) const { return left <= p.x && p.x <= right && top <= p.y && p.y <= bottom; }
    constexpr bool overlaps(const rect_t& o) const {
        return left < o.right && o.left < right && top < o.bottom && o.top < bottom;
    }

    // May come out empty; nothing is put in order.
    constexpr rect_t intersect(const rect_t& o) const {
        return {std::max(left, o.left), std::max(top, o.top), std::min(right, o.right), std::min(bottom, o.bottom)};
    }
    // An empty rectangle takes the other one; an empty other one changes nothing.
    constexpr rect_t unite(const rect_t& o) const {
        if (is_empty()) return o;
        if (o.is_empty()) return *this;
        return {std::min(left, o.left), std::min(top, o.top), std::max(right, o.right), std::max(bottom, o.bottom)};
    }
    constexpr rect_t include_point(T x, T y) const {
        if (is_empty()) return {x, y, x, y};
        return {std::min(left, x), std::min(top, y), std::max(right, x), std::max(bottom, y)};
    }
    template <class U>
    constexpr rect_t inflated(const insets_t<U>& by) const {
        return {left - by.left, top - by.top, right + by.right, bottom + by.bottom};
    }
    template <class U>
    constexpr rect_t deflated(const insets_t<U>& by) const {
        return {left + by.left, top + by.top, right - by.right, bottom - by.bottom};
    }
    constexpr rect_t inflated(T by) const { return {left - by, top - by, right + by, bottom + by}; }
    constexpr rect_t translated(T dx, T dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
    constexpr rect_t translated(point_t<T> by) const { return translated(by.x, by.y); }

    constexpr point_t<T> point_of(anchor a) const {
        int code = int(a);
        if (code < 1 || code > 9) return {};
        int column = (code - 1) % 3, row = (code - 1) / 3;
        return {column == 0   ? left
                : column == 1 ? (left + right) / 2
                              : right,
                row == 0   ? bottom
                : row == 1 ? (top + bottom) / 2
                           : top};
    }
    // Moved, with its size, so that its anchor point lies on the given one.
    constexpr rect_t origin_for_anchor(anchor a, point_t<T> p) const {
        int code = int(a);
        if (code < 1 || code > 9) return *this;
        int column = (code - 1) % 3, row = (code - 1) / 3;
        T w = width() < 0 ? -width() : width(), h = height() < 0 ? -height() : height();
        return at({p.x - (column == 0   ? 0
                          : column == 1 ? w / 2
                                        : w),
                   p.y - (row == 2   ? 0
                          : row == 1 ? h / 2
                                     : h)},
                  {w, h});
    }
    // Cut to the extent of the bounds, then moved into them.
    constexpr rect_t move_inside(const rect_t& bounds) const {
        if (bounds.is_empty()) return *this;
        T w = std::min(width(), bounds.width()), h = std::min(height(), bounds.height());
        return at({std::max(bounds.left, std::min(left, bounds.right - w)),
                   std::max(bounds.top, std::min(top, bounds.bottom - h))},
                  {w, h});
    }

    // Always in order: a negative extent counts as positive.
    constexpr rect_t<float> to_rectf() const {
        auto positive = [](T n) { return float(n < 0 ? -n : n); };
        return {float(left), float(top), float(left) + positive(width()), float(top) + positive(height())};
    }

    friend constexpr bool operator==(const rect_t&, const rect_t&) = default;
};

// Maps (x, y) to (a·x + c·y + tx, b·x + d·y + ty).
struct affine_t {
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    static constexpr affine_t translation(float x, float y) { return {1, 0, 0, 1, x, y}; }
    static constexpr affine_t scaling(float x, float y) { return {x, 0, 0, y, 0, 0}; }
    static affine_t rotation(float radians) {
        float sine = std::sin(radians), cosine = std::cos(radians);
        return {cosine, sine, -sine, cosine, 0, 0};
    }

    // This matrix first, then the other.
    constexpr affine_t& multiply(const affine_t& o) {
        return *this = {a * o.a + b * o.c, a * o.b + b * o.d,          c * o.a + d * o.c,
                        c * o.b + d * o.d, tx * o.a + ty * o.c + o.tx, tx * o.b + ty * o.d + o.ty};
    }
    constexpr point_t<float> map(point_t<float> p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    // The box around the mapped corners.
    rect_t<float> map_box(const rect_t<float>&) const;
    // False, with the target untouched, when it flattens everything to a line or a point.
    bool invert(affine_t& out) const;

    bool is_identity(float tolerance = 1e-7f) const;
    // Equal within 1e-7 in every component.
    friend bool operator==(const affine_t&, const affine_t&);
};

}  // namespace geom

using point = geom::point_t<int>;
using pointf = geom::point_t<float>;
using size = geom::size_t_<int>;
using sizef = geom::size_t_<float>;
using rect = geom::rect_t<int>;
using rectf = geom::rect_t<float>;
using insets = geom::insets_t<int>;
using insets16 = geom::insets_t<short>;
using geom::affine_t;
using geom::anchor;

// The smallest in whole pixels that holds the other.
inline rect enclosing_rect(const rectf& r) {
    return {int(std::floor(r.left)), int(std::floor(r.top)), int(std::ceil(r.right)), int(std::ceil(r.bottom))};
}

// Device pixels against device-independent ones, of which 96 make an inch. Windows and views are providers.
class resolution_provider {
public:
    virtual void set_pixels_per_inch(gool::size) = 0;
    virtual gool::size pixels_per_inch() const = 0;
    virtual void refresh_resolution() = 0;
    virtual bool scales_values() const = 0;  // whether CSS pixels follow the resolution
    virtual int system_metric(int length_keyword) const = 0;
    virtual gool::size viewport_size() const = 0;

    pointf dips_to_pixels_f(float x, float y) const;
    point dips_to_pixels(float x, float y) const;  // truncated
    pointf pixels_to_dips(float x, float y) const;
    pointf to_dips(float x, float y) const;  // unchanged when values aren't scaled

protected:
    ~resolution_provider() = default;
};

// For code that has no window.
class desktop_resolution_provider final : public resolution_provider {
public:
    static desktop_resolution_provider& instance();

    void set_pixels_per_inch(gool::size ppi) override { ppi_ = ppi; }
    gool::size pixels_per_inch() const override;
    void refresh_resolution() override;
    bool scales_values() const override;
    int system_metric(int) const override { return 10; }
    gool::size viewport_size() const override { return {300, 150}; }

private:
    gool::size ppi_;
};

}  // namespace gool

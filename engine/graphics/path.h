// Vector paths. Coordinates are floats in user units, angles radians.
#pragma once

#include "foundation/array.h"
#include "foundation/native_function.h"
#include "graphics/geometry.h"

namespace gool {

struct corner_radii {
    pointf top_left, top_right, bottom_right, bottom_left;
    constexpr bool is_zero() const { return *this == corner_radii(); }
    // Scaled down together until neighbouring corners fit the box.
    corner_radii fitted(float width, float height) const;
    friend constexpr bool operator==(const corner_radii&, const corner_radii&) = default;
};

// Made by the drawing back end; the base supplies the composite operations.
class path : public tool::resource_x<path>, public tool::script_expando_interface {
public:
    enum class segment_kind { move, line, quadratic, cubic, close };
    struct segment {
        segment_kind kind;
        pointf points[3];  // controls first, the end last; none for close
    };
    enum class boolean_operation { unite = 0, intersect = 1, exclude = 2, subtract = 3 };

    std::string_view class_name() const override { return "gool.path"; }
    bool query_interface(std::string_view name, void** out) override;

    virtual void reset() = 0;
    virtual void start_figure(float x, float y) = 0;
    virtual void move_to(float x, float y, bool relative = false) = 0;
    virtual void line_to(float x, float y, bool relative = false) = 0;
    virtual void quadratic_to(float x, float y, float cx, float cy, bool relative = false) = 0;
    virtual void bezier_to(float x, float y, float c1x, float c1y, float c2x, float c2y, bool relative = false) = 0;
    virtual void arc(float cx, float cy, float rx, float ry, float start, float sweep) = 0;
    virtual void arc_to(float x, float y, float rx, float ry, float rotation, bool large, bool clockwise,
                        bool relative = false) = 0;
    virtual void close() = 0;
    virtual void set_fill_rule(bool even_odd) = 0;

    virtual bool is_empty() const = 0;
    virtual rectf bounds() const = 0;
    virtual pointf current_point() const = 0;
    virtual bool fill_contains(float x, float y) const = 0;
    // 255 when the back end can't tell.
    virtual int stroke_contains(float x, float y, float width) const;
    virtual tool::array<segment> segments() const = 0;
    // Of all its figures, one after the other.
    virtual float length() const = 0;
    // How many a row of pixels crosses, in the mean. What fills, cuts or combines takes a time that grows with its
    // square. 0 for simple paths.
    virtual float lines_in_row() const = 0;
    // Where a line along the path gets to, and where it leads from there, in radians.
    struct place {
        pointf at;
        float direction = 0;
    };
    virtual place place_after(float distance) const = 0;

    virtual void offset(float dx, float dy) = 0;
    virtual tool::handle<path> combine(boolean_operation, const path& other) const = 0;
    virtual tool::handle<path> scaled(float sx, float sy) const = 0;

    void horizontal_line_to(float x, bool relative = false);
    void vertical_line_to(float y, bool relative = false);
    void add_polygon(tool::slice<pointf>, bool even_odd = false);
    void add_polygon_with_hole(tool::slice<pointf> outer, tool::slice<pointf> inner);
    void add_rect(const rectf&);
    // The contour runs down the left side first.
    void add_rounded_rect(const rectf&, const corner_radii&);
    void add_arc_by_quarters(float start, float cx, float cy, float rx, float ry, float sweep);
    // The arc of a radius between two tangents, as on a script's canvas.
    void arc_to_tangent(float x1, float y1, float x2, float y2, float radius);
};

}  // namespace gool

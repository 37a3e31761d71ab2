// What fills and strokes are painted with: a colour, a gradient or a repeated image.
#pragma once

#include "foundation/array.h"
#include "foundation/color.h"
#include "foundation/resource.h"
#include "graphics/geometry.h"

namespace gool {

class graphics;
class image;

// Shared, and unchanged once it has been drawn with or hashed.
class brush : public tool::resource_x<brush> {
public:
    enum class kind { gradient = 0, solid, linear, radial, conic, image };

    virtual kind get_kind() const = 0;
    virtual uint32_t hash() const = 0;
    virtual bool equals(const brush&) const = 0;
    bool is_gradient() const { return get_kind() != kind::solid && get_kind() != kind::image; }

    // What the back end made of this brush; it releases it with the brush.
    mutable tool::handle<tool::resource> backend_shader;
};

class solid_brush final : public brush {
public:
    explicit solid_brush(argb color) : color(color) {}
    kind get_kind() const override { return kind::solid; }
    uint32_t hash() const override;
    bool equals(const brush&) const override;

    const argb color;
};

struct gradient_stop {
    argb color = argb::black;
    float position = unset_float;  // counts as 0
};

class gradient_brush : public brush {
public:
    uint32_t hash() const override;
    bool equals(const brush&) const override;

    void add_stop(float position, argb color) { stops.push({color, position}); }

    affine_t transform;
    tool::array<gradient_stop> stops;  // in the order they were added
    // Colours are mixed before they are multiplied by their alpha.
    bool as_in_svg = false;
    // Beyond the ends. As usual, linear gradients are mirrored there; the others, and those of SVG, go on with their
    // last colours.
    enum class spread : uint8_t { usual, last_color, repeated, mirrored } beyond = spread::usual;

protected:
    virtual tool::array<float> geometry() const = 0;  // what the kind adds, for comparing and hashing

private:
    mutable uint32_t hash_ = 0;
};

class linear_brush final : public gradient_brush {
public:
    linear_brush(pointf from, pointf to) : from(from), to(to) {}
    kind get_kind() const override { return kind::linear; }
    const pointf from, to;

protected:
    tool::array<float> geometry() const override { return {from.x, from.y, to.x, to.y}; }
};

class radial_brush final : public gradient_brush {
public:
    radial_brush(pointf center, float rx, float ry) : center(center), rx(rx), ry(ry) {}
    kind get_kind() const override { return kind::radial; }
    const pointf center;
    const float rx, ry;
    // Where the first colour lies, if not in the middle.
    pointf focus = center;
    float focal_radius = 0;

protected:
    tool::array<float> geometry() const override {
        return {center.x, center.y, rx, ry, focus.x, focus.y, focal_radius};
    }
};

// Begins at 12 o'clock, turned by the start angle, and goes once around, or a part of it.
class conic_brush final : public gradient_brush {
public:
    conic_brush(pointf center, float start, float turns = 1) : center(center), start(start), turns(turns) {}
    kind get_kind() const override { return kind::conic; }
    const pointf center;
    const float start, turns;

protected:
    tool::array<float> geometry() const override { return {center.x, center.y, start, turns}; }
};

class image_brush final : public brush {
public:
    explicit image_brush(tool::handle<gool::image> image);
    ~image_brush() override;
    kind get_kind() const override { return kind::image; }
    uint32_t hash() const override;
    bool equals(const brush&) const override;

    const tool::handle<gool::image> image;
    // Of a recording: how large the part is that repeats, and where it lies in the plane of what it fills.
    sizef tile;
    affine_t transform;
    double pixels = 0;  // that are painted for one, with the tiles in it
};

}  // namespace gool

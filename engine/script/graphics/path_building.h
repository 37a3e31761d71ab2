// Adds to a path what scripts ask for. Their coordinates are seen under a transform; those that aren't finite are left
// out, and a line without a start begins a figure.
#pragma once

#include "graphics/path.h"

namespace qjs {

class path_builder {
public:
    explicit path_builder(gool::path& target, const gool::affine_t& transform = {})
        : target_(target), transform_(transform) {}

    void move_to(gool::pointf);
    void line_to(gool::pointf);
    void quadratic_to(gool::pointf control, gool::pointf end);
    void cubic_to(gool::pointf control1, gool::pointf control2, gool::pointf end);
    void arc_to_tangent(gool::pointf corner, gool::pointf ahead, float radius);
    // Angles are radians, from the positive x axis to the positive y axis.
    struct ellipse {
        gool::pointf center;
        float rx, ry, rotation = 0;
    };
    void arc(const ellipse&, float start, float sweep);
    void rect(const gool::rectf&);
    void close();

private:
    // Adds what the function does to a path in the script's own coordinates.
    template <class Build>
    void add_mapped(const gool::affine_t&, Build&&);
    void need_start(gool::pointf);

    gool::path& target_;
    const gool::affine_t transform_;
};

inline path_builder path_of(gool::path& p) { return path_builder(p); }

// From one angle to the other as `arc` goes: forwards at least a bit and at most once around, backwards likewise.
float arc_sweep(float start, float end, bool anticlockwise);

}  // namespace qjs

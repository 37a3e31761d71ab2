// The transform functions that lead out of the plane.
#pragma once

#include "style/effects/transform.h"

namespace html {

// What counts depends on the kind: lengths move, or are the distance of a perspective; numbers scale or turn about an
// axis.
class space_transform final : public transform_t {
public:
    explicit space_transform(kind k) : kind_(k) {}

    kind get_kind() const override { return kind_; }
    void apply(view&, const element&, gool::affine_t&) const override;  // what is left of it in the plane
    gool::space_matrix in_space(view&, const element&) const override;
    bool leaves_plane() const override;
    tool::handle<transform_t> make_identity() const override;
    tool::handle<transform_t> clone() const override { return new space_transform(*this); }
    bool equals(const transform_t&) const override;
    void interpolate(view&, const element&, const transform_t&, const transform_t&, float) override;
    uint32_t hash() const override;
    tool::ustring to_string() const override;
    tool::value to_value() const override;

    std::array<size_v, 3> lengths{};
    std::array<double, 3> numbers{};
    tool::angle angle;
    gool::space_matrix matrix;

private:
    kind kind_;
};

}  // namespace html

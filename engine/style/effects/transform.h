// The transform functions of a style.
#pragma once

#include "graphics/geometry.h"
#include "style/length.h"

namespace html {

class element;
class view;

class transform_t : public tool::resource_x<transform_t> {
public:
    enum class kind { translation, rotation, scaling, skew, matrix };

    virtual kind get_kind() const = 0;
    // This item's matrix acts after what is there.
    virtual void apply(view&, const element&, gool::affine_t&) const = 0;
    virtual tool::handle<transform_t> make_identity() const = 0;
    virtual tool::handle<transform_t> clone() const = 0;
    virtual bool equals(const transform_t&) const = 0;
    virtual void interpolate(view&, const element&, const transform_t& from, const transform_t& to, float progress) = 0;
    virtual uint32_t hash() const = 0;
    virtual tool::ustring to_string() const = 0;
    virtual tool::value to_value() const = 0;
};

class x_translation final : public transform_t {
public:
    kind get_kind() const override { return kind::translation; }
    void apply(view&, const element&, gool::affine_t&) const override;
    tool::handle<transform_t> make_identity() const override;
    tool::handle<transform_t> clone() const override { return new x_translation(*this); }
    bool equals(const transform_t&) const override;
    void interpolate(view&, const element&, const transform_t&, const transform_t&, float) override;
    uint32_t hash() const override;
    tool::ustring to_string() const override;
    tool::value to_value() const override;

    size_v x, y;
};

class x_rotation final : public transform_t {
public:
    kind get_kind() const override { return kind::rotation; }
    void apply(view&, const element&, gool::affine_t&) const override;
    tool::handle<transform_t> make_identity() const override;
    tool::handle<transform_t> clone() const override { return new x_rotation(*this); }
    bool equals(const transform_t&) const override;
    void interpolate(view&, const element&, const transform_t&, const transform_t&, float) override;
    uint32_t hash() const override;
    tool::ustring to_string() const override;
    tool::value to_value() const override;

    tool::angle angle;
    size_v origin_x, origin_y;
};

class x_scaling final : public transform_t {
public:
    kind get_kind() const override { return kind::scaling; }
    void apply(view&, const element&, gool::affine_t&) const override;
    tool::handle<transform_t> make_identity() const override { return new x_scaling; }
    tool::handle<transform_t> clone() const override { return new x_scaling(*this); }
    bool equals(const transform_t&) const override;
    void interpolate(view&, const element&, const transform_t&, const transform_t&, float) override;
    uint32_t hash() const override;
    tool::ustring to_string() const override;
    tool::value to_value() const override;

    float sx = 1, sy = 1;
};

class x_skew final : public transform_t {
public:
    kind get_kind() const override { return kind::skew; }
    void apply(view&, const element&, gool::affine_t&) const override;
    tool::handle<transform_t> make_identity() const override;
    tool::handle<transform_t> clone() const override { return new x_skew(*this); }
    bool equals(const transform_t&) const override;
    void interpolate(view&, const element&, const transform_t&, const transform_t&, float) override;
    uint32_t hash() const override;
    tool::ustring to_string() const override;
    tool::value to_value() const override;

    tool::angle x, y;
};

class x_matrix final : public transform_t {
public:
    kind get_kind() const override { return kind::matrix; }
    void apply(view&, const element&, gool::affine_t&) const override;
    tool::handle<transform_t> make_identity() const override { return new x_matrix; }
    tool::handle<transform_t> clone() const override { return new x_matrix(*this); }
    bool equals(const transform_t&) const override;
    void interpolate(view&, const element&, const transform_t&, const transform_t&, float) override {
    }  // keeps its value
    uint32_t hash() const override;
    tool::ustring to_string() const override;
    tool::value to_value() const override;

    gool::affine_t matrix;
};

// The functions in the order written; on a point, the last one acts first.
class transforms final : public tool::resource_x<transforms> {
public:
    void apply(view&, const element&, gool::affine_t&) const;
    tool::handle<transforms> make_identity() const;
    tool::handle<transforms> clone() const;
    // As many functions, of the same kinds: these can be animated.
    bool is_compatible(const transforms&) const;
    // Null stands for a list of identities.
    bool equals(const transforms* other) const;
    void interpolate(view&, const element&, const transforms& from, const transforms& to, float progress);
    uint32_t hash() const;
    tool::value to_value() const;

    tool::array<tool::handle<transform_t>> items;
};

}  // namespace html

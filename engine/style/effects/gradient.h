// CSS gradients as styles hold them; layout/paint makes brushes from them for a box.
#pragma once

#include "graphics/image.h"
#include "style/color_mixing.h"
#include "style/length.h"

namespace html {

struct color_stop {
    color_v color;
    float position = gool::unset_float;  // a fraction of the gradient line
    size_v distance;                     // or this far along it, which becomes a fraction in a box
    bool is_hint = false;                // no colour of its own, but where those around it meet half-way
    friend bool operator==(const color_stop&, const color_stop&);
};

// Unchanged once a style holds it.
class gradient : public tool::resource_x<gradient> {
public:
    enum class kind { none, linear, radial, conic };

    virtual kind get_kind() const = 0;
    virtual tool::handle<gradient> clone() const = 0;
    virtual bool equals(const gradient&) const;
    // The same shape: geometry and stops correspond one to one, so that it can be animated.
    virtual bool is_compatible(const gradient&) const;
    virtual uint32_t hash() const;
    tool::value to_value() const;
    bool is_opaque() const;

    void add_stop(float position, color_v color) { stops.push({color, position, {}, false}); }
    // Gives the stops without a position theirs; positions never decrease.
    void resolve_stop_positions();
    bool has_distances() const;

    tool::array<color_stop> stops;
    bool is_repeating = false;  // before the first stop and behind the last
    gool::mixing_space space = gool::mixing_space::srgb;
    gool::hue_way hues = gool::hue_way::shorter;
};

// Stands for "none".
class null_gradient final : public gradient {
public:
    static const tool::handle<const gradient>& instance();
    std::string_view class_name() const override { return "html.null_gradient"; }
    kind get_kind() const override { return kind::none; }
    tool::handle<gradient> clone() const override { return new null_gradient; }
};

class linear_gradient final : public gradient {
public:
    std::string_view class_name() const override { return "html.linear_gradient"; }
    kind get_kind() const override { return kind::linear; }
    tool::handle<gradient> clone() const override { return new linear_gradient(*this); }
    bool equals(const gradient&) const override;
    bool is_compatible(const gradient&) const override;
    uint32_t hash() const override;

    size_v start_x, start_y, extent_x, extent_y;
    float angle = gool::unset_float;  // radians
};

class radial_gradient final : public gradient {
public:
    enum class shape { circle, ellipse };
    enum class extent { closest_side, closest_corner, farthest_side, farthest_corner };

    std::string_view class_name() const override { return "html.radial_gradient"; }
    kind get_kind() const override { return kind::radial; }
    tool::handle<gradient> clone() const override { return new radial_gradient(*this); }
    bool equals(const gradient&) const override;
    bool is_compatible(const gradient&) const override;
    uint32_t hash() const override;

    radial_gradient::shape form = shape::ellipse;
    radial_gradient::extent size = extent::farthest_corner;
    size_v center_x, center_y, radius_x, radius_y;
    bool from_right = false, from_bottom = false;  // where the center is measured from
};

class conic_gradient final : public gradient {
public:
    std::string_view class_name() const override { return "html.conic_gradient"; }
    kind get_kind() const override { return kind::conic; }
    tool::handle<gradient> clone() const override { return new conic_gradient(*this); }
    bool equals(const gradient&) const override;
    bool is_compatible(const gradient&) const override;
    uint32_t hash() const override;

    size_v center_x, center_y;
    bool from_right = false, from_bottom = false;  // where the center is measured from
    float angle = gool::unset_float;
};

}  // namespace html

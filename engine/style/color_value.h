// html::color_v, a CSS colour: a literal, one of the named colours, or one of the system's.
#pragma once

#include "foundation/color.h"
#include "foundation/value.h"

namespace html {

class color_v {
public:
    enum class kind : uint8_t { system = 0, named = 1, literal = 2 };
    static constexpr int inherit_index = 1, current_index = 3;

    constexpr color_v() = default;
    constexpr color_v(gool::color c) : slots_{c.blue(), c.green(), c.red()}, alpha_(c.alpha()), kind_(kind::literal) {}
    static constexpr color_v system(int index) { return {kind::system, index}; }
    static constexpr color_v named(int index) { return {kind::named, index}; }
    static constexpr color_v inherit() { return system(inherit_index); }
    static constexpr color_v current() { return system(current_index); }
    static constexpr color_v transparent() { return gool::color(); }
    static color_v from_bits(uint64_t);

    constexpr bool is_defined() const { return !is_system() || slots_[0]; }
    constexpr bool is_system() const { return kind_ == kind::system; }
    constexpr bool is_inherit() const { return *this == inherit(); }
    constexpr bool is_current() const { return *this == current(); }
    constexpr color_v or_default(color_v other) const { return is_defined() ? *this : other; }
    // Undefined, or with a resolved alpha of 0.
    bool is_transparent() const { return !is_defined() || to_color().alpha() == 0; }

    // The undefined colour gives white with alpha 0.
    gool::color to_color() const;
    uint64_t bits() const;
    uint32_t hash() const { return tool::hash_uint64(bits()); }

    // False, with an undefined colour, when the value is none; colour functions are evaluated before.
    bool from_value(const tool::value&);
    bool from_name(tool::chars);
    // "Canvas", "ButtonText" and their like, which mean colours only where one is expected.
    static color_v of_web_word(tool::wchars);
    tool::value to_value() const;
    tool::ustring to_string() const;

    friend constexpr bool operator==(const color_v&, const color_v&) = default;

private:
    constexpr color_v(kind k, int index) : slots_{uint16_t(index), 0, 0}, kind_(k) {}

    uint16_t slots_[3]{};  // blue, green, red; or the index of a named or system colour
    uint8_t alpha_ = 0;
    kind kind_ = kind::system;
};
static_assert(sizeof(color_v) == 8);

// #rgb, #rrggbbaa and names; undefined when it is none of them. css/css_parser.h knows all that sheets may write.
color_v read_color_text(tool::chars);

}  // namespace html

namespace gool {

struct hsl {
    float hue = 0, saturation = 0, lightness = 0, alpha = 1;  // degrees, then 0 to 1
    hsl() = default;
    hsl(float h, float s, float l, float a = 1) : hue(h), saturation(s), lightness(l), alpha(a) {}
    explicit hsl(color);
    color to_color() const;
};

struct hsv {
    float hue = 0, saturation = 0, value = 0, alpha = 1;
    hsv() = default;
    hsv(float h, float s, float v, float a = 1) : hue(h), saturation(s), value(v), alpha(a) {}
    explicit hsv(color);
    color to_color() const;
};

color color_from_lab(float l, float a, float b, float alpha);
color color_from_lch(float l, float c, float h, float alpha);
color color_from_oklab(float l, float a, float b, float alpha);
color color_from_oklch(float l, float c, float h, float alpha);
// By the name that style sheets give the space: "srgb", "display-p3", "xyz"; false for others.
bool color_in_space(std::u16string_view name, const float (&parts)[3], float alpha, color& out);
// Mixed premultiplied when the alphas differ.
color mix(color from, color to, float progress);

}  // namespace gool

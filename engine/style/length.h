// html::size_v, the one type of CSS lengths.
#pragma once

#include "foundation/expression.h"
#include "foundation/value.h"

namespace html {

enum class length_unit : int8_t {
    undefined = 0,
    em,
    ex,
    percent,
    flex,
    size_step,
    keyword,
    px,
    in,
    cm,
    mm,
    pt,
    pc,
    dip,
    number,
    expression,
    width_percent,
    height_percent,
    vw,
    vh,
    vmin,
    vmax,
    rem,
    ppx,
    ch
};

// Values of the unit keyword.
enum class length_keyword : int {
    none = 0,
    xx_small = 2,
    x_small,
    small,
    medium,
    large,
    x_large,
    xx_large,
    thin,
    thick,
    automatic,
    inherit = 13,
    min_content,
    max_content,
    ui_scale,
    cover,
    contain,
    system_scrollbar_height,
    system_scrollbar_width,
    system_small_icon_height,
    system_small_icon_width,
    system_border_width,
    system_3d_border_width,
    window_caption_height,
    window_button_height,
    window_button_width,
    window_frame_width
};

// What a number without a unit means to a property.
enum class bare_number { plain = 0, pixels = 1, dips = 2, fraction = 3 };

// A unit and a number in thousandths of it (for steps and keywords: a plain code), with the bounds of a clamp().
class size_v {
public:
    size_v() = default;
    size_v(length_unit unit, int64_t value) : value_(value), unit_(unit) {}
    size_v(length_keyword k) : size_v(length_unit::keyword, int(k)) {}
    explicit size_v(tool::handle<const tool::eval::expression>);
    explicit size_v(const tool::value& v) { set_from_value(v, bare_number::plain); }
    // Rounds to thousandths and saturates.
    static size_v of(double number, length_unit);
    static size_v ppx(int pixels) { return of(pixels, length_unit::ppx); }

    length_unit unit() const { return unit_; }
    int64_t value() const { return value_; }
    double number() const { return double(value_) / 1000; }
    const tool::eval::expression* expression() const;
    bool has_bounds() const;
    size_v min_bound() const;  // undefined without bounds
    size_v max_bound() const;
    void set_bounds(const size_v& min, const size_v& max);
    void clear() { *this = {}; }

    bool is_defined() const { return unit_ != length_unit::undefined; }
    bool is_zero() const { return value_ == 0 && unit_ != length_unit::keyword && unit_ != length_unit::expression; }
    bool is(length_keyword k) const { return unit_ == length_unit::keyword && value_ == int(k); }
    bool is_inherit() const { return is(length_keyword::inherit); }
    bool is_auto() const { return is(length_keyword::automatic); }
    bool is_undefined_or_auto() const { return !is_defined() || is_auto(); }
    bool is_percent() const { return unit_ == length_unit::percent; }
    bool is_share() const;  // of a box around it: in per cent, also within a calc()
    bool is_flex() const { return unit_ == length_unit::flex; }
    int flex_weight() const { return is_flex() && value_ > 0 ? int(value_) : 0; }  // in thousandths
    bool is_intrinsic_keyword() const;                                             // auto, min-content, max-content
    bool is_definite_length() const;  // needs neither a container nor the content
    bool depends_on_context() const;  // a box or a viewport

    // An unset length equals only an unset one; zeros are equal whatever their units.
    friend bool operator==(const size_v&, const size_v&);
    uint32_t hash() const;

    // False, with this length untouched, when the value is none. Numbers without a unit get the kind's.
    bool set_from_value(const tool::value&, bare_number);
    tool::value to_value() const;  // without bounds
    tool::ustring to_string() const;

private:
    struct extras;  // an expression, the bounds

    int64_t value_ : 56 = 0;
    length_unit unit_ = length_unit::undefined;
    tool::handle<const tool::resource> extras_;
};

// The text of a length; undefined when it is none, while an unknown unit counts as px.
size_v parse_length(tool::wchars text, bare_number);
// "thin", "auto", "min-content", "larger", "*" and their like.
bool parse_length_keyword(tool::wchars text, size_v& out);
// The unit that a text begins with, and how many characters name it: 0 when there is none.
struct unit_match {
    length_unit unit = length_unit::undefined;
    int length = 0;
};
unit_match parse_length_unit(tool::wchars text);
// A number with an optional unit at the front of a text, which is advanced past it.
size_v parse_length_prefix(tool::wchars& text);
tool::ustring unit_text(length_unit, int64_t value, bool name_only = false);

// a × b / c, rounded to the nearest, halves away from zero; saturates.
int mul_div(int64_t a, int64_t b, int64_t c);

}  // namespace html

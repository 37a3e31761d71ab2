/*
 * Turns the text and style values of drawings into numbers, rectangles and transforms in user
 * units. Attributes go through attribute_lengths, which measures percentages by a box, and lengths
 * of the style go through to_units(). Text that can't be read gives 0 or a default rather than an
 * error, so callers have to check for sizes that make no sense.
 */
#include "layout/svg/svg_lengths.h"

#include "foundation/text_convert.h"
#include "foundation/unicode_case.h"
#include "graphics/fit_transform.h"
#include "style/computed_style.h"
#include "style/effects/transform.h"
#include "style/length_resolution.h"
#include "view/view.h"

namespace html::svg {

namespace {

void skip_separators(tool::wchars& text) {
    while (!text.is_empty() && (text.front() == ',' || tool::uchar::is_space(text.front()))) text.pop_front();
}

}  // namespace

// -1.5 gives -2. The comparison is written so that a NaN fails it and ends up at the lower limit;
// converting a NaN or a huge number to int would be undefined.
int to_whole(float n) {
    constexpr float limit = 1e8f;
    return int(std::floor(n > -limit ? std::min(n, limit) : -limit));
}

// Plain numbers, which nearly all of them are, keep their precision.
float attribute_lengths::read(tool::wchars text, float base) const {
    double number = 0;
    tool::wchars rest = text;
    // Text that doesn't begin with a number counts 0. With a base of 200, "12" gives 12 and "50%"
    // gives 100; other endings are left to the parser of style lengths.
    if (!tool::parse_double(rest, number)) return 0;
    rest = rest.trim();
    if (rest.is_empty()) return float(number);
    if (rest == u"%") return float(number) * base / 100;
    return dips(view_, element_, parse_length(text.trim(), bare_number::dips)).x();
}

gool::rectf read_view_box(tool::wchars text) {
    // Starts as zeros, so a short list such as "0 0 24" has a height of 0, and callers see an
    // empty box.
    double n[4]{};
    for (double& number : n) {
        skip_separators(text);
        tool::parse_double(text, number);
    }
    return gool::rectf::at({float(n[0]), float(n[1])}, {float(n[2]), float(n[3])});
}

int read_aspect_mode(const element& e) {
    using gool::fit;
    static const int preserve_aspect_ratio = attr::id_of_name("preserveaspectratio");
    const tool::ustring lower = e.get_attribute(preserve_aspect_ratio).to_lower();
    // Looks for the words anywhere in the text, in lower case. "xMidYMax slice" gives slice, x_mid
    // and y_max; a missing attribute gives the middle on both axes without slice.
    auto names = [&](const char16_t* word) { return lower.to_slice().index_of(tool::wchars(word)) >= 0; };
    if (names(u"none")) return fit::none;
    return (names(u"slice") ? fit::slice : 0) |
           (names(u"xmin")   ? fit::x_min
            : names(u"xmax") ? fit::x_max
                             : fit::x_mid) |
           (names(u"ymin")   ? fit::y_min
            : names(u"ymax") ? fit::y_max
                             : fit::y_mid);
}

float to_units(view& v, const element& e, const size_v& length) {
    return length.unit() == length_unit::number ? float(length.number()) : dips(v, e, length).x();
}

gool::affine_t transform_of(view& v, const element& e, gool::sizef box) {
    gool::affine_t all;
    const style& s = e.used_style();
    if (!s.transform) return all;
    // Percentages are handled here because the box is known here. With the default empty box they
    // come to 0.
    auto length = [&](const size_v& l, float whole) {
        return l.is_percent() ? float(l.number() / 100) * whole : to_units(v, e, l);
    };
    auto moved = [&](const size_v& x, const size_v& y, float sign) {
        return gool::affine_t::translation(sign * length(x, box.width), sign * length(y, box.height));
    };
    // On a point, the last function acts first.
    for (int i = s.transform->items.size(); i-- > 0;) {
        // Each step is appended to the ones before it. For a move by 10 followed by a half turn in
        // the list, the point (1, 0) is turned to (-1, 0) first and then moved to (9, 0).
        const transform_t& item = *s.transform->items[i];
        if (item.get_kind() == transform_t::kind::translation) {
            const auto& by = static_cast<const x_translation&>(item);
            all.multiply(moved(by.x, by.y, 1));
        } else if (item.get_kind() == transform_t::kind::rotation) {
            // Shifts the centre of the turn to the origin, turns, and shifts it back. An angle
            // that isn't set turns nothing.
            const auto& turn = static_cast<const x_rotation&>(item);
            all.multiply(moved(turn.origin_x, turn.origin_y, -1))
                .multiply(gool::affine_t::rotation(turn.angle.is_set() ? float(turn.angle.radians) : 0))
                .multiply(moved(turn.origin_x, turn.origin_y, 1));
        } else {
            item.apply(v, e, all);
        }
    }
    return all;
}

}  // namespace html::svg

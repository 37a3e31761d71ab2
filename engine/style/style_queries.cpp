// Questions that need more than one part of a style.
#include "style/computed_style.h"
#include "style/effects/shadow.h"
#include "style/length_resolution.h"
#include "style/style_codes.h"

namespace html {

namespace {

// Where the alignments are kept among the groups of the mapping; 3 means that left and right change places.
constexpr int alignment_group = 27, mirrored = 3;

// Turns a declared alignment into one for the page. "start" and "end" follow the writing direction
// alone and are never mirrored; "left" and "right" change places when the three bits from bit 27
// of the mapping hold 3. With 3 << 27 in the mapping, "left" gives right while "start" in
// left-to-right text stays left. An inherited value goes back unresolved, and other codes pass
// through.
int effective_halign(const style& s, enum_v<css_keywords::text_align> declared) {
    if (declared.is_inherit()) return declared;
    int writing = s.direction;
    bool mirrors = (s.mapping >> alignment_group & 7) == mirrored;
    switch (int code = declared.or_default()) {
        case text_align::start:
            return s.direction.or_default() == direction::ltr ? text_align::left : text_align::right;
        case text_align::end: return writing == direction::rtl ? text_align::left : text_align::right;
        case text_align::left: return mirrors ? text_align::right : text_align::left;
        case text_align::right: return mirrors ? text_align::left : text_align::right;
        default: return code;
    }
}

const tool::value& scroll_manner(const style& s, int axis) { return axis == 0 ? s.scroll_manner_x : s.scroll_manner_y; }

}  // namespace

// Relies on the order of the white_space codes: everything from prewrap on wraps. A new keyword
// has to be placed in the table with this comparison and the one in collapses_white_space() in
// mind.
bool char_style::text_wraps() const {
    return white_space.or_default() == white_space::normal || white_space.or_default() >= white_space::prewrap;
}

bool char_style::collapses_white_space() const {
    return white_space.or_default() < white_space::pre || white_space == white_space::pre_line;
}

// Without an appearance the element falls back on the base set.
tool::string style::get_style_set_name() const { return appearance == appearance::none ? style_set_base : style_set; }

// What is positioned away from the flow doesn't float.
int style::get_float() const {
    // float_ can hold an enumeration from another keyword table, whose numbers would mean
    // something else here, so only the codes of float_side count.
    if (float_.enumeration_table() != &css_keywords::float_side || position.or_default() >= position::absolute)
        return 0;
    constexpr int start = 3;  // and 4 is the end
    // Codes below 3 are physical sides already. The comparison handles the other two at once:
    // start in right-to-left text is true == true and gives right, end in left-to-right text is
    // false == false and gives right too, and the mixed cases give left.
    const int side = float_.get_int();
    if (side < start) return side;
    return (side == start) == (direction == direction::rtl) ? float_side::right : float_side::left;
}

bool style::has_rounded_corners() const {
    // What calc() gives is known only with the box.
    auto may_be_round = [](const size_v& r) { return r.is_defined() && (r.value() || r.expression()); };
    // Radii lie in pairs, horizontal then vertical, so corner 2 here means entries 2 and 3. A
    // corner with one radius of zero is square.
    for (int corner = 0; corner < 8; corner += 2) {
        if (may_be_round(border_radius[corner]) && may_be_round(border_radius[corner + 1])) return true;
    }
    return false;
}

// Clears the output first, so a false result always comes with zero radii. It can be false
// although has_rounded_corners() is true, when a calculated radius turns out as nothing.
bool style::get_used_corner_radii(view& v, const element& e, gool::corner_radii& out, gool::size box) const {
    out = {};
    if (!has_rounded_corners()) return false;
    auto radius = [&](int corner) {
        const size_v &x = border_radius[2 * corner], &y = border_radius[2 * corner + 1];
        gool::pointf r{pixels(v, e, x, box.width, box.height).x(), pixels(v, e, y, box.width, box.height).y()};
        return r.x > 0 && r.y > 0 ? r : gool::pointf();
    };
    // Most boxes have four equal corners. Their radius may have to be calculated.
    std::array<gool::pointf, 4> radii;
    for (int corner = 0; corner < 4; ++corner) {
        // Corner 1 compares entries 2 and 3 with 0 and 1. Corner 0 has nothing before it and is
        // always worked out; a later corner may copy one that was itself copied.
        auto is_as_before = [&](int i) { return corner && border_radius[i] == border_radius[i - 2]; };
        const bool is_equal = is_as_before(2 * corner) && is_as_before(2 * corner + 1);
        radii[size_t(corner)] = is_equal ? radii[size_t(corner - 1)] : radius(corner);
    }
    out = gool::corner_radii{radii[0], radii[1], radii[2], radii[3]}.fitted(float(box.width), float(box.height));
    return !out.is_zero();
}

// An opaque colour settles the answer without a look at layers or borders; they count only where
// the colour doesn't cover. Corners that might be round after calc() make the answer false, so it
// errs towards "not opaque".
bool style::is_background_opaque() const {
    if (opacity.or_opaque() != 255) return false;
    if (background_color.is_defined() && background_color.to_color().alpha() == 255) return !has_rounded_corners();
    if (background_layers.is_empty() || !background_layers[0].covers_opaquely() || has_rounded_corners()) return false;
    for (int side = 0; side < 4; ++side) {
        if (has_translucent_border(side)) return false;
    }
    return true;
}

int style::get_halign() const { return effective_halign(*this, horizontal_align); }
int style::get_content_halign() const { return effective_halign(*this, content_horizontal_align); }

// Only codes between top and bottom are passed on. A table cell that declares nothing for its
// content tries its own vertical-align, and if that lies outside the range the default of
// content_vertical_align is the answer.
int style::get_content_valign() const {
    int key = content_vertical_align;
    if (!content_vertical_align.is_set()) key = display == display::table_cell ? vertical_align.or_default() : 0;
    return key >= vertical_align::top && key <= vertical_align::bottom ? key : content_vertical_align.or_default();
}

bool style::scroll_animation(int axis) const {
    const tool::value& manner = scroll_manner(*this, axis);
    return !manner.is_function_call() || manner.get_item("animation").get_bool(true);
}

// Falls back on scroll_animation(): a manner that only says "animation: false" turns off the
// wheel's animation as well, and one that isn't a function call animates both.
bool style::wheel_animation(int axis) const {
    const tool::value& manner = scroll_manner(*this, axis);
    bool otherwise = scroll_animation(axis);
    return manner.is_function_call() ? manner.get_item("wheel-animation").get_bool(otherwise) : otherwise;
}

bool style::has_horizontal_ellipsis() const {
    return text_overflow.or_default() != text_overflow::clip && !text_wraps() &&
           (overflow_x == overflow::hidden || overflow_x == overflow::hidden_scroll);
}

// Never true together with has_horizontal_ellipsis(), as that one needs text that doesn't wrap.
// Without a definite max-height there is no vertical ellipsis.
bool style::has_vertical_ellipsis() const {
    auto hides = [](int code) { return code == overflow::hidden || code == overflow::hidden_scroll; };
    return text_overflow.or_default() != text_overflow::clip && text_wraps() && !hides(overflow_x) &&
           hides(overflow_y) && max_height.is_definite_length();
}

bool style::is_inline_block() const {
    return !is_hidden() && (display == display::inline_block || display == display::inline_table);
}

}  // namespace html

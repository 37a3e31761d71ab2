// Questions that need more than one part of a style.
#include "style/computed_style.h"
#include "style/effects/shadow.h"
#include "style/length_resolution.h"
#include "style/style_codes.h"

namespace html {

namespace {

// Where the alignments are kept among the groups of the mapping; 3 means that left and right change places.
constexpr int alignment_group = 27, mirrored = 3;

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

bool differs(const size_v& fresh, const size_v& old) {
    return (fresh.is_defined() || old.is_defined()) && !(fresh == old);
}

// A keyword that the new style sets, against an old one that counts as 0 where it isn't set.
template <const tool::keyword_table& Table>
bool set_and_differs(enum_v<Table> fresh, enum_v<Table> old) {
    return fresh.is_set() && fresh.or_default() != old.or_default();
}

}  // namespace

bool char_style::text_wraps() const {
    return white_space.or_default() == white_space::normal || white_space.or_default() >= white_space::prewrap;
}

bool char_style::collapses_white_space() const {
    return white_space.or_default() < white_space::pre || white_space == white_space::pre_line;
}

tool::string style::get_style_set_name() const { return appearance == appearance::none ? style_set_base : style_set; }

// What is positioned away from the flow doesn't float.
int style::get_float() const {
    if (float_.enumeration_table() != &css_keywords::float_side || position.or_default() >= position::absolute)
        return 0;
    constexpr int start = 3;  // and 4 is the end
    const int side = float_.get_int();
    if (side < start) return side;
    return (side == start) == (direction == direction::rtl) ? float_side::right : float_side::left;
}

bool style::has_rounded_corners() const {
    // What calc() gives is known only with the box.
    auto may_be_round = [](const size_v& r) { return r.is_defined() && (r.value() || r.expression()); };
    for (int corner = 0; corner < 8; corner += 2) {
        if (may_be_round(border_radius[corner]) && may_be_round(border_radius[corner + 1])) return true;
    }
    return false;
}

bool style::get_used_corner_radii(view& v, const element& e, gool::corner_radii& out, gool::size box) const {
    out = {};
    if (!has_rounded_corners()) return false;
    auto radius = [&](int corner) {
        const size_v &x = border_radius[2 * corner], &y = border_radius[2 * corner + 1];
        gool::pointf r{pixels(v, e, x, box.width, box.height).x(), pixels(v, e, y, box.width, box.height).y()};
        return r.x > 0 && r.y > 0 ? r : gool::pointf();
    };
    out = gool::corner_radii{radius(0), radius(1), radius(2), radius(3)}.fitted(float(box.width), float(box.height));
    return !out.is_zero();
}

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

int style::get_content_valign() const {
    int key = content_vertical_align;
    if (!content_vertical_align.is_set()) key = display == display::table_cell ? vertical_align.or_default() : 0;
    return key >= vertical_align::top && key <= vertical_align::bottom ? key : content_vertical_align.or_default();
}

bool style::scroll_animation(int axis) const {
    const tool::value& manner = scroll_manner(*this, axis);
    return !manner.is_function_call() || manner.get_item("animation").get_bool(true);
}

bool style::wheel_animation(int axis) const {
    const tool::value& manner = scroll_manner(*this, axis);
    bool otherwise = scroll_animation(axis);
    return manner.is_function_call() ? manner.get_item("wheel-animation").get_bool(otherwise) : otherwise;
}

bool style::has_horizontal_ellipsis() const {
    return text_overflow.or_default() != text_overflow::clip && !text_wraps() &&
           (overflow_x == overflow::hidden || overflow_x == overflow::hidden_scroll);
}

bool style::has_vertical_ellipsis() const {
    auto hides = [](int code) { return code == overflow::hidden || code == overflow::hidden_scroll; };
    return text_overflow.or_default() != text_overflow::clip && text_wraps() && !hides(overflow_x) &&
           hides(overflow_y) && max_height.is_definite_length();
}

bool style::is_inline_block() const {
    return !is_hidden() && (display == display::inline_block || display == display::inline_table);
}

bool style::text_or_box_differs(const style& old) const {
    if (!font_family.is_empty() && !(font_family == old.font_family)) return true;
    if (font_size.is_defined() && !(font_size == old.font_size)) return true;
    if (set_and_differs(font_style, old.font_style) || set_and_differs(white_space, old.white_space) ||
        set_and_differs(text_transform, old.text_transform))
        return true;
    if (font_weight.is_set() && font_weight.or_default() != old.font_weight.or_default()) return true;
    if (differs(line_height, old.line_height) || differs(letter_spacing, old.letter_spacing)) return true;
    if (text_indent.is_defined() && !(text_indent == old.text_indent)) return true;

    for (int side = 0; side < 4; ++side) {
        if (differs(border_width_or_default(side), old.border_width_or_default(side)) ||
            differs(padding[side], old.padding[side]) || differs(margin[side], old.margin[side]))
            return true;
    }
    return differs(width, old.width) || differs(height, old.height) || differs(min_width, old.min_width) ||
           differs(min_height, old.min_height) || differs(max_width, old.max_width) ||
           differs(max_height, old.max_height) || differs(border_spacing_x, old.border_spacing_x) ||
           differs(border_spacing_y, old.border_spacing_y) || display.or_default() != old.display.or_default();
}

bool style::position_differs(const style& old) const {
    if (position.or_default() != old.position.or_default() || z_index.or_default() != old.z_index.or_default())
        return true;
    return is_positioned() && (is_hidden_or_collapsed() != old.is_hidden_or_collapsed() || differs(left, old.left) ||
                               differs(right, old.right) || differs(top, old.top) || differs(bottom, old.bottom));
}

bool style::layout_differs(const style& old) const {
    return set_and_differs(display, old.display) || visibility.or_default() != old.visibility.or_default() ||
           (flow.is_set() && (flow.or_default() != old.flow.or_default() || !(flow_object == old.flow_object))) ||
           (content.is_defined() && !(content == old.content)) || set_and_differs(overflow_x, old.overflow_x) ||
           set_and_differs(overflow_y, old.overflow_y) || pseudo_element_flags != old.pseudo_element_flags ||
           position.or_default() != old.position.or_default() || !(float_ == old.float_) ||
           !(font_size == old.font_size) || !(font_family == old.font_family) || !(direction == old.direction) ||
           !(white_space == old.white_space) || font_style.or_default() != old.font_style.or_default() ||
           font_weight.or_default() != old.font_weight.or_default() ||
           set_and_differs(font_rendering_mode, old.font_rendering_mode) ||
           font_variant_ligatures.or_default() != old.font_variant_ligatures.or_default() ||
           font_variant_caps.or_default() != old.font_variant_caps.or_default() ||
           text_transform.or_default() != old.text_transform.or_default() ||
           (!behavior.is_empty() && !(behavior == old.behavior));
}

}  // namespace html

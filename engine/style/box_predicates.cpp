// Questions that layout and painting ask the box part of a style. What isn't set, or is inherited, counts as 0.
#include "style/box_style.h"
#include "style/style_codes.h"

namespace html {

namespace {

bool is_min_or_max_content(const size_v& length) {
    return length.is(length_keyword::min_content) || length.is(length_keyword::max_content);
}

// Narrower than is_scrollable_x(), which takes every code from scroll on: a box may scroll without
// a bar.
bool shows_scrollbar(int overflow_code) {
    return overflow_code == overflow::scroll || overflow_code == overflow::auto_ ||
           overflow_code == overflow::scroll_indicator;
}

bool is_given(const size_v& length) { return length.is_defined() && !length.is_auto(); }

// Without a declaration, a side counts its padding inside the size where the box scrolls that way.
int sizing_of(const rect_style& box, int side) {
    if (box.box_sizing.is_set()) return box.box_sizing.or_default();
    // Left and right go by the x axis, top and bottom by y. The bool is then read as a box_sizing
    // code, 0 or 1.
    return side == 0 || side == 2 ? box.is_scrollable_x() : box.is_scrollable_y();
}

}  // namespace

image_layer& rect_style::background_layer(int index) {
    // Asking for layer 2 of an empty list makes three. A reference from an earlier call may not
    // outlive the growth.
    if (background_layers.size() <= index) background_layers.resize(index + 1);
    return background_layers[index];
}

image_layer& rect_style::foreground_layer() {
    if (foreground_layers.is_empty()) foreground_layers.resize(1);
    return foreground_layers[0];
}

bool rect_style::is_positioned() const { return position.or_default() > position::static_; }

int rect_style::get_overflow() const {
    // Asked first, since or_default() would turn unset into 0. With only overflow-x set to hidden,
    // the other axis counts as 0 and the result is hidden.
    if (!overflow_x.is_set() && !overflow_y.is_set()) return unset_code;
    return std::max(overflow_x.or_default(), overflow_y.or_default());
}

bool rect_style::clips_overflow() const {
    return overflow_x.or_default() > overflow::visible || overflow_y.or_default() > overflow::visible;
}

// Rests on the order of the codes: scroll and those after it can be scrolled.
bool rect_style::is_scrollable_x() const { return overflow_x.or_default() >= overflow::scroll; }
bool rect_style::is_scrollable_y() const { return overflow_y.or_default() >= overflow::scroll; }
bool rect_style::shows_scrollbar_x() const { return html::shows_scrollbar(overflow_x); }
bool rect_style::shows_scrollbar_y() const { return html::shows_scrollbar(overflow_y); }

bool rect_style::is_hidden() const { return display.or_default() == display::none || visibility == visibility::none; }

bool rect_style::is_hidden_or_collapsed() const { return is_hidden() || visibility == visibility::collapse; }
// False only for a box that is displayed but whose visibility is something other than visible.
bool rect_style::is_visible_or_removed() const { return is_hidden() || visibility.or_default() == visibility::visible; }

bool rect_style::has_animation() const {
    return !animation->animation_name.is_empty() && animation->animation_duration.is_set();
}

// Needs a whole corner: left with top, or right with bottom. Left with right says nothing about
// the height at which the box stands.
bool rect_style::has_definite_position() const {
    return position.or_default() >= position::absolute &&
           ((is_given(left) && is_given(top)) || (is_given(right) && is_given(bottom)));
}

bool rect_style::is_intrinsically_sized() const {
    return has_intrinsic_width() || has_content_height() || is_min_or_max_content(min_height) ||
           is_min_or_max_content(max_height);
}

// Once it clips, an absolute box with left and top passes whatever its size; others must have a
// size that doesn't come from the content.
bool rect_style::is_fixed_clipping_box() const {
    if (get_overflow() < overflow::hidden) return false;
    if (position.or_default() >= position::absolute && is_given(left) && is_given(top)) return true;
    return display != display::inline_ && !is_intrinsically_sized();
}

bool rect_style::has_intrinsic_width() const {
    return is_min_or_max_content(width) || is_min_or_max_content(min_width) || is_min_or_max_content(max_width);
}

// An undefined height follows the content, whereas an undefined width doesn't count in
// has_intrinsic_width().
bool rect_style::has_content_height() const { return !height.is_defined() || height.is_intrinsic_keyword(); }

bool rect_style::draws_border(int side) const { return !border_width_or_default(side).is_zero(); }

// Dashes, dots and other broken lines let what lies behind show through, so any style but solid
// counts.
bool rect_style::has_translucent_border(int side) const {
    return draws_border(side) && (border_style[side] != border_style::solid || border_color[side].is_transparent());
}

size_v rect_style::border_width_or_default(int side) const {
    const int kind = border_style[side].or_default();
    // none and hidden beat a declared width. With another style but no width, the side gets
    // medium.
    if (kind == border_style::none || kind == border_style::hidden) return size_v::ppx(0);
    return border_width[side].is_defined() ? border_width[side] : size_v(length_keyword::medium);
}

// border_box comes after padding_box in the codes, so a size that includes the border includes the
// padding too.
bool rect_style::sizing_includes_padding(int side) const { return sizing_of(*this, side) >= box_sizing::padding_box; }
bool rect_style::sizing_includes_border(int side) const { return sizing_of(*this, side) >= box_sizing::border_box; }

size_v rect_style::border_or_zero(int side) const {
    return sizing_includes_border(side) ? size_v::ppx(0) : border_width_or_default(side);
}

size_v rect_style::padding_or_zero(int side) const {
    return sizing_includes_padding(side) ? size_v::ppx(0) : padding[side];
}

// Of what lies around the declared size. Hardly ever is any of it flexible.
static int flex_weight_at(const rect_style& s, int side) {
    int sum = s.margin[side].flex_weight();
    // A flexible border inside the declared size weighs nothing, as border_or_zero() gives 0 for
    // it.
    if (s.border_width[side].is_flex()) sum += s.border_or_zero(side).flex_weight();
    if (s.padding[side].is_flex()) sum += s.padding_or_zero(side).flex_weight();
    return sum;
}
int rect_style::flex_extras_y() const {
    return height.flex_weight() + flex_weight_at(*this, 1) + flex_weight_at(*this, 3);
}

bool image_layer::covers_opaquely() const {
    gool::image* picture = image.image();
    if (!picture || picture->has_alpha()) return false;
    // These repeat codes fill the whole area: both ways, stretch and expand. 2 and 3 repeat along
    // one axis and can leave the rest open.
    if (repeat == 1 || repeat == 4 || repeat == 5) return true;
    return width.is(length_keyword::cover) && height.is(length_keyword::cover);
}

}  // namespace html

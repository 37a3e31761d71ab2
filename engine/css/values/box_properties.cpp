// Margins, borders, paddings, outlines and lists.
#include "css/values/layer_syntax.h"
#include "css/values/property_rule.h"
#include "css/values/shadow_syntax.h"
#include "css/values/shorthands.h"
#include "dom/document.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

using tool::value;

namespace {

// The numbers are indices into the arrays of sides in a style, in the order left, top, right,
// bottom. CSS lists sides from the top clockwise, so don't index by the place of a written value.
enum side { left, top, right, bottom };

bool set_dips(size_v& out, const value& v) { return out.set_from_value(v, bare_number::dips); }

// No border is narrower than none; who asks for one keeps what was there.
bool set_border_width(size_v& out, const value& v) {
    // Read into a local first, so that out keeps its earlier width when the value is no length or
    // is below zero.
    size_v width;
    if (!set_dips(width, v) || width.value() < 0) return false;
    out = width;
    return true;
}

// What a side doesn't name stays as it was, but for the colour: lines are drawn in that of the text.
bool set_border_side(style& s, int side, tool::slice<value> items) {
    // Alone, the word stands for style, width and colour together, so each of the three fields
    // gets its own mark for it.
    if (items.size() == 1 && items[0].is_inherit()) {
        s.border_style[side] = inherit_code;
        s.border_width[side] = length_keyword::inherit;
        s.border_color[side] = color_v::inherit();
        return true;
    }
    // Style and width start from what the side has, the colour from nothing. After "2px solid
    // red", a later "dashed" keeps the 2px, but the line goes back to the colour of the text.
    auto look = s.border_style[side];
    size_v width = s.border_width[side];
    color_v color;
    bool has_look = false, has_width = false, has_color = false;  // each only once
    for (const value& item : items) {
        // An item goes to the first part that is still free and accepts it. In "solid dashed" the
        // second word finds the style taken and is neither width nor colour, so the whole border
        // is refused.
        const bool is_taken = (!has_look && (has_look = set_keyword(look, item))) ||
                              (!has_width && (has_width = set_border_width(width, item))) ||
                              (!has_color && (has_color = set_color(color, item)));
        if (!is_taken) return false;
    }
    // Tables and cells have lines from the start that are 0 wide.
    if (has_look && !has_width && width.is_zero()) width = {};
    // Written only after all items have found their part, so a refused border leaves the side
    // untouched.
    s.border_style[side] = look;
    s.border_width[side] = width;
    s.border_color[side] = color;
    return true;
}

template <int Side>
bool apply_border_side(style& s, const declared_value& v) {
    return set_border_side(s, Side, v.items);
}

bool apply_border(style& s, const declared_value& v) {
    bool any = false;
    // Unlike ||, this doesn't stop at the first success, so each of the four sides is set.
    for (int side : {left, top, right, bottom}) any |= set_border_side(s, side, v.items);
    return any;
}

// One style for all sides.
bool apply_border_style(style& s, const declared_value& v) {
    return set_sides(s.border_style, v.items, [](auto& side, const value& item) { return side.set_from_value(item); });
}

// By corner: top-left, top-right, bottom-right, bottom-left; each has x and y.
bool set_corners(corner_lengths& radii, tool::slice<value> items, bool horizontal, bool vertical) {
    // given has room for four, so the count is checked before anything is stored there.
    if (items.is_empty() || items.size() > 4) return false;
    size_v given[4];
    for (size_t i = 0; i < items.size(); ++i) {
        // The corners are written after the last value has been read; one bad value leaves all
        // radii as they were.
        if (!set_dips(given[i], items[i])) return false;
    }
    size_t n = items.size();
    const size_v& first = given[0];
    // A missing corner takes the value of the one across: "1px 2px" gives 1, 2, 1, 2 and "1px 2px
    // 3px" gives 1, 2, 3, 2, from the top left clockwise.
    const size_v corners[] = {first, n > 1 ? given[1] : first, n > 2 ? given[2] : first,
                              n > 3   ? given[3]
                              : n > 1 ? given[1]
                                      : first};
    for (int corner = 0; corner < 4; ++corner) {
        // x and y alternate in the array, so the bottom right corner, number 2, has its x at 4 and
        // its y at 5. The flags let one call fill the x values and another the y values.
        if (horizontal) radii[size_t(2 * corner)] = corners[corner];
        if (vertical) radii[size_t(2 * corner + 1)] = corners[corner];
    }
    return true;
}

bool apply_border_radius(style& s, const declared_value& v) {
    // Radius and shape exclude each other here: giving a radius drops the shape.
    s.border_shape = nullptr;
    if (v.list_kind != value::slash_list) return set_corners(s.border_radius, v.items, true, true);
    // In "10px 20px / 5px" the first group gives the x radii 10, 20, 10, 20 and the second makes y
    // 5 at each corner. More than one slash is refused.
    return v.items.size() == 2 && set_corners(s.border_radius, v.items[0].style_items(), true, false) &&
           set_corners(s.border_radius, v.items[1].style_items(), false, true);
}

template <int Corner>
bool apply_corner(style& s, const declared_value& v) {
    // With the groups taken apart and the slashes removed, "4px / 2px" and "4px 2px" are the same:
    // x is 4 and y is 2.
    tool::array<value> items = flattened(v);
    items.remove_if(is_slash);
    if (items.is_empty() || items.size() > 2) return false;
    size_v &x = s.border_radius[2 * Corner], &y = s.border_radius[2 * Corner + 1];
    if (!set_dips(x, items[0])) return false;
    if (items.size() == 2) return set_dips(y, items[1]);
    // One value makes a round corner, so y follows x.
    y = x;
    return true;
}

bool apply_border_shape(style& s, const declared_value& v) {
    // The page makes the picture from the path, so without a page there can be no shape. Other
    // strings than paths are refused, too.
    document* page = v.context.document();
    if (!page || !v.first().is_string() || v.first().units() != value::path) return false;
    s.border_shape = page->get_path_image(v.first().get_chars()).image();
    return true;
}

bool apply_outline(style& s, const declared_value& v) {
    if (v.first().is_inherit()) {
        s.outline_style = inherit_code;
        // The offset is inherited as well, since this shorthand can also set it.
        s.outline_width = s.outline_offset = length_keyword::inherit;
        s.outline_color = color_v::inherit();
        return true;
    }
    int lengths = 0, others = 0;
    for (const value& item : v.items) {
        // Style, length and colour are tried in this order. The first length is the width and a
        // later one the offset, so "2px solid red 4px" gives a width of 2 and an offset of 4.
        if (set_keyword(s.outline_style, item))
            ++others;
        else if ((lengths ? s.outline_offset : s.outline_width).set_from_value(item, bare_number::plain))
            ++lengths;
        else
            others += set_color(s.outline_color, item);
    }
    return lengths || others;
}

// Lists inherit theirs, so that "none" is a picture, too.
const gool::image_ref& no_list_image() {
    // One record without a picture serves all styles that say "none". The reference counts as set,
    // which sets it apart from a style that says nothing about its picture.
    static const gool::image_ref none{new image_rec};
    return none;
}

// A keyword, or a text that stands before each item.
struct list_type {
    enum_v<css_keywords::list_style_type> code;
    value text;

    bool set_from_value(const value& v) {
        // Keywords come first. Of what is left, only strings that are neither bare words nor
        // addresses become text, so unknown words fail and addresses are left to the picture.
        if (code.set_from_value(v)) return true;
        if (!v.is_string() || v.is_symbol() || v.units() == value::url) return false;
        code = list_style_type::text, text = v;
        return true;
    }
    void store(style& s) const {
        s.list_style_type = code;
        // A keyword leaves an earlier text where it is. That does no harm, as read_list_type looks
        // at the text only while the type is text.
        if (text.is_defined()) s.rare_text.edit().list_style_text = text;
    }
};

bool apply_list_type(style& s, const declared_value& v) {
    list_type type;
    if (!type.set_from_value(v.first())) return false;
    return type.store(s), true;
}

value read_list_type(const style& s) {
    // rare_text is followed only where the type is text, and store sets the two together.
    return s.list_style_type == list_style_type::text ? s.rare_text->list_style_text : s.list_style_type.to_value();
}

bool apply_list_style(style& s, const declared_value& v) {
    // All parts are gathered in locals, so an item that fits nowhere leaves the style untouched.
    list_type type;
    enum_v<css_keywords::list_style_position> position;
    gool::image_ref image;
    int nones = 0;
    for (const value& item : v.items) {
        // "none" fits both type and picture, so it is only counted here and given out once it is
        // known which of them was named.
        if (item.is_null(value::none))
            ++nones;
        else if (item.is_number() || (!parse_image_value(image, v.context, item) && !position.set_from_value(item) &&
                                      !type.set_from_value(item)))
            return false;
    }
    // What isn't named is as it was at first. One "none" is for type and picture, unless one of them is named.
    if (nones + type.code.is_set() + image.is_set() > 2) return false;
    // "none" alone clears both. "none square" has a square and no picture, "none" beside an
    // address has the picture and no type, and "inside" alone gets a disc. "none none square"
    // would need three places for two and was refused above.
    if (!type.code.is_set()) type.code = nones ? list_style_type::none : list_style_type::disc;
    type.store(s);
    // A position that wasn't named goes back to its default, so "square" also undoes an earlier
    // "inside".
    s.list_style_position = position.or_default();
    s.list_style_image = image.is_set() ? image : no_list_image();
    return !v.items.is_empty();
}

bool apply_list_image(style& s, const declared_value& v) {
    // Stores the shared empty picture instead of clearing the field, since a cleared one would
    // take the picture of the list around it.
    if (v.first().is_null(value::none)) return s.list_style_image = no_list_image(), true;
    return parse_image_value(s.list_style_image, v.context, v.first());
}

// Two lengths, the first for the first field; one is for both.
template <auto First, auto Second>
bool apply_pair(style& s, const declared_value& v) {
    // With one item, the first and the last are the same, which is how a single value serves both
    // fields. There has to be at least one.
    if (v.items.size() > 2) return false;
    return set_dips(s.*First, v.items[0]) && set_dips(s.*Second, v.items[v.items.size() - 1]);
}

// No gap is narrower than none.
bool set_gap(size_v& out, const value& v) {
    size_v gap;
    // "normal" clears the field, which isn't the same as a gap of 0.
    if (v.is_symbol() && v.get_chars() == u"normal") return out = {}, true;
    if (!gap.set_from_value(v, bare_number::plain)) return false;
    // The value of a keyword or an expression is no length, so it can't be compared with zero;
    // these two pass unchecked.
    const bool is_plain = gap.unit() != length_unit::keyword && gap.unit() != length_unit::expression;
    if (is_plain && gap.value() < 0) return false;
    return out = gap, true;
}

template <auto Field>
property_rule gap_rule() {
    // Reading and resetting come from the plain length rule; applying is replaced by the version
    // that refuses negative gaps.
    property_rule rule = length_rule<field<Field>, bare_number::plain>();
    rule.apply = [](style& s, const declared_value& v) { return set_gap(s.*Field, v.first()); };
    return rule;
}

// The first length is the space between rows.
bool apply_gaps(style& s, const declared_value& v) {
    return v.items.size() <= 2 && set_gap(s.border_spacing_y, v.items[0]) &&
           set_gap(s.border_spacing_x, v.items[v.items.size() - 1]);
}

template <auto Sides>
bool apply_sides(style& s, const declared_value& v) {
    return set_sides(s.*Sides, v.items, set_dips);
}

// There is none below zero.
bool apply_padding(style& s, const declared_value& v) {
    return set_sides(s.padding, v.items, [](size_v& out, const value& item) {
        const bool has_number =
            set_dips(out, item) && out.unit() != length_unit::keyword && out.unit() != length_unit::expression;
        return out.is_defined() && (!has_number || out.value() >= 0);
    });
}

template <int Side>
bool apply_border_side_width(style& s, const declared_value& v) {
    return set_border_width(s.border_width[Side], v.first());
}

// Where the text begins and ends.
template <auto Sides>
bool apply_inline_sides(style& s, const declared_value& v) {
    if (v.items.size() > 2) return false;
    // The sides are chosen when the value is applied, so the direction has to be in the style by
    // then; changing it afterwards doesn't move them. With "1px 2px", text from right to left gets
    // 1 on the right and 2 on the left.
    bool rtl = s.direction == direction::rtl;
    return set_dips((s.*Sides)[rtl ? right : left], v.items[0]) &&
           set_dips((s.*Sides)[rtl ? left : right], v.items[v.items.size() - 1]);
}
// Left, or right where text begins there.
template <bool Start>
bool is_right(const style& s) {
    // For the start this is true where text runs from right to left, for the end where it runs
    // from left to right. So the two are always on opposite sides.
    return (s.direction == direction::rtl) == Start;
}
template <bool Start>
bool apply_inset_side(style& s, const declared_value& v) {
    return set_dips(is_right<Start>(s) ? s.right : s.left, v.first());
}
bool apply_inline_inset(style& s, const declared_value& v) {
    // Works on a copy laid out as the enum above has it. s.left and s.right are written once both
    // values are read, so a bad second value changes neither.
    side_lengths sides{s.left, {}, s.right, {}};
    if (v.items.size() > 2) return false;
    if (!set_dips(sides[is_right<true>(s) ? right : left], v.items[0]) ||
        !set_dips(sides[is_right<false>(s) ? right : left], v.items[v.items.size() - 1]))
        return false;
    s.left = sides[left], s.right = sides[right];
    return true;
}
template <bool Start, bool End>
bool apply_inline_border(style& s, const declared_value& v) {
    // An edge that isn't asked for counts as done. Each edge gets the full list of width, style
    // and colour, unlike the single lines below, where two values are shared out.
    return (!Start || set_border_side(s, is_right<true>(s) ? right : left, v.items)) &&
           (!End || set_border_side(s, is_right<false>(s) ? right : left, v.items));
}
// Of the line where the text begins, where it ends, or both; two values are for the two.
using set_side = bool (*)(style&, int side, const value&);
template <set_side Set, bool Start, bool End>
bool apply_inline_line(style& s, const declared_value& v) {
    // Two values make sense only where both edges are meant; the rule of a single edge takes
    // exactly one.
    if (v.items.size() > (Start && End ? 2u : 1u)) return false;
    return (!Start || Set(s, is_right<true>(s) ? right : left, v.items[0])) &&
           (!End || Set(s, is_right<false>(s) ? right : left, v.items[v.items.size() - 1]));
}
template <set_side Set>
bool apply_block_line(style& s, const declared_value& v) {
    // The first value is for the top and the last for the bottom, so one value sets both.
    return v.items.size() <= 2 && Set(s, top, v.items[0]) && Set(s, bottom, v.items[v.items.size() - 1]);
}
// These three share one signature, so that they can be passed as template arguments to the two
// functions above.
bool set_side_width(style& s, int side, const value& v) { return set_border_width(s.border_width[side], v); }
bool set_side_style(style& s, int side, const value& v) { return s.border_style[side].set_from_value(v); }
bool set_side_color(style& s, int side, const value& v) { return set_color(s.border_color[side], v); }

// Corners are numbered from the top left one clockwise.
template <int Ltr, int Rtl>
bool apply_inline_corner(style& s, const declared_value& v) {
    return s.direction == direction::rtl ? apply_corner<Rtl>(s, v) : apply_corner<Ltr>(s, v);
}

bool apply_block_inset(style& s, const declared_value& v) {
    return v.items.size() <= 2 && set_dips(s.top, v.items[0]) && set_dips(s.bottom, v.items[v.items.size() - 1]);
}

bool apply_block_border(style& s, const declared_value& v) {
    // Both sides get the same list, so what the top refuses, the bottom would refuse as well.
    return set_border_side(s, top, v.items) && set_border_side(s, bottom, v.items);
}
template <auto Sides>
bool apply_block_sides(style& s, const declared_value& v) {
    if (v.items.size() > 2) return false;
    return set_dips((s.*Sides)[top], v.items[0]) && set_dips((s.*Sides)[bottom], v.items[v.items.size() - 1]);
}
template <auto Sides, bool Start>
size_v& inline_side(style& s) {
    // Returns a reference, so that applying and resetting in inline_side_rule choose the side in
    // the same way.
    return (s.*Sides)[(s.direction == direction::rtl) == Start ? right : left];
}
template <auto Sides, bool Start>
constexpr property_rule inline_side_rule() {
    // There is no function to read it: the value is stored in the left or right side, which have
    // rules of their own.
    return {[](style& s, const declared_value& v) { return set_dips(inline_side<Sides, Start>(s), v.first()); },
            nullptr, [](style& s) { inline_side<Sides, Start>(s) = {}; }};
}

// All that the container has, which a block takes anyhow.
bool is_stretched(const value& v) {
    return v.is_string() && (v.get_chars() == u"stretch" || v.get_chars() == u"-webkit-fill-available");
}

// What makes no sense as a size leaves the earlier one.
template <auto Field>
property_rule size_rule() {
    // Reading and resetting are those of a plain length; just applying knows about stretching and
    // refuses sizes below zero.
    property_rule rule = length_rule<field<Field>>();
    rule.apply = [](style& s, const declared_value& v) {
        size_v size;
        // A hundred percent, as percentages are counted in thousandths. Only the height needs it;
        // a stretched width is left undefined.
        constexpr int whole = 100'000;
        if (is_stretched(v.only()))
            size = Field == &style::height ? size_v(length_unit::percent, whole) : size_v();
        else if (!set_dips(size, v.only()))
            return false;
        // Keywords and expressions have no plain number to compare, so they get past the test for
        // negative sizes.
        const bool is_plain = size.unit() != length_unit::keyword && size.unit() != length_unit::expression;
        if (is_plain && size.value() < 0) return false;
        // The field is written last, so a refused size leaves the earlier one in place.
        s.*Field = size;
        return true;
    };
    return rule;
}

value shape_to_value(const style& s) {
    // The resource takes a pointer that isn't const, hence the cast; without a shape the value is
    // undefined.
    return s.border_shape ? value::make_resource(const_cast<gool::image*>(s.border_shape.get())) : value();
}

// A picture is read back as the address in its record, not as the picture itself.
value image_to_value(const gool::image_ref& image) { return name_to_value(image.record().url, value::url); }

}  // namespace

void add_box_rules(property_rules& rules) {
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;

    // The side is a template parameter because side_field needs it at compile time, which is why
    // the calls below spell out operator().
    constexpr auto style_of = []<int Side>() { return keyword_rule<side_field<&style::border_style, Side>>(); };
    constexpr auto width_of = []<int Side>() {
        property_rule rule = length_rule<side_field<&style::border_width, Side>>();
        // Replaces the general way to apply a length by the one that refuses negative widths, so a
        // single side follows the same rule as border_width.
        rule.apply = apply_border_side_width<Side>;
        return rule;
    };
    constexpr auto color_of = []<int Side>() { return color_rule<side_field<&style::border_color, Side>>(); };
    constexpr auto margin_of = []<int Side>() { return length_rule<side_field<&style::margin, Side>>(); };
    constexpr auto padding_of = []<int Side>() { return length_rule<side_field<&style::padding, Side>>(); };
    constexpr auto radius_of = []<int Index>() { return length_rule<side_field<&style::border_radius, Index>>(); };

    // Shorthands have a function to apply and nothing else; reading and resetting belong to the
    // rules of the single fields.
    add(id::border, {apply_border});
    add(id::border_left, {apply_border_side<left>});
    add(id::border_top, {apply_border_side<top>});
    add(id::border_right, {apply_border_side<right>});
    add(id::border_bottom, {apply_border_side<bottom>});
    add(id::border_style, {apply_border_style});
    add(id::border_width,
        {[](style& s, const declared_value& v) { return set_sides(s.border_width, v.items, set_border_width); }});
    add(id::border_color,
        {[](style& s, const declared_value& v) { return set_sides(s.border_color, v.items, set_color); }});
    add(id::border_left_style, style_of.operator()<left>());
    add(id::border_top_style, style_of.operator()<top>());
    add(id::border_right_style, style_of.operator()<right>());
    add(id::border_bottom_style, style_of.operator()<bottom>());
    add(id::border_left_width, width_of.operator()<left>());
    add(id::border_top_width, width_of.operator()<top>());
    add(id::border_right_width, width_of.operator()<right>());
    add(id::border_bottom_width, width_of.operator()<bottom>());
    add(id::border_left_color, color_of.operator()<left>());
    add(id::border_top_color, color_of.operator()<top>());
    add(id::border_right_color, color_of.operator()<right>());
    add(id::border_bottom_color, color_of.operator()<bottom>());
    add(id::border_collapse, keyword_rule<field<&style::border_collapse>>());

    add(id::border_radius, {apply_border_radius});
    add(id::border_top_left_radius, {apply_corner<0>});
    add(id::border_top_right_radius, {apply_corner<1>});
    add(id::border_bottom_right_radius, {apply_corner<2>});
    add(id::border_bottom_left_radius, {apply_corner<3>});
    // The index is twice the number of the corner, plus one for y, matching the layout that
    // set_corners writes: 0 and 1 for the top left up to 6 and 7 for the bottom left.
    add(id::border_top_left_radius_x, radius_of.operator()<0>());
    add(id::border_top_left_radius_y, radius_of.operator()<1>());
    add(id::border_top_right_radius_x, radius_of.operator()<2>());
    add(id::border_top_right_radius_y, radius_of.operator()<3>());
    add(id::border_bottom_right_radius_x, radius_of.operator()<4>());
    add(id::border_bottom_right_radius_y, radius_of.operator()<5>());
    add(id::border_bottom_left_radius_x, radius_of.operator()<6>());
    add(id::border_bottom_left_radius_y, radius_of.operator()<7>());
    add(id::border_shape, {apply_border_shape, shape_to_value, reset_field<field<&style::border_shape>>});

    add(id::margin, {apply_sides<&style::margin>});
    add(id::margin_left, margin_of.operator()<left>());
    add(id::margin_top, margin_of.operator()<top>());
    add(id::margin_right, margin_of.operator()<right>());
    add(id::margin_bottom, margin_of.operator()<bottom>());
    add(id::margin_inline, {apply_inline_sides<&style::margin>});
    add(id::margin_inline_start, inline_side_rule<&style::margin, true>());
    add(id::margin_inline_end, inline_side_rule<&style::margin, false>());
    // Lines of text stand one below the other.
    add(id::margin_block, {apply_block_sides<&style::margin>});
    // The same field as margin_top, whatever the direction of the text, so the later of the two
    // decides.
    add(id::margin_block_start, write_only(margin_of.operator()<top>()));
    add(id::margin_block_end, write_only(margin_of.operator()<bottom>()));
    add(id::padding_block, {apply_block_sides<&style::padding>});
    add(id::padding_block_start, write_only(padding_of.operator()<top>()));
    add(id::padding_block_end, write_only(padding_of.operator()<bottom>()));
    add(id::padding, {apply_padding});
    add(id::padding_left, padding_of.operator()<left>());
    add(id::padding_top, padding_of.operator()<top>());
    add(id::padding_right, padding_of.operator()<right>());
    add(id::padding_bottom, padding_of.operator()<bottom>());
    add(id::padding_inline, {apply_inline_sides<&style::padding>});
    add(id::padding_inline_start, inline_side_rule<&style::padding, true>());
    add(id::padding_inline_end, inline_side_rule<&style::padding, false>());

    add(id::inset_inline, {apply_inline_inset});
    add(id::inset_inline_start, {apply_inset_side<true>});
    add(id::inset_inline_end, {apply_inset_side<false>});
    add(id::border_inline, {apply_inline_border<true, true>});
    add(id::border_inline_start, {apply_inline_border<true, false>});
    add(id::border_inline_end, {apply_inline_border<false, true>});
    add(id::border_block, {apply_block_border});
    add(id::inset_block, {apply_block_inset});
    // The two flags say whether the start and the end are meant. The same function serves nine
    // properties, differing in what is set and at which edge.
    add(id::border_inline_width, {apply_inline_line<set_side_width, true, true>});
    add(id::border_inline_style, {apply_inline_line<set_side_style, true, true>});
    add(id::border_inline_color, {apply_inline_line<set_side_color, true, true>});
    add(id::border_inline_start_width, {apply_inline_line<set_side_width, true, false>});
    add(id::border_inline_start_style, {apply_inline_line<set_side_style, true, false>});
    add(id::border_inline_start_color, {apply_inline_line<set_side_color, true, false>});
    add(id::border_inline_end_width, {apply_inline_line<set_side_width, false, true>});
    add(id::border_inline_end_style, {apply_inline_line<set_side_style, false, true>});
    add(id::border_inline_end_color, {apply_inline_line<set_side_color, false, true>});
    add(id::border_block_width, {apply_block_line<set_side_width>});
    add(id::border_block_style, {apply_block_line<set_side_style>});
    add(id::border_block_color, {apply_block_line<set_side_color>});
    // The first number is the corner for text from left to right, the second for text from right
    // to left. The start corner at the top is 0, the top left, or 1, the top right.
    add(id::border_start_start_radius, {apply_inline_corner<0, 1>});
    add(id::border_start_end_radius, {apply_inline_corner<1, 0>});
    add(id::border_end_end_radius, {apply_inline_corner<2, 3>});
    add(id::border_end_start_radius, {apply_inline_corner<3, 2>});

    add(id::outline, {apply_outline});
    add(id::outline_style, keyword_rule<field<&style::outline_style>>());
    add(id::outline_width, length_rule<field<&style::outline_width>>());
    add(id::outline_offset, length_rule<field<&style::outline_offset>>());
    add(id::outline_color, color_rule<field<&style::outline_color>>());
    add(id::outline_shift, {apply_pair<&style::outline_shift_x, &style::outline_shift_y>});
    add(id::outline_shift_x, length_rule<field<&style::outline_shift_x>>());
    add(id::outline_shift_y, length_rule<field<&style::outline_shift_y>>());

    add(id::list_style, {apply_list_style});
    // Resetting clears the field, while "none" stores the empty picture, so the two leave
    // different styles behind.
    add(id::list_style_image, {apply_list_image, [](const style& s) { return image_to_value(s.list_style_image); },
                               reset_field<field<&style::list_style_image>>});
    add(id::list_style_position, keyword_rule<field<&style::list_style_position>>());
    add(id::list_style_type, {apply_list_type, read_list_type, reset_field<field<&style::list_style_type>>});
    add(id::list_marker_color, color_rule<field<&style::list_marker_color>>());
    add(id::list_marker_size, length_rule<field<&style::list_marker_size>>());
    add(id::list_marker_style, keyword_rule<field<&style::list_marker_style>>());

    // The width comes first, and one value is for both.
    add(id::size, {apply_pair<&style::width, &style::height>});
    add(id::width, size_rule<&style::width>());
    add(id::height, size_rule<&style::height>());
    // Bare numbers are read as plain in these four, as in gaps, while width and height take them
    // as dips.
    add(id::min_width, length_rule<field<&style::min_width>, bare_number::plain>());
    add(id::min_height, length_rule<field<&style::min_height>, bare_number::plain>());
    add(id::max_width, length_rule<field<&style::max_width>, bare_number::plain>());
    add(id::max_height, length_rule<field<&style::max_height>, bare_number::plain>());
    add(id::box_sizing, keyword_rule<field<&style::box_sizing>>());
    add(id::clip_box, keyword_rule<field<&style::clip_box>>());
    add(id::opacity, opacity_rule<field<&style::opacity>>());
    add(id::box_shadow, shadow_rule<field<&style::box_shadow>>());

    // Gaps of grids and columns share their fields with the spacing of table borders: x lies
    // between columns and y between rows. Of several names for one field, the one applied last
    // wins.
    property_rule column_gap = gap_rule<&style::border_spacing_x>(), row_gap = gap_rule<&style::border_spacing_y>();
    for (css_property_id each : {id::border_spacing_x, id::column_gap, id::grid_column_gap}) add(each, column_gap);
    for (css_property_id each : {id::border_spacing_y, id::row_gap, id::grid_row_gap}) add(each, row_gap);
    // Takes the rows first, so "10px 20px" puts 10 into border_spacing_y and 20 into
    // border_spacing_x.
    for (css_property_id each : {id::border_spacing, id::gap, id::grid_gap}) add(each, {apply_gaps});
}

}  // namespace html

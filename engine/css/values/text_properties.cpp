// Fonts, text and SVG paint.
#include "css/values/gradient_syntax.h"
#include "css/values/property_rule.h"
#include "css/values/shadow_syntax.h"
#include "platform/system_services.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/own_fonts.h"

namespace html {

using tool::value;

namespace {

// A value that isn't understood leaves out as it was. apply_font counts on that, since it offers
// words to this function that may turn out to be a style or the start of a family name.
bool set_font_weight(int_v& out, const value& v) {
    if (v.is_inherit()) return out = inherit_code, true;
    if (v.is(value::kind::integer) && v.units() == 0) return out = v.get_int(), true;
    constexpr struct {
        std::u16string_view name;
        int weight;
    } weights[] = {{u"normal", 400}, {u"bold", 700}, {u"bolder", 900}, {u"lighter", 200}};
    for (auto [name, weight] : weights) {
        if (v.is_string() && v.get_chars().view() == name) return out = weight, true;
    }
    // A number can also arrive as text: "600" becomes 600.
    value number = v.is_string() ? value::parse_number(v.get_chars()) : value();
    if (!number.is(value::kind::integer)) return false;
    out = number.get_int();
    return true;
}

bool set_font_size(size_v& out, const value& v) {
    size_v size;
    if (!size.set_from_value(v, bare_number::dips)) return false;
    // Below zero is refused for ordinary lengths. Steps and expressions are let through, as their
    // value() isn't a length to be judged by its sign.
    if (size.value() < 0 && size.unit() != length_unit::size_step && size.unit() != length_unit::expression)
        return false;
    out = size;
    return true;
}

// A plain number, as 1.5, is a share of the font's size, which children take for their own.
bool set_line_height(size_v& out, const value& v) {
    // Percent is kept in thousandths, so 120000 is 120%.
    if (v.is_string() && v.get_chars() == u"normal") return out = size_v(length_unit::percent, 120000), true;
    size_v height;
    if (!height.set_from_value(v, bare_number::fraction)) return false;
    if (height.value() < 0 && height.unit() != length_unit::expression) return false;
    out = height;
    return true;
}

// The words of a family are one name, and families are separated by commas.
tool::ustring family_text(tool::slice<value> items, bool separated) {
    tool::ustring text;
    for (const value& item : items) {
        // No space follows the comma: the families My Font and serif give "My Font,serif".
        if (!text.is_empty()) text.append(separated ? u"," : u" ");
        // A family of several words comes as an array of its own, and its words are joined with
        // spaces whatever separates the outer list.
        text.append(item.is(value::kind::array) ? family_text(item.style_items(), false) : item.to_string());
    }
    return text;
}

value read_font_family(const style& s) {
    const tool::ustring named = without_own_fonts(s.font_family);
    return named.is_empty() ? value() : value(named);
}

bool apply_font_family(style& s, const declared_value& v) {
    // Inheriting is stored as the word itself, since this field is text; apply_font does the same.
    s.font_family = v.first().is_inherit()
                        ? tool::ustring(u"inherit")
                        : with_own_fonts(v.context.document(), family_text(v.items, v.list_kind == value::comma_list));
    return true;
}

// The desktop's own font, where the family is "system" or one of its kind.
void take_system_font(style& s, tool::ustring& family) {
    platform::system_font font = platform::system().default_font();
    bool is_named = family.to_slice().starts_with(u"system");
    // Weight and slant follow the desktop just for a system family, and just where the declaration
    // gave none, so "bold 12pt system" stays bold.
    if (is_named && !s.font_weight.is_set()) s.font_weight = font.weight;
    if (is_named && font.italic && !s.font_style.is_set()) s.font_style = font_style::italic;
    // A missing family also becomes the desktop's, but takes neither its weight nor its slant.
    if (is_named || family.is_empty()) family = font.family;
    if (!s.font_size.is_defined()) s.font_size = size_v::of(double(font.size), length_unit::pt);
}

// [style] [capitals] [weight] size[/line height] family, …
bool apply_font(style& s, const declared_value& v) {
    if (v.first().is_inherit()) {
        s.font_family = u"inherit";
        s.font_size = s.line_height = length_keyword::inherit;
        s.font_weight = inherit_code;
        s.font_style = inherit_code;
        return true;
    }
    bool has_commas = v.list_kind == value::comma_list;
    // In a comma list the first group holds style, size and the first family, and the later groups
    // are further families. "italic bold 12pt/1.5 My Font, serif" is walked as far as 1.5, which
    // leaves My Font as the first family; serif is added near the end.
    tool::array<value> items = has_commas ? tool::array<value>(v.first().style_items()) : flattened(v);
    // The loop takes a word for a field that is still unset, so values from an earlier declaration
    // have to go first, or they would block the new ones.
    s.font_size = s.line_height = {};
    s.font_style = {};
    s.font_weight = {};
    s.font_rendering_mode = {};
    int i = 0;
    for (; i < items.size(); ++i) {
        const value& item = items[i];
        if (is_slash(item)) {
            // The height is consumed together with its slash. One that can't be read leaves
            // line_height undefined, and it becomes normal below.
            if (i + 1 < items.size()) set_line_height(s.line_height, items[++i]);
            continue;
        }
        // Passed over because set_font_weight would take it as 400, and in "normal bold 12pt
        // serif" the word bold would then find the weight taken and end up in the family.
        if (item.is_string() && item.get_chars() == u"normal") continue;
        // The order settles doubtful words. A plain number is kept from the size, so 700 goes on
        // to the weight and doesn't become 700 dips. Size, weight and style are each taken once: a
        // second size matches nothing and so begins the family.
        bool is_taken =
            (!s.font_size.is_defined() && !item.is_number() && s.font_size.set_from_value(item, bare_number::dips)) ||
            (!s.font_weight.is_set() && set_font_weight(s.font_weight, item)) ||
            (!s.font_style.is_set() && s.font_style.set_from_value(item)) || s.font_variant_caps.set_from_value(item);
        if (!is_taken) break;  // what remains names the family
    }
    tool::ustring family = family_text(items.to_slice().skip(size_t(i)), false);
    // Has to come before the defaults below: once weight and style are set to normal, the
    // desktop's own would no longer be taken. The family is empty here where the loop took all
    // items.
    take_system_font(s, family);
    // What isn't named is normal, whatever the parent has.
    if (!s.font_weight.is_set()) s.font_weight = 400;
    if (!s.font_style.is_set()) s.font_style = font_style::normal;
    if (!s.line_height.is_defined()) set_line_height(s.line_height, value::make_symbol("normal"));
    if (has_commas && v.items.size() > 1) {
        family.append(u",");
        family.append(family_text(v.items.skip(1), true));
    }
    s.font_family = with_own_fonts(v.context.document(), family);
    return true;
}

bool apply_font_variant(style& s, const declared_value& v) {
    bool any = false;
    for (const value& item : v.items)
        any |= s.font_variant_ligatures.add_flags(item) || s.font_variant_caps.set_from_value(item);
    // "normal" is a keyword of both.
    if (v.items.size() == 1) s.font_variant_caps.set_from_value(v.first());
    return any;
}

// All items go into locals first, so one bad item refuses the declaration and leaves the style
// untouched. When it succeeds, all four fields are written, and an earlier colour or thickness
// doesn't survive.
bool apply_text_decoration(style& s, const declared_value& v) {
    enum_v<css_keywords::text_decoration> line;
    enum_v<css_keywords::text_decoration_style> look;
    color_v color;
    size_v thickness;
    for (const value& item : v.items) {
        if (!line.add_flags(item) && !look.set_from_value(item) && !set_color(color, item) &&
            !thickness.set_from_value(item, bare_number::dips))
            return false;
    }
    // A look without a line means an underline: "wavy red" is a wavy red underline, while "red"
    // alone leaves the line unset.
    if (look.is_set() && !line.is_set()) line = text_decoration::underline;
    // What isn't said is as usual, and not as around the element.
    s.text_decoration_line = line;
    s.text_decoration_style = look.is_set() ? look : text_decoration_style::solid;
    s.text_decoration_color = color;
    s.text_decoration_thickness = thickness.is_defined() ? thickness : size_v(length_keyword::automatic);
    return true;
}

bool apply_color(style& s, const declared_value& v) {
    // The current colour of a colour is the parent's.
    if (v.first().is_function_call(u"currentcolor")) return s.color = {}, true;
    return set_color(s.color, v.only());
}

// One body for letter and word spacing, with the field as its template argument. "normal" stores a
// zero length and not an empty field, so it is a value of its own.
template <auto Spacing>
bool apply_spacing(style& s, const declared_value& v) {
    if (v.first().is_string() && v.first().get_chars() == u"normal") return s.*Spacing = size_v::ppx(0), true;
    return (s.*Spacing).set_from_value(v.only(), bare_number::dips);
}

// A length, and perhaps which lines it is about.
bool apply_text_indent(style& s, const declared_value& v) {
    size_v indent;
    int lines = indented_lines::first;
    for (const value& item : v.items) {
        const tool::wchars word = item.is_string() ? item.get_chars() : tool::wchars();
        if (word == u"hanging")
            lines |= indented_lines::all_others;
        else if (word == u"each-line")
            lines |= indented_lines::each;
        else if (indent.is_defined() || !indent.set_from_value(item, bare_number::plain))
            return false;
    }
    s.text_indent = indent;
    // The rare_text group isn't brought in just to hold a zero. Where it is already there it is
    // written all the same, so that an earlier "hanging" doesn't outlast this declaration.
    if (lines || s.rare_text.is_set()) s.rare_text.edit().indented_lines = lines;
    return true;
}

// A number of spaces, or a length.
bool apply_tab_size(style& s, const declared_value& v) {
    const value& size = v.only();
    if (size.is(value::kind::length)) {
        size_v length;
        if (!length.set_from_value(size, bare_number::dips) || length.value() < 0) return false;
        s.rare_text.edit().tab_length = length;
        return true;
    }
    if (size.is_number() && size.get_double() < 0) return false;
    if (!set_integer(s.tab_size, size)) return false;
    // A number replaces an earlier length, which would otherwise stay beside it. A group that
    // isn't set has no length to clear.
    if (s.rare_text.is_set()) s.rare_text.edit().tab_length = {};
    return true;
}

// "white-space" has both: what becomes of spaces and breaks, and whether lines are broken.
bool apply_text_wrap(style& s, const declared_value& v) {
    // Both questions share the one white_space field, so the answer about spaces is read from the
    // present value and kept. The result thus depends on what was applied before: after prewrap,
    // "nowrap" gives pre; after normal it gives nowrap. The first word decides, and a value
    // without words is refused.
    for (const value& item : v.items) {
        const tool::wchars word = item.is_string() ? item.get_chars() : tool::wchars();
        if (word == u"nowrap") {
            s.white_space = s.collapses_white_space() ? white_space::nowrap : white_space::pre;
            return true;
        }
        if (!word.is_empty()) {  // "wrap", or how it is done
            // A value that wraps already is left alone. Otherwise pre becomes prewrap, to keep its
            // spaces, and what remains becomes normal.
            if (!s.text_wraps())
                s.white_space = s.white_space == white_space::pre ? white_space::prewrap : white_space::normal;
            return true;
        }
    }
    return false;
}

// The counterpart of apply_text_wrap: here the wrapping is kept and the treatment of spaces
// changes. After nowrap, "preserve" gives pre; after normal it gives prewrap. "preserve-breaks"
// and "break-spaces" name one value each, whatever the wrapping was.
bool apply_white_space_collapse(style& s, const declared_value& v) {
    const tool::wchars word = v.first().is_string() ? v.first().get_chars() : tool::wchars();
    const bool wraps = s.text_wraps();
    if (word == u"collapse")
        s.white_space = wraps ? white_space::normal : white_space::nowrap;
    else if (word == u"preserve")
        s.white_space = wraps ? white_space::prewrap : white_space::pre;
    else if (word == u"preserve-breaks")
        s.white_space = white_space::pre_line;
    else if (word == u"break-spaces")
        s.white_space = white_space::break_spaces;
    else
        return false;
    return true;
}

bool apply_text_selection(style& s, const declared_value& v) {
    bool set = set_color(s.text_selection_color, v.first());
    return v.items.size() < 2 ? set : set_color(s.text_selection_background_color, v.items[1]);
}

// A colour, the address of a paint server, or a gradient; each takes the place of the others.
template <auto Color, auto Url, auto Gradient>
bool apply_paint(style& s, const declared_value& v) {
    // The three are gathered here and stored together at the end, so a refused value changes
    // nothing and an accepted one clears what the old paint had left.
    color_v color;
    tool::string address;
    tool::handle<const gradient> made;
    const value& paint = v.first();
    if (paint.is_string() && paint.units() == value::url) {
        address = text_in(paint);
        // The address is kept without the hash and what stands before it: url(#sky) red is stored
        // as the address sky with the colour red to fall back on. One without a hash is refused.
        int hash = address.to_slice().index_of('#');
        if (hash < 0) return false;
        address = address.to_slice().sub(hash + 1);
        // What takes the place of a missing one.
        if (v.items.size() > 1 && !v.items[1].is_null(value::none)) set_color(color, v.items[1]);
    } else if (!set_color(color, paint) && !(made = parse_gradient(paint))) {
        return false;
    }
    svg_paint_style& svg = s.svg.edit();
    svg.*Color = color;
    svg.*Url = address;
    svg.*Gradient = made;
    return true;
}

template <auto Color, auto Url, auto Gradient>
void reset_paint(style& s) {
    svg_paint_style& svg = s.svg.edit();
    svg.*Color = {};
    svg.*Url = {};
    svg.*Gradient = nullptr;
}

// Half a pixel counts here.
bool apply_stroke_width(style& s, const declared_value& v) {
    size_v& width = s.svg.edit().stroke_width;
    if (v.first().is_number()) return width = size_v::of(v.first().get_double(), length_unit::dip), true;
    return width.set_from_value(v.first(), bare_number::dips);
}

// A list of lengths; an empty one says that the parent's doesn't count.
bool apply_dashes(style& s, const declared_value& v) {
    if (v.first().is_inherit()) return s.svg.edit().stroke_dasharray = v.first(), true;
    value dashes = value::make_array();
    for (const value& group : v.items) {
        // Comma groups and their items are run together: 5 3, 2 becomes an array of 5, 3 and 2.
        // "none" adds nothing, so alone it gives the empty array.
        for (const value& item : group.style_items()) {
            if (!item.is_null(value::none)) dashes.append(item);
        }
    }
    s.svg.edit().stroke_dasharray = dashes;
    return true;
}

bool apply_miter_limit(style& s, const declared_value& v) {
    s.svg.edit().stroke_miterlimit = v.first().is_number() ? float(v.first().get_double()) : gool::unset_float;
    return true;
}

// Stored as a factor: 150% is 150000 thousandths and, divided by 100000, gives 1.5, the same as
// the plain number 1.5. Other values are refused and leave the zoom alone.
bool apply_zoom(style& s, const declared_value& v) {
    const value& zoom = v.first();
    if (zoom.is(value::kind::length) && zoom.units() == uint32_t(length_unit::percent))
        return s.zoom = float(zoom.length_thousandths()) / 100000, true;
    if (zoom.is_number()) s.zoom = float(zoom.get_double());
    return zoom.is_number();
}

value float_to_value(float_v n) { return n.is_set() ? value(double(n.raw())) : value(); }

// Lets the general rules, such as color_rule and keyword_rule, work on a field inside the style's
// svg group.
template <auto Field>
using svg = group_field<&style::svg, Field>;

}  // namespace

// Fills the table's places for these properties. A rule holds, in order, how a declaration is
// applied, how the style is read back and how it is reset. A second rule for the same id would
// replace the first.
void add_text_rules(property_rules& rules) {
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;

    add(id::direction, keyword_rule<field<&style::direction>>());
    add(id::color, {apply_color, [](const style& s) { return s.color.to_value(); }, reset_field<field<&style::color>>});
    // A shorthand gets just the first of the three; the parts that longhands_of gives for it have
    // reading and resetting of their own, set below.
    add(id::font, {apply_font});
    add(id::font_family, {apply_font_family, read_font_family, reset_field<field<&style::font_family>>});
    using font_size = field<&style::font_size>;
    add(id::font_size,
        with_length<font_size>({[](style& s, const declared_value& v) { return set_font_size(s.font_size, v.only()); },
                                [](const style& s) { return s.font_size.to_value(); }, reset_field<font_size>}));
    property_rule slant = keyword_rule<field<&style::font_style>>();  // "oblique 10deg" slants as the font does
    // Reading and resetting stay as keyword_rule made them. Taking the first item alone is what
    // lets an angle after oblique pass.
    slant.apply = [](style& s, const declared_value& v) { return s.font_style.set_from_value(v.first()); };
    add(id::font_style, slant);
    add(id::font_variant, {apply_font_variant});
    add(id::font_variant_ligatures, flags_rule<field<&style::font_variant_ligatures>>());
    add(id::font_variant_caps, keyword_rule<field<&style::font_variant_caps>>());
    add(id::font_weight,
        {[](style& s, const declared_value& v) { return set_font_weight(s.font_weight, v.only()); },
         [](const style& s) { return s.font_weight.to_value(); }, reset_field<field<&style::font_weight>>});
    add(id::font_rendering_mode, keyword_rule<field<&style::font_rendering_mode>>());
    auto spacing_rule = []<auto Spacing>() {
        return with_length<field<Spacing>>({apply_spacing<Spacing>,
                                            [](const style& s) { return (s.*Spacing).to_value(); },
                                            reset_field<field<Spacing>>});
    };
    add(id::letter_spacing, spacing_rule.operator()<&style::letter_spacing>());
    add(id::word_spacing, spacing_rule.operator()<&style::word_spacing>());
    using line_height = field<&style::line_height>;
    add(id::line_height,
        with_length<line_height>(
            {[](style& s, const declared_value& v) { return set_line_height(s.line_height, v.only()); },
             [](const style& s) { return s.line_height.to_value(); }, reset_field<line_height>}));
    add(id::text_align, keyword_rule<field<&style::text_align>>());
    add(id::text_decoration, {apply_text_decoration});
    add(id::text_decoration_line, flags_rule<field<&style::text_decoration_line>>());
    add(id::text_decoration_style, keyword_rule<field<&style::text_decoration_style>>());
    add(id::text_decoration_color, color_rule<field<&style::text_decoration_color>>());
    add(id::text_decoration_thickness, length_rule<field<&style::text_decoration_thickness>>());
    using text_indent = field<&style::text_indent>;
    add(id::text_indent,
        with_length<text_indent>(
            {apply_text_indent, [](const style& s) { return s.text_indent.to_value(); }, reset_field<text_indent>}));
    add(id::text_overflow, keyword_rule<field<&style::text_overflow>>());
    add(id::text_shadow, shadow_rule<field<&style::text_shadow>>());
    add(id::text_transform, keyword_rule<field<&style::text_transform>>());
    add(id::white_space, keyword_rule<field<&style::white_space>>());
    // There is no way to read this back on its own, and resetting it clears white_space as a
    // whole, treatment of spaces included. The next rule is the same in this.
    add(id::text_wrap, {apply_text_wrap, nullptr, reset_field<field<&style::white_space>>});
    add(id::white_space_collapse, {apply_white_space_collapse, nullptr, reset_field<field<&style::white_space>>});
    add(id::word_wrap, keyword_rule<field<&style::word_wrap>>());
    add(id::word_break, keyword_rule<field<&style::word_break>>());
    add(id::tab_size,
        {apply_tab_size, [](const style& s) { return s.tab_size.to_value(); }, reset_field<field<&style::tab_size>>});
    add(id::text_selection, {apply_text_selection});
    add(id::text_selection_color, color_rule<field<&style::text_selection_color>>());
    add(id::text_selection_background_color, color_rule<field<&style::text_selection_background_color>>());
    add(id::text_selection_caret_color, color_rule<field<&style::text_selection_caret_color>>());
    add(id::image_rendering, keyword_rule<field<&style::image_rendering>>());
    add(id::zoom,
        {apply_zoom, [](const style& s) { return float_to_value(s.zoom); }, reset_field<field<&style::zoom>>});

    using paint = svg_paint_style;
    // The same three fields must be named for applying and resetting, or a reset would leave part
    // of the paint behind.
    add(id::fill, {apply_paint<&paint::fill, &paint::fill_url, &paint::fill_gradient>,
                   [](const style& s) { return s.svg->fill.to_value(); },
                   reset_paint<&paint::fill, &paint::fill_url, &paint::fill_gradient>});
    add(id::stroke, {apply_paint<&paint::stroke, &paint::stroke_url, &paint::stroke_gradient>,
                     [](const style& s) { return s.svg->stroke.to_value(); },
                     reset_paint<&paint::stroke, &paint::stroke_url, &paint::stroke_gradient>});
    add(id::stop_color, color_rule<svg<&paint::stop_color>>());
    add(id::fill_opacity, opacity_rule<svg<&paint::fill_opacity>>());
    add(id::stroke_opacity, opacity_rule<svg<&paint::stroke_opacity>>());
    add(id::stop_opacity, opacity_rule<svg<&paint::stop_opacity>>());
    add(id::text_anchor, keyword_rule<svg<&paint::text_anchor>>());
    add(id::fill_rule, keyword_rule<svg<&paint::fill_rule>>());
    add(id::stroke_width, {apply_stroke_width, [](const style& s) { return s.svg->stroke_width.to_value(); },
                           reset_field<svg<&paint::stroke_width>>});
    add(id::stroke_linecap, keyword_rule<svg<&paint::stroke_linecap>>());
    add(id::stroke_linejoin, keyword_rule<svg<&paint::stroke_linejoin>>());
    add(id::stroke_miterlimit,
        {apply_miter_limit, [](const style& s) { return float_to_value(s.svg->stroke_miterlimit); },
         reset_field<svg<&paint::stroke_miterlimit>>});
    // The field already holds a value, so it is returned without conversion.
    add(id::stroke_dasharray, {apply_dashes, [](const style& s) { return s.svg->stroke_dasharray; },
                               reset_field<svg<&paint::stroke_dasharray>>});
    add(id::stroke_dashoffset, length_rule<svg<&paint::stroke_dashoffset>, bare_number::plain>());
}

}  // namespace html

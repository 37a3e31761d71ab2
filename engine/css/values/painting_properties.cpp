// What few boxes say about their painting: images along the border, masks, blending; and what drawings are made of.
#include "css/values/layer_syntax.h"
#include "style/field_operations.h"
#include "style/style_codes.h"

namespace html {

using tool::value;

namespace {

using rare = rare_box_style;
template <auto Field>
using box_field = group_field<&style::rare, Field>;
template <auto Field>
using text_field = group_field<&style::rare_text, Field>;
template <auto Field>
using svg_field = group_field<&style::svg, Field>;

bool is_word(const value& v, tool::wchars word) { return v.is_string() && v.get_chars() == word; }

// ---- Masks: layers like those of a background

image_layer& mask_layer(style& s, size_t i) {
    // Adds empty layers until there is one with index i, so the longhands can come in any order
    // and each finds or makes the layer it needs.
    image_layers& layers = s.rare.edit().mask_layers;
    while (size_t(layers.size()) <= i) layers.push({});
    return layers[int(i)];
}

// The items of each layer in turn.
template <class Read>
bool each_layer(const declared_value& v, Read&& read) {
    // Without commas there is one layer, number 0, made of all items; flattened puts "/" back
    // between slash groups, so that the reader meets it as an item.
    if (v.list_kind != value::comma_list) return read(size_t(0), flattened(v));
    bool all = !v.items.is_empty();
    // Later layers are read even after one has failed, since &= doesn't cut the loop short; the
    // result is true only if every layer has items and all of them were read.
    for (size_t i = 0; i < v.items.size(); ++i)
        all &= v.items[i].size() && read(i, tool::array<value>(v.items[i].style_items()));
    return all;
}

// Builds the rule of one mask longhand. Set reads its part of a layer from the stream, and items
// left over there make the declaration fail; Fields names the members that this part fills, for
// reset to clear.
template <bool (*Set)(image_layer&, element_context&, value_stream&), auto... Fields>
property_rule mask_rule() {
    return {[](style& s, const declared_value& v) {
                return each_layer(v, [&](size_t i, tool::slice<value> items) {
                    value_stream stream(items);
                    return Set(mask_layer(s, i), v.context, stream) && !stream.size();
                });
            },
            nullptr,
            [](style& s) {
                image_layers& layers = s.rare.edit().mask_layers;
                // Only this property's members go back to their defaults. Then layers at the end
                // that equal an empty one are dropped, up to the first that still holds something,
                // so that the layers before it keep their numbers.
                for (image_layer& l : layers) ((l.*Fields = {}), ...);
                while (!layers.is_empty() && fields::equal(layers.back(), image_layer())) layers.pop();
            }};
}

bool set_mask_image(image_layer& l, element_context& context, value_stream& in) {
    const bool is_image = parse_image_value(l.image, context, in[0]);
    // The stream moves on only past an image, so that apply_mask can offer the same item to
    // read_position and read_repeat.
    if (is_image) in.advance();
    return is_image;
}

bool apply_mask(style& s, const declared_value& v) {
    // The shorthand replaces all layers, so the old ones are cleared before reading; this copy
    // brings them back if any layer fails.
    image_layers before = s.rare->mask_layers;
    s.rare.edit().mask_layers.clear();
    const bool read = each_layer(v, [&](size_t i, tool::slice<value> items) {
        image_layer& l = mask_layer(s, i);
        for (value_stream in(items); in.size();) {
            // The slash stands before a size, as in "0 0 / 20px": it is skipped first, and then a
            // size has to follow.
            if (is_slash(in[0]) || is_word(in[0], u"/")) {
                if (in.advance(); !read_size(in, l.width, l.height)) return false;
            } else if (!set_mask_image(l, v.context, in) && !read_position(in, l.position) &&
                       !read_repeat(in, l.repeat))
                return false;
        }
        complete_layer(l, repeat::both, clip::border_box, clip::border_box);
        return true;
    });
    rare& r = s.rare.edit();
    if (!read) return r.mask_layers = before, false;
    const bool is_none =
        std::none_of(r.mask_layers.begin(), r.mask_layers.end(), [](const image_layer& l) { return l.image.is_set(); });
    // If not a single layer holds an image, all of them are dropped, whatever position or size
    // they declare.
    if (is_none) r.mask_layers.clear();
    return true;
}

template <value rare::*Field, bool (*IsKnown)(const value&)>
property_rule word_list_rule() {
    return {[](style& s, const declared_value& v) {
                // Words are collected first and written only when each layer is a single known
                // word, so a bad list leaves the old one alone.
                value words = value::make_array();
                const bool read = each_layer(v, [&](size_t, tool::slice<value> items) {
                    if (items.size() != 1 || !IsKnown(items[0])) return false;
                    return words.append(items[0]), true;
                });
                if (read) s.rare.edit().*Field = words;
                return read;
            },
            nullptr, reset_field<box_field<Field>>};
}

bool is_blend_mode(const value& v) { return v.is_string() && css_keywords::blend_mode.find(v.get_chars()) != nullptr; }

// ---- Drawings

// Texts in drawings stand by another line than the one that their letters stand on.
bool apply_dominant_baseline(style& s, const declared_value& v) {
    constexpr struct {
        std::u16string_view text;
        int code;
    } baselines[] = {{u"middle", vertical_align::middle},
                     {u"central", vertical_align::middle},
                     {u"hanging", vertical_align::text_top},
                     {u"text-top", vertical_align::text_top},
                     {u"text-before-edge", vertical_align::text_top},
                     {u"text-bottom", vertical_align::text_bottom},
                     {u"text-after-edge", vertical_align::text_bottom},
                     {u"ideographic", vertical_align::text_bottom}};
    // Anything but "auto" starts as baseline, and the table then overrides it; "alphabetic" has no
    // row and so stays at baseline.
    s.vertical_align = v.only().is_null(value::automatic) ? vertical_align::auto_ : vertical_align::baseline;
    for (const auto& known : baselines) {
        if (v.only().is_string() && v.only().get_chars().view() == known.text) s.vertical_align = known.code;
    }
    return true;
}

// The id that an address ends with; "none" takes away what is inherited.
bool read_reference(const value& v, tool::string& id) {
    if (v.is_null(value::none)) return id = "none", true;
    if (!v.is_string() || v.units() != value::url) return false;
    // Only what follows the "#" is kept: "shapes.svg#dot" gives "dot", and an address without one
    // gives "none".
    id = text_in(v);
    const int hash = id.to_slice().index_of('#');
    id = hash < 0 ? tool::string("none") : tool::string(id.to_slice().sub(hash + 1));
    return true;
}

using paint = svg_paint_style;
template <tool::string paint::*Field>
property_rule marker_rule() {
    return {[](style& s, const declared_value& v) { return read_reference(v.first(), s.svg.edit().*Field); }, nullptr,
            reset_field<svg_field<Field>>};
}
bool apply_markers(style& s, const declared_value& v) {
    paint& svg = s.svg.edit();
    if (!read_reference(v.first(), svg.marker_start)) return false;
    // The value is read once, into the start marker, and copied from there. If it fails, none of
    // the three has changed, as read_reference writes its target only once the value has passed.
    svg.marker_mid = svg.marker_end = svg.marker_start;
    return true;
}

bool apply_text_stroke(style& s, const declared_value& v) {
    color_v color;
    size_v width;
    // Color and width may come in either order: each item is tried as a color first, then as a
    // width. Both go into locals, so one bad item leaves the style as it was, and a part that
    // isn't named is written empty.
    for (const value& item : v.items) {
        if (!set_color(color, item) && !width.set_from_value(item, bare_number::dips)) return false;
    }
    s.rare_text.edit().text_stroke_color = color;
    s.rare_text.edit().text_stroke_width = width;
    return true;
}

}  // namespace

void add_painting_rules(property_rules& rules) {
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;

    add(id::mask, {apply_mask, nullptr, [](style& s) { s.rare.edit().mask_layers.clear(); }});
    add(id::mask_image, mask_rule<set_mask_image, &image_layer::image>());
    add(id::mask_repeat,
        mask_rule<[](image_layer& l, element_context&, value_stream& in) { return read_repeat(in, l.repeat); },
                  &image_layer::repeat>());
    add(id::mask_position,
        mask_rule<[](image_layer& l, element_context&, value_stream& in) { return read_position(in, l.position); },
                  &image_layer::position>());
    add(id::mask_size,
        mask_rule<[](image_layer& l, element_context&, value_stream& in) { return read_size(in, l.width, l.height); },
                  &image_layer::width, &image_layer::height>());
    add(id::background_blend_mode, word_list_rule<&rare::background_blend_mode, is_blend_mode>());
    add(id::isolation, keyword_rule<box_field<&rare::isolation>>());

    add(id::clip_rule, keyword_rule<svg_field<&paint::clip_rule>>());
    // This has no reset of its own; reset_property goes on to whatever longhands_of gives for it.
    add(id::marker, {apply_markers});
    add(id::marker_start, marker_rule<&paint::marker_start>());
    add(id::marker_mid, marker_rule<&paint::marker_mid>());
    add(id::marker_end, marker_rule<&paint::marker_end>());
    add(id::flood_color, color_rule<box_field<&rare::flood_color>>());
    add(id::flood_opacity, opacity_rule<box_field<&rare::flood_opacity>>());

    // The codes go into vertical_align itself, so a reset here clears that field whichever
    // property wrote it.
    add(id::dominant_baseline, {apply_dominant_baseline, nullptr, reset_field<field<&style::vertical_align>>});
    add(id::color_interpolation_filters, value_rule<text_field<&rare_text_style::color_interpolation_filters>>());
    add(id::text_fill_color, color_rule<text_field<&rare_text_style::text_fill_color>>());
    add(id::text_stroke_color, color_rule<text_field<&rare_text_style::text_stroke_color>>());
    add(id::text_stroke_width, length_rule<text_field<&rare_text_style::text_stroke_width>>());
    add(id::text_stroke, {apply_text_stroke});
}

}  // namespace html

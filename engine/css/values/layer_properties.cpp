// Backgrounds, one layer for each item of a comma list, and the foreground, which has one.
#include "css/values/image_filter_syntax.h"
#include "css/values/layer_syntax.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "graphics/image_filter.h"
#include "style/field_operations.h"
#include "style/style_codes.h"

namespace html {

using tool::value;

namespace {

bool set_frame(int_v& out, const value& v) {
    constexpr struct {
        std::u16string_view name;
        int code;
    } names[] = {{u"first", 1}, {u"animate", 0}, {u"last", -1}, {u"current", -2}};
    // Names and numbers share one field: "first" is the same as 1, "animate" is 0, and the
    // negative codes count as "last" and "current". A number goes through set_integer.
    for (auto [name, code] : names) {
        if (v.is_string() && v.get_chars().view() == name) return out = code, true;
    }
    return v.is_number() && set_integer(out, v);
}

// The whole look of a layer; its size stands behind a slash. Each part is named once at most.
bool read_layer(image_layer& layer, element_context& context, tool::slice<value> items, color_v& color) {
    // Everything starts from the defaults, so parts that are not named lose what earlier rules
    // gave them.
    layer = {};
    layer.repeat = repeat::once;
    layer.attachment = image_attachment::scroll;
    int boxes = 0;  // the first says where the picture begins, the last where it ends
    bool has_image = false, has_color = false, has_position = false, has_size = false, has_repeat = false;
    for (value_stream stream(items); stream.size();) {
        if (boxes < 2 && set_keyword(layer.clip, stream[0])) {
            // A single box serves for both: "padding-box" sets origin and clip alike. With
            // "padding-box content-box", origin keeps the first and clip is overwritten by the
            // second.
            if (!boxes++) layer.origin = layer.clip;
            stream.advance();
        } else if (is_slash(stream[0]) && !has_size) {
            stream.advance();
            // The size is read right after its slash, and a slash with no readable size behind it
            // spoils the layer. A second slash is not taken here and has to fail in the branches
            // below.
            if (!(has_size = read_size(stream, layer.width, layer.height))) return false;
        } else if ((!has_image && (has_image = parse_image_value(layer.image, context, stream[0]))) ||
                   set_keyword(layer.attachment, stream[0]) ||
                   (!has_color && (has_color = set_color(color, stream[0])))) {
            // The parts matched in this branch are one item long and are stepped over here.
            // Position and repeat can take several items, so their readers move the stream
            // themselves. Each flag is set by the reading itself and stays false when it fails, so
            // that part can still be found further on.
            stream.advance();
        } else if ((has_position || !(has_position = read_position(stream, layer.position))) &&
                   (has_repeat || !(has_repeat = read_repeat(stream, layer.repeat)))) {
            return false;
        }
    }
    return true;
}

bool apply_background(style& s, const declared_value& v) {
    if (v.first().is_inherit()) {
        // An inherited background keeps no layers of its own; the colour carries the mark of
        // inheritance.
        s.background_layers.clear();
        s.background_color = color_v::inherit();
        return true;
    }
    color_v color = color_v::transparent();
    image_layers before;
    // The old layers are set aside and reading starts from an empty list, so nothing of them mixes
    // with the new ones. If any part fails, this copy is swapped back.
    std::swap(before, s.background_layers);
    bool read = true;
    if (v.list_kind == value::comma_list) {
        for (size_t i = 0; i < v.items.size(); ++i) {
            image_layer& layer = s.background_layer(int(i));
            // The result is gathered with &=, which doesn't stop at a failure: the remaining
            // layers are still read, and the decision falls once at the end.
            read &= read_layer(layer, v.context, v.items[i].style_items(), color);
            // There is one colour, and it is named last.
            read &= i + 1 == v.items.size() || color == color_v::transparent();
            if (i) complete_layer(layer, repeat::once, clip::border_box, clip::padding_box);
        }
    } else {
        tool::array<value> items = flattened(v);
        read = read_layer(s.background_layer(0), v.context, items, color);
        // A plain colour such as "red" needs no layer, so the one made for reading is removed
        // again. It stays if it has a picture or a clip other than the default.
        if (const image_layer& only = s.background_layers[0]; !only.image.is_set() && !only.clip.or_default())
            s.background_layers.clear();
    }
    // What isn't understood changes nothing.
    if (!read) return std::swap(before, s.background_layers), false;
    s.background_color = color;
    return true;
}

bool apply_foreground(style& s, const declared_value& v) {
    color_v color = color_v::transparent();
    // The foreground has one layer, so of a comma list the first item is read and the others are
    // ignored.
    tool::array<value> items =
        v.list_kind == value::comma_list ? tool::array<value>(v.first().style_items()) : flattened(v);
    bool read = read_layer(s.foreground_layer(), v.context, items, color);
    s.foreground_color = color;
    return read;
}

// A property of layers: for backgrounds, each item of a comma list goes to the layer of its number.
using layer_setter = bool (*)(image_layer&, element_context&, tool::slice<value>);
template <layer_setter Set>
bool apply_to_background(style& s, const declared_value& v) {
    // Without commas the whole list belongs to the first layer; the others keep what they have.
    if (v.list_kind != value::comma_list) return Set(s.background_layer(0), v.context, v.items);
    // A bad item makes the result false, but the items after it are still applied to their layers.
    bool all = true;
    for (size_t i = 0; i < v.items.size(); ++i) {
        // Nothing may stand between two commas.
        all &= v.items[i].size() && Set(s.background_layer(int(i)), v.context, v.items[i].style_items());
    }
    return all;
}
template <layer_setter Set>
bool apply_to_foreground(style& s, const declared_value& v) {
    return Set(s.foreground_layer(), v.context, v.items);
}

template <void (*Reset)(image_layer&)>
void reset_layers(image_layers& layers) {
    // Once the property is unset, layers at the end that equal a new one are removed, so a style
    // without layer properties ends with an empty list. Those in the middle must stay, because a
    // layer is known by its number.
    for (image_layer& l : layers) Reset(l);
    while (!layers.is_empty() && fields::equal(layers.back(), image_layer())) layers.pop();
}

template <int Side>
bool set_side(image_layer& l, element_context&, tool::slice<value> v) {
    // Left and top, sides 0 and 1, are places along an axis and are read by parse_place. Right and
    // bottom, sides 2 and 3, are plain lengths, with a bare number in dips.
    if constexpr (Side < 2) return parse_place(l.position, Side, v);
    return l.position[Side].set_from_value(v[0], bare_number::dips);
}

}  // namespace

void add_layer_rules(property_rules& rules) {
    using id = css_property_id;
    // Each with its name for the background and for the foreground, a reader for one layer, and what makes it unset.
    using layer_reader = value (*)(const image_layer&);
    using layer_reset = void (*)(image_layer&);
    // Registers a background property and its foreground twin from one setter, reader and reset.
    // These are template arguments, so the functions stored in the table need no captures; that is
    // also why it is called through operator().
    auto add = [&]<layer_setter Set, layer_reader Read, layer_reset Reset>(id background, id foreground) {
        value (*read_background)(const style&) = nullptr;
        value (*read_foreground)(const style&) = nullptr;
        // A property without a reader passes null, and this keeps the call through it from being
        // compiled at all. The table then gets a null reader.
        if constexpr (Read != nullptr) {
            // Of several background layers, the first is the one that reads back.
            read_background = [](const style& s) { return Read(s.background_layers.at(0)); };
            read_foreground = [](const style& s) { return Read(s.foreground_layers.at(0)); };
        }
        rules[size_t(background)] = {apply_to_background<Set>, read_background,
                                     [](style& s) { reset_layers<Reset>(s.background_layers); }};
        rules[size_t(foreground)] = {apply_to_foreground<Set>, read_foreground,
                                     [](style& s) { reset_layers<Reset>(s.foreground_layers); }};
    };
// One line below makes the rules for both properties of a suffix. The reader is an expression over
// a layer named l, and the reset copies the field from a new image_layer, so the defaults stay in
// one place.
#define LAYER_PROPERTY(suffix, setter, field, reader)                                              \
    add.operator()<setter, [](const image_layer& l) -> value { return reader; },                   \
                   [](image_layer& l) { l.field = image_layer().field; }>(id::background_##suffix, \
                                                                          id::foreground_##suffix);

    rules[size_t(id::background)] = {apply_background, nullptr, reset_field<field<&style::background_layers>>};
    rules[size_t(id::foreground)] = {apply_foreground};
    rules[size_t(id::background_color)] = color_rule<field<&style::background_color>>();
    rules[size_t(id::foreground_color)] = color_rule<field<&style::foreground_color>>();

    // The setters that use v[0] need a list with at least one item. Position, repeat, size and
    // transformation are handed the whole list, since they can be written with several.
    constexpr layer_setter image = [](image_layer& l, element_context& c, tool::slice<value> v) {
        return parse_image_value(l.image, c, v[0]);
    };
    constexpr layer_setter attachment = [](image_layer& l, element_context&, tool::slice<value> v) {
        return l.attachment.set_from_value(v[0]);
    };
    constexpr layer_setter clip = [](image_layer& l, element_context&, tool::slice<value> v) {
        return l.clip.set_from_value(v[0]);
    };
    constexpr layer_setter frame = [](image_layer& l, element_context&, tool::slice<value> v) {
        return set_frame(l.image_frame, v[0]);
    };
    constexpr layer_setter position = [](image_layer& l, element_context&, tool::slice<value> v) {
        return parse_position(l.position, v);
    };
    constexpr layer_setter repeating = [](image_layer& l, element_context&, tool::slice<value> v) {
        value_stream stream(v);
        return read_repeat(stream, l.repeat);
    };
    constexpr layer_setter size = [](image_layer& l, element_context&, tool::slice<value> v) {
        value_stream stream(v);
        return read_size(stream, l.width, l.height);
    };
    constexpr layer_setter width = [](image_layer& l, element_context&, tool::slice<value> v) {
        return l.width.set_from_value(v[0], bare_number::dips);
    };
    constexpr layer_setter height = [](image_layer& l, element_context&, tool::slice<value> v) {
        return l.height.set_from_value(v[0], bare_number::dips);
    };
    constexpr layer_setter transformation = [](image_layer& l, element_context& c, tool::slice<value> v) {
        return parse_image_transformation(l, c, v);
    };

    LAYER_PROPERTY(image, image, image, name_to_value(l.image.record().url, value::url))
    LAYER_PROPERTY(attachment, attachment, attachment, l.attachment.to_value())
    LAYER_PROPERTY(clip, clip, clip, l.clip.to_value())
    LAYER_PROPERTY(image_frame, frame, image_frame, l.image_frame.to_value())
    LAYER_PROPERTY(repeat, repeating, repeat, repeat_to_value(l.repeat))
    LAYER_PROPERTY(width, width, width, l.width.to_value())
    LAYER_PROPERTY(height, height, height, l.height.to_value())
    LAYER_PROPERTY(position_left, set_side<0>, position[0], l.position[0].to_value())
    LAYER_PROPERTY(position_top, set_side<1>, position[1], l.position[1].to_value())
    LAYER_PROPERTY(position_right, set_side<2>, position[2], l.position[2].to_value())
    LAYER_PROPERTY(position_bottom, set_side<3>, position[3], l.position[3].to_value())
#undef LAYER_PROPERTY
    constexpr layer_setter origin = [](image_layer& l, element_context&, tool::slice<value> v) {
        return l.origin.set_from_value(v[0]);
    };
    // Written out by hand because there is no foreground twin, and add registers properties in
    // pairs.
    rules[size_t(css_property::place_of(int(id::background_origin)))] = {
        apply_to_background<origin>, [](const style& s) { return s.background_layers.at(0).origin.to_value(); },
        [](style& s) { reset_layers<[](image_layer& l) { l.origin = {}; }>(s.background_layers); }};
    // These read back by their parts, or not at all.
    constexpr layer_reset none = [](image_layer&) {};
    // The empty reset touches no field, since the sides, width and height are properties with
    // resets of their own. reset_layers still removes default layers from the end.
    add.operator()<position, nullptr, none>(id::background_position, id::foreground_position);
    add.operator()<size, nullptr, none>(id::background_size, id::foreground_size);
    // The filters and their mode are set by one setter, so they are cleared together; a mode left
    // behind would apply to the next chain.
    add.
    operator()<transformation, nullptr, [](image_layer& l) { l.transformation = nullptr, l.transformation_mode = 0; }>(
        id::background_image_transformation, id::foreground_image_transformation);
}

}  // namespace html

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

bool parse_image_value(gool::image_ref& out, element_context& context, const value& v) {
    if (v.is_null(value::none)) return out.reset(), true;
    document* page = context.document();
    if (!page) return false;
    if (v.is_string()) {
        switch (v.units()) {
            case value::url: out = page->image_record(text_in(v)); return true;
            case value::path: out = page->get_path_image(v.get_chars()); return true;
            case value::icon: out = page->get_icon_image(v.get_chars()); return true;
        }
        // As scripts and hosts write an address.
        tool::wchars text = v.get_chars();
        if (!text.starts_with(u"url(") || !text.ends_with(u")")) return false;
        out = page->image_record(tool::utf8::from_wchars(text.sub(4, int(text.length()) - 5)));
        return true;
    }
    const tool::function_value* call = v.is_function_call() ? v.get_function() : nullptr;
    if (!call) return false;
    if (call->name == u"image-map") {
        tool::ustring map = call->param(0).to_string();
        if (call->params.size() == 3)
            out = page->get_image_map_cell_at(map, call->param(1).get_int(), call->param(2).get_int());
        else
            out =
                page->get_image_map_cell(map, call->params.size() == 2 ? call->param(1).to_string() : tool::ustring());
        return true;
    }
    if (call->name == u"url" && call->params.size() == 1)
        return out = page->image_record(text_in(call->param(0))), true;
    if (!call->name.to_slice().ends_with(u"-gradient")) return false;
    gool::image_ref made = page->get_gradient_image(v);
    if (made.is_set()) out = made;
    return made.is_set();
}

namespace {

// The values of one layer, read from the front.
class value_stream {
public:
    explicit value_stream(tool::slice<value> items) : rest_(items) {}
    size_t size() const { return rest_.size(); }
    const value& operator[](size_t i) const { return rest_[i]; }
    void advance(size_t count = 1) { rest_ = rest_.skip(count); }

private:
    tool::slice<value> rest_;
};

constexpr int left = 0, top = 1, right = 2, bottom = 3;

int edge_of(const value& v) {
    if (!v.is_string()) return -1;
    constexpr std::u16string_view names[] = {u"left", u"top", u"right", u"bottom"};
    for (int i = 0; i < 4; ++i) {
        if (v.get_chars().view() == names[i]) return i;
    }
    return -1;
}

bool set_component(size_v& out, const value& v) { return out.set_from_value(v, bare_number::dips); }

// A distance, or a word as "left" and "center".
bool is_place(const value& v) {
    size_v place;
    return !v.is(value::kind::null) && set_component(place, v);
}

// One to four values: a point, or distances from edges.
bool read_position(value_stream& stream, side_lengths& out) {
    side_lengths p;
    p.fill(length_keyword::automatic);
    auto take = [&](size_t count) {
        out = p;
        stream.advance(count);
        return true;
    };
    size_t n = 0;
    while (n < stream.size() && n < 4 && is_place(stream[n])) ++n;
    auto is_distance = [&](size_t i) { return !stream[i].is_string(); };
    if (n == 4) {
        int a = edge_of(stream[0]), b = edge_of(stream[2]);
        if (a >= 0 && b >= 0 && is_distance(1) && is_distance(3))
            return set_component(p[size_t(a)], stream[1]), set_component(p[size_t(b)], stream[3]), take(4);
        return set_component(p[top], stream[0]) && set_component(p[right], stream[1]) &&
               set_component(p[bottom], stream[2]) && set_component(p[left], stream[3]) && take(4);
    }
    if (n == 3) {
        // An edge with its distance, and a place along the other axis.
        size_t edge_at = is_distance(1) ? 0 : 1;
        int edge = edge_of(stream[edge_at]);
        if (edge >= 0 && is_distance(edge_at + 1)) {
            set_component(p[size_t(edge)], stream[edge_at + 1]);
            return set_component(p[edge == left || edge == right ? top : left], stream[edge_at ? 0 : 2]) && take(3);
        }
        n = 2;
    }
    if (n >= 2) {
        int first = edge_of(stream[0]), second = edge_of(stream[1]);
        bool swapped = first == top || first == bottom || second == left || second == right;
        return set_component(p[left], stream[swapped]) && set_component(p[top], stream[!swapped]) && take(2);
    }
    if (n == 0) return false;
    int edge = edge_of(stream[0]);
    bool vertical = edge == top || edge == bottom;
    p[vertical ? left : top] = size_v(length_unit::percent, 50000);
    return set_component(p[vertical ? top : left], stream[0]) && take(1);
}

}  // namespace

bool parse_position(side_lengths& out, tool::slice<value> items) {
    value_stream stream(items);
    return read_position(stream, out) && !stream.size();
}

namespace {

bool read_size(value_stream& stream, size_v& width, size_v& height) {
    if (!stream.size()) return false;
    if (stream[0].is_string()) {
        tool::wchars text = stream[0].get_chars();
        if (text != u"cover" && text != u"contain") return false;
        width = height = text == u"cover" ? length_keyword::cover : length_keyword::contain;
        stream.advance();
        return true;
    }
    if (!width.set_from_value(stream[0], bare_number::dips)) return false;
    stream.advance();
    height = length_keyword::automatic;
    bool has_height = stream.size() && !stream[0].is_string() && !stream[0].is_null(value::none);
    if (has_height && height.set_from_value(stream[0], bare_number::dips)) stream.advance();
    return true;
}

// The low four bits tell the way; the others what is kept or stretched.
struct repeat {
    enum : int { once = 0, both = 1, x = 2, y = 3, stretch = 4, expand = 5, round = 6, space = 7, keep_ratio = 0x8000 };
};
constexpr struct {
    std::u16string_view name;
    int flag;
} stretched_sides[] = {{u"stretch-top", 0x20},
                       {u"stretch-bottom", 0x80},
                       {u"stretch-left", 0x10},
                       {u"stretch-right", 0x40},
                       {u"stretch-middle", 0x100}};
constexpr struct {
    std::u16string_view name;
    int mode;
} repeat_modes[] = {{u"repeat", repeat::both}, {u"no-repeat", repeat::once}, {u"repeat-x", repeat::x},
                    {u"repeat-y", repeat::y},  {u"expand", repeat::expand},  {u"stretch", repeat::stretch},
                    {u"round", repeat::round},  {u"space", repeat::space}};

bool read_repeat(value_stream& stream, int_v& out) {
    if (!stream.size()) return false;
    const value& v = stream[0];
    tool::ustring name = v.is_function_call() ? v.get_function()->name
                         : v.is_string()      ? v.get_string()
                                              : tool::ustring();
    int word = -1;
    for (auto [known, mode] : repeat_modes) {
        if (name.to_slice().view() == known) word = mode;
    }
    if (word < 0) return false;
    auto add_flag = [&](tool::wchars flag) {
        if (flag == u"keep-ratio") return word |= repeat::keep_ratio, true;
        for (auto [side, bit] : stretched_sides) {
            if (flag.view() == side) return word |= bit, true;
        }
        return false;
    };
    if (v.is_function_call()) {
        for (const auto& param : v.get_function()->params) add_flag(param.value.get_chars());
    }
    stream.advance();
    // A second word is for the other way.
    const tool::wchars second = stream.size() ? stream[0].get_chars() : tool::wchars();
    if (word <= repeat::both && (second == u"repeat" || second == u"no-repeat")) {
        const bool down = second == u"repeat";
        word = word == int(down) ? word : word == repeat::both ? repeat::x : repeat::y;
        stream.advance();
    }
    while (stream.size() && stream[0].is_string() && add_flag(stream[0].get_chars())) stream.advance();
    out = word;
    return true;
}

value repeat_to_value(int_v repeat_word) {
    if (!repeat_word.is_set()) return {};
    tool::array<value> names;
    int mode = repeat_word & 15;
    for (auto [name, code] : repeat_modes) {
        if (code == mode) names.push(value(tool::wchars(name), value::symbol));
    }
    if (repeat_word & repeat::keep_ratio) names.push(value::make_symbol("keep-ratio"));
    for (auto [name, bit] : stretched_sides) {
        if (mode == repeat::expand && repeat_word & bit) names.push(value(tool::wchars(name), value::symbol));
    }
    return names.size() == 1 ? names[0] : names.is_empty() ? value() : value::make_array(names);
}

bool set_frame(int_v& out, const value& v) {
    constexpr struct {
        std::u16string_view name;
        int code;
    } names[] = {{u"first", 1}, {u"animate", 0}, {u"last", -1}, {u"current", -2}};
    for (auto [name, code] : names) {
        if (v.is_string() && v.get_chars().view() == name) return out = code, true;
    }
    return v.is_number() && set_integer(out, v);
}

// The whole look of a layer; its size stands behind a slash.
bool read_layer(image_layer& layer, element_context& context, tool::slice<value> items, color_v& color) {
    layer = {};
    layer.repeat = repeat::once;
    layer.attachment = image_attachment::scroll;
    int boxes = 0;  // the first says where the picture begins, the last where it ends
    for (value_stream stream(items); stream.size();) {
        if (set_keyword(layer.clip, stream[0])) {
            if (!boxes++) layer.origin = layer.clip;
            stream.advance();
        } else if (is_slash(stream[0])) {
            stream.advance();
            if (!read_size(stream, layer.width, layer.height)) return false;
        } else if (parse_image_value(layer.image, context, stream[0]) || set_keyword(layer.attachment, stream[0]) ||
                   set_color(color, stream[0])) {
            stream.advance();
        } else if (!read_position(stream, layer.position) && !read_repeat(stream, layer.repeat)) {
            return false;
        }
    }
    return true;
}

bool apply_background(style& s, const declared_value& v) {
    if (v.first().is_inherit()) {
        s.background_layers.clear();
        s.background_color = color_v::inherit();
        return true;
    }
    color_v color = color_v::transparent();
    image_layers before;
    std::swap(before, s.background_layers);
    bool read = true;
    if (v.list_kind == value::comma_list) {
        for (size_t i = 0; i < v.items.size(); ++i)
            read &= read_layer(s.background_layer(int(i)), v.context, v.items[i].items(), color);
    } else {
        tool::array<value> items = flattened(v);
        read = read_layer(s.background_layer(0), v.context, items, color);
        if (!s.background_layers[0].image.is_set()) s.background_layers.clear();
    }
    // What isn't understood changes nothing.
    if (!read) return std::swap(before, s.background_layers), false;
    s.background_color = color;
    return true;
}

bool apply_foreground(style& s, const declared_value& v) {
    color_v color = color_v::transparent();
    tool::array<value> items = v.list_kind == value::comma_list ? tool::array<value>(v.first().items()) : flattened(v);
    bool read = read_layer(s.foreground_layer(), v.context, items, color);
    s.foreground_color = color;
    return read;
}

// A property of layers: for backgrounds, each item of a comma list goes to the layer of its number.
using layer_setter = bool (*)(image_layer&, element_context&, tool::slice<value>);
template <layer_setter Set>
bool apply_to_background(style& s, const declared_value& v) {
    if (v.list_kind != value::comma_list) return Set(s.background_layer(0), v.context, v.items);
    bool all = true;
    for (size_t i = 0; i < v.items.size(); ++i) {
        // Nothing may stand between two commas.
        all &= v.items[i].size() && Set(s.background_layer(int(i)), v.context, v.items[i].items());
    }
    return all;
}
template <layer_setter Set>
bool apply_to_foreground(style& s, const declared_value& v) {
    return Set(s.foreground_layer(), v.context, v.items);
}

template <void (*Reset)(image_layer&)>
void reset_layers(image_layers& layers) {
    for (image_layer& l : layers) Reset(l);
    while (!layers.is_empty() && fields::equal(layers.back(), image_layer())) layers.pop();
}

template <int Side>
bool set_side(image_layer& l, element_context&, tool::slice<value> v) {
    return set_component(l.position[Side], v[0]);
}

}  // namespace

void add_layer_rules(property_rules& rules) {
    using id = css_property_id;
    // Each with its name for the background and for the foreground, a reader for one layer, and what makes it unset.
    using layer_reader = value (*)(const image_layer&);
    using layer_reset = void (*)(image_layer&);
    auto add = [&]<layer_setter Set, layer_reader Read, layer_reset Reset>(id background, id foreground) {
        value (*read_background)(const style&) = nullptr;
        value (*read_foreground)(const style&) = nullptr;
        if constexpr (Read != nullptr) {
            read_background = [](const style& s) { return Read(s.background_layers.at(0)); };
            read_foreground = [](const style& s) { return Read(s.foreground_layers.at(0)); };
        }
        rules[size_t(background)] = {apply_to_background<Set>, read_background,
                                     [](style& s) { reset_layers<Reset>(s.background_layers); }};
        rules[size_t(foreground)] = {apply_to_foreground<Set>, read_foreground,
                                     [](style& s) { reset_layers<Reset>(s.foreground_layers); }};
    };
#define LAYER_PROPERTY(suffix, setter, field, reader)                                              \
    add.operator()<setter, [](const image_layer& l) -> value { return reader; },                   \
                   [](image_layer& l) { l.field = image_layer().field; }>(id::background_##suffix, \
                                                                          id::foreground_##suffix);

    rules[size_t(id::background)] = {apply_background};
    rules[size_t(id::foreground)] = {apply_foreground};
    rules[size_t(id::background_color)] = color_rule<field<&style::background_color>>();
    rules[size_t(id::foreground_color)] = color_rule<field<&style::foreground_color>>();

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
        return set_component(l.width, v[0]);
    };
    constexpr layer_setter height = [](image_layer& l, element_context&, tool::slice<value> v) {
        return set_component(l.height, v[0]);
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
    LAYER_PROPERTY(position_left, set_side<left>, position[left], l.position[left].to_value())
    LAYER_PROPERTY(position_top, set_side<top>, position[top], l.position[top].to_value())
    LAYER_PROPERTY(position_right, set_side<right>, position[right], l.position[right].to_value())
    LAYER_PROPERTY(position_bottom, set_side<bottom>, position[bottom], l.position[bottom].to_value())
#undef LAYER_PROPERTY
    constexpr layer_setter origin = [](image_layer& l, element_context&, tool::slice<value> v) {
        return l.origin.set_from_value(v[0]);
    };
    rules[size_t(css_property::place_of(int(id::background_origin)))] = {
        apply_to_background<origin>, [](const style& s) { return s.background_layers.at(0).origin.to_value(); },
        [](style& s) { reset_layers<[](image_layer& l) { l.origin = {}; }>(s.background_layers); }};
    // These read back by their parts, or not at all.
    constexpr layer_reset none = [](image_layer&) {};
    add.operator()<position, nullptr, none>(id::background_position, id::foreground_position);
    add.operator()<size, nullptr, none>(id::background_size, id::foreground_size);
    add.
    operator()<transformation, nullptr, [](image_layer& l) { l.transformation = nullptr, l.transformation_mode = 0; }>(
        id::background_image_transformation, id::foreground_image_transformation);
}

}  // namespace html

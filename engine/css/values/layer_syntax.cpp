/*
 * Turns parsed values into the parts of an image layer: the picture, its position, size,
 * repetition and reference box, and turns a stored repetition back into words. The readers that
 * take a value_stream look at its front and move it on only past values they have accepted, so
 * several can be tried in turn on one stream. parse_position wraps a whole list in such a stream
 * and demands that nothing is left over. complete_layer fills those fields of a layer that are
 * still unset. Sides are indexed left, top, right, bottom, so even indices are horizontal and odd
 * ones vertical.
 */
#include "css/values/layer_syntax.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "foundation/text_convert.h"
#include "style/style_codes.h"

namespace html {

using tool::value;

// None counts as success and empties the image; wherever false is returned, out still holds what
// it had before.
bool parse_image_value(gool::image_ref& out, element_context& context, const value& v) {
    if (v.is_null(value::none)) return out.reset(), true;
    document* page = context.document();
    if (!page) return false;
    const auto picture_at = [&](const tool::string& address) {
        return page->image_record(address, is_in_editor(context.element()));
    };
    if (v.is_string()) {
        switch (v.units()) {
            case value::url: out = picture_at(text_in(v)); return true;
            case value::path: out = page->get_path_image(v.get_chars()); return true;
            case value::icon: out = page->get_icon_image(v.get_chars()); return true;
        }
        // As scripts and hosts write an address.
        tool::wchars text = v.get_chars();
        // A text that passes both tests has at least five characters, so the count below can't be
        // negative: "url(a.png)" has 10, and sub(4, 5) leaves "a.png".
        if (!text.starts_with(u"url(") || !text.ends_with(u")")) return false;
        out = picture_at(tool::utf8::from_wchars(text.sub(4, int(text.length()) - 5)));
        return true;
    }
    const tool::function_value* call = v.is_function_call() ? v.get_function() : nullptr;
    if (!call) return false;
    // Three parameters pick a cell by two integers. Any other count picks it by name, and only a
    // count of two supplies that name.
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
        return out = picture_at(text_in(call->param(0))), true;
    if (!call->name.to_slice().ends_with(u"-gradient")) return false;
    gool::image_ref made = page->get_gradient_image(v);
    if (made.is_set()) out = made;
    return made.is_set();
}

namespace {

constexpr int left = 0, top = 1, right = 2, bottom = 3;

// The result is an index into side_lengths, or −1 for a distance and for any other word, "center"
// included.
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
    // The trial result is thrown away. A null is turned down first, so it ends the run of places
    // that read_position counts.
    size_v place;
    return !v.is(value::kind::null) && set_component(place, v);
}

}  // namespace

// Counts up to four places at the front and picks the form by that count. The sides are gathered
// in p and reach out only through take, together with the advance, so a false return changes
// neither out nor the stream.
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
        // "right 10px bottom 5px" puts 10px at index 2 and 5px at index 3. Without this pattern
        // the four values go to top, right, bottom and left.
        int a = edge_of(stream[0]), b = edge_of(stream[2]);
        if (a >= 0 && b >= 0 && is_distance(1) && is_distance(3))
            return set_component(p[size_t(a)], stream[1]), set_component(p[size_t(b)], stream[3]), take(4);
        return set_component(p[top], stream[0]) && set_component(p[right], stream[1]) &&
               set_component(p[bottom], stream[2]) && set_component(p[left], stream[3]) && take(4);
    }
    if (n == 3) {
        // An edge with its distance, and a place along the other axis.
        size_t edge_at = is_distance(1) ? 0 : 1;
        // In "center right 10px" a word stands at index 1, so edge_at is 1: right gets 10px and
        // top gets "center". In "right 10px center" edge_at is 0, and top comes from index 2.
        int edge = edge_of(stream[edge_at]);
        if (edge >= 0 && is_distance(edge_at + 1)) {
            set_component(p[size_t(edge)], stream[edge_at + 1]);
            return set_component(p[edge == left || edge == right ? top : left], stream[edge_at ? 0 : 2]) && take(3);
        }
        // The third value doesn't belong to the position, so it stays in the stream for whatever
        // is read next.
        n = 2;
    }
    if (n >= 2) {
        int first = edge_of(stream[0]), second = edge_of(stream[1]);
        if (first >= 0 && second >= 0 && first % 2 == second % 2) return false;  // "left right"
        // Words may come in either order: for "top right" swapped is true, so left takes index 1
        // and top takes index 0.
        bool swapped = first == top || first == bottom || second == left || second == right;
        return set_component(p[left], stream[swapped]) && set_component(p[top], stream[!swapped]) && take(2);
    }
    if (n == 0) return false;
    // Only "top" and "bottom" set the vertical axis here; "center" or "10px" sets the horizontal
    // one. The other axis gets the fixed percentage.
    int edge = edge_of(stream[0]);
    bool vertical = edge == top || edge == bottom;
    p[vertical ? left : top] = size_v(length_unit::percent, 50000);
    return set_component(p[vertical ? top : left], stream[0]) && take(1);
}

void complete_layer(image_layer& l, int repeat, int clip_code, int origin_code) {
    if (!l.repeat.is_set()) l.repeat = repeat;
    if (!l.attachment.is_set()) l.attachment = image_attachment::scroll;
    if (!l.clip.is_set()) l.clip = clip_code;
    if (!l.origin.is_set()) l.origin = origin_code;
    // Height isn't tested by itself: an undefined width means that no size was given, and both
    // become automatic.
    if (!l.width.is_defined()) l.width = l.height = length_keyword::automatic;
    // One defined side is enough to keep the position as it is, so a layer placed from the right
    // gets no left of zero.
    const bool is_placed =
        std::any_of(l.position.begin(), l.position.end(), [](const size_v& p) { return p.is_defined(); });
    if (!is_placed) l.position[left] = l.position[top] = size_v(length_unit::percent, 0);
}

// "10px 20px 30px" fails, because read_position takes two values and one remains. An empty list
// fails too.
bool parse_position(side_lengths& out, tool::slice<value> items) {
    value_stream stream(items);
    side_lengths position;
    const bool makes_sense = read_position(stream, position) && !stream.size();
    if (makes_sense) out = position;
    return makes_sense;
}

bool parse_place(side_lengths& out, int first_side, tool::slice<value> items) {
    const int last_side = first_side + 2;
    // A single value goes to the first side, even a word such as "right", and the opposite side is
    // cleared so that no older value stays in force.
    if (items.size() == 1) return out[size_t(last_side)] = {}, set_component(out[size_t(first_side)], items[0]);
    const int edge = edge_of(items[0]);
    if (items.size() != 2 || (edge != first_side && edge != last_side) || items[1].is_string()) return false;
    // With first_side 0, "right 5px" makes edge 2: both sides become automatic, then index 2 gets
    // 5px. The order matters, since edge is one of the two.
    out[size_t(first_side)] = out[size_t(last_side)] = length_keyword::automatic;
    return set_component(out[size_t(edge)], items[1]);
}

bool read_reference_box(enum_v<css_keywords::clip>& box, tool::wchars word) {
    if (word == u"fill-box" || word == u"stroke-box" || word == u"view-box") return box = clip::border_box, true;
    // The two names are turned away ahead of parse_text, so neither can become the box even if it
    // is a clip keyword.
    return word != u"text" && word != u"hit-margin-box" && box.parse_text(word);
}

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
    // In "100px no-repeat" the height stays automatic and the word is left in the stream. A none
    // is left there as well, since it can stand for the picture.
    bool has_height = stream.size() && !stream[0].is_string() && !stream[0].is_null(value::none);
    if (has_height && height.set_from_value(stream[0], bare_number::dips)) stream.advance();
    return true;
}

namespace {

constexpr struct {
    std::u16string_view name;
    int flag;
} stretched_sides[] = {{u"stretch-top", repeat::stretch_top},
                       {u"stretch-bottom", repeat::stretch_bottom},
                       {u"stretch-left", repeat::stretch_left},
                       {u"stretch-right", repeat::stretch_right},
                       {u"stretch-middle", repeat::stretch_middle}};
constexpr struct {
    std::u16string_view name;
    int mode;
} repeat_modes[] = {{u"repeat", repeat::both}, {u"no-repeat", repeat::once}, {u"repeat-x", repeat::x},
                    {u"repeat-y", repeat::y},  {u"expand", repeat::expand},  {u"stretch", repeat::stretch},
                    {u"round", repeat::round}, {u"space", repeat::space}};

int repeat_mode_of(tool::wchars name) {
    for (auto [known, mode] : repeat_modes) {
        if (name.view() == known) return mode;
    }
    return -1;
}

// What one axis may do by itself.
bool is_for_one_axis(int mode) {
    return mode == repeat::once || mode == repeat::both || mode == repeat::round || mode == repeat::space;
}

// Equal axes need one mode only, and "repeat" with "no-repeat" has codes of its own. Otherwise the
// mode down is stored one higher, above down_shift, so that zero there means there is no second
// mode.
int repeat_by_axes(int across, int down) {
    if (across == down) return across;
    if (across == repeat::both && down == repeat::once) return repeat::x;
    if (across == repeat::once && down == repeat::both) return repeat::y;
    return across | (down + 1) << repeat::down_shift;
}

}  // namespace

bool read_repeat(value_stream& stream, int_v& out) {
    if (!stream.size()) return false;
    const value& v = stream[0];
    tool::ustring name = v.is_function_call() ? v.get_function()->name
                         : v.is_string()      ? v.get_string()
                                              : tool::ustring();
    int word = repeat_mode_of(name);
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
    const int down = stream.size() && stream[0].is_string() ? repeat_mode_of(stream[0].get_chars()) : -1;
    // "repeat no-repeat" becomes the code of "repeat-x". Both words must be modes for a single
    // axis; otherwise the second isn't taken as a mode and is only tried as a flag.
    if (is_for_one_axis(word) && is_for_one_axis(down)) {
        word = repeat_by_axes(word, down);
        stream.advance();
    }
    while (stream.size() && stream[0].is_string() && add_flag(stream[0].get_chars())) stream.advance();
    out = word;
    return true;
}

value repeat_to_value(int_v repeat_word) {
    if (!repeat_word.is_set()) return {};
    tool::array<value> names;
    const int mode = repeat_word & repeat::mode_mask;
    auto add_mode = [&](int wanted) {
        for (auto [name, code] : repeat_modes) {
            if (code == wanted) names.push(value(tool::wchars(name), value::symbol));
        }
    };
    add_mode(mode);
    // "round space" comes back as two words: the part down holds the code of space plus one, and
    // the one is taken off again.
    if (const int down = repeat_word >> repeat::down_shift & repeat::mode_mask) add_mode(down - 1);
    if (repeat_word & repeat::keep_ratio) names.push(value::make_symbol("keep-ratio"));
    for (auto [name, bit] : stretched_sides) {
        if (mode == repeat::expand && repeat_word & bit) names.push(value(tool::wchars(name), value::symbol));
    }
    // One word comes back as a plain symbol, several as an array.
    return names.size() == 1 ? names[0] : names.is_empty() ? value() : value::make_array(names);
}

}  // namespace html

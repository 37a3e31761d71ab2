// What a box is, where it stands, and what becomes of content that doesn't fit.
#include "css/values/layer_syntax.h"
#include "css/values/property_rule.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

using tool::value;

namespace {

// "inline flex" is "inline-flex": where the box stands, and how it arranges what it holds. Undefined where that makes
// no sense.
value joined_display(tool::slice<value> words) {
    // The ways that may stand beside "inline" or "block". "flow" isn't among them: it adds nothing
    // and is skipped in the loop.
    constexpr std::u16string_view inner_ways[] = {u"flow-root", u"flex", u"grid", u"table", u"list-item", u"ruby"};
    bool is_inline = false, has_place = false;
    tool::ustring inner;
    for (const value& word : words) {
        // A value that isn't a symbol gets an empty name, which is neither a place nor a way, so
        // the whole result becomes undefined.
        const tool::ustring name = word.is_symbol() ? word.to_string() : tool::ustring();
        if (name == u"flow") continue;
        const bool is_place = name == u"inline" || name == u"block";
        const bool is_way = std::ranges::find(inner_ways, name.view()) != std::end(inner_ways);
        // A second place, a second way or an unknown word ends the attempt: "inline block" and
        // "flex grid" both come back undefined. The order of place and way doesn't matter.
        if (is_place ? has_place : !is_way || !inner.is_empty()) return {};
        is_inline |= name == u"inline";
        has_place |= is_place;
        if (!is_place) inner = name;
    }
    // Without a way the place alone counts: "flow inline" is "inline", and "block flow" is
    // "block".
    if (inner.is_empty()) return value::make_symbol(is_inline ? "inline" : "block");
    if (is_inline && inner == u"flow-root") return value::make_symbol("inline-block");
    return value(is_inline ? u"inline-" + inner : inner, value::symbol);
}

bool apply_display(style& s, const declared_value& v) {
    if (v.items.size() == 2) {
        // The call below gets a single item, so it can't come back into this branch.
        const value one = joined_display(v.items);
        return one.is_defined() && apply_display(s, {v.context, {&one, 1}, v.list_kind, v.constants});
    }
    // Each row splits one word into two fields: "inline-grid" sets display to inline_block and
    // flow to grid. read_display puts the pair together again.
    constexpr struct {
        std::u16string_view name;
        int display, flow;
    } combined[] = {{u"grid", display::block, flow_by_display::grid},
                    {u"inline-grid", display::inline_block, flow_by_display::grid},
                    {u"flex", display::block, flow_by_display::flexible},
                    {u"inline-flex", display::inline_block, flow_by_display::flexible}};
    for (auto [name, display_code, flow] : combined) {
        if (!v.first().is_string() || v.first().get_chars().view() != name) continue;
        s.display = display_code;
        s.flow = flow;
        s.flow_object = {};
        // A direction declared earlier is kept, and row is only the fallback. read_display relies
        // on a set direction to recognise a flexible box whose flow holds one of the vertical or
        // horizontal codes.
        if (flow == flow_by_display::flexible && !s.flex_direction.is_set()) s.flex_direction = flex_direction::row;
        return true;
    }
    // These parts borrow a more general display code, and table_part holds the tag that tells them
    // apart: header and footer groups are both table_row_group, with thead and tfoot.
    constexpr struct {
        std::u16string_view name;
        int display, tag;
    } table_parts[] = {{u"table-header-group", display::table_row_group, tag::thead},
                       {u"table-footer-group", display::table_row_group, tag::tfoot},
                       {u"table-caption", display::block, tag::caption},
                       {u"table-column", display::none, tag::col},
                       {u"table-column-group", display::none, tag::colgroup}};
    // Without this, "block" after "table-caption" would still carry the caption tag. The test
    // avoids an edit of the rare style where there is nothing to clear.
    if (s.rare->table_part.is_set()) s.rare.edit().table_part = {};
    for (auto [name, display_code, tag] : table_parts) {
        if (!v.first().is_string() || v.first().get_chars().view() != name) continue;
        s.display = display_code;
        s.rare.edit().table_part = tag;
        return true;
    }
    // "flow-root" is stored as a block plus the holds_floats flag, so it has to be caught before
    // the keywords are tried.
    const bool is_flow_root = v.first().is_string() && v.first().get_chars() == u"flow-root";
    if (is_flow_root)
        s.display = display::block;
    else if (!s.display.set_from_value(v.only()))
        return false;
    // The second condition clears the flag when another display follows "flow-root". If the flag
    // isn't set and isn't wanted, the rare style isn't edited.
    if (is_flow_root || s.rare->holds_floats.is_set()) s.rare.edit().holds_floats = is_flow_root ? int_v(1) : int_v();
    // "display: block" after "display: flex" is a plain block again.
    if (s.flow == flow_by_display::flexible || s.flow == flow_by_display::grid) s.flow = {};
    return true;
}

// As it was said: flexible boxes and grids are blocks with a flow of their own.
value read_display(const style& s) {
    const bool is_inline = s.display == display::inline_block;
    const int flow = s.flow.or_default();
    if (s.display == display::block || is_inline) {
        // flow may also hold a code from vertical to vertical_wrap, and then a set flex_direction
        // tells that the box is flexible. The range test needs those codes to stay next to each
        // other.
        const bool is_flexible = flow == flow_by_display::flexible ||
                                 (flow >= flow::vertical && flow <= flow::vertical_wrap && s.flex_direction.is_set());
        if (is_flexible) return value::make_symbol(is_inline ? "inline-flex" : "flex");
        if (flow == flow_by_display::grid || flow == flow::w3grid)
            return value::make_symbol(is_inline ? "inline-grid" : "grid");
    }
    // Blocks with any other flow, and all remaining kinds of display, are named by the display
    // keyword alone.
    return s.display.to_value();
}

void reset_display(style& s) {
    s.display = {};
    // A style without a rare part has neither field to clear, so it is left without one.
    if (s.rare.is_set()) s.rare.edit().table_part = s.rare.edit().holds_floats = {};
    // The same limit as in apply_display: a flow that didn't come from display survives the reset.
    if (s.flow == flow_by_display::flexible || s.flow == flow_by_display::grid) s.flow = {};
}

// The field is a general value and not a code, since it holds one of three things: inherit, a
// float_side keyword, or a name.
bool apply_float(style& s, const declared_value& v) {
    const value& side = v.only();
    if (side.is_inherit()) return s.float_ = side, true;
    int code = 0;
    // Keywords are tried before names. A bare word that isn't a keyword is refused and not taken
    // for a cell, because a name must be a string that isn't a symbol.
    if (keyword_from_value(side, css_keywords::float_side, code))
        s.float_ = value::make_enumeration(code, css_keywords::float_side);
    else if (side.is_string() && !side.is_symbol())
        s.float_ = side;  // the name of a cell in a grid
    else
        return false;
    return true;
}

bool is_scroll_manner(const value& v) {
    return v.is_null(value::none) || v.is_inherit() || v.is_function_call(u"scroll-manner");
}

// X and Y choose the axes to write, so one function serves the shorthand and both halves. All
// checks come before the first assignment, so a false return leaves the style as it was.
template <bool X, bool Y>
bool apply_overflow(style& s, const declared_value& v) {
    enum_v<css_keywords::overflow> x, y;
    if (!x.set_from_value(v.first())) return false;
    // Two keywords are for the two axes; the manner of scrolling may follow, and is the usual one otherwise.
    size_t next = v.items.size() > 1 && X && Y && y.set_from_value(v.items[1]) ? 2 : 1;
    value manner = v.items.size() > next ? v.items[next] : value();
    if (manner.is_defined() && !is_scroll_manner(manner)) return false;
    // An undefined manner is stored as well, which wipes one that was declared earlier for this
    // axis.
    if (X) s.overflow_x = x, s.scroll_manner_x = manner;
    if (Y) s.overflow_y = next == 2 ? y : x, s.scroll_manner_y = manner;
    return true;
}

template <bool X, bool Y>
bool apply_scroll_manner(style& s, const declared_value& v) {
    if (!is_scroll_manner(v.first())) return false;
    // Only the first value is looked at, so the shorthand gives both axes the same manner.
    if (X) s.scroll_manner_x = v.first();
    if (Y) s.scroll_manner_y = v.first();
    return true;
}

// How much a break is to be avoided, from 0 to 100; −1 leaves it open, and −2 asks for one between columns only.
template <auto Field>
property_rule page_break_rule() {
    // Field is a pointer to a member of style, so the breaks before, after and inside share this
    // code and differ only in where they store the number.
    return {[](style& s, const declared_value& v) {
                const value& avoid = v.first();
                // A percentage outside the range is cut to it and not refused: "150%" is kept as
                // 100.
                if (avoid.is(value::kind::length) && avoid.units() == uint32_t(length_unit::percent))
                    return s.*Field = std::clamp(avoid.get_int(), 0, 100), true;
                if (avoid.is_null(value::automatic)) return s.*Field = -1, true;
                // The lower bound lets the negative codes through, so a number that the reader
                // below gave out can be applied again unchanged.
                if (avoid.is_number())
                    return s.*Field = std::clamp<int>(avoid.get_int(), break_rule::at_column, break_rule::avoid),
                           true;  // read back before
                // The side a new page should fall on isn't kept: "left", "right", "recto" and
                // "verso" are stored just as "always". "avoid-page" leaves the break open, while
                // "avoid-column" is stored as a full avoid.
                constexpr struct {
                    std::u16string_view word;
                    int code;
                } words[] = {{u"always", break_rule::always},      {u"avoid", break_rule::avoid},
                             {u"column", break_rule::at_column},   {u"page", break_rule::always},
                             {u"left", break_rule::always},        {u"right", break_rule::always},
                             {u"recto", break_rule::always},       {u"verso", break_rule::always},
                             {u"avoid-column", break_rule::avoid}, {u"avoid-page", break_rule::open}};
                for (auto [word, code] : words) {
                    if (avoid.is_string() && avoid.get_chars().view() == word) return s.*Field = code, true;
                }
                return false;
            },
            [](const style& s) { return (s.*Field).to_value(); }, reset_field<field<Field>>};
}

// From all four edges of the container.
bool apply_inset(style& s, const declared_value& v) {
    // The lengths are gathered aside first, so a bad one among them leaves all four edges of the
    // style unchanged.
    side_lengths sides;
    auto set = [](size_v& out, const value& length) { return out.set_from_value(length, bare_number::dips); };
    if (!set_sides(sides, v.items, set)) return false;
    s.left = sides[0], s.top = sides[1], s.right = sides[2], s.bottom = sides[3];
    return true;
}

// "16 / 9" or "1.5"; with "auto", pictures keep their own, and the number is negative.
bool apply_aspect_ratio(style& s, const declared_value& v) {
    tool::array<value> numbers = flattened(v);
    // This has to be looked up before the next step, which drops everything that isn't a number,
    // the slash and "auto" included.
    const bool is_usual =
        std::ranges::any_of(numbers, [](const value& item) { return item.is_null(value::automatic); });
    numbers.remove_if([](const value& item) { return !item.is_number(); });
    // A lone "auto" leaves no numbers and still passes; other values without a number fail, and so
    // do more than two numbers.
    if (numbers.size() > 2 || (numbers.is_empty() && !v.first().is_null(value::automatic))) return false;
    const double across = numbers.is_empty() ? 0 : numbers[0].get_double();
    const double down = numbers.size() < 2 ? 1 : numbers[1].get_double();
    // "auto 16 / 9" is stored as about −1.78, and "1.5" as 1.5, since down is 1 where one number
    // is given. With no number across is 0, and any part that isn't positive gives an unset ratio
    // and still succeeds. The test also keeps a zero from becoming the divisor.
    s.aspect_ratio = across > 0 && down > 0 ? float_v(float(is_usual ? -across / down : across / down)) : float_v();
    return true;
}

// Texts, pictures, and the words that stand for quotes.
bool may_be_content(const value& item) {
    // Symbols are judged by their ending: "open-quote" and "no-close-quote" pass, "bold" doesn't.
    // Of all other values only numbers and lengths are refused.
    if (item.is_symbol()) return item.get_chars().ends_with(u"-quote") || item.get_chars() == u"/";
    return !item.is_number() && !item.is(value::kind::length);
}

bool apply_line_clamp(style& s, const declared_value& v) {
    if (v.first().is_null(value::none)) return s.line_clamp = {}, true;
    // Zero and negative counts are refused before set_integer is reached, so they leave an earlier
    // limit in place.
    return v.first().is_number() && v.first().get_int() > 0 && set_integer(s.line_clamp, v.first());
}

}  // namespace

void add_layout_rules(property_rules& rules) {
    // A rule goes to the slot that place_of gives for its property, so adding the same id twice
    // would keep only the later rule.
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;

    // display has functions of its own because it is spread over the display code, the flow and
    // the rare style. Properties that fill a single field with a keyword, an integer or a length
    // use the ready-made rules.
    add(id::display, {apply_display, read_display, reset_display});
    add(id::visibility, keyword_rule<field<&style::visibility>>());
    add(id::layer, keyword_rule<field<&style::layer>>());
    add(id::clear, keyword_rule<field<&style::clear>>());
    // The stored value is already in the form that is read back, so it needs no conversion.
    add(id::float_, {apply_float, [](const style& s) { return s.float_; }, reset_field<field<&style::float_>>});
    add(id::position, keyword_rule<field<&style::position>>());
    add(id::z_index, integer_rule<field<&style::z_index>>());
    add(id::left, length_rule<field<&style::left>>());
    add(id::top, length_rule<field<&style::top>>());
    add(id::right, length_rule<field<&style::right>>());
    add(id::bottom, length_rule<field<&style::bottom>>());
    add(id::order, integer_rule<field<&style::order>>());

    // The shorthand gets only a function to apply it; reading and resetting are given to the two
    // halves that follow. The other shorthands here are set up the same way.
    add(id::overflow, {apply_overflow<true, true>});
    // Reading gives the keyword alone, since the manner of scrolling is read through its own
    // property.
    add(id::overflow_x, {apply_overflow<true, false>, [](const style& s) { return s.overflow_x.to_value(); },
                         reset_field<field<&style::overflow_x>>});
    add(id::overflow_y, {apply_overflow<false, true>, [](const style& s) { return s.overflow_y.to_value(); },
                         reset_field<field<&style::overflow_y>>});
    add(id::overscroll_behavior, {apply_keyword_pair<&style::overscroll_behavior_x, &style::overscroll_behavior_y>});
    add(id::overscroll_behavior_x, keyword_rule<field<&style::overscroll_behavior_x>>());
    add(id::overscroll_behavior_y, keyword_rule<field<&style::overscroll_behavior_y>>());
    add(id::scroll_manner, {apply_scroll_manner<true, true>});
    add(id::scroll_manner_x, {apply_scroll_manner<true, false>, [](const style& s) { return s.scroll_manner_x; },
                              reset_field<field<&style::scroll_manner_x>>});
    add(id::scroll_manner_y, {apply_scroll_manner<false, true>, [](const style& s) { return s.scroll_manner_y; },
                              reset_field<field<&style::scroll_manner_y>>});

    add(id::inset, {apply_inset});
    // The middle place is for reading and is empty here, so the signed number isn't given out
    // through this rule.
    add(id::aspect_ratio, {apply_aspect_ratio, nullptr, reset_field<field<&style::aspect_ratio>>});
    add(id::object_fit, keyword_rule<field<&style::object_fit>>());
    add(id::line_clamp, {apply_line_clamp, [](const style& s) { return s.line_clamp.to_value(); },
                         reset_field<field<&style::line_clamp>>});
    // "normal" empties the field. Otherwise each item has to pass may_be_content, so a single
    // number among texts refuses the whole declaration and the earlier content stays.
    add(id::content, {[](style& s, const declared_value& v) {
                          const bool is_normal = v.first().is_symbol() && v.first().get_chars() == u"normal";
                          if (!is_normal && !std::ranges::all_of(v.items, may_be_content)) return false;
                          s.content = is_normal ? value() : whole_value(v);
                          return true;
                      },
                      [](const style& s) { return s.content; }, reset_field<field<&style::content>>});
    add(id::content_isolate, keyword_rule<field<&style::content_isolate>>());
    add(id::page_break_before, page_break_rule<&style::page_break_before>());
    add(id::page_break_after, page_break_rule<&style::page_break_after>());
    add(id::page_break_inside, page_break_rule<&style::page_break_inside>());
}

}  // namespace html

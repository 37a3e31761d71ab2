// How boxes are arranged: display, position, alignment, flows and grids.
#include "css/values/property_rule.h"
#include "foundation/text_convert.h"
#include "layout/layout_flow.h"
#include "style/flex_factors.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

using tool::value;

namespace {

// "inline flex" is "inline-flex": where the box stands, and how it arranges what it holds.
value joined_display(tool::slice<value> words) {
    bool is_inline = false;
    tool::ustring inner;
    for (const value& word : words) {
        const tool::ustring name = word.is_symbol() ? word.to_string() : tool::ustring();
        is_inline |= name == u"inline";
        if (!(name == u"inline" || name == u"block" || name == u"flow")) inner = name;
    }
    if (inner.is_empty()) return value::make_symbol(is_inline ? "inline" : "block");
    if (is_inline && inner == u"flow-root") return value::make_symbol("inline-block");
    return value(is_inline ? u"inline-" + inner : inner, value::symbol);
}

bool apply_display(style& s, const declared_value& v) {
    if (v.items.size() == 2) {
        const value one = joined_display(v.items);
        return apply_display(s, {v.context, {&one, 1}, v.list_kind, v.constants});
    }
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
        if (flow == flow_by_display::flexible && !s.flex_direction.is_set()) s.flex_direction = flex_direction::row;
        return true;
    }
    constexpr struct {
        std::u16string_view name;
        int display, tag;
    } table_parts[] = {{u"table-header-group", display::table_row_group, tag::thead},
                       {u"table-footer-group", display::table_row_group, tag::tfoot},
                       {u"table-caption", display::block, tag::caption},
                       {u"table-column", display::none, tag::col},
                       {u"table-column-group", display::none, tag::colgroup}};
    if (s.rare->table_part.is_set()) s.rare.edit().table_part = {};
    for (auto [name, display_code, tag] : table_parts) {
        if (!v.first().is_string() || v.first().get_chars().view() != name) continue;
        s.display = display_code;
        s.rare.edit().table_part = tag;
        return true;
    }
    const bool is_flow_root = v.first().is_string() && v.first().get_chars() == u"flow-root";
    if (is_flow_root)
        s.display = display::block;
    else if (!s.display.set_from_value(v.first()))
        return false;
    if (is_flow_root || s.rare->holds_floats.is_set()) s.rare.edit().holds_floats = is_flow_root ? int_v(1) : int_v();
    // "display: block" after "display: flex" is a plain block again.
    if (s.flow == flow_by_display::flexible || s.flow == flow_by_display::grid) s.flow = {};
    return true;
}

void reset_display(style& s) {
    s.display = {};
    if (s.rare.is_set()) s.rare.edit().table_part = s.rare.edit().holds_floats = {};
    if (s.flow == flow_by_display::flexible || s.flow == flow_by_display::grid) s.flow = {};
}

bool apply_float(style& s, const declared_value& v) {
    const value& side = v.first();
    if (side.is_inherit()) return s.float_ = side, true;
    int code = 0;
    if (keyword_from_value(side, css_keywords::float_side, code))
        s.float_ = value::make_enumeration(code, css_keywords::float_side);
    else if (side.is_string() && !side.is_symbol())
        s.float_ = side;  // the name of a cell in a grid
    else
        return false;
    return true;
}

// The direction, whether lines wrap, or both.
bool apply_flex_flow(style& s, const declared_value& v) {
    if (v.items.size() > 2) return false;
    bool all = true;
    for (const value& item : v.items) all &= set_keyword(s.flex_direction, item) || set_keyword(s.flex_wrap, item);
    return all;
}

// One part of "flex", whose others stay.
template <auto Part>
property_rule flex_part_rule() {
    return {[](style& s, const declared_value& v) {
                flex_factors f = flex_factors::of(s.flex);
                if constexpr (std::is_same_v<decltype(f.*Part), size_v&>) {
                    if (!f.set_basis(v.first())) return false;
                } else {
                    if (!v.first().is_number()) return false;
                    f.*Part = std::max(0.0, v.first().get_double());
                }
                s.flex = f.to_value();
                return true;
            },
            nullptr,
            [](style& s) {
                flex_factors f = flex_factors::of(s.flex);
                f.*Part = flex_factors().*Part;
                s.flex = f.to_value();
            }};
}

// Two axes; one value is for both.
template <auto First, auto Second>
bool apply_keyword_pair(style& s, const declared_value& v) {
    if (v.items.size() > 2) return false;
    auto item = [&](size_t i) { return v.list_kind == value::slash_list ? v.items[i].get_element(0) : v.items[i]; };
    bool first = (s.*First).set_from_value(item(0));
    return (s.*Second).set_from_value(item(v.items.size() - 1)) || first;
}

bool is_scroll_manner(const value& v) {
    return v.is_null(value::none) || v.is_inherit() || v.is_function_call(u"scroll-manner");
}

template <bool X, bool Y>
bool apply_overflow(style& s, const declared_value& v) {
    enum_v<css_keywords::overflow> x, y;
    if (!x.set_from_value(v.first())) return false;
    // Two keywords are for the two axes; the manner of scrolling may follow, and is the usual one otherwise.
    size_t next = v.items.size() > 1 && X && Y && y.set_from_value(v.items[1]) ? 2 : 1;
    value manner = v.items.size() > next ? v.items[next] : value();
    if (manner.is_defined() && !is_scroll_manner(manner)) return false;
    if (X) s.overflow_x = x, s.scroll_manner_x = manner;
    if (Y) s.overflow_y = next == 2 ? y : x, s.scroll_manner_y = manner;
    return true;
}

template <bool X, bool Y>
bool apply_scroll_manner(style& s, const declared_value& v) {
    if (!is_scroll_manner(v.first())) return false;
    if (X) s.scroll_manner_x = v.first();
    if (Y) s.scroll_manner_y = v.first();
    return true;
}

// ---- Flows

value integers_and_names(const value& item) {
    if (!item.is_string()) return item;
    value list = value::make_array();
    for (tool::wchars rest = item.get_chars(); !(rest = rest.trim_left()).is_empty();) {
        int n = 0;
        if (tool::parse_int(rest, n)) {
            list.append(n);
            continue;
        }
        tool::wchars word = rest.chop(' ');
        list.append(value(word, value::symbol));
    }
    return list.size() == 1 ? list.get_element(0) : list;
}

bool apply_flow(style& s, const declared_value& v) {
    if (v.items.size() > 1) {
        // A picture of the grid: each text is a row of it.
        value grid = value::make_function(u"grid");
        for (const value& item : v.items) grid.append_pair({}, integers_and_names(item));
        s.flow = flow_code::grid;
        s.flow_object = grid;
        return true;
    }
    const value& flow = v.first();
    if (flow.is_function_call()) {
        const tool::ustring& name = flow.get_function()->name;
        bool is_columns = name == u"columns";
        if (!is_columns && name != u"row" && name != u"grid") return false;
        s.flow = is_columns ? flow_code::columns : flow_code::grid;
        s.flow_object = flow;
        return true;
    }
    enum_v<css_keywords::flow> code;
    if (!code.set_from_value(flow)) return false;
    s.flow = code;
    s.flow_object = {};
    return true;
}

value flow_to_value(const style& s) { return s.flow_object.is_defined() ? s.flow_object : s.flow.to_value(); }

// A number, a name, or both, perhaps with "span". "span 2" is a number with the units 1.
value grid_line(tool::slice<value> items) {
    if (items.size() == 1 && items[0].is_null(value::automatic)) return value(0);
    if (items.is_empty() || items.size() > 3 ||
        !std::ranges::all_of(items, [](const value& item) { return item.is_number() || item.is_string(); }))
        return {};
    if (items.size() == 1) return items[0];
    const bool is_span = items.size() == 2 && items[0].is_string() && items[0].get_chars() == u"span";
    return is_span && items[1].is_number() ? value(items[1].get_int(), 1) : value::make_array(items);
}

template <auto Start, auto End>
bool apply_grid_lines(style& s, const declared_value& v) {
    grid_style& grid = s.grid.edit();
    if (v.list_kind != value::slash_list) {
        grid.*Start = grid_line(v.items);
        grid.*End = {};
        return (grid.*Start).is_defined();
    }
    if (v.items.size() != 2) return false;
    grid.*Start = grid_line(v.items[0].items());
    grid.*End = grid_line(v.items[1].items());
    return true;
}

template <auto Line>
property_rule grid_line_rule() {
    return {[](style& s, const declared_value& v) {
                value line = grid_line(v.items);
                if (line.is_defined()) s.grid.edit().*Line = line;
                return line.is_defined();
            },
            nullptr, reset_field<group_field<&style::grid, Line>>};
}

// A name, or up to four lines: where the rows and the columns begin, then where they end.
bool apply_grid_area(style& s, const declared_value& v) {
    const bool is_list = v.list_kind == value::slash_list;
    grid_style& grid = s.grid.edit();
    if (!is_list && v.items.size() == 1 && v.first().is_string()) return grid.grid_area = v.first(), true;
    if (is_list && v.items.size() > 4) return false;
    grid.grid_area = {};
    auto line = [&](size_t i) {
        if (!is_list) return i ? value() : grid_line(v.items);
        return i < v.items.size() ? grid_line(v.items[i].items()) : value();
    };
    grid.grid_row_start = line(0), grid.grid_column_start = line(1);
    grid.grid_row_end = line(2), grid.grid_column_end = line(3);
    return true;
}

void reset_grid_area(style& s) {
    reset_field<group_field<&style::grid, &grid_style::grid_area>>(s);
    reset_field<group_field<&style::grid, &grid_style::grid_row_start>>(s);
    reset_field<group_field<&style::grid, &grid_style::grid_column_start>>(s);
    reset_field<group_field<&style::grid, &grid_style::grid_row_end>>(s);
    reset_field<group_field<&style::grid, &grid_style::grid_column_end>>(s);
}

bool may_be_track(const value& item) {
    constexpr std::u16string_view known[] = {u"repeat", u"minmax", u"fit-content", u"var"};
    return !item.is_function_call() || std::ranges::find(known, item.get_function()->name.view()) != std::end(known);
}

// Always a list, so that one track reads as several do.
template <auto Tracks>
property_rule track_rule() {
    return {[](style& s, const declared_value& v) {
                if (!std::ranges::all_of(v.items, may_be_track)) return false;
                s.grid.edit().*Tracks = v.first().is_null(value::none) ? value() : value::make_array(v.items);
                return true;
            },
            [](const style& s) { return (*s.grid).*Tracks; }, reset_field<group_field<&style::grid, Tracks>>};
}

// Two lists, or rows "/" columns. Among the rows may stand texts that draw the areas, each before the height of its
// row; "auto-flow" says instead in which direction the grid grows, and how large what it adds is.
bool apply_grid_template(style& s, const declared_value& v) {
    const bool is_pair = v.list_kind == value::slash_list;
    auto list = [](const value& v) { return v.is(value::kind::array) ? v : value::make_array(v.items()); };
    auto is_text = [](const value& v) { return v.is_string() && !v.is_symbol(); };
    const tool::slice<value> rows = is_pair ? v.items[0].items() : v.items;
    const bool has_areas = std::ranges::any_of(rows, is_text);
    if (!has_areas && !is_pair) {
        if (v.items.size() != 2) return false;
        s.grid.edit().flow_rows = list(v.items[0]);
        s.grid.edit().flow_columns = list(v.items[1]);
        return true;
    }
    if (is_pair && v.items.size() != 2) return false;

    tool::array<value> areas, sizes[2];
    bool grows[2] = {false, false};
    bool is_dense = false;
    bool waits = false;  // a row for its height
    auto add = [&](const value& item, int way) {
        if (item.is_symbol() && item.get_chars() == u"dense") return void(is_dense = true);
        if (item.is_symbol() && item.get_chars() == u"auto-flow") return void(grows[way] = true);
        if (is_text(item)) {
            if (std::exchange(waits, true)) sizes[way].push(value::make_null(value::automatic));
            return void(areas.push(item));
        }
        waits = false;
        sizes[way].push(item);
    };
    for (const value& item : rows) add(item, 0);
    if (waits) sizes[0].push(value::make_null(value::automatic));
    for (const value& item : is_pair ? v.items[1].items() : tool::slice<value>()) add(item, 1);

    grid_style& grid = s.grid.edit();
    auto tracks = [&](int way) { return sizes[way].is_empty() ? value() : value::make_array(sizes[way]); };
    grid.flow_rows = grows[0] ? value() : tracks(0);
    grid.flow_columns = grows[1] ? value() : tracks(1);
    grid.grid_auto_rows = grows[0] ? tracks(0) : value();
    grid.grid_auto_columns = grows[1] ? tracks(1) : value();
    grid.grid_template_areas = areas.is_empty() ? value() : value::make_array(areas);
    if (grows[0] || grows[1])
        grid.grid_auto_flow = (grows[1] ? grid_auto_flow::column : grid_auto_flow::row) |
                              (is_dense ? grid_auto_flow::dense : grid_auto_flow::row);
    return true;
}

// How much a break is to be avoided, from 0 to 100; −1 leaves it open, and −2 asks for one between columns only.
template <auto Field>
property_rule page_break_rule() {
    return {[](style& s, const declared_value& v) {
                const value& avoid = v.first();
                if (avoid.is(value::kind::length) && avoid.units() == uint32_t(length_unit::percent))
                    return s.*Field = std::clamp(avoid.length_thousandths() / 1000, 0, 100), true;
                if (avoid.is_null(value::automatic)) return s.*Field = -1, true;
                if (avoid.is_number())
                    return s.*Field = std::clamp<int>(avoid.get_int(), break_rule::at_column, break_rule::avoid),
                           true;  // read back before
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

// Text may be moved by a length, or as indices are.
bool apply_vertical_align(style& s, const declared_value& v) {
    const value& first = v.first();
    size_v shift;
    if (!first.is_string() && !first.is_number() && !first.is(value::kind::null) &&
        shift.set_from_value(first, bare_number::dips)) {
        s.vertical_align = vertical_align::baseline;
        // Here, percentages are those of the line's height.
        if (shift.is_percent()) shift = {length_unit::height_percent, shift.value()};
        s.baseline_shift = shift;
        return true;
    }
    if (!s.vertical_align.set_from_value(first)) return false;
    const tool::wchars word = first.get_chars();
    constexpr int below = -20'000, above = 33'000;
    s.baseline_shift = word == u"sub"     ? size_v(length_unit::percent, below)
                       : word == u"super" ? size_v(length_unit::percent, above)
                                          : size_v();
    return true;
}

// "safe center", "first baseline": the word that counts. Boxes that share their last baseline stand at the end.
const value& alignment_word(const declared_value& v) {
    static const value end = value::make_symbol("end");
    for (const value& item : v.items) {
        constexpr std::u16string_view minor[] = {u"safe", u"unsafe", u"first", u"legacy"};
        const std::u16string_view word = item.is_string() ? item.get_chars().view() : std::u16string_view();
        if (word == u"last") return end;
        if (std::ranges::find(minor, word) == std::end(minor)) return item;
    }
    return v.first();
}

template <class At>
constexpr property_rule alignment_rule() {
    property_rule rule = keyword_rule<At>();
    rule.apply = [](style& s, const declared_value& v) { return At::edit(s).set_from_value(alignment_word(v)); };
    return rule;
}

bool apply_align_self(style& s, const declared_value& v) {
    const bool is_known = s.align_self.set_from_value(alignment_word(v));
    if (is_known) s.vertical_align = s.align_self;
    return is_known;
}

bool apply_justify_self(style& s, const declared_value& v) {
    const bool is_known = s.horizontal_align.set_from_value(alignment_word(v));
    if (is_known) s.rare.edit().justify_self = s.horizontal_align;
    return is_known;
}

// From all four edges of the container.
bool apply_inset(style& s, const declared_value& v) {
    side_lengths sides;
    auto set = [](size_v& out, const value& length) { return out.set_from_value(length, bare_number::dips); };
    if (!set_sides(sides, v.items, set)) return false;
    s.left = sides[0], s.top = sides[1], s.right = sides[2], s.bottom = sides[3];
    return true;
}

// "16 / 9" or "1.5"; with "auto", pictures keep their own, and the number is negative.
bool apply_aspect_ratio(style& s, const declared_value& v) {
    tool::array<value> numbers = flattened(v);
    const bool is_usual =
        std::ranges::any_of(numbers, [](const value& item) { return item.is_null(value::automatic); });
    numbers.remove_if([](const value& item) { return !item.is_number(); });
    if (numbers.size() > 2 || (numbers.is_empty() && !v.first().is_null(value::automatic))) return false;
    const double across = numbers.is_empty() ? 0 : numbers[0].get_double();
    const double down = numbers.size() < 2 ? 1 : numbers[1].get_double();
    s.aspect_ratio = across > 0 && down > 0 ? float_v(float(is_usual ? -across / down : across / down)) : float_v();
    return true;
}

bool apply_line_clamp(style& s, const declared_value& v) {
    if (v.first().is_null(value::none)) return s.line_clamp = {}, true;
    return v.first().is_number() && v.first().get_int() > 0 && set_integer(s.line_clamp, v.first());
}

}  // namespace

void add_layout_rules(property_rules& rules) {
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;

    add(id::display, {apply_display, [](const style& s) { return s.display.to_value(); }, reset_display});
    add(id::visibility, keyword_rule<field<&style::visibility>>());
    add(id::layer, keyword_rule<field<&style::layer>>());
    add(id::clear, keyword_rule<field<&style::clear>>());
    add(id::float_, {apply_float, [](const style& s) { return s.float_; }, reset_field<field<&style::float_>>});
    add(id::position, keyword_rule<field<&style::position>>());
    add(id::z_index, integer_rule<field<&style::z_index>>());
    add(id::left, length_rule<field<&style::left>>());
    add(id::top, length_rule<field<&style::top>>());
    add(id::right, length_rule<field<&style::right>>());
    add(id::bottom, length_rule<field<&style::bottom>>());
    add(id::baseline_shift, length_rule<field<&style::baseline_shift>>());

    property_rule vertical = keyword_rule<field<&style::vertical_align>>();
    add(id::vertical_align, {apply_vertical_align, vertical.read, [](style& s) {
                                 s.vertical_align = {};
                                 s.baseline_shift = {};
                             }});
    // Flows of the engine's own don't tell the two apart.
    add(id::align_self, {apply_align_self, [](const style& s) { return s.align_self.to_value(); },
                         [](style& s) { s.align_self = s.vertical_align = {}; }});
    add(id::order, integer_rule<field<&style::order>>());
    property_rule content_vertical = alignment_rule<field<&style::content_vertical_align>>();
    add(id::content_vertical_align, content_vertical);
    add(id::align_content, write_only(content_vertical));
    property_rule horizontal = alignment_rule<field<&style::horizontal_align>>();
    add(id::horizontal_align, horizontal);
    // Blocks also stand where the text around them begins; cells and what is absolute don't.
    add(id::justify_self, {apply_justify_self, horizontal.read, [](style& s) {
                               s.horizontal_align = {};
                               if (s.rare.is_set()) s.rare.edit().justify_self = {};
                           }});
    property_rule content_horizontal = alignment_rule<field<&style::content_horizontal_align>>();
    add(id::content_horizontal_align, content_horizontal);
    add(id::justify_content, write_only(content_horizontal));
    add(id::align_items, alignment_rule<field<&style::align_items>>());
    add(id::justify_items, alignment_rule<field<&style::justify_items>>());
    add(id::place_items, {apply_keyword_pair<&style::align_items, &style::justify_items>});
    add(id::place_self, {[](style& s, const declared_value& v) {
            const bool is_known = apply_keyword_pair<&style::align_self, &style::horizontal_align>(s, v);
            s.vertical_align = s.align_self;
            s.rare.edit().justify_self = s.horizontal_align;
            return is_known;
        }});
    add(id::place_content, {apply_keyword_pair<&style::content_vertical_align, &style::content_horizontal_align>});

    property_rule flex = value_rule<field<&style::flex>>();
    flex.apply = [](style& s, const declared_value& v) {
        const bool makes_sense = v.items.size() <= 3;
        if (makes_sense) s.flex = whole_value(v);
        return makes_sense;
    };
    add(id::flex, flex);
    add(id::flex_grow, flex_part_rule<&flex_factors::grow>());
    add(id::flex_shrink, flex_part_rule<&flex_factors::shrink>());
    add(id::flex_basis, flex_part_rule<&flex_factors::basis>());
    add(id::flex_wrap, keyword_rule<field<&style::flex_wrap>>());
    add(id::flex_direction, keyword_rule<field<&style::flex_direction>>());
    add(id::flex_flow, {apply_flex_flow});
    add(id::flow, {apply_flow, flow_to_value, [](style& s) { s.flow = {}, s.flow_object = {}; }});
    add(id::flow_rows, track_rule<&grid_style::flow_rows>());
    add(id::flow_columns, track_rule<&grid_style::flow_columns>());
    // The same tracks by their other names.
    add(id::grid_template_rows, write_only(rules[size_t(id::flow_rows)]));
    add(id::grid_template_columns, write_only(rules[size_t(id::flow_columns)]));
    add(id::grid_template, {apply_grid_template});
    add(id::grid_template_areas, write_only(track_rule<&grid_style::grid_template_areas>()));
    add(id::grid_auto_flow, flags_rule<group_field<&style::grid, &grid_style::grid_auto_flow>>());
    add(id::grid_auto_rows, write_only(value_rule<group_field<&style::grid, &grid_style::grid_auto_rows>>()));
    add(id::grid_auto_columns, write_only(value_rule<group_field<&style::grid, &grid_style::grid_auto_columns>>()));
    add(id::grid_area, {apply_grid_area, nullptr, reset_grid_area});
    add(id::grid_column, {apply_grid_lines<&grid_style::grid_column_start, &grid_style::grid_column_end>});
    add(id::grid_row, {apply_grid_lines<&grid_style::grid_row_start, &grid_style::grid_row_end>});
    add(id::grid_column_start, grid_line_rule<&grid_style::grid_column_start>());
    add(id::grid_column_end, grid_line_rule<&grid_style::grid_column_end>());
    add(id::grid_row_start, grid_line_rule<&grid_style::grid_row_start>());
    add(id::grid_row_end, grid_line_rule<&grid_style::grid_row_end>());

    add(id::overflow, {apply_overflow<true, true>});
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
    add(id::aspect_ratio, {apply_aspect_ratio, nullptr, reset_field<field<&style::aspect_ratio>>});
    add(id::object_fit, keyword_rule<field<&style::object_fit>>());
    add(id::line_clamp, {apply_line_clamp, [](const style& s) { return s.line_clamp.to_value(); },
                         reset_field<field<&style::line_clamp>>});
    add(id::content, {[](style& s, const declared_value& v) {
                          const bool is_normal = v.first().is_symbol() && v.first().get_chars() == u"normal";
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

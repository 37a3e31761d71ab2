// How flexible boxes, grids and the flows of the engine's own arrange what they hold.
#include "css/values/property_rule.h"
#include "foundation/text_convert.h"
#include "layout/layout_flow.h"
#include "style/flex_factors.h"
#include "style/style_codes.h"

namespace html {

using tool::value;

namespace {

// ---- Flexible boxes

// The direction, whether lines wrap, or both.
bool apply_flex_flow(style& s, const declared_value& v) {
    if (v.items.size() > 2) return false;
    bool all = true;
    // Each word is offered to the direction first and then to the wrapping, so "wrap row" works as
    // well as "row wrap".
    for (const value& item : v.items) all &= set_keyword(s.flex_direction, item) || set_keyword(s.flex_wrap, item);
    return all;
}

// One part of "flex", whose others stay.
template <auto Part>
property_rule flex_part_rule() {
    return {[](style& s, const declared_value& v) {
                // The three parts live in the one value s.flex, so it is unpacked, one part is
                // changed and the whole is packed again.
                flex_factors f = flex_factors::of(s.flex);
                // f.*Part is an lvalue, so decltype gives a reference; a comparison with plain
                // size_v would be false for the basis too and send it to the branch for numbers.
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

// ---- Flows

value integers_and_names(const value& item) {
    if (!item.is_string()) return item;
    value list = value::make_array();
    // "1 1 logo" becomes the list 1, 1, logo. parse_int and chop both move rest past what they
    // have read, on which the end of the loop depends.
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
        // row() and grid() share the code for grid; the function itself is kept in flow_object,
        // where the difference can still be seen.
        s.flow = is_columns ? flow_code::columns : flow_code::grid;
        s.flow_object = flow;
        return true;
    }
    enum_v<css_keywords::flow> code;
    if (!code.set_from_value(flow)) return false;
    s.flow = code;
    // A keyword needs no object. An old one has to go, because flow_to_value prefers the object
    // and would go on answering with it.
    s.flow_object = {};
    return true;
}

value flow_to_value(const style& s) { return s.flow_object.is_defined() ? s.flow_object : s.flow.to_value(); }

// ---- Grids

// A number, a name, or both, perhaps with "span". "span 2" is a number with the units 1.
value grid_line(tool::slice<value> items) {
    // "auto" is stored as the number 0, which differs from the undefined value that means the line
    // wasn't understood.
    if (items.size() == 1 && items[0].is_null(value::automatic)) return value(0);
    if (items.is_empty() || items.size() > 3 ||
        !std::ranges::all_of(items, [](const value& item) { return item.is_number() || item.is_string(); }))
        return {};
    if (items.size() == 1) return items[0];
    // "2 logo" and "span logo" stay lists of their items; just the pair of "span" and a number is
    // folded into one value, so "span 3" is 3 with the units 1.
    const bool is_span = items.size() == 2 && items[0].is_string() && items[0].get_chars() == u"span";
    return is_span && items[1].is_number() ? value(items[1].get_int(), 1) : value::make_array(items);
}

template <auto Start, auto End>
bool apply_grid_lines(style& s, const declared_value& v) {
    grid_style& grid = s.grid.edit();
    // Without a slash the whole is the start, and an end from an earlier declaration is cleared:
    // "grid-row: 2" gives the start 2 and no end.
    if (v.list_kind != value::slash_list) {
        grid.*Start = grid_line(v.items);
        grid.*End = {};
        return (grid.*Start).is_defined();
    }
    if (v.items.size() != 2) return false;
    grid.*Start = grid_line(v.items[0].style_items());
    grid.*End = grid_line(v.items[1].style_items());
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
    // The name and the lines are two ways to say the same place, so lines drop a name given
    // earlier.
    grid.grid_area = {};
    auto line = [&](size_t i) {
        if (!is_list) return i ? value() : grid_line(v.items);
        return i < v.items.size() ? grid_line(v.items[i].style_items()) : value();
    };
    // "1 / 2 / 3" sets the row start to 1, the column start to 2 and the row end to 3; the column
    // end becomes undefined.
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

// Just functions are checked by name here; sizes and words pass whatever they are. One foreign
// function makes track_rule refuse the whole list.
bool may_be_track(const value& item) {
    constexpr std::u16string_view known[] = {u"repeat", u"minmax", u"fit-content", u"var"};
    return !item.is_function_call() || std::ranges::find(known, item.get_function()->name.view()) != std::end(known);
}

// Always a list, so that one track reads as several do.
template <auto Tracks>
property_rule track_rule() {
    return {[](style& s, const declared_value& v) {
                if (!std::ranges::all_of(v.items, may_be_track)) return false;
                // "none" is stored as undefined, not as an empty list, so it reads the same as
                // tracks that were never set.
                s.grid.edit().*Tracks = v.first().is_null(value::none) ? value() : value::make_array(v.items);
                return true;
            },
            [](const style& s) { return (*s.grid).*Tracks; }, reset_field<group_field<&style::grid, Tracks>>};
}

// Two lists, or rows "/" columns. Among the rows may stand texts that draw the areas, each before the height of its
// row; "auto-flow" says instead in which direction the grid grows, and how large what it adds is.
bool apply_grid_template(style& s, const declared_value& v) {
    const bool is_pair = v.list_kind == value::slash_list;
    auto list = [](const value& v) { return v.is(value::kind::array) ? v : value::make_array(v.style_items()); };
    // A symbol is a string too, so is_string() alone would take a word such as "dense" for a drawn
    // row.
    auto is_text = [](const value& v) { return v.is_string() && !v.is_symbol(); };
    const tool::slice<value> rows = is_pair ? v.items[0].style_items() : v.items;
    const bool has_areas = std::ranges::any_of(rows, is_text);
    // The plain form without a slash: two lists, rows and then columns. It returns before the rest
    // and so leaves the areas and the automatic tracks as they are.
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
            // A text that follows a text shows that the former had no height, which then becomes
            // auto. "a" "b" 20px gives the areas a, b and the heights auto, 20px.
            if (std::exchange(waits, true)) sizes[way].push(value::make_null(value::automatic));
            return void(areas.push(item));
        }
        waits = false;
        sizes[way].push(item);
    };
    for (const value& item : rows) add(item, 0);
    // Nothing follows the last text, so its missing height is filled in here; otherwise there
    // would be fewer heights than drawn rows.
    if (waits) sizes[0].push(value::make_null(value::automatic));
    for (const value& item : is_pair ? v.items[1].style_items() : tool::slice<value>()) add(item, 1);

    grid_style& grid = s.grid.edit();
    auto tracks = [&](int way) { return sizes[way].is_empty() ? value() : value::make_array(sizes[way]); };
    // With "auto-flow" the sizes of that side describe the added tracks, so they move to its
    // automatic field and its template is cleared. "auto-flow 40px / 1fr 1fr" gives automatic rows
    // of 40px and two columns of 1fr.
    grid.flow_rows = grows[0] ? value() : tracks(0);
    grid.flow_columns = grows[1] ? value() : tracks(1);
    grid.grid_auto_rows = grows[0] ? tracks(0) : value();
    grid.grid_auto_columns = grows[1] ? tracks(1) : value();
    grid.grid_template_areas = areas.is_empty() ? value() : value::make_array(areas);
    // The direction stays as it was unless a side grows, so "dense" without "auto-flow" does not
    // change it. If both sides grow, the columns win.
    if (grows[0] || grows[1])
        grid.grid_auto_flow = (grows[1] ? grid_auto_flow::column : grid_auto_flow::row) |
                              (is_dense ? grid_auto_flow::dense : grid_auto_flow::row);
    return true;
}

}  // namespace

void add_flow_rules(property_rules& rules) {
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;

    property_rule flex = value_rule<field<&style::flex>>();
    // Reading and resetting stay those of value_rule; just the writing is replaced, so that up to
    // three items are kept as one whole value, from which flex_factors::of later takes the parts.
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
    // These two must be in the table before the grid-template names are added, because those copy
    // their rules from it.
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
}

}  // namespace html

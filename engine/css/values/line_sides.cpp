// Sides and sizes that are named as the lines see them: "inline" along them, "block" from one to the next.
#include "css/values/line_sides.h"

namespace html {

// Each row of a line-named property becomes a copy of the row of its page-named twin, so the rows
// of width, height, top, border-top and the rest must be filled before this runs; otherwise empty
// rules are copied.
void add_rules_of_lines(property_rules& rules) {
    using id = css_property_id;
    constexpr struct {
        id name, of_page;
    } same[] = {
        {id::inline_size, id::width},
        {id::block_size, id::height},
        {id::min_inline_size, id::min_width},
        {id::min_block_size, id::min_height},
        {id::max_inline_size, id::max_width},
        {id::max_block_size, id::max_height},
        {id::inset_block_start, id::top},
        {id::inset_block_end, id::bottom},
        {id::border_block_start, id::border_top},
        {id::border_block_start_width, id::border_top_width},
        {id::border_block_start_style, id::border_top_style},
        {id::border_block_start_color, id::border_top_color},
        {id::border_block_end, id::border_bottom},
        {id::border_block_end_width, id::border_bottom_width},
        {id::border_block_end_style, id::border_bottom_style},
        {id::border_block_end_color, id::border_bottom_color},
    };
    auto rule = [&](id name) -> property_rule& { return rules[size_t(css_property::place_of(int(name)))]; };
    // The whole row is copied, apply, read and reset alike, so "inline-size" writes the very field
    // of "width", and whichever is applied last wins.
    for (auto [name, of_page] : same) rule(name) = rule(of_page);
}

// Goes by the property's name alone: "-start-" needs a dash on both sides, so
// "border-start-start-radius" counts but "marker-start" doesn't.
bool is_named_by_lines(int property) {
    const tool::string name = css_property::name_of_id(property);
    constexpr std::string_view words[] = {"inline", "block", "-start-", "-end-"};
    return std::ranges::any_of(words,
                               [&](std::string_view word) { return name.view().find(word) != std::string_view::npos; });
}

}  // namespace html

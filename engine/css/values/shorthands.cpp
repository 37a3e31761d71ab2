/*
 * Answers which properties a property stands for, from constant tables. One table gives the parts
 * of a shorthand, a second gives the narrower or different parts that a transition moves, and a
 * list holds what the name "all" covers. Looking up longhands goes one level down, while the walk
 * over moving parts goes on until it meets properties that neither table splits. At each level the
 * walk asks the moving table first, so a row there hides the general row of the same property.
 */
#include "css/values/shorthands.h"

namespace html {

namespace {

using id = css_property_id;

// One row: a property and what it is split into. The arrays behind the initializer lists live as
// long as the tables, which are namespace-scope constants, so a slice of the parts can be handed
// out without a copy. A shorthand made as a local variable would not give that.
struct shorthand {
    id whole;
    std::initializer_list<id> parts;
};
// A part may itself be a shorthand: background names background_position, and overflow names
// scroll_manner, which has its own row further down. Rows must not lead back to themselves,
// directly or through others, or for_each_moving_part would never end. Several names may share
// parts, as gap, grid_gap and border_spacing do. A second row for the same property would have no
// effect, since find stops at the first.
const shorthand shorthands[] = {
    {id::font,
     {id::font_family, id::font_size, id::font_style, id::font_variant_caps, id::font_weight, id::line_height,
      id::font_rendering_mode}},
    {id::font_variant, {id::font_variant_ligatures, id::font_variant_caps}},
    {id::text_decoration,
     {id::text_decoration_line, id::text_decoration_style, id::text_decoration_color, id::text_decoration_thickness}},
    {id::text_selection, {id::text_selection_color, id::text_selection_background_color}},
    {id::size, {id::width, id::height}},
    {id::flex_flow, {id::flex_direction, id::flex_wrap}},
    {id::background,
     {id::background_color, id::background_image, id::background_position, id::background_repeat, id::background_size,
      id::background_attachment}},
    {id::background_position,
     {id::background_position_left, id::background_position_top, id::background_position_right,
      id::background_position_bottom}},
    {id::background_size, {id::background_width, id::background_height}},
    {id::foreground,
     {id::foreground_color, id::foreground_image, id::foreground_position, id::foreground_repeat, id::foreground_size,
      id::foreground_attachment}},
    {id::foreground_position,
     {id::foreground_position_left, id::foreground_position_top, id::foreground_position_right,
      id::foreground_position_bottom}},
    {id::foreground_size, {id::foreground_width, id::foreground_height}},
    {id::border,
     {id::border_left_style, id::border_top_style, id::border_right_style, id::border_bottom_style,
      id::border_left_width, id::border_top_width, id::border_right_width, id::border_bottom_width,
      id::border_left_color, id::border_top_color, id::border_right_color, id::border_bottom_color}},
    {id::border_left, {id::border_left_style, id::border_left_width, id::border_left_color}},
    {id::border_top, {id::border_top_style, id::border_top_width, id::border_top_color}},
    {id::border_right, {id::border_right_style, id::border_right_width, id::border_right_color}},
    {id::border_bottom, {id::border_bottom_style, id::border_bottom_width, id::border_bottom_color}},
    {id::border_style, {id::border_left_style, id::border_top_style, id::border_right_style, id::border_bottom_style}},
    {id::border_width, {id::border_left_width, id::border_top_width, id::border_right_width, id::border_bottom_width}},
    {id::border_color, {id::border_left_color, id::border_top_color, id::border_right_color, id::border_bottom_color}},
    {id::border_radius,
     {id::border_top_left_radius_x, id::border_top_left_radius_y, id::border_top_right_radius_x,
      id::border_top_right_radius_y, id::border_bottom_right_radius_x, id::border_bottom_right_radius_y,
      id::border_bottom_left_radius_x, id::border_bottom_left_radius_y}},
    {id::border_top_left_radius, {id::border_top_left_radius_x, id::border_top_left_radius_y}},
    {id::border_top_right_radius, {id::border_top_right_radius_x, id::border_top_right_radius_y}},
    {id::border_bottom_right_radius, {id::border_bottom_right_radius_x, id::border_bottom_right_radius_y}},
    {id::border_bottom_left_radius, {id::border_bottom_left_radius_x, id::border_bottom_left_radius_y}},
    {id::margin, {id::margin_left, id::margin_top, id::margin_right, id::margin_bottom}},
    {id::margin_inline, {id::margin_left, id::margin_right}},
    {id::margin_block, {id::margin_top, id::margin_bottom}},
    {id::padding_block, {id::padding_top, id::padding_bottom}},
    {id::inset, {id::left, id::top, id::right, id::bottom}},
    {id::inset_inline, {id::left, id::right}},
    {id::inset_inline_start, {id::left}},
    {id::inset_inline_end, {id::right}},
    {id::inset_block, {id::top, id::bottom}},
    {id::border_inline_width, {id::border_left_width, id::border_right_width}},
    {id::border_inline_style, {id::border_left_style, id::border_right_style}},
    {id::border_inline_color, {id::border_left_color, id::border_right_color}},
    {id::border_block_width, {id::border_top_width, id::border_bottom_width}},
    {id::border_block_style, {id::border_top_style, id::border_bottom_style}},
    {id::border_block_color, {id::border_top_color, id::border_bottom_color}},
    {id::border_inline_start_width, {id::border_left_width}},
    {id::border_inline_start_style, {id::border_left_style}},
    {id::border_inline_start_color, {id::border_left_color}},
    {id::border_inline_end_width, {id::border_right_width}},
    {id::border_inline_end_style, {id::border_right_style}},
    {id::border_inline_end_color, {id::border_right_color}},
    {id::border_start_start_radius, {id::border_top_left_radius}},
    {id::border_start_end_radius, {id::border_top_right_radius}},
    {id::border_end_start_radius, {id::border_bottom_left_radius}},
    {id::border_end_end_radius, {id::border_bottom_right_radius}},
    {id::border_inline, {id::border_left, id::border_right}},
    {id::border_inline_start, {id::border_left}},
    {id::border_inline_end, {id::border_right}},
    {id::border_block, {id::border_top, id::border_bottom}},
    {id::columns, {id::column_count, id::column_width}},
    {id::column_rule, {id::column_rule_width, id::column_rule_style, id::column_rule_color}},
    {id::text_stroke, {id::text_stroke_width, id::text_stroke_color}},
    {id::marker, {id::marker_start, id::marker_mid, id::marker_end}},
    {id::padding, {id::padding_left, id::padding_top, id::padding_right, id::padding_bottom}},
    {id::padding_inline, {id::padding_left, id::padding_right}},
    {id::list_style, {id::list_style_image, id::list_style_position, id::list_style_type}},
    {id::overflow, {id::overflow_x, id::overflow_y, id::scroll_manner}},
    {id::overscroll_behavior, {id::overscroll_behavior_x, id::overscroll_behavior_y}},
    {id::outline, {id::outline_style, id::outline_width, id::outline_offset, id::outline_color}},
    {id::outline_shift, {id::outline_shift_x, id::outline_shift_y}},
    {id::border_spacing, {id::border_spacing_x, id::border_spacing_y}},
    {id::gap, {id::border_spacing_x, id::border_spacing_y}},
    {id::grid_gap, {id::border_spacing_x, id::border_spacing_y}},
    {id::transform_origin, {id::transform_origin_x, id::transform_origin_y}},
    {id::scroll_manner, {id::scroll_manner_x, id::scroll_manner_y}},
    {id::animation,
     {id::animation_name, id::animation_duration, id::animation_delay, id::animation_iteration_count,
      id::animation_timing_function, id::animation_direction, id::animation_fill_mode, id::animation_play_state}},
    {id::grid_template, {id::grid_template_rows, id::grid_template_columns}},
    {id::grid_column, {id::grid_column_start, id::grid_column_end}},
    {id::grid_row, {id::grid_row_start, id::grid_row_end}},
    {id::place_items, {id::align_items, id::justify_items}},
    {id::place_self, {id::align_self, id::justify_self}},
    {id::place_content, {id::align_content, id::justify_content}},
};

// Where only some of the parts can move from one value to another.
const shorthand moving_parts[] = {
    {id::font, {id::font_size, id::line_height, id::color}},
    {id::background, {id::background_position, id::background_image, id::background_color}},
    {id::foreground, {id::foreground_position, id::foreground_image, id::foreground_color}},
    {id::border, {id::border_color, id::border_width}},
    {id::border_left, {id::border_left_color, id::border_left_width}},
    {id::border_top, {id::border_top_color, id::border_top_width}},
    {id::border_right, {id::border_right_color, id::border_right_width}},
    {id::border_bottom, {id::border_bottom_color, id::border_bottom_width}},
    {id::translate, {id::transform}},
    {id::rotate, {id::transform}},
    {id::scale, {id::transform}},
};

// Shorthands and single properties together, not split. background_size has its own entry because
// the moving parts of background are just position, image and colour; border_radius likewise isn't
// reached through border. An entry that is a shorthand has to go through for_each_moving_part to
// get at the properties it changes.
constexpr id all_that_moves[] = {id::color,
                                 id::background,
                                 id::foreground,
                                 id::border,
                                 id::border_radius,
                                 id::margin,
                                 id::padding,
                                 id::size,
                                 id::min_width,
                                 id::min_height,
                                 id::max_width,
                                 id::max_height,
                                 id::left,
                                 id::top,
                                 id::right,
                                 id::bottom,
                                 id::opacity,
                                 id::transform,
                                 id::transform_origin,
                                 id::box_shadow,
                                 id::text_shadow,
                                 id::font_size,
                                 id::line_height,
                                 id::letter_spacing,
                                 id::text_indent,
                                 id::outline,
                                 id::background_size,
                                 id::border_spacing,
                                 id::fill,
                                 id::stroke,
                                 id::stroke_width,
                                 id::visibility,
                                 id::text_decoration_color};

// Scans for the first row of the property and gives a view of its parts, not a copy. An empty
// result means the table has no such row, since no row is written with an empty list;
// for_each_moving_part takes that as its sign to look in the other table or to treat the property
// as whole.
tool::slice<css_property_id> find(tool::slice<shorthand> table, int property) {
    for (const shorthand& s : table) {
        if (int(s.whole) == property) return {s.parts.begin(), s.parts.size()};
    }
    return {};
}

}  // namespace

// One level only: for background this gives background_position as it stands, not the four
// properties that one is split into.
tool::slice<css_property_id> longhands_of(int property) { return find(shorthands, property); }

// A view of the whole constant array, so it stays valid after the call.
tool::slice<css_property_id> moving_properties() { return {std::begin(all_that_moves), std::size(all_that_moves)}; }

// Calls visit for the properties at the ends of the split, in table order, before it returns. For
// border the moving table gives border_color and border_width; neither has a row there, so the
// general table splits them into four sides each, and visit is called eight times, never for a
// border style. For translate it is called once, with transform, so what is visited need not be a
// part of the property asked for.
void for_each_moving_part(int property, const std::function<void(int)>& visit) {
    tool::slice<css_property_id> parts = find(moving_parts, property);
    // The general table counts just where the moving one has no row. Joining the two would bring
    // back parts such as background_repeat, which the moving row for background leaves out.
    if (parts.is_empty()) parts = longhands_of(property);
    // Found in neither table, the property stands for itself. The loop below then has nothing to
    // go through, so it is visited once.
    if (parts.is_empty()) visit(property);
    for (css_property_id part : parts) for_each_moving_part(int(part), visit);
}

}  // namespace html

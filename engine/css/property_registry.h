// The ids of CSS properties: position in the registry, in the order that styles, transitions and hosts rely on.
#pragma once

#include "foundation/text.h"

namespace html {

// The built-in properties, which hosts know by number. Names that pages bring get ids from `count` upwards, and no
// grammar handles them. Properties that were added later lie behind all of these.
enum class css_property_id : int {
    // A property's number is its position in this list: direction is 0, display 1, visibility 2. A
    // name that is inserted, moved or removed before `count` shifts all that follow it up to
    // `count`, and a host that uses the old numbers would then set another property than it means.
    direction, display, visibility, layer, clear, float_, color, font, font_family, font_size, font_style,
    font_variant, font_variant_ligatures, font_variant_caps, font_weight, font_rendering_mode, letter_spacing,
    line_height, baseline_shift, text_align, text_decoration, text_decoration_style, text_decoration_line,
    text_decoration_color, text_decoration_thickness, text_indent, text_overflow, text_shadow, text_transform,
    white_space, text_wrap, word_wrap, word_break, tab_size, text_selection_color, text_selection_background_color,
    text_selection_caret_color, text_selection, content_isolate, min_height, min_width, max_height, max_width,
    height, width, size, box_sizing, clip_box, vertical_align, content_vertical_align, horizontal_align,
    content_horizontal_align, grid_auto_flow, flex, flex_wrap, flex_direction, flex_flow, background,
    background_attachment, background_color, background_image, background_position, background_position_top,
    background_position_left, background_position_right, background_position_bottom, background_repeat,
    background_offset, background_offset_top, background_offset_left, background_offset_right,
    background_offset_bottom, background_size, background_width, background_height, background_clip,
    // Shorthands and their parts are entries of the same rank: nothing in the number tells border
    // from border_bottom_color, nor which parts belong to which shorthand.
    background_image_frame, background_blend_mode, border, border_bottom, border_bottom_color, border_bottom_style,
    border_bottom_width, border_collapse, border_color, border_left, border_left_color, border_left_style,
    border_left_width, border_right, border_right_color, border_right_style, border_right_width, border_style,
    border_top, border_top_color, border_top_style, border_top_width, border_width, margin, margin_bottom,
    margin_left, margin_right, margin_top, margin_inline, margin_inline_start, margin_inline_end, padding,
    padding_bottom, padding_left, padding_right, padding_top, padding_inline, padding_inline_start,
    padding_inline_end, list_style, list_style_image, list_style_position, list_style_type, list_marker_color,
    list_marker_size, list_marker_style, overflow, overflow_x, overflow_y, overscroll_behavior,
    overscroll_behavior_x, overscroll_behavior_y, cursor, outline_color, outline_width, outline_style,
    outline_offset, outline, image_rendering, z_index, position, left, right, top, bottom, content, border_spacing,
    border_spacing_x, border_spacing_y, column_gap, grid_column_gap, row_gap, grid_row_gap, gap, grid_gap, opacity,
    outline_shift, outline_shift_x, outline_shift_y, border_shape, border_radius, border_top_right_radius,
    border_bottom_right_radius, border_bottom_left_radius, border_top_left_radius, border_top_right_radius_x,
    border_top_right_radius_y, border_bottom_right_radius_x, border_bottom_right_radius_y,
    border_bottom_left_radius_x, border_bottom_left_radius_y, border_top_left_radius_x, border_top_left_radius_y,
    filter, backdrop_filter, transform_origin, transform_origin_x, transform_origin_y, transform,
    page_break_before, page_break_after, page_break_inside, box_shadow, fill, fill_opacity, fill_rule, stroke,
    stroke_width, stroke_linecap, stroke_linejoin, stroke_miterlimit, stroke_dasharray, stroke_dashoffset,
    stroke_opacity, stop_color, stop_opacity, marker, marker_start, marker_mid, marker_end, flow, flow_rows,
    flow_columns, scroll_manner, scroll_manner_x, scroll_manner_y, behavior, foreground, foreground_attachment,
    foreground_color, foreground_image, foreground_position, foreground_position_top, foreground_position_left,
    foreground_position_right, foreground_position_bottom, foreground_repeat, foreground_size, foreground_width,
    foreground_height, foreground_clip, foreground_image_frame, foreground_image_cursor, foreground_blend_mode,
    role, transition, transition_delay, transition_duration, transition_property, transition_timing_function,
    animation, animation_name, animation_duration, animation_delay, animation_iteration_count, animation_direction,
    animation_timing_function, animation_fill_mode, animation_play_state, prototype, aspect,
    background_image_transformation, foreground_image_transformation, vertical_scrollbar, horizontal_scrollbar,
    context_menu, style_set, style_set_base, appearance, pointer_events, hit_margin, accept_drop, draggable, drop,
    mapping, popup_position, popup_anchor_reference_point, popup_reference_point, popup_animation,
    popup_attachment, zoom, grid_auto_rows, grid_auto_columns, grid_template_areas, grid_template, grid_column,
    grid_row, grid_column_start, grid_row_start, grid_column_end, grid_row_end, grid_area, align_items,
    justify_items, place_items, grid_template_rows, grid_template_columns, align_self, justify_self, place_self,
    // `count` is no property itself. As numbering starts at 0, it equals how many names stand
    // before it, and it is also the first number that a name from a page can get.
    justify_content, align_content, place_content, count,
    // The second block starts at 1 << 24, which is 16777216, so flex_shrink is 16777217. The gap
    // below it belongs to the names that pages bring: they can grow in number at run time without
    // meeting a built-in id, as long as they stay below this start. Adding a name to this block
    // leaves `count` and the numbers of the first block as they are.
    flex_grow = 1 << 24, flex_shrink, flex_basis, order, aspect_ratio, object_fit, inset, margin_block,
    margin_block_start, margin_block_end, padding_block, padding_block_start, padding_block_end, word_spacing,
    line_clamp, background_origin, text_anchor, object_position, clip_path, clip, translate, rotate, scale,
    counter_reset, counter_increment, caption_side, text_align_last, quotes, inset_inline, inset_inline_start,
    inset_inline_end, border_inline, border_inline_start, border_inline_end, border_block, columns, column_count,
    column_width, column_rule, column_rule_width, column_rule_style, column_rule_color, column_span, column_fill,
    unicode_bidi, white_space_collapse, text_underline_offset, hyphens, line_break, font_feature_settings,
    font_variant_numeric, table_layout, mask, mask_image, mask_repeat, mask_position, mask_size, isolation,
    clip_rule, flood_color, flood_opacity, color_interpolation_filters, text_fill_color, text_stroke,
    text_stroke_width, text_stroke_color,
    inset_block, border_inline_width, border_inline_style, border_inline_color, border_block_width,
    border_block_style, border_block_color, border_inline_start_width, border_inline_start_style,
    border_inline_start_color, border_inline_end_width, border_inline_end_style, border_inline_end_color,
    border_start_start_radius, border_start_end_radius, border_end_start_radius, border_end_end_radius,
    // last_added repeats the number of the name before it and adds no property. A new name goes
    // behind dominant_baseline, and last_added must then be set to it; otherwise built_in_count
    // stays too small and place_of answers −1 for the new property.
    all, dominant_baseline, last_added = dominant_baseline
};

// Built-in names are found without a lock and without a copy.
namespace css_property {

// How many places the first block takes in a table of built-in properties, and so also the place
// at which the second block begins.
inline constexpr int numbered_count = int(css_property_id::count);
// The two blocks without the gap between them. Both ends of the second block count, hence the + 1:
// a block from flex_grow to flex_basis would give 2 + 1 = 3 places.
inline constexpr int built_in_count =
    numbered_count + int(css_property_id::last_added) - int(css_property_id::flex_grow) + 1;

// Where a built-in property stands in a table of all of them.
constexpr int id_at(int place) {
    // Place numbered_count gives flex_grow, and numbered_count + 2 gives flex_basis. The place
    // isn't checked: it must lie between 0 and built_in_count − 1, or the result is no built-in
    // id.
    return place < numbered_count ? place : place - numbered_count + int(css_property_id::flex_grow);
}
// −1 for other names.
constexpr int place_of(int id) {
    // In the first block, id and place are the same number. Negative ids, such as the −1 that
    // find_id answers for an unknown name, come out as −1, so a result of find_id can be passed on
    // without a test.
    if (id < numbered_count) return id < 0 ? -1 : id;
    // The reverse of id_at: flex_shrink gives numbered_count + 1. An id in the gap lies below
    // flex_grow, so its result falls below numbered_count and may be negative.
    int place = id - int(css_property_id::flex_grow) + numbered_count;
    // Both bounds are needed. The upper one turns down ids behind last_added, the lower one those
    // of names from pages: without it, an id just under flex_grow would pass for place
    // numbered_count − 1, which belongs to another property.
    return place >= numbered_count && place < built_in_count ? place : -1;
}

// Never fails: an unknown name becomes a new property.
int id_of_name(tool::chars name);
// −1 when the name is unknown.
int find_id(tool::chars name);
// Empty for an id that doesn't exist.
tool::string name_of_id(int id);

}  // namespace css_property
}  // namespace html

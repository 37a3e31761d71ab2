// The box properties of a computed style; they aren't inherited.
#pragma once

#include "graphics/cursor.h"
#include "style/easing.h"
#include "style/effects/image_ref.h"
#include "style/style_codes.h"
#include "style/style_fields.h"

#include <array>

namespace gool {
// Named here only inside a tool::handle, so the declaration is enough for this header; whoever
// touches the filter needs the whole type.
class image_filter;
}

namespace html {

class filter_list;
// Stays incomplete here: code that reads rect_style::rare has to include style/rare_style.h.
struct rare_box_style;
class shadow_def;
class style_bag;

// One background or foreground image.
#define IMAGE_LAYER_FIELDS(FIELD)                                        \
    FIELD(gool::image_ref, image)                                        \
    FIELD(int_v, repeat) /* 0 once, 1 both ways, 2 x, 3 y, 4 stretch, 5 expand */ \
    FIELD(enum_v<css_keywords::image_attachment>, attachment)            \
    FIELD(side_lengths, position)                                        \
    FIELD(size_v, width)                                                 \
    FIELD(size_v, height)                                                \
    FIELD(tool::handle<gool::image_filter>, transformation)              \
    FIELD(count_v, transformation_mode)                                  \
    FIELD(enum_v<css_keywords::clip>, clip)                              \
    FIELD(enum_v<css_keywords::clip>, origin) /* the box that positions refer to */ \
    FIELD(int_v, image_frame)

// By side: 0 left, 1 top, 2 right, 3 bottom.
using side_lengths = std::array<size_v, 4>;
using side_colors = std::array<color_v, 4>;
using side_styles = std::array<enum_v<css_keywords::border_style>, 4>;
// x and y of top-left, top-right, bottom-right, bottom-left.
using corner_lengths = std::array<size_v, 8>;

// The members come from IMAGE_LAYER_FIELDS. A new one belongs in that list and not in the struct,
// or else code that runs over the list misses it. The constructors, the assignment and the
// destructor are only declared, as they may need gool::image_filter whole, which this header just
// names.
struct image_layer {
    image_layer();
    image_layer(const image_layer&);
    // As copying and the destructor are declared, the language makes no move members: std::move on
    // a layer copies it, with the handles and lengths in it.
    image_layer& operator=(const image_layer&);
    ~image_layer();
    bool covers_opaquely() const;
    IMAGE_LAYER_FIELDS(STYLE_MEMBER)
};
using image_layers = tool::array<image_layer>;

// Apart from the auto-flow code, these are tool::value, which can hold a number, an array or a
// call, so a track list and a single size fit the same field. Each line but the last needs its
// backslash, and remarks inside a list have to be of the block kind, as a line comment would
// swallow the rest of the macro.
#define GRID_STYLE_FIELDS(FIELD)                              \
    FIELD(enum_v<css_keywords::grid_auto_flow>, grid_auto_flow) \
    FIELD(tool::value, grid_auto_columns)                     \
    FIELD(tool::value, grid_auto_rows)                        \
    FIELD(tool::value, grid_template_areas)                   \
    FIELD(tool::value, grid_column_start)                     \
    FIELD(tool::value, grid_column_end)                       \
    FIELD(tool::value, grid_row_start)                        \
    FIELD(tool::value, grid_row_end)                          \
    FIELD(tool::value, grid_area)                             \
    FIELD(tool::value, flow_columns)                          \
    FIELD(tool::value, flow_rows)

// rect_style has one shared_group member for these eleven fields. So they are reached with an
// arrow, as has_animation() does for the animation group.
struct grid_style final : tool::resource {
    GRID_STYLE_FIELDS(STYLE_MEMBER)
};

// animation_keyframes is a weak handle: it doesn't keep the style_bag alive, so it has to be
// tested before use. The name and the duration decide whether there is an animation at all, see
// rect_style::has_animation(); delay, count, easing and the rest say how it runs.
#define ANIMATION_STYLE_FIELDS(FIELD)                                    \
    FIELD(tool::weak_handle<style_bag>, animation_keyframes) /* whose keyframes come first */ \
    FIELD(tool::string, animation_name)                                  \
    FIELD(tool::duration, animation_delay)                               \
    FIELD(tool::duration, animation_duration)                            \
    FIELD(count_v, animation_iteration_count)                            \
    FIELD(easing, animation_timing_function)                             \
    FIELD(enum_v<css_keywords::animation_fill_mode>, animation_fill_mode) \
    FIELD(enum_v<css_keywords::animation_direction>, animation_direction) \
    FIELD(enum_v<css_keywords::animation_play_state>, animation_play_state)

// Constructor, copy and destructor aren't inline, because style_bag is only declared here and the
// weak handle to it may need the whole type.
struct animation_style final : tool::resource {
    animation_style();
    animation_style(const animation_style&);
    ~animation_style() override;
    ANIMATION_STYLE_FIELDS(STYLE_MEMBER)
};

// What scripts, menus, popups and drag-and-drop read.
#define INTERACTION_STYLE_FIELDS(FIELD)                              \
    FIELD(side_lengths, hit_margin)                                  \
    FIELD(tool::string, prototype_name)                              \
    FIELD(tool::string, prototype_url)                               \
    FIELD(tool::string, context_menu_ref)                            \
    FIELD(tool::string, context_menu)                                \
    FIELD(tool::ustring, role)                                       \
    FIELD(tool::handle<gool::cursor>, foreground_image_cursor)       \
    FIELD(int_v, draggable)                                          \
    FIELD(tool::string, accept_drop)                                 \
    FIELD(int_v, drop)                                               \
    FIELD(int_v, popup_point)                                        \
    FIELD(int_v, popup_owner_point)                                  \
    FIELD(tool::value, popup_animation)                              \
    FIELD(enum_v<css_keywords::popup_attachment>, popup_attachment)

// Needs no constructors written out: the types in the list are complete here, gool::cursor through
// graphics/cursor.h.
struct interaction_style final : tool::resource {
    INTERACTION_STYLE_FIELDS(STYLE_MEMBER)
};

// The order of this list is the order of the members, and so of their construction. FIELD(size_v,
// width) run through STYLE_MEMBER declares the member width of type size_v. A type with a comma in
// it, such as an std::array with its length, would be split into two macro arguments, so the list
// has to use names like side_lengths for them.
#define RECT_STYLE_FIELDS(FIELD)                                             \
    FIELD(color_v, background_color)                                         \
    FIELD(image_layers, background_layers)                                   \
    FIELD(image_layers, foreground_layers)                                   \
    FIELD(color_v, foreground_color)                                         \
    FIELD(side_lengths, border_width)                                        \
    FIELD(side_colors, border_color)                                         \
    FIELD(side_styles, border_style)                                         \
    FIELD(corner_lengths, border_radius)                                     \
    FIELD(tool::handle<gool::image>, border_shape)                           \
    FIELD(side_lengths, padding)                                             \
    FIELD(side_lengths, margin)                                              \
    FIELD(enum_v<css_keywords::box_sizing>, box_sizing)                      \
    FIELD(enum_v<css_keywords::clip_box>, clip_box)                          \
    FIELD(enum_v<css_keywords::pointer_events>, pointer_events)              \
    FIELD(color_v, outline_color)                                            \
    FIELD(size_v, outline_width)                                             \
    FIELD(enum_v<css_keywords::border_style>, outline_style)                 \
    FIELD(size_v, outline_offset)                                            \
    FIELD(size_v, outline_shift_x)                                           \
    FIELD(size_v, outline_shift_y)                                           \
    FIELD(size_v, width)                                                     \
    FIELD(size_v, height)                                                    \
    FIELD(size_v, min_width)                                                 \
    FIELD(size_v, min_height)                                                \
    FIELD(size_v, max_width)                                                 \
    FIELD(size_v, max_height)                                                \
    FIELD(float_v, aspect_ratio) /* of a size that is half open */           \
    FIELD(enum_v<css_keywords::object_fit>, object_fit)                      \
    FIELD(size_v, baseline_shift)                                            \
    FIELD(enum_v<css_keywords::display>, display)                            \
    FIELD(enum_v<css_keywords::visibility>, visibility)                      \
    FIELD(tool::value, float_)                                               \
    FIELD(enum_v<css_keywords::clear>, clear)                                \
    FIELD(enum_v<css_keywords::vertical_align>, vertical_align)              \
    FIELD(enum_v<css_keywords::vertical_align>, align_self) /* in rows and grids of the web */ \
    FIELD(enum_v<css_keywords::vertical_align>, content_vertical_align)      \
    FIELD(enum_v<css_keywords::text_align>, horizontal_align)                \
    FIELD(enum_v<css_keywords::text_align>, content_horizontal_align)        \
    FIELD(tool::value, flex)                                                 \
    FIELD(int_v, order)                                                      \
    FIELD(enum_v<css_keywords::flex_wrap>, flex_wrap)                        \
    FIELD(enum_v<css_keywords::flex_direction>, flex_direction)              \
    FIELD(enum_v<css_keywords::vertical_align>, align_items)                 \
    FIELD(enum_v<css_keywords::text_align>, justify_items)                   \
    FIELD(shared_group<grid_style>, grid)                                    \
    FIELD(tool::value, flow_object) /* the call, when "flow" is given as one */ \
    FIELD(enum_v<css_keywords::flow>, flow)                                  \
    FIELD(enum_v<css_keywords::overflow>, overflow_x)                        \
    FIELD(enum_v<css_keywords::overflow>, overflow_y)                        \
    FIELD(enum_v<css_keywords::overscroll_behavior>, overscroll_behavior_x)  \
    FIELD(enum_v<css_keywords::overscroll_behavior>, overscroll_behavior_y)  \
    FIELD(tool::string, behavior)                                            \
    FIELD(enum_v<css_keywords::text_overflow>, text_overflow)                \
    FIELD(int_v, line_clamp)                                                 \
    FIELD(enum_v<css_keywords::position>, position)                          \
    FIELD(size_v, border_spacing_x) /* the column gap too */                 \
    FIELD(size_v, border_spacing_y) /* the row gap too */                    \
    FIELD(enum_v<css_keywords::border_collapse>, border_collapse)            \
    FIELD(opacity_v, opacity)                                                \
    FIELD(int_v, page_break_before)                                          \
    FIELD(int_v, page_break_after)                                           \
    FIELD(int_v, page_break_inside)                                          \
    FIELD(size_v, left)                                                      \
    FIELD(size_v, top)                                                       \
    FIELD(size_v, right)                                                     \
    FIELD(size_v, bottom)                                                    \
    FIELD(int_v, z_index)                                                    \
    FIELD(tool::value, content)                                              \
    FIELD(size_v, transform_origin_x)                                        \
    FIELD(size_v, transform_origin_y)                                        \
    FIELD(tool::handle<const shadow_def>, box_shadow)                        \
    FIELD(tool::handle<const filter_list>, filter)                           \
    FIELD(tool::handle<const filter_list>, backdrop_filter)                  \
    FIELD(shared_group<animation_style>, animation)                          \
    FIELD(shared_group<interaction_style>, interaction)                      \
    FIELD(shared_group<rare_box_style>, rare) /* style/rare_style.h */       \
    FIELD(enum_v<css_keywords::layer>, layer)

// Plain public fields with questions about them. Nothing is worked out in advance or kept: each
// question reads the fields as they are at that moment, so they may be set in any order, and an
// answer goes stale with the next change. Arguments named side run from 0 to 3, as in
// side_lengths, and aren't checked; another number would read past the arrays.
struct rect_style {
    // These four aren't inline, since the handles and groups below refer to shadow_def,
    // filter_list and rare_box_style, which are only declared here.
    rect_style();
    rect_style(const rect_style&);
    rect_style& operator=(const rect_style&);
    ~rect_style();

    // Grown to that layer where there are fewer.
    image_layer& background_layer(int index);
    // Makes the first layer where there is none, so asking changes the style; read
    // foreground_layers where that isn't wanted.
    image_layer& foreground_layer();

    bool is_positioned() const;
    // Gives unset_code, not 0, where neither axis has one.
    int get_overflow() const;  // the larger of both axes
    bool clips_overflow() const;
    bool is_scrollable_x() const;
    bool is_scrollable_y() const;
    // Goes by the declared code alone; whether the content is long enough to need a bar isn't
    // looked at.
    bool shows_scrollbar_x() const;
    bool shows_scrollbar_y() const;
    bool shows_scrollbar() const { return shows_scrollbar_x() || shows_scrollbar_y(); }
    bool is_hidden() const;  // display none or unset, visibility none
    bool is_hidden_or_collapsed() const;
    bool is_visible_or_removed() const;
    // Only about display and visibility none: a collapsed or otherwise invisible box counts as
    // displayed.
    bool is_displayed() const { return !is_hidden(); }
    // A name without a duration isn't enough, nor the other way round.
    bool has_animation() const;
    bool has_definite_position() const;
    // True already where no height is given, through has_content_height().
    bool is_intrinsically_sized() const;
    bool is_fixed_clipping_box() const;
    bool has_intrinsic_width() const;  // min-content or max-content in width, min-width or max-width
    bool has_content_height() const;

    // Goes by border_width_or_default(), so a solid side without a width draws one of medium
    // width, and a width whose style is none draws nothing.
    bool draws_border(int side) const;
    bool has_translucent_border(int side) const;
    size_v border_width_or_default(int side) const;
    // What counts outside the declared size.
    size_v border_or_zero(int side) const;
    // Add this and border_or_zero() to the declared size to get the outer one. Width 100 with 10
    // padding and 2 border on either side takes 124 where neither is inside, 104 where the size
    // includes the padding, and 100 where it includes the border as well.
    size_v padding_or_zero(int side) const;
    // Whether a side's padding, or its border, counts inside the declared size.
    bool sizing_includes_padding(int side) const;
    // Ask for the side in question: without box_sizing the answer follows the scrolling of that
    // axis, so left and top may differ.
    bool sizing_includes_border(int side) const;
    // The weight of the height itself is in the sum too, beside the margins and those borders and
    // paddings that lie outside.
    int flex_extras_y() const;

    RECT_STYLE_FIELDS(STYLE_MEMBER)
};

}  // namespace html

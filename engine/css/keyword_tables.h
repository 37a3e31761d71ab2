// The keywords of every enumerated property, with their codes: the contract between parsers, styles and layout.
#pragma once

#include "foundation/keyword_table.h"

namespace html::css_keywords {

extern const tool::keyword_table
    blend_mode, isolation,
    animation_direction, animation_fill_mode, animation_play_state, appearance, border_collapse, border_style,
    box_sizing, caption_side, clear, clip_box, clip, column_fill, column_span, content_isolate, direction, display, fill_rule, flex_direction, flex_wrap,
    float_side, flow, font_rendering_mode, font_style, font_variant_caps, font_variant_ligatures, font_variant_numeric, grid_auto_flow, hyphens,
    image_attachment, image_rendering_mode, layer, line_break, list_style_position, list_style_type, object_fit, overflow_wrap, overflow,
    overscroll_behavior, pointer_events, popup_attachment, popup_position, position, stroke_join, stroke_linecap,
    text_align, text_anchor, text_decoration_style, text_decoration, text_overflow, text_transform, unicode_bidi, vertical_align, visibility,
    white_space, word_break;

}  // namespace html::css_keywords

// What few elements declare. In a header of its own: most of those who read styles don't ask for any of it.
#pragma once

#include "dom/element.h"
#include "style/box_style.h"

namespace html {

class transforms;

#define RARE_BOX_FIELDS(FIELD)                                                                              \
    FIELD(image_layers, mask_layers)                                                                        \
    FIELD(enum_v<css_keywords::clip>, clip_path_box)                                                        \
    FIELD(tool::value, background_blend_mode)                                                               \
    FIELD(enum_v<css_keywords::isolation>, isolation)                                                       \
    FIELD(color_v, flood_color)                                                                             \
    FIELD(opacity_v, flood_opacity)                                                                         \
    FIELD(side_lengths, object_position)                                                                    \
    FIELD(tool::value, clip_path)                    /* the call that makes the shape */                    \
    FIELD(side_lengths, clip)                        /* of what is absolute: distances from its corner */   \
    FIELD(int_v, table_part)                         /* the tag that such a part usually has */             \
    FIELD(int_v, has_fixed_columns)                  /* "table-layout: fixed" */                            \
    FIELD(int_v, sticks)                             /* "position: sticky"; it is a relative one then */    \
    FIELD(int_v, holds_floats)                       /* "flow-root": floats stay within, margins too */     \
    FIELD(int_v, was_inline)                         /* and needs a box for its place */                    \
    FIELD(int_v, fills_with_ink)                     /* "currentcolor" was its background */                \
    FIELD(tool::handle<const transforms>, translate) /* come before "transform", in this order */           \
    FIELD(tool::handle<const transforms>, rotate)                                                           \
    FIELD(tool::handle<const transforms>, scale)                                                            \
    FIELD(tool::value, counter_reset)                                                                       \
    FIELD(tool::value, counter_increment)                                                                   \
    FIELD(enum_v<css_keywords::text_align>, justify_self) /* in grids, and of what is absolute */           \
    FIELD(int_v, column_count)                                                                              \
    FIELD(size_v, column_width)                                                                             \
    FIELD(size_v, column_rule_width)                                                                        \
    FIELD(enum_v<css_keywords::border_style>, column_rule_style)                                            \
    FIELD(color_v, column_rule_color)                                                                       \
    FIELD(enum_v<css_keywords::column_span>, column_span)                                                   \
    FIELD(enum_v<css_keywords::column_fill>, column_fill)                                                   \
    FIELD(enum_v<css_keywords::unicode_bidi>, unicode_bidi)                                                 \
    FIELD(tool::value, animation_lists) /* style/animation/animation_list.h */

struct rare_box_style final : tool::resource {
    rare_box_style();
    rare_box_style(const rare_box_style&);
    ~rare_box_style() override;
    RARE_BOX_FIELDS(STYLE_MEMBER)
    bool has_columns() const { return column_count.or_default() > 0 || column_width.is_definite_length(); }
};

// What an element is in its table: by its tag, or as its style says.
inline int table_part_of(const element& e, const rect_style& s) { return s.rare->table_part.or_default(e.tag); }

// Which lines "text-indent" is about: the first one, where nothing else is said.
struct indented_lines {
    enum : int { first = 0, each = 1, all_others = 2 };
};

inline bool sticks(const rect_style& s) { return s.rare.is_set() && s.rare->sticks.is_set(); }

// Inherited.
#define RARE_TEXT_FIELDS(FIELD)                                             \
    FIELD(color_v, text_fill_color)                                         \
    FIELD(color_v, text_stroke_color)                                       \
    FIELD(size_v, text_stroke_width)                                        \
    FIELD(tool::value, color_interpolation_filters)                         \
    FIELD(enum_v<css_keywords::caption_side>, caption_side)                 \
    FIELD(enum_v<css_keywords::text_align>, text_align_last)                \
    FIELD(tool::value, quotes)                                              \
    FIELD(tool::value, list_style_text) /* of the type "text" */            \
    FIELD(size_v, underline_offset)                                         \
    FIELD(size_v, tab_length)    /* in place of a number of spaces */       \
    FIELD(int_v, indented_lines) /* bits of indented_lines */               \
    FIELD(enum_v<css_keywords::hyphens>, hyphens)                           \
    FIELD(enum_v<css_keywords::line_break>, line_break)                     \
    FIELD(tool::ustring, font_features) /* "liga=0,smcp=1", or "normal" */  \
    FIELD(enum_v<css_keywords::font_variant_numeric>, font_variant_numeric)

struct rare_text_style final : tool::resource {
    RARE_TEXT_FIELDS(STYLE_MEMBER)
};

}  // namespace html

// The inherited text properties of a computed style.
#pragma once

#include "graphics/cursor.h"
#include "style/style_fields.h"

namespace html {

// Declared only, since the styles below hold these types through handles. Whatever reads or
// creates one needs its full definition.
class gradient;
struct rare_text_style;
class shadow_def;

// How SVG shapes are painted.
#define SVG_PAINT_FIELDS(FIELD)                                 \
    FIELD(color_v, fill)                                        \
    FIELD(tool::handle<const gradient>, fill_gradient)          \
    FIELD(tool::string, fill_url)                               \
    FIELD(opacity_v, fill_opacity)                              \
    FIELD(enum_v<css_keywords::fill_rule>, fill_rule)           \
    FIELD(enum_v<css_keywords::fill_rule>, clip_rule)           \
    FIELD(tool::string, marker_start) /* ids */                 \
    FIELD(tool::string, marker_mid)                             \
    FIELD(tool::string, marker_end)                             \
    FIELD(color_v, stroke)                                      \
    FIELD(tool::handle<const gradient>, stroke_gradient)        \
    FIELD(tool::string, stroke_url)                             \
    FIELD(size_v, stroke_width)                                 \
    FIELD(enum_v<css_keywords::stroke_linecap>, stroke_linecap) \
    FIELD(enum_v<css_keywords::stroke_join>, stroke_linejoin)   \
    FIELD(float_v, stroke_miterlimit)                           \
    FIELD(tool::value, stroke_dasharray)                        \
    FIELD(size_v, stroke_dashoffset)                            \
    FIELD(opacity_v, stroke_opacity)                            \
    FIELD(color_v, stop_color)                                  \
    FIELD(opacity_v, stop_opacity)                              \
    FIELD(enum_v<css_keywords::text_anchor>, text_anchor)

// A block of a shared_group, and made to fit it: the group keeps it as a tool::resource and casts
// it back, needs the default constructor for its common empty block and the copy constructor for
// edit(). Members that are changed without edit() would change for every style that shares the
// block.
struct svg_paint_style final : tool::resource {
    svg_paint_style();
    svg_paint_style(const svg_paint_style&);
    ~svg_paint_style() override;
    // Each entry becomes a member with empty braces, such as "opacity_v fill_opacity{};", which
    // starts at −1 and so isn't set.
    SVG_PAINT_FIELDS(STYLE_MEMBER)
};

// A property added here becomes a member of char_style. In the mapping, group 0 has the lowest
// three bits and group 9 has bits 27 to 29, where the alignments are kept. The two shared groups
// hold only a handle: a copied style refers to the same block until one of them calls edit(),
// which makes a new block while the count is above 1. An unset zoom is infinite and reads as 0 by
// default, so code that multiplies by it has to ask for or_default(1).
#define CHAR_STYLE_FIELDS(FIELD)                                                \
    FIELD(tool::ustring, font_family)                                           \
    FIELD(size_v, font_size)                                                    \
    FIELD(enum_v<css_keywords::font_style>, font_style)                         \
    FIELD(enum_v<css_keywords::font_rendering_mode>, font_rendering_mode)       \
    FIELD(int_v, font_weight)                                                   \
    FIELD(color_v, color)                                                       \
    FIELD(enum_v<css_keywords::font_variant_ligatures>, font_variant_ligatures) \
    FIELD(enum_v<css_keywords::font_variant_caps>, font_variant_caps)           \
    FIELD(size_v, line_height)                                                  \
    FIELD(size_v, letter_spacing)                                               \
    FIELD(size_v, word_spacing)                                                 \
    FIELD(enum_v<css_keywords::white_space>, white_space)                       \
    FIELD(enum_v<css_keywords::overflow_wrap>, word_wrap)                       \
    FIELD(enum_v<css_keywords::word_break>, word_break)                         \
    FIELD(tool::handle<gool::cursor>, cursor)                                   \
    FIELD(enum_v<css_keywords::direction>, direction)                           \
    FIELD(color_v, text_selection_color)                                        \
    FIELD(color_v, text_selection_background_color)                             \
    FIELD(color_v, text_selection_caret_color)                                  \
    FIELD(enum_v<css_keywords::text_transform>, text_transform)                 \
    FIELD(enum_v<css_keywords::text_decoration>, text_decoration_line)          \
    FIELD(enum_v<css_keywords::text_decoration_style>, text_decoration_style)   \
    FIELD(color_v, text_decoration_color)                                       \
    FIELD(size_v, text_decoration_thickness)                                    \
    FIELD(tool::handle<const shadow_def>, text_shadow)                          \
    FIELD(int_v, tab_size)                                                      \
    FIELD(count_v, mapping) /* ten groups of three bits: 3 mirrored, 4 transposed */ \
    FIELD(shared_group<svg_paint_style>, svg)                                   \
    FIELD(shared_group<rare_text_style>, rare_text) /* style/rare_style.h */     \
    FIELD(enum_v<css_keywords::image_rendering_mode>, image_rendering)          \
    FIELD(float_v, zoom)                                                        \
    FIELD(tool::value, scroll_manner_x)                                         \
    FIELD(tool::value, scroll_manner_y)

// A plain value with no reference count of its own. It can be copied and assigned freely, and the
// copies go on sharing what its handles refer to.
struct char_style {
    // These four are only declared, because gradient, rare_text_style and shadow_def are
    // incomplete here; their definitions belong where the full types are known.
    char_style();
    char_style(const char_style&);
    char_style& operator=(const char_style&);
    ~char_style();

    // Both read nothing but white_space, and they are separate questions: whether lines may break
    // says nothing about whether runs of spaces are kept.
    bool text_wraps() const;
    bool collapses_white_space() const;

    // Every member starts out with its type's own "not set" value, for instance infinity for zoom
    // and 0 for the mapping.
    CHAR_STYLE_FIELDS(STYLE_MEMBER)
};

}  // namespace html

// The codes of enumerated properties by name: display::table_cell, overflow::scroll. They convert to int, as the
// fields of styles hold them; css/keyword_tables.h has the texts.
#pragma once

namespace html {

// The four row group names share code 8, so a test for table_body also holds for a header or
// footer group. A trailing underscore, here and below, keeps a name apart from a C++ keyword.
struct display {
    enum : int {
        none = 0, inline_ = 1, inline_block = 2, block = 3, contents = 4, list_item = 5, table = 6,
        inline_table = 7, table_body = 8, table_row_group = 8, table_header_group = 8, table_footer_group = 8,
        table_row = 9, table_cell = 10
    };
};
// None is a code apart from hidden: is_rendered in style_change.cpp turns down only this one.
struct visibility { enum : int { visible = 0, hidden = 1, collapse = 2, none = 3 }; };
struct position { enum : int { static_ = 0, relative = 1, absolute = 2, fixed = 3, popup = 4 }; };
struct float_side { enum : int { none = 0, left = 1, right = 2 }; };
struct caption_side { enum : int { top = 0, bottom = 1 }; };
// Left and right are single bits and both is their union, 1 | 2 = 3.
struct clear { enum : int { none = 0, left = 1, before = 1, right = 2, after = 2, both = 3 }; };
// Several names stand for one code, as horizontal_wrap, horizontal_flow and h_flow do for 3, and
// the numbers have gaps, so they cannot serve as a dense index.
struct flow {
    enum : int {
        default_ = 0, vertical = 1, horizontal = 2, horizontal_wrap = 3, horizontal_flow = 3, h_flow = 3,
        vertical_wrap = 4, vertical_flow = 4, v_flow = 4, grid = 5, w3grid = 6, table = 7, table_fixed = 8,
        stack = 9, text = 10, table_row = 11, columns = 13, null = 14, svg = 16, svg_element = 17, waterfall = 19
    };
};
// What "display" says about the flow, until all declarations are known: style/style_adjustments.cpp replaces them.
struct flow_by_display { enum : int { flexible = 20, grid = 21 }; };
struct overscroll_behavior { enum : int { automatic = 0, contain = 1, none = 2 }; };
// None and visible are two codes, 0 and 1; a test for one misses the other.
struct overflow {
    enum : int {
        none = 0, visible = 1, hidden = 2, scroll = 3, auto_ = 4, hidden_scroll = 5, scroll_indicator = 6
    };
};
struct direction { enum : int { ltr = 0, rtl = 1, ttb = 2 }; };
struct white_space {
    enum : int { normal = 0, nowrap = 1, no_wrap = 1, pre = 2, prewrap = 3, pre_wrap = 3, pre_line = 4, break_spaces = 5 };
};
struct unicode_bidi {
    enum : int { normal = 0, embed = 1, isolate = 2, override_ = 3, isolate_override = 4, plaintext = 5 };
};
// Codes begin at 1, so a zero matches neither name.
struct image_rendering { enum : int { rough = 1, smooth = 2 }; };
struct hyphens { enum : int { manual = 0, none = 1 }; };
struct line_break { enum : int { auto_ = 0, anywhere = 1 }; };
struct object_fit { enum : int { fill = 0, contain = 1, cover = 2, none = 3, scale_down = 4 }; };
struct text_anchor { enum : int { start = 0, middle = 1, end = 2 }; };
struct box_sizing { enum : int { content_box = 0, padding_box = 1, border_box = 2 }; };
struct border_style {
    enum : int {
        none = 0, solid = 1, dotted = 2, dashed = 3, double_ = 4, groove = 5, ridge = 6, inset = 7, outset = 8,
        glow = 9, nwse_hatch = 10, nesw_hatch = 11,
        hidden = 12  // none, and where borders are shared, those of the neighbours neither
    };
};
struct list_style_type {
    enum : int {
        none = 0, disc = 1, circle = 2, square = 3, decimal = 4, lower_roman = 5, upper_roman = 6, lower_alpha = 7,
        upper_alpha = 8, index = 9, tree_line = 11, leading_zero = 12, lower_greek = 13,
        text = 14  // see rare_text_style
    };
};
// Start and end follow the direction of the text, left and right do not: in rtl text, start is the
// right side.
struct text_align {
    enum : int {
        auto_ = 0, start = 1, center = 2, end = 3, stretch = 4, justify = 5, left = 6, right = 7, space_around = 8,
        space_evenly = 9
    };
};
// Names for text and names for the alignment of content share numbers: 4 is both sub and stretch,
// 5 both super and justify. Only the field that holds the code tells which is meant, and a switch
// cannot have a case for both names.
struct vertical_align {
    enum : int {
        auto_ = 0, top = 1, start = 1, middle = 2, center = 2, bottom = 3, end = 3, sub = 4, stretch = 4,
        super = 5, justify = 5, baseline = 6, text_top = 7, text_bottom = 8, text_middle = 9,
        space_around = 10, space_evenly = 11
    };
};
struct text_transform { enum : int { none = 0, capitalize = 1, uppercase = 2, lowercase = 3, full_width = 4 }; };
struct text_overflow { enum : int { clip = 0, ellipsis = 1, path_ellipsis = 2 }; };
// Its break_word is 1, while that of word_break is 3, so the codes must not pass from one property
// to the other.
struct overflow_wrap { enum : int { normal = 0, break_word = 1, anywhere = 2 }; };
struct word_break { enum : int { normal = 0, keep_all = 1, break_all = 2, break_word = 3 }; };
struct flex_direction { enum : int { row = 0, row_reverse = 1, column = 2, column_reverse = 3 }; };
struct flex_wrap { enum : int { nowrap = 0, wrap = 1, wrap_reverse = 2 }; };
// Auto has to be zero and none must not be: collect_document_rules takes a zero as nothing said
// and falls back on the parent's value.
struct appearance { enum : int { auto_ = 0, none = 1, default_ = 2 }; };
struct border_collapse { enum : int { separate = 0, collapse = 1 }; };
struct layer { enum : int { auto_ = 0, force = 1, disable = 2 }; };
struct list_style_position { enum : int { outside = 0, inside = 1 }; };
// Each line is a bit of its own, so they can be joined: underline with line_through is 1 | 4 = 5.
struct text_decoration { enum : int { none = 0, underline = 1, overline = 2, line_through = 4 }; };
struct text_decoration_style { enum : int { solid = 0, double_ = 1, dotted = 2, dashed = 3, wavy = 4 }; };
struct font_variant_caps { enum : int { normal = 0, small = 1 }; };
struct font_style { enum : int { normal = 0, italic = 1, oblique = 2 }; };
struct clip { enum : int { border_box = 0, padding_box = 1, margin_box = 2, content_box = 3, hit_margin_box = 4, text = 5 }; };
// The same boxes as in clip under other numbers: border_box is 3 here and 0 there. Both convert to
// int, so the compiler does not notice a mix-up.
struct clip_box {
    enum : int {
        default_ = 0, content_box = 1, padding_box = 2, border_box = 3, margin_box = 4, hit_margin_box = 5
    };
};
struct image_attachment { enum : int { scroll = 0, fixed = 1, local = 2 }; };
// How images fill their area: the low four bits tell the way. Where each axis has its own, those from down_shift on are
// one more than the vertical one; the others tell what is kept or stretched.
struct repeat {
    // A vertical way of y is stored as (3 + 1) << 9 = 0x800. The added one keeps a vertical once,
    // whose code is 0, apart from no vertical way at all. The largest, space, gives 8 << 9 =
    // 0x1000, still below keep_ratio; mask with mode_mask before comparing the horizontal way.
    enum : int {
        once = 0, both = 1, x = 2, y = 3, stretch = 4, expand = 5, round = 6, space = 7, mode_mask = 0xF,
        down_shift = 9, stretch_left = 0x10, stretch_top = 0x20, stretch_right = 0x40, stretch_bottom = 0x80,
        stretch_middle = 0x100, keep_ratio = 0x8000
    };
};
struct isolation { enum : int { auto_ = 0, isolate = 1 }; };
struct stroke_linecap { enum : int { butt = 0, square = 1, round = 2 }; };
struct stroke_join { enum : int { miter = 0, bevel = 1, round = 2 }; };
// Forwards and backwards are bits, and both is 1 | 2 = 3.
struct animation_fill_mode { enum : int { none = 0, forwards = 1, backwards = 2, both = 3 }; };
struct animation_direction { enum : int { normal = 0, reverse = 1, alternate = 2, alternate_reverse = 3 }; };
// Negative, so that it equals no real count of iterations; test for it before doing arithmetic
// with the count.
inline constexpr int endless_iterations = -3;
struct animation_play_state { enum : int { running = 0, paused = 1 }; };
struct pointer_events { enum : int { auto_ = 0, none = 1 }; };
// Dense is a bit beside the axis: column with dense is 1 | 16 = 17, and 16 alone is row with
// dense. Comparing with column needs that bit masked off.
struct grid_auto_flow { enum : int { row = 0, column = 1, dense = 16 }; };
struct column_span { enum : int { none = 0, all = 1 }; };
struct column_fill { enum : int { balance = 0, auto_ = 1 }; };
// Zero is a rule of its own here, always, so a test for nonzero does not tell whether a break is
// asked for.
struct break_rule { enum : int { at_column = -2, open = -1, always = 0, avoid = 100 }; };
// A master sheet's rules with isolate, together with a style set, make collect_document_rules pass
// on to the document's sheets that the element is isolated.
struct content_isolate { enum : int { not_isolate = 0, isolate = 1 }; };

}  // namespace html

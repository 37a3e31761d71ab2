#include "css/keyword_tables.h"

// Matched in this order, whatever the case; the first keyword of a code is the one that is written back.
namespace html::css_keywords {
namespace {

using tool::keyword;

constexpr keyword blend_mode_pairs[] = {  // as gool::composite counts them
    {0, u"normal"}, {1, u"multiply"}, {2, u"screen"}, {3, u"overlay"}, {4, u"darken"}, {5, u"lighten"},
    {6, u"color-dodge"}, {7, u"color-burn"}, {8, u"hard-light"}, {9, u"soft-light"}, {10, u"difference"},
    {11, u"exclusion"}, {12, u"hue"}, {13, u"saturation"}, {14, u"color"}, {15, u"luminosity"}, {27, u"plus-lighter"}};
constexpr keyword isolation_pairs[] = {
    {0, u"auto"}, {1, u"isolate"}};
constexpr keyword animation_direction_pairs[] = {
    {0, u"normal"}, {1, u"reverse"}, {2, u"alternate"}, {3, u"alternate-reverse"}};
constexpr keyword animation_fill_mode_pairs[] = {
    {0, u"none"}, {1, u"forwards"}, {2, u"backwards"}, {3, u"both"}};
constexpr keyword animation_play_state_pairs[] = {
    {0, u"running"}, {1, u"paused"}};
constexpr keyword appearance_pairs[] = {
    {0, u"auto"}, {1, u"none"}, {2, u"default"}};
constexpr keyword border_collapse_pairs[] = {
    {0, u"separate"}, {1, u"collapse"}};
constexpr keyword border_style_pairs[] = {
    {0, u"none"}, {1, u"solid"}, {4, u"double"}, {2, u"dotted"}, {3, u"dashed"}, {5, u"groove"}, {6, u"ridge"},
    {12, u"hidden"}, {7, u"inset"}, {8, u"outset"}, {9, u"glow"}, {10, u"nwse-hatch"}, {11, u"nesw-hatch"}};
constexpr keyword box_sizing_pairs[] = {
    {0, u"content-box"}, {1, u"padding-box"}, {2, u"border-box"}};
constexpr keyword caption_side_pairs[] = {
    {0, u"top"}, {1, u"bottom"}};
constexpr keyword clear_pairs[] = {
    {0, u"none"}, {1, u"left"}, {2, u"right"}, {3, u"both"}, {1, u"before"}, {2, u"after"}, {1, u"inline-start"},
    {2, u"inline-end"}};
constexpr keyword clip_box_pairs[] = {
    {0, u"default"}, {1, u"content-box"}, {2, u"padding-box"}, {3, u"border-box"}, {4, u"margin-box"},
    {5, u"hit-margin-box"}};
constexpr keyword clip_pairs[] = {
    {0, u"border-box"}, {1, u"padding-box"}, {2, u"margin-box"}, {3, u"content-box"}, {4, u"hit-margin-box"},
    {5, u"text"}};
constexpr keyword column_fill_pairs[] = {
    {0, u"balance"}, {0, u"balance-all"}, {1, u"auto"}};
constexpr keyword column_span_pairs[] = {
    {0, u"none"}, {1, u"all"}};
constexpr keyword content_isolate_pairs[] = {
    {0, u"not-isolate"}, {1, u"isolate"}};
constexpr keyword direction_pairs[] = {
    {0, u"ltr"}, {1, u"rtl"}, {2, u"ttb"}};
constexpr keyword display_pairs[] = {
    {0, u"none"}, {3, u"block"}, {1, u"inline"}, {2, u"inline-block"}, {5, u"list-item"}, {4, u"contents"},
    {6, u"table"}, {7, u"inline-table"}, {9, u"table-row"}, {10, u"table-cell"}, {8, u"table-body"},
    {8, u"table-row-group"}};
constexpr keyword fill_rule_pairs[] = {
    {0, u"nonzero"}, {1, u"evenodd"}};
constexpr keyword flex_direction_pairs[] = {
    {0, u"row"}, {2, u"column"}, {1, u"row-reverse"}, {3, u"column-reverse"}};
constexpr keyword flex_wrap_pairs[] = {
    {0, u"nowrap"}, {1, u"wrap"}, {2, u"wrap-reverse"}};
constexpr keyword float_side_pairs[] = {
    {0, u"none"}, {1, u"left"}, {2, u"right"}, {3, u"inline-start"}, {4, u"inline-end"}};
constexpr keyword flow_pairs[] = {
    {0, u"default"}, {1, u"vertical"}, {2, u"horizontal"}, {3, u"horizontal-wrap"}, {3, u"horizontal-flow"},
    {3, u"h-flow"}, {4, u"vertical-wrap"}, {4, u"vertical-flow"}, {4, u"v-flow"}, {5, u"grid"}, {6, u"w3grid"},
    {13, u"columns"}, {7, u"table"}, {8, u"table-fixed"}, {11, u"table-row"}, {9, u"stack"}, {14, u"null"},
    {10, u"text"}, {16, u"svg"}, {17, u"svg-element"}, {19, u"waterfall"}};
constexpr keyword font_rendering_mode_pairs[] = {
    {0, u"sub-pixel"}, {1, u"snap-pixel"}, {0, u"enhanced"}, {0, u"scaleable"}, {1, u"classic"},
    {2, u"sub-pixel-scaled"}};
constexpr keyword font_style_pairs[] = {
    {0, u"normal"}, {1, u"italic"}, {2, u"oblique"}};
constexpr keyword font_variant_caps_pairs[] = {
    {0, u"normal"}, {1, u"small-caps"}, {2, u"all-small-caps"}, {3, u"petite-caps"}, {4, u"all-petite-caps"},
    {5, u"unicase"}, {6, u"titling-caps"}};
constexpr keyword font_variant_ligatures_pairs[] = {
    {0, u"normal"}, {255, u"none"}, {0, u"common-ligatures"}, {1, u"no-common-ligatures"},
    {0, u"discretionary-ligatures"}, {2, u"no-discretionary-ligatures"}, {0, u"historical-ligatures"},
    {4, u"no-historical-ligatures"}, {0, u"contextual"}, {8, u"no-contextual"}};
constexpr keyword font_variant_numeric_pairs[] = {
    {0, u"normal"}, {1, u"lining-nums"}, {2, u"oldstyle-nums"}, {4, u"proportional-nums"}, {8, u"tabular-nums"},
    {16, u"diagonal-fractions"}, {32, u"stacked-fractions"}, {64, u"ordinal"}, {128, u"slashed-zero"}};
constexpr keyword grid_auto_flow_pairs[] = {
    {0, u"row"}, {1, u"column"}, {16, u"dense"}};
constexpr keyword hyphens_pairs[] = {
    {0, u"manual"}, {0, u"auto"}, {1, u"none"}};
constexpr keyword image_attachment_pairs[] = {
    {0, u"scroll"}, {1, u"fixed"}, {2, u"local"}};
constexpr keyword image_rendering_mode_pairs[] = {
    {0, u"default"}, {0, u"crisp-edges"}, {1, u"optimize-speed"}, {1, u"pixelated"}, {2, u"optimize-quality"},
    {2, u"smooth"}, {2, u"auto"}};
constexpr keyword layer_pairs[] = {
    {0, u"auto"}, {1, u"force"}, {2, u"disable"}};
constexpr keyword line_break_pairs[] = {
    {0, u"auto"}, {1, u"anywhere"}, {2, u"loose"}, {3, u"normal"}, {4, u"strict"}};
constexpr keyword list_style_position_pairs[] = {
    {0, u"outside"}, {1, u"inside"}};
constexpr keyword list_style_type_pairs[] = {
    {0, u"none"}, {1, u"disc"}, {2, u"circle"}, {3, u"square"}, {4, u"decimal"}, {5, u"lower-roman"},
    {6, u"upper-roman"}, {7, u"lower-alpha"}, {8, u"upper-alpha"}, {9, u"index"}, {11, u"tree-line"},
    {7, u"lower-latin"}, {8, u"upper-latin"}, {12, u"decimal-leading-zero"}, {13, u"lower-greek"}};
constexpr keyword object_fit_pairs[] = {
    {0, u"fill"}, {1, u"contain"}, {2, u"cover"}, {3, u"none"}, {4, u"scale-down"}};
constexpr keyword overflow_wrap_pairs[] = {
    {0, u"normal"}, {1, u"break-word"}, {2, u"anywhere"}};
constexpr keyword overflow_pairs[] = {
    {0, u"none"}, {1, u"visible"}, {2, u"hidden"}, {3, u"scroll"}, {4, u"auto"}, {5, u"hidden-scroll"},
    {6, u"scroll-indicator"}, {2, u"clip"}};
constexpr keyword overscroll_behavior_pairs[] = {
    {0, u"auto"}, {2, u"none"}, {1, u"contain"}};
constexpr keyword pointer_events_pairs[] = {
    {0, u"auto"}, {1, u"none"}};
constexpr keyword popup_attachment_pairs[] = {
    {1, u"top-left"}, {2, u"top-center"}, {3, u"top-right"}, {4, u"right-top"}, {5, u"right-middle"},
    {6, u"right-bottom"}, {9, u"bottom-left"}, {8, u"bottom-center"}, {7, u"bottom-right"}, {12, u"left-top"},
    {11, u"left-middle"}, {10, u"left-bottom"}};
constexpr keyword popup_position_pairs[] = {
    {0, u"default"}, {7, u"top-left"}, {8, u"top-center"}, {9, u"top-right"}, {4, u"middle-left"},
    {5, u"middle-center"}, {6, u"middle-right"}, {1, u"bottom-left"}, {2, u"bottom-center"}, {3, u"bottom-right"},
    {20, u"at-start"}, {22, u"at-end"}, {24, u"at-head"}, {24, u"at-top"}, {18, u"at-tail"}, {18, u"at-bottom"}};
constexpr keyword position_pairs[] = {
    {0, u"static"}, {1, u"relative"}, {2, u"absolute"}, {3, u"fixed"}, {4, u"popup"}, {5, u"sticky"}};
constexpr keyword stroke_join_pairs[] = {
    {0, u"miter"}, {2, u"round"}, {1, u"bevel"}};
constexpr keyword stroke_linecap_pairs[] = {
    {0, u"butt"}, {2, u"round"}, {1, u"square"}};
constexpr keyword text_align_pairs[] = {
    {0, u"auto"}, {6, u"left"}, {7, u"right"}, {2, u"center"}, {5, u"justify"}, {1, u"start"}, {3, u"end"},
    {4, u"stretch"}, {0, u"normal"}, {1, u"flex-start"}, {3, u"flex-end"}, {5, u"space-between"}, {8, u"space-around"},
    {9, u"space-evenly"}, {1, u"self-start"}, {3, u"self-end"}};
constexpr keyword text_anchor_pairs[] = {
    {0, u"start"}, {1, u"middle"}, {2, u"end"}};
constexpr keyword text_decoration_style_pairs[] = {
    {0, u"solid"}, {1, u"double"}, {2, u"dotted"}, {3, u"dashed"}, {4, u"wavy"}};
constexpr keyword text_decoration_pairs[] = {
    {0, u"none"}, {1, u"underline"}, {2, u"overline"}, {4, u"line-through"}};
constexpr keyword text_overflow_pairs[] = {
    {0, u"clip"}, {1, u"ellipsis"}, {2, u"path-ellipsis"}};
constexpr keyword text_transform_pairs[] = {
    {0, u"none"}, {1, u"capitalize"}, {2, u"uppercase"}, {3, u"lowercase"}, {4, u"full-width"}};
constexpr keyword unicode_bidi_pairs[] = {
    {0, u"normal"}, {1, u"embed"}, {2, u"isolate"}, {3, u"bidi-override"}, {4, u"isolate-override"},
    {5, u"plaintext"}};
constexpr keyword vertical_align_pairs[] = {
    {0, u"auto"}, {1, u"top"}, {2, u"middle"}, {3, u"bottom"}, {4, u"sub"}, {5, u"super"}, {6, u"baseline"},
    {7, u"text-top"}, {8, u"text-bottom"}, {9, u"text-middle"}, {4, u"stretch"}, {5, u"justify"}, {1, u"start"},
    {2, u"center"}, {3, u"end"}, {4, u"normal"}, {1, u"flex-start"}, {3, u"flex-end"}, {5, u"space-between"},
    {10, u"space-around"}, {11, u"space-evenly"}, {1, u"self-start"}, {3, u"self-end"}};
constexpr keyword visibility_pairs[] = {
    {0, u"visible"}, {1, u"hidden"}, {2, u"collapse"}, {3, u"none"}};
constexpr keyword white_space_pairs[] = {
    {0, u"normal"}, {1, u"nowrap"}, {2, u"pre"}, {3, u"prewrap"}, {1, u"no-wrap"}, {3, u"pre-wrap"},
    {5, u"break-spaces"}, {4, u"pre-line"}};
constexpr keyword word_break_pairs[] = {
    {0, u"normal"}, {1, u"keep-all"}, {2, u"break-all"}, {3, u"break-word"}};

}  // namespace

constexpr tool::keyword_table blend_mode{u"blend-mode", blend_mode_pairs};
constexpr tool::keyword_table isolation{u"isolation", isolation_pairs};
constexpr tool::keyword_table animation_direction{u"animation-direction", animation_direction_pairs};
constexpr tool::keyword_table animation_fill_mode{u"animation-fill-mode", animation_fill_mode_pairs};
constexpr tool::keyword_table animation_play_state{u"animation-play-state", animation_play_state_pairs};
constexpr tool::keyword_table appearance{u"appearance", appearance_pairs};
constexpr tool::keyword_table border_collapse{u"border-collapse", border_collapse_pairs};
constexpr tool::keyword_table border_style{u"border-style", border_style_pairs};
constexpr tool::keyword_table box_sizing{u"box-sizing", box_sizing_pairs};
constexpr tool::keyword_table caption_side{u"caption-side", caption_side_pairs};
constexpr tool::keyword_table clear{u"clear", clear_pairs};
constexpr tool::keyword_table clip_box{u"clip-box", clip_box_pairs};
constexpr tool::keyword_table clip{u"clip", clip_pairs};
constexpr tool::keyword_table column_fill{u"column-fill", column_fill_pairs};
constexpr tool::keyword_table column_span{u"column-span", column_span_pairs};
constexpr tool::keyword_table content_isolate{u"content-isolate", content_isolate_pairs};
constexpr tool::keyword_table direction{u"direction", direction_pairs};
constexpr tool::keyword_table display{u"display", display_pairs};
constexpr tool::keyword_table fill_rule{u"fill-rule", fill_rule_pairs};
constexpr tool::keyword_table flex_direction{u"flex-direction", flex_direction_pairs};
constexpr tool::keyword_table flex_wrap{u"flex-wrap", flex_wrap_pairs};
constexpr tool::keyword_table float_side{u"float-side", float_side_pairs};
constexpr tool::keyword_table flow{u"flow", flow_pairs};
constexpr tool::keyword_table font_rendering_mode{u"font-rendering-mode", font_rendering_mode_pairs};
constexpr tool::keyword_table font_style{u"font-style", font_style_pairs};
constexpr tool::keyword_table font_variant_caps{u"font-variant-caps", font_variant_caps_pairs};
constexpr tool::keyword_table font_variant_ligatures{u"font-variant-ligatures", font_variant_ligatures_pairs};
constexpr tool::keyword_table font_variant_numeric{u"font-variant-numeric", font_variant_numeric_pairs};
constexpr tool::keyword_table grid_auto_flow{u"grid-auto-flow", grid_auto_flow_pairs};
constexpr tool::keyword_table hyphens{u"hyphens", hyphens_pairs};
constexpr tool::keyword_table image_attachment{u"image-attachment", image_attachment_pairs};
constexpr tool::keyword_table image_rendering_mode{u"image-rendering-mode", image_rendering_mode_pairs};
constexpr tool::keyword_table layer{u"layer", layer_pairs};
constexpr tool::keyword_table line_break{u"line-break", line_break_pairs};
constexpr tool::keyword_table list_style_position{u"list-style-position", list_style_position_pairs};
constexpr tool::keyword_table list_style_type{u"list-style-type", list_style_type_pairs};
constexpr tool::keyword_table object_fit{u"object-fit", object_fit_pairs};
constexpr tool::keyword_table overflow_wrap{u"overflow-wrap", overflow_wrap_pairs};
constexpr tool::keyword_table overflow{u"overflow", overflow_pairs};
constexpr tool::keyword_table overscroll_behavior{u"overscroll-behavior", overscroll_behavior_pairs};
constexpr tool::keyword_table pointer_events{u"pointer-events", pointer_events_pairs};
constexpr tool::keyword_table popup_attachment{u"popup-attachment", popup_attachment_pairs};
constexpr tool::keyword_table popup_position{u"popup-position", popup_position_pairs};
constexpr tool::keyword_table position{u"position", position_pairs};
constexpr tool::keyword_table stroke_join{u"stroke-join", stroke_join_pairs};
constexpr tool::keyword_table stroke_linecap{u"stroke-linecap", stroke_linecap_pairs};
constexpr tool::keyword_table text_align{u"text-align", text_align_pairs};
constexpr tool::keyword_table text_anchor{u"text-anchor", text_anchor_pairs};
constexpr tool::keyword_table text_decoration_style{u"text-decoration-style", text_decoration_style_pairs};
constexpr tool::keyword_table text_decoration{u"text-decoration", text_decoration_pairs};
constexpr tool::keyword_table text_overflow{u"text-overflow", text_overflow_pairs};
constexpr tool::keyword_table text_transform{u"text-transform", text_transform_pairs};
constexpr tool::keyword_table unicode_bidi{u"unicode-bidi", unicode_bidi_pairs};
constexpr tool::keyword_table vertical_align{u"vertical-align", vertical_align_pairs};
constexpr tool::keyword_table visibility{u"visibility", visibility_pairs};
constexpr tool::keyword_table white_space{u"white-space", white_space_pairs};
constexpr tool::keyword_table word_break{u"word-break", word_break_pairs};

}  // namespace html::css_keywords

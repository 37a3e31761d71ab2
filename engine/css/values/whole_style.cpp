/*
 * Puts an element's style, or one property of it, back to another state: that of a given style,
 * that of a style computed without the page's part, or the initial values. revert_property
 * computes the other style and copies from it, through reset_all for "all" and property by
 * property otherwise. set_initial takes its values from a table and the fonts from the view's root
 * style. Both hand single values to the property's own rule, as if they had been declared, and go
 * down into the longhands of a shorthand.
 */
#include "css/values/whole_style.h"

#include "css/values/property_rule.h"
#include "css/values/shorthands.h"
#include "layout/layout_flow.h"
#include "style/effects/transform.h"
#include "style/style_codes.h"
#include "style/style_computation.h"
#include "style/transition.h"
#include "style/view_facts.h"

namespace html {

// Copies the style one base part at a time, so whatever lies outside these parts and isn't named
// below keeps its value.
void reset_all(style& s, const style& now) {
    static_cast<char_style&>(s) = now;
    static_cast<para_style&>(s) = now;
    // These three have to be read before rect_style is copied over and put back after it; reading
    // them later would give the values of the other style.
    const tool::string behavior = s.behavior;
    const auto direction = s.direction;
    const bool is_typed_into = s.flow == flow_code::text;  // a field stays one
    static_cast<rect_style&>(s) = now;
    s.behavior = behavior;
    s.direction = direction;
    if (is_typed_into) s.flow = flow_code::text;
    // Transitions and the transform are copied by name, next to the three base parts.
    s.transition_effect = now.transition_effect;
    s.transitions = now.transitions;
    s.transform = now.transform;
}

void revert_property(style& s, element_context& context, int property) {
    // Computing the built-in style may apply rules that lead back here. A nested call on the same
    // thread then returns without doing anything, where it would otherwise start the same
    // computation again without end.
    static thread_local int depth = 0;
    if (depth || !context.view() || !context.document()) return;
    ++depth;
    const tool::handle<const style> built_in =
        compute_style(*context.view(), *context.document(), context.element(), false);
    // Lowered right after the computation, so that the rules applied further down run without the
    // guard.
    --depth;
    if (property == int(css_property_id::all)) return reset_all(s, *built_in);
    // A lambda can't name itself, so it is passed to itself as "again" to go down into the
    // longhands.
    auto revert = [&](int part, auto&& again) -> void {
        // Resetting comes first: where the built-in style has no value and there are no longhands,
        // the property is left reset and doesn't keep what the page said.
        reset_property(s, part);
        const tool::value v = built_in->get_property_value(part);
        // A property that can give its value as a whole is applied at once. Only one that can't,
        // such as a shorthand without a value of its own, is taken apart.
        if (v.is_defined()) {
            rule_of(part).apply(s, {context, v.style_items(), tool::value::space_list, nullptr});
            return;
        }
        for (css_property_id longhand : longhands_of(part)) again(int(longhand), again);
    };
    revert(property, revert);
}

void set_initial(style& s, element_context& context, int property) {
    using id = css_property_id;
    using tool::value;
    // Built on the first call and shared by all later ones. The values are written as a sheet
    // would have them, since they go through the same rules; a property that is missing here gets
    // nothing from the loop below.
    static const struct {
        id property;
        value initial;
    } inherited[] = {{id::color, color_v(gool::color(0, 0, 0)).to_value()},
                     {id::font_style, value::make_symbol("normal")},
                     {id::font_weight, value::make_symbol("normal")},
                     {id::font_rendering_mode, value::make_symbol("sub-pixel")},
                     {id::font_variant_caps, value::make_symbol("normal")},
                     {id::line_height, value::make_symbol("normal")},
                     {id::letter_spacing, 0},
                     {id::word_spacing, 0},
                     {id::white_space, value::make_symbol("normal")},
                     {id::word_break, value::make_symbol("normal")},
                     {id::word_wrap, value::make_symbol("normal")},
                     {id::direction, value::make_symbol("ltr")},
                     {id::cursor, value::make_null(value::automatic)},
                     {id::text_transform, value::make_null(value::none)},
                     {id::text_align, value::make_symbol("start")},
                     {id::text_indent, 0},
                     {id::visibility, value::make_symbol("visible")},
                     {id::quotes, value::make_null(value::automatic)},
                     {id::text_shadow, value::make_null(value::none)},
                     {id::hyphens, value::make_symbol("manual")},
                     {id::line_break, value::make_symbol("auto")},
                     {id::caption_side, value::make_symbol("top")},
                     {id::text_align_last, value::make_symbol("auto")},
                     {id::font_variant_numeric, value::make_symbol("normal")},
                     {id::font_variant_ligatures, value::make_symbol("normal")},
                     {id::font_feature_settings, value::make_symbol("normal")},
                     {id::tab_size, 8},
                     {id::text_fill_color, value::make_function(u"currentcolor")},
                     {id::text_stroke_color, value::make_function(u"currentcolor")},
                     {id::text_stroke_width, 0},
                     {id::text_decoration_line, value::make_null(value::none)},
                     {id::text_decoration_style, value::make_symbol("solid")},
                     {id::text_decoration_color, value::make_function(u"currentcolor")},
                     {id::text_decoration_thickness, value::make_null(value::automatic)},
                     {id::text_underline_offset, value::make_null(value::automatic)},
                     {id::content_isolate, value::make_symbol("not-isolate")},
                     {id::list_marker_color, value::make_function(u"currentcolor")},
                     {id::list_marker_style, value::make_symbol("solid")},
                     {id::image_rendering, value::make_symbol("default")},
                     {id::style_set, value::make_null(value::none)},
                     {id::list_style_image, value::make_null(value::none)},
                     {id::fill, color_v(gool::color(0, 0, 0)).to_value()},
                     {id::fill_opacity, 1},
                     {id::stroke, value::make_null(value::none)},
                     {id::stroke_width, 1},
                     {id::stroke_opacity, 1},
                     {id::fill_rule, value::make_symbol("nonzero")},
                     {id::clip_rule, value::make_symbol("nonzero")},
                     {id::stroke_linecap, value::make_symbol("butt")},
                     {id::stroke_linejoin, value::make_symbol("miter")},
                     {id::stroke_miterlimit, 4},
                     {id::stroke_dasharray, value::make_null(value::none)},
                     {id::stroke_dashoffset, 0},
                     {id::color_interpolation_filters, value::make_symbol("linearRGB")},
                     {id::text_anchor, value::make_symbol("start")},
                     {id::list_style_type, value::make_symbol("disc")},
                     {id::list_style_position, value::make_symbol("outside")}};
    const bool is_all = property == int(id::all);
    // "all" applies every row, a single property just its own. The rule gets a view of the one
    // value in the table, which stays valid because the table is static.
    for (const auto& one : inherited) {
        if (is_all || property == int(one.property))
            rule_of(int(one.property)).apply(s, {context, {&one.initial, 1}, value::space_list, nullptr});
    }
    // Font size and family have no fixed beginning in the table; they come from the root style of
    // the view. Without a view they stay as they are.
    if (view* v = context.view()) {
        if (is_all || property == int(id::font_size)) s.font_size = root_style(*v)->font_size;
        if (is_all || property == int(id::font_family)) s.font_family = root_style(*v)->font_family;
    }
    // A shorthand passes the request on to each of its longhands, which look for their own rows; a
    // property without longhands ends the descent.
    for (id part : longhands_of(property)) set_initial(s, context, int(part));
}

}  // namespace html

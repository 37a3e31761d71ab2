/*
 * Compares two styles and gathers, as bits of one number, everything that the change from one to
 * the other needs. A table gives the needs of each field by its name, and a macro joins the lists
 * of fields to that table. The comparison first finds out whether both styles see the same
 * variables, since equal lengths may then still come out differently, and goes through the fields
 * after that. Rules that depend on several fields at once, or on what has no entry in the table,
 * follow at the end of its constructor. Bits are added and not taken away, so the order of the
 * steps changes the work but not the answer.
 */
#include "style/change_needs.h"

#include "style/field_operations.h"

namespace html {

namespace {

using fields::equal;
using enum need;

// What a change of each field needs. A field that has no entry here doesn't compile.
struct needs_of {
    // Groups, whose fields have entries of their own or need all the same
    static constexpr need rare = nothing, rare_text = nothing, animation = nothing, interaction = nothing, svg = text,
                          grid = layout;
    // Text
    static constexpr need font_family = text | layout, font_size = text | layout, font_style = text | layout,
                          font_rendering_mode = text | layout, font_weight = text | layout, color = paint,
                          font_variant_ligatures = text | layout, font_variant_caps = text | layout,
                          line_height = text | layout, letter_spacing = text | layout, word_spacing = text | layout,
                          white_space = text | boxes, word_wrap = text | layout, word_break = text | layout,
                          cursor = nothing, direction = text | boxes, text_selection_color = paint,
                          text_selection_background_color = paint, text_selection_caret_color = paint,
                          text_transform = text | layout, text_decoration_line = text, text_decoration_style = text,
                          text_decoration_color = paint, text_decoration_thickness = text, text_shadow = text,
                          tab_size = text | layout, mapping = layout, image_rendering = paint, zoom = text | boxes,
                          scroll_manner_x = nothing, scroll_manner_y = nothing;
    // These join the bits as the fields above do: a new text_align_last asks for layout alone,
    // while new quotes have the boxes made anew. A field marked "nothing" isn't even compared,
    // because it can't add a bit.
    static constexpr need text_fill_color = paint, text_stroke_color = paint, text_stroke_width = text,
                          color_interpolation_filters = paint, caption_side = boxes | container,
                          text_align_last = layout, quotes = boxes, list_style_text = boxes, underline_offset = text,
                          tab_length = text | layout, indented_lines = layout, hyphens = text | layout,
                          line_break = text | layout, font_features = text | layout,
                          font_variant_numeric = text | layout;
    // Paragraphs and lists
    static constexpr need text_align = layout, text_indent = layout, list_style_image = boxes,
                          list_style_position = boxes, list_style_type = boxes, list_marker_color = paint,
                          list_marker_size = paint, list_marker_style = paint, style_set = nothing,
                          style_set_base = nothing, appearance = nothing, vertical_scrollbar = layout,
                          horizontal_scrollbar = layout, content_isolate = nothing;
    // Boxes
    static constexpr need background_color = paint, background_layers = paint, foreground_layers = paint,
                          foreground_color = paint, border_width = layout, border_color = paint, border_style = layout,
                          border_radius = paint, border_shape = paint, padding = layout, margin = layout,
                          box_sizing = layout, clip_box = paint, pointer_events = nothing, outline_color = paint,
                          outline_width = paint, outline_style = paint, outline_offset = paint, outline_shift_x = paint,
                          outline_shift_y = paint, width = layout, height = layout, min_width = layout,
                          min_height = layout, max_width = layout, max_height = layout, aspect_ratio = layout,
                          object_fit = paint, baseline_shift = boxes | container, display = container | stack,
                          visibility = boxes, float_ = boxes | container, clear = layout,
                          vertical_align = boxes | container, align_self = layout, content_vertical_align = layout,
                          horizontal_align = layout, content_horizontal_align = layout, flex = layout,
                          order = container, flex_wrap = boxes, flex_direction = boxes, align_items = layout,
                          justify_items = layout, flow_object = boxes, flow = boxes, overflow_x = boxes | stack,
                          overflow_y = boxes | stack, overscroll_behavior_x = nothing, overscroll_behavior_y = nothing,
                          behavior = boxes, text_overflow = layout, line_clamp = layout,
                          position = boxes | container | stack, border_spacing_x = boxes, border_spacing_y = boxes,
                          border_collapse = boxes, opacity = paint | stack, page_break_before = nothing,
                          page_break_after = nothing, page_break_inside = nothing, left = layout, top = layout,
                          right = layout, bottom = layout, z_index = paint | stack, content = boxes,
                          transform_origin_x = paint | place, transform_origin_y = paint | place, box_shadow = paint,
                          filter = paint | stack, backdrop_filter = paint | stack, layer = paint;
    // "transform" has no entry in this table. The constructor of comparison adds its needs by
    // hand, as it does for pseudo-element flags, variables and custom properties.
    static constexpr need mask_layers = paint | stack, clip_path_box = paint | stack, background_blend_mode = paint,
                          isolation = stack, flood_color = paint, flood_opacity = paint, object_position = paint,
                          clip_path = paint | stack, clip = paint, table_part = container, has_fixed_columns = boxes,
                          sticks = layout, holds_floats = layout, was_inline = container, fills_with_ink = nothing,
                          translate = nothing, rotate = nothing, scale = nothing, counter_reset = nothing,
                          counter_increment = nothing, justify_self = layout, column_count = boxes,
                          column_width = boxes, column_rule_width = paint, column_rule_style = paint,
                          column_rule_color = paint, column_span = container, column_fill = boxes,
                          unicode_bidi = text | boxes, animation_lists = nothing;
};

// The fallback for types without an overload of their own, such as colours and enumerations. It
// lets the comparison ask the same question of every field.
template <class T>
bool may_name_variables(const T&) {
    return false;
}
// What a calc() gives may be another length when the variables are others.
bool may_name_variables(const size_v& l) {
    // The length may itself be an expression, or have one as its lower or upper bound. The bounds
    // are asked for after has_bounds() has said that there are some.
    return l.expression() || (l.has_bounds() && (l.min_bound().expression() || l.max_bound().expression()));
}
// Chosen over the fallback for arrays, such as lengths kept for several sides: one element that is
// an expression is enough.
template <class T, size_t N>
bool may_name_variables(const std::array<T, N>& all) {
    return std::ranges::any_of(all, [](const T& one) { return may_name_variables(one); });
}

class comparison {
public:
    // Does the whole comparison, so that all() has just to hand out the result. Here a is the
    // fresh style and b the old one, which matters for the rule about inline elements.
    comparison(const style& a, const style& b);
    need all() const { return all_; }

private:
    // Declared without a general body. ADD_PART writes one for each part of a style, so a part
    // without such a line has no definition to link to.
    template <class Part>
    void add(const Part& a, const Part& b);

    template <class T>
    void add(const T& a, const T& b, need n) {
        // Skips the comparison if it could add nothing. With text | layout (24) gathered, a font
        // size that needs 24 is passed over, but white_space with text | boxes (40) is still
        // compared, as 24 | 40 is 56.
        if ((all_ | n) == all_) return;
        // Looking at a alone is enough for expressions: where a and b differ, the first test has
        // already added the needs, and where they are equal, both hold the same expression.
        if (!equal(a, b) || (!has_same_variables_ && may_name_variables(a))) all_ |= n;
    }
    // Each field of a group has needs of its own.
    template <class Group>
    void add_group(const shared_group<Group>& a, const shared_group<Group>& b) {
        // Styles often share one block for a group, and then its fields needn't be walked.
        // Different variables force the walk even so, because a calc() in the shared block may
        // give another length.
        if (!a.is_same_block(b) || (a.is_set() && !has_same_variables_)) add<Group>(*a, *b);
    }

    // Initialised before the body of the constructor runs, since each add() of a field with needs
    // not yet gathered may read it.
    const bool has_same_variables_;
    need all_ = nothing;
};

// The a and b are the parameters of the function that ADD_PART opens. The type comes with the
// lists of fields and isn't used here.
#define ADD_FIELD(type, name) add(a.name, b.name, needs_of::name);
#define ADD_PART(part, FIELDS)                                 \
    template <>                                                \
    void comparison::add<part>(const part& a, const part& b) { \
        FIELDS(ADD_FIELD)                                      \
    }

// These specialisations have to stand before the constructor below, which calls them: the language
// wants them declared before their first use.
ADD_PART(rare_box_style, RARE_BOX_FIELDS)
ADD_PART(rare_text_style, RARE_TEXT_FIELDS)
ADD_PART(char_style, CHAR_STYLE_FIELDS)
ADD_PART(para_style, PARA_STYLE_FIELDS)
ADD_PART(rect_style, RECT_STYLE_FIELDS)

bool have_same_variables(const shared_values& a, const shared_values& b) {
    // No list and an empty list count as the same. The last two tests may follow the pointer that
    // isn't checked, because two nulls have already been found equal by the first.
    return a == b || (a && b && a->list == b->list) || (!a && b->list.is_empty()) || (!b && a->list.is_empty());
}

comparison::comparison(const style& a, const style& b)
    : has_same_variables_(have_same_variables(a.variables, b.variables)) {
    // The same style is passed three times, each time seen as another of its parts, and the fields
    // of that part are compared.
    add<char_style>(a, b);
    add<para_style>(a, b);
    add<rect_style>(a, b);
    add_group(a.rare, b.rare);
    add_group(a.rare_text, b.rare_text);
    add(a.transform, b.transform, paint | place | stack);
    // A pseudo-element has a box within that of the element, so gaining or losing one has the
    // inner boxes made anew.
    if (a.pseudo_element_flags != b.pseudo_element_flags) all_ |= boxes;
    // Scripts and behaviors may paint by them, and marks in its text have colours of them.
    if (!has_same_variables_) all_ |= paint | text;
    if (!(a.custom_properties == b.custom_properties)) all_ |= paint;
    // In a line of text, what stretches stands in the middle.
    if (!a.flex_extras_y() != !b.flex_extras_y()) all_ |= container;
    // Text is moved with its inline element.
    const bool is_in_line = a.display == display::inline_ && a.position == position::relative;
    // The table gives top and bottom layout alone. If top goes from 0 to 2 pixels in such an
    // element, layout (16) becomes 56 with text and boxes. Looking at the fresh style suffices, as
    // a changed display or position brings needs from the table.
    if (is_in_line && !(equal(a.top, b.top) && equal(a.bottom, b.bottom))) all_ |= text | boxes;
    // An inline block whose left margin goes from 0 to auto gets layout (16) from the table and
    // container (64) here, 80 together, since its neighbours may now be grouped into other lines.
    if (stands_as_block(a) != stands_as_block(b)) all_ |= container;
    // "visibility" hides what is painted, or takes the box away.
    if (a.is_hidden_or_collapsed() != b.is_hidden_or_collapsed()) all_ |= boxes | container | stack;
}

}  // namespace

// Used on both styles by the comparison, which cares about a changed answer and not about the
// answer itself.
bool stands_as_block(const style& s) {
    if (s.display != display::inline_block) return false;
    auto is_flexible = [](const size_v& length) { return length.is_flex() || length.is_auto(); };
    // A width or height counts when it is flexible, but not when it is auto. A margin counts for
    // either, on any side.
    return s.width.is_flex() || s.height.is_flex() ||
           std::any_of(std::begin(s.margin), std::end(s.margin), is_flexible);
}

// One and the same object needs no walk through its fields. Otherwise the result may hold several
// bits: a new colour and new padding give paint | layout, which is 17.
need needs_of_change(const style& fresh, const style& old) {
    return &fresh == &old ? nothing : comparison(fresh, old).all();
}

}  // namespace html

// A style that the cascade has filled is completed from its parent's.
//
// Text and paragraph properties come down by themselves; box properties only where the style says "inherit".
#include "style/computed_style.h"
#include "style/effects/shadow.h"
#include "style/field_operations.h"
#include "style/length_resolution.h"
#include "style/style_codes.h"

namespace html {

namespace {

// Whether a field holds the mark that the "inherit" keyword leaves.
template <const tool::keyword_table& Table>
bool is_marked(enum_v<Table> f) {
    return f.is_inherit();
}
bool is_marked(int_v f) { return int(f) == inherit_code; }
bool is_marked(opacity_v f) { return f.is_inherit(); }
bool is_marked(float_v f) { return f.raw() == -gool::unset_float; }
bool is_marked(color_v f) { return f.is_inherit(); }
bool is_marked(const size_v& f) { return f.is_inherit(); }
bool is_marked(const tool::value& f) { return f.is_inherit(); }
bool is_marked(const tool::string& f) { return f == "inherit"; }
bool is_marked(const tool::ustring& f) { return f == u"inherit"; }
bool is_marked(const tool::handle<const shadow_def>& f) { return f && f->is_inherit(); }
bool is_marked(const tool::handle<gool::cursor>& f) { return f == gool::cursor::inherited(); }
template <class T>
bool is_marked(const T&) {
    return false;
}

// Whether the field took the parent's value.
template <class T>
bool take_marked(T& field, const T& parents, const size_v&) {
    if (!is_marked(field)) return false;
    field = parents;
    return true;
}
// What the parent counts by its own letters stays that long.
bool take_marked(size_v& field, const size_v& parents, const size_v& parents_font) {
    if (!is_marked(field)) return false;
    const double letters = parents.unit() == length_unit::em ? 1 : parents.unit() == length_unit::ex ? 0.5 : 0;
    field = letters ? size_v::of(parents.number() * letters * parents_font.number(), parents_font.unit()) : parents;
    return true;
}
template <class T, size_t N>
bool take_marked(std::array<T, N>& field, const std::array<T, N>& parents, const size_v& parents_font) {
    bool taken = false;
    for (size_t i = 0; i < N; ++i) taken |= take_marked(field[i], parents[i], parents_font);
    return taken;
}
#define IS_ANY_MARKED(type, name) any |= is_marked(group->name);
#define TAKE_FROM_GROUP(type, name) take_marked(own.name, parents->name, parents_font);
// Most elements have no such group, and most groups inherit nothing.
#define TAKE_MARKED_IN(group_type, FIELDS)                                                       \
    bool take_marked(shared_group<group_type>& group, const shared_group<group_type>& parents,   \
                     const size_v& parents_font) {                                               \
        if (!group.is_set()) return false;                                                       \
        bool any = false;                                                                        \
        FIELDS(IS_ANY_MARKED)                                                                    \
        if (!any) return false;                                                                  \
        group_type& own = group.edit();                                                          \
        FIELDS(TAKE_FROM_GROUP)                                                                  \
        return true;                                                                             \
    }
TAKE_MARKED_IN(interaction_style, INTERACTION_STYLE_FIELDS)
TAKE_MARKED_IN(rare_box_style, RARE_BOX_FIELDS)

template <class T>
void take(T& field, const T& parents) {
    if (!fields::is_set(field) || is_marked(field)) field = parents;
}
void take(shared_group<svg_paint_style>& group, const shared_group<svg_paint_style>& parents) {
    if (group.is_same_block(parents)) return;
    if (!group.is_set()) {
        group = parents;
        return;
    }
    svg_paint_style& own = group.edit();
    // A paint is a colour, an address or a gradient: who has one of them takes none of the others.
    svg_paint_style above = *parents;
    auto has_own = [](const color_v& color, const tool::string& url, const auto& gradient) {
        return !color.is_inherit() && (color.is_defined() || !url.is_empty() || gradient);
    };
    if (has_own(own.fill, own.fill_url, own.fill_gradient))
        above.fill = {}, above.fill_url = {}, above.fill_gradient = nullptr;
    if (has_own(own.stroke, own.stroke_url, own.stroke_gradient))
        above.stroke = {}, above.stroke_url = {}, above.stroke_gradient = nullptr;
    // Stops have their own.
    above.stop_color = {}, above.stop_opacity = {};
#define TAKE_PAINT(type, name) take(own.name, above.name);
    SVG_PAINT_FIELDS(TAKE_PAINT)
}
void take(shared_group<rare_text_style>& group, const shared_group<rare_text_style>& parents) {
    if (group.is_same_block(parents)) return;
    if (!group.is_set()) {
        group = parents;
        return;
    }
    rare_text_style& own = group.edit();
#define TAKE_RARE(type, name) take(own.name, parents->name);
    RARE_TEXT_FIELDS(TAKE_RARE)
}
// Ten groups of three bits; 0 isn't set, 1 inherits.
void take(count_v& mapping, const count_v& parents) {
    unsigned bits = unsigned(int(mapping));
    for (int shift = 0; shift < 30; shift += 3) {
        if ((bits >> shift & 7) <= 1) bits = (bits & ~(7u << shift)) | (unsigned(int(parents)) & 7u << shift);
    }
    mapping = int(bits);
}

// Relative to the font, so that it comes down as a length.
void resolve_against_font(size_v& length, view& v, const element& e, const size_v& font_size) {
    bool relative = length.unit() == length_unit::em || length.unit() == length_unit::ex || length.is_percent();
    if (relative) length = resolve_font_size(length, v, e, font_size);
}

// Lines at the text of an element go through all that is written in it, in its own colour, but not through boxes that
// stand in the text or beside it. The cascade has begun with the parent's fields: what differs is the element's own.
void inherit_decoration(style& s, const style& parent) {
    const int around = parent.text_decoration_line.or_default();
    if (!around || !s.text_decoration_line.or_default()) return;
    const bool is_apart = s.is_inline_block() || s.get_float() || s.position.or_default() >= position::absolute;
    const bool is_own = s.text_decoration_line.code() != parent.text_decoration_line.code() ||
                        !(s.text_decoration_color == parent.text_decoration_color);
    if (is_own) {
        if (s.text_decoration_color == parent.text_decoration_color) s.text_decoration_color = color_v::current();
        if (!is_apart) s.text_decoration_line = s.text_decoration_line | around;
    } else if (is_apart) {
        s.text_decoration_line = text_decoration::none;
    } else if (!s.text_decoration_color.is_defined() || s.text_decoration_color.is_current()) {
        s.text_decoration_color = parent.color;
    }
}

}  // namespace

bool style::inherit_from(view& v, const element& e, const style& parent) {
    hash_ = 0;
    font_size = font_size.is_defined() ? resolve_font_size(font_size, v, e, parent.font_size, this) : parent.font_size;
    // A share of the font's size comes down as a share.
    if (!line_height.is_percent()) resolve_against_font(line_height, v, e, font_size);
    resolve_against_font(letter_spacing, v, e, font_size);
    resolve_against_font(word_spacing, v, e, font_size);
    if (!text_indent.is_percent()) resolve_against_font(text_indent, v, e, font_size);
    if (color.is_current()) color = parent.color;
    inherit_decoration(*this, parent);
#define TAKE(type, name) take(name, parent.name);
    CHAR_STYLE_FIELDS(TAKE)

    take(text_align, parent.text_align);
    take(list_style_image, parent.list_style_image);
    take(list_style_position, parent.list_style_position);
    take(list_style_type, parent.list_style_type);
    take(list_marker_style, parent.list_marker_style);
    take(list_marker_color, parent.list_marker_color);
    take(list_marker_size, parent.list_marker_size);
    take(content_isolate, parent.content_isolate);
    take(style_set, parent.style_set);
    take(style_set_base, parent.style_set_base);
    take(vertical_scrollbar, parent.vertical_scrollbar);
    take(horizontal_scrollbar, parent.horizontal_scrollbar);
    take(text_indent, parent.text_indent);
    take_marked(appearance, parent.appearance, parent.font_size);

    bool took_box = false;
    const bool leaves_text = position.or_default() >= position::absolute || get_float();
    if (display == display::inline_ && parent.display == display::inline_ && !leaves_text) {
        took_box = true;
        take(background_color, parent.background_color);
        if (!vertical_align.is_set())
            vertical_align = parent.vertical_align.or_default() ? parent.vertical_align : vertical_align::baseline;
    }
    // In a table, all parts have the same borders.
    if (display >= display::table && !border_collapse.is_set() && parent.border_collapse.is_set()) {
        border_collapse = parent.border_collapse;
        took_box = true;
    }
    const bool shares_background = is_marked(background_color);
#define TAKE_MARKED(type, name) took_box |= take_marked(name, parent.name, parent.font_size);
    RECT_STYLE_FIELDS(TAKE_MARKED)
    // Whoever inherits the word has the colour of its own text.
    if (shares_background && parent.rare->fills_with_ink.is_set()) background_color = color_v::current();
    if (background_color.is_current()) rare.edit().fills_with_ink = 1;
    for (color_v* area : {&background_color, &foreground_color}) {
        if (area->is_current()) *area = color;
    }
    return took_box;
}

}  // namespace html

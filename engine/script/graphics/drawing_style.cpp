// What a drawing context fills and strokes with: colours and brushes, and the look of lines.
#include "css/css_parser.h"
#include "css/keyword_tables.h"
#include "css/values/value_evaluation.h"
#include "script/context_parts.h"
#include "script/graphics/brush_class.h"
#include "script/graphics/color_class.h"
#include "script/graphics/graphics_members.h"
#include "script/style_conversion.h"

namespace qjs {

namespace {

using gool::argb, gool::brush;
using html::color_v;

// ---- Paints

// Colours that depend on the element, as currentColor and what functions make of it.
color_v evaluated_color(call& c, const drawing_context& on, JSValueConst text) {
    // The handle keeps the element alive while the value is evaluated against it.
    const tool::handle<html::element> e = on.element();
    const tool::value read = html::parse_css_value(c.context.document(), {}, to_wstring(c.context, text));
    color_v color;
    // With no element there is nothing to resolve against, so the colour goes back as it was made,
    // without a value.
    if (!e) return color;
    html::element_context in(*e);
    const tool::value found = html::evaluate_value(read, in);
    // currentColor is replaced here by the colour that the element uses, so callers needn't know
    // about it.
    if (color.from_value(found) && color.is_current()) color = e->used_style().color;
    return color;
}

// Texts first go to the drawn.color lookup of the context's parts, other values to to_color. Only
// a text that comes back undefined, current or inherit takes the longer way through
// evaluated_color: "red" is done after the lookup, "currentColor" is not.
color_v color_of(call& c, const drawing_context& on, JSValueConst v) {
    const color_v color = JS_IsString(v)
                              ? context::of(c.context).parts().drawn.color(held_text(c.context, v).characters())
                              : to_color(c.context, v);
    const bool is_plain = color.is_defined() && !color.is_current() && !color.is_inherit();
    return is_plain || !JS_IsString(v) ? color : evaluated_color(c, on, v);
}

// Undefined and texts that name no colour change nothing, as on the web. Other values that are none take the paint
// away.
bool is_no_color(JSValueConst v, const color_v& read) {
    return JS_IsUndefined(v) || (JS_IsString(v) && !read.is_defined());
}

// Transparent ones paint nothing; nor does what is no colour.
argb paint_of(const color_v& color) { return color.is_transparent() ? argb::none : color.to_color().to_argb(); }

// Null for none, a Color for one colour, else a Brush.
JSValue shown_paint(call& c, argb color, const tool::handle<brush>& b) {
    // The colour is asked first: a brush is shown only while the surface reports argb::none as its
    // colour.
    if (color != argb::none) return wrap(c.context, color_v(gool::color(color)));
    return b ? wrap(c.context, b) : JS_UNDEFINED;
}

JSValue fill_style(call& c, drawing_context& on) {
    const gool::graphics* g = on.surface();
    return g ? shown_paint(c, g->fill_color(), g->fill_brush()) : JS_UNDEFINED;
}
void set_fill_style(call& c, drawing_context& on, JSValueConst v) {
    const tool::handle<gool::graphics> g = on.surface();  // getters may have the page painted
    if (!g) return;
    // Brushes are told apart before colours are tried. A Brush is neither undefined nor a text, so
    // is_no_color wouldn't stop it, and one that is read as no colour would clear the paint.
    if (brush* b = find_native<brush>(native_in(v))) return g->set_fill_brush(b);
    const color_v color = color_of(c, on, v);
    // "nonsense" keeps the old paint, while null passes this test and sets argb::none.
    if (!is_no_color(v, color)) g->set_fill_color(paint_of(color));
}

JSValue stroke_style(call& c, drawing_context& on) {
    const gool::graphics* g = on.surface();
    return g ? shown_paint(c, g->stroke_color(), g->stroke_brush()) : JS_UNDEFINED;
}
// Also {width, color}.
void set_stroke_style(call& c, drawing_context& on, JSValueConst v) {
    // Held for the whole call, for the reads of width and color below can run getters of the
    // script.
    const tool::handle<gool::graphics> g = on.surface();
    if (!g) return;
    if (brush* b = find_native<brush>(native_in(v))) return g->set_stroke_brush(b);
    const color_v color = color_of(c, on, v);
    if (is_no_color(v, color)) return;
    // An object that is itself a colour ends here, as do texts and null, which takes the stroke
    // away. What goes on is an object that names no colour, and it is read as {width, color}.
    if (!JS_IsObject(v) || color.is_defined()) return g->set_stroke_color(paint_of(color));
    g->set_stroke_width(float(to_double(c.context, c.context.get(v, name::width).get())));
    // {width: 3} alone changes the width and keeps the paint. With {width: 3, color: "red"} the
    // width is set first, then the colour goes through color_of like a direct one.
    const hvalue own = c.context.get(v, name::color);
    if (own.is_defined()) g->set_stroke_color(paint_of(color_of(c, on, own.get())));
}

// ---- Lines

float line_width(drawing_context& on) { return on.surface() ? on.surface()->stroke_width() : 0; }
void set_line_width(drawing_context& on, float width) {
    if (gool::graphics* g = on.surface()) g->set_stroke_width(width);
}

using cap = keyword_in<html::css_keywords::stroke_linecap>;
using join = keyword_in<html::css_keywords::stroke_join>;

// Words that mean nothing here are those of the plainest line.
int code_of(int code) { return code == no_int ? 0 : code; }

// The word comes from on.now, where the setter has put a code that is already cleared of no_int,
// so it is one that the table can name.
cap line_cap(drawing_context& on) { return on.surface() ? cap{on.now.line_cap} : cap(); }
void set_line_cap(drawing_context& on, cap word) {
    gool::graphics* g = on.surface();
    // The code of the CSS keyword is cast to gool::line_cap as it is, so the keyword table and the
    // enum must count alike. An unknown word is stored as 0 and drawn so.
    if (g) g->set_line_cap(gool::line_cap(on.now.line_cap = code_of(word.code)));
}
join line_join(drawing_context& on) { return on.surface() ? join{on.now.line_join} : join(); }
void set_line_join(drawing_context& on, join word) {
    // The surface takes join and limit together, so each change of the join sets the limit to 4
    // again, whatever the word.
    constexpr float miter_limit = 4;
    gool::graphics* g = on.surface();
    if (g) g->set_line_join(gool::line_join(on.now.line_join = code_of(word.code)), miter_limit);
}

// The answer tells whether there was a surface to change, not whether the line is now dashed.
bool set_line_dash(drawing_context& on, std::optional<tool::array<float>> lengths, std::optional<float> offset) {
    gool::graphics* g = on.surface();
    if (!g) return false;
    // setLineDash([4, 2], NaN) dashes from offset 0. An empty or missing list goes back to a solid
    // line and its offset is ignored.
    if (lengths && !lengths->is_empty())
        g->set_dash_pattern(*lengths, offset && std::isfinite(*offset) ? *offset : 0);
    else
        g->set_dash_style(gool::dash_style::solid);
    return true;
}

// Each stroke name shares its functions with a line name, so lineWidth and strokeWidth are one
// value: what is set through either is read through both.
constinit const auto members_of_style = members<of_context>(
    accessor<fill_style, set_fill_style>("fillStyle", listed),
    accessor<stroke_style, set_stroke_style>("strokeStyle", listed),
    accessor<line_width, set_line_width>("lineWidth", listed),
    accessor<line_width, set_line_width>("strokeWidth", listed), accessor<line_cap, set_line_cap>("lineCap", listed),
    accessor<line_cap, set_line_cap>("strokeCap", listed), accessor<line_join, set_line_join>("lineJoin", listed),
    accessor<line_join, set_line_join>("strokeJoin", listed), method<set_line_dash>("setLineDash", 2),
    method<set_line_dash>("setStrokeDash", 2));

}  // namespace

const member_rows drawing_style_members = members_of_style;

}  // namespace qjs

/*
 * Gives scripts a block of text backed by a text_layout, and an object with the numbers that
 * measuring a text yields. The layout works in whole device pixels, so values are divided by
 * pixels_per_dip on their way to scripts and multiplied by it on their way in. Text passes
 * need_short_text before it reaches a layout, both at construction and when it is replaced. The
 * member tables tie the functions to their script names, and declare_text_classes registers both
 * classes.
 */
#include "script/graphics/text_class.h"

#include "foundation/patience.h"
#include "layout/text/text_layout.h"
#include "script/dom/wrapper_cache.h"
#include "view/view.h"

#include <cmath>

namespace qjs {

namespace {

using gool::text_layout;

// Layout counts device pixels, scripts those of the page.
float pixels_per_dip(const xcontext& c) {
    // One unit of the page is 1/96 inch, so a view with 144 pixels per inch gives 1.5. Without a
    // view both units count as the same.
    const html::view* v = c.view();
    return v ? float(v->pixels_per_inch().height) / 96 : 1;
}

tool::handle<text_layout> make_text(call& c, JSValueConst text, JSValueConst class_or_element) {
    constexpr char wrong_parameters[] = "wrong text initialization parameters";
    if (c.count < 1 || c.count > 2 || !JS_IsString(text)) throw om::type_error(wrong_parameters);
    html::element* parent = c.context.document();
    tool::ustring class_name;
    // A string is a class name, and the document stays the parent; an element becomes the parent
    // itself, with no class name. A second argument that is neither throws, even an explicit
    // undefined, since the test is on the count of arguments.
    if (JS_IsString(class_or_element)) {
        class_name = to_wstring(c.context, class_or_element);
    } else if (c.count == 2) {
        const native_link link = native_in(class_or_element);
        if (!native<html::element>::held_as(link.type)) throw om::type_error(wrong_parameters);
        parent = &unwrap<html::element>(class_or_element);
    }
    const tool::ustring characters = to_wstring(c.context, text);
    // Checked before the layout is built, so a text that is too long costs no layout work.
    need_short_text(characters);
    return new text_layout(characters, parent, class_name);
}

// ---- What it says, and how it looks

int line_count(text_layout& t) { return t.get_lines().size(); }
tool::ustring characters(text_layout& t) { return t.get_text(); }
void set_characters(text_layout& t, tool::ustring text) {
    need_short_text(text);
    t.set_text(text);
}
tool::ustring font(text_layout& t) { return t.get_font(); }
void set_font(text_layout& t, tool::ustring font) { t.set_font(font); }
tool::ustring style(text_layout& t) { return t.get_style(); }
void set_style(text_layout& t, tool::ustring declarations) { t.set_style(declarations); }
tool::ustring class_name(text_layout& t) { return t.get_class(); }
void set_class_name(text_layout& t, tool::ustring name) { t.set_class(name); }

// ---- Where it lies, from the corner of its content

gool::rectf in_dips(const xcontext& c, const gool::rect& r) {
    // At 144 pixels per inch the scale is 2/3, and an edge at 30 pixels is told as 20.
    const float scale = 1 / pixels_per_dip(c);
    return {float(r.left) * scale, float(r.top) * scale, float(r.right) * scale, float(r.bottom) * scale};
}
gool::rectf border_box(const xcontext& c, text_layout& t) { return in_dips(c, t.get_border_box()); }
gool::rectf padding_box(const xcontext& c, text_layout& t) { return in_dips(c, t.get_padding_box()); }
// The content's corner is the origin, so this box starts at zero.
gool::rectf content_box(const xcontext& c, text_layout& t) { return in_dips(c, gool::rect::at({}, t.get_size())); }

// An empty list gives scripts an empty array, which line_metrics uses for a line that doesn't
// exist.
hvalue numbers_in_dips(call& c, std::initializer_list<int> pixels) {
    std::vector<float> numbers;
    for (int n : pixels) numbers.push_back(float(n) / pixels_per_dip(c.context));
    return hvalue(to_script(c, numbers));
}

// With a number they set the size, else they tell it.
hvalue width(call& c, text_layout& t, JSValueConst given) {
    // What isn't a finite number counts as a question, so width() returns the least, the greatest
    // and the present width. At 144 pixels per inch width(200) sets 300 pixels and returns the
    // object itself, so that calls can be chained.
    const float wanted = to_float_or_inf(c.context, given);
    if (!std::isfinite(wanted)) return numbers_in_dips(c, {t.min_width(), t.max_width(), t.get_size().width});
    t.set_width(gool::whole_pixels(wanted * pixels_per_dip(c.context)));
    return hvalue::hold(c.self);
}
hvalue height(call& c, text_layout& t, JSValueConst given) {
    const float wanted = to_float_or_inf(c.context, given);
    // Unlike width, this tells two numbers, the least height and the present one.
    if (!std::isfinite(wanted)) return numbers_in_dips(c, {t.min_height(), t.get_size().height});
    t.set_height(gool::whole_pixels(wanted * pixels_per_dip(c.context)));
    return hvalue::hold(c.self);
}

hvalue line_metrics(call& c, text_layout& t, int n) {
    const tool::array<text_layout::line> lines = t.get_lines();
    // Lines count from 0, so with 3 lines the last valid n is 2. Others give an empty array and no
    // exception.
    if (n < 0 || n >= lines.size()) return numbers_in_dips(c, {});
    return numbers_in_dips(c, {lines[n].top, lines[n].height, lines[n].ascent});
}
tool::ustring line_characters(text_layout& t, int n) {
    // The lines are fetched anew on each call, because a change of text, style or width may break
    // them elsewhere.
    const tool::array<text_layout::line> lines = t.get_lines();
    return n >= 0 && n < lines.size() ? t.get_characters(lines[n]) : tool::ustring();
}

constinit const auto text_members = members(
    tag("Graphics.Text"), getter<line_count>("lines"), accessor<characters, set_characters>("chars"),
    accessor<font, set_font>("font"), accessor<style, set_style>("style"),
    accessor<class_name, set_class_name>("class"), getter<border_box>("borderBox"), getter<padding_box>("paddingBox"),
    getter<content_box>("contentBox"), method<width>("width", 1), method<height>("height", 1),
    method<line_metrics>("lineMetrics", 1), method<line_characters>("lineChars", 1));

// The class has another name than the one scripts use, so it isn't published from here:
// declare_text_classes puts it on Graphics as Text.
constinit const script_class text_class{.name = "GraphicsText",
                                        .engine_name = "Graphics.Text",
                                        .published_on = nullptr,
                                        .holds = holds<text_layout>,
                                        .constructor = made_by<make_text>,
                                        .members = text_members};

// ---- Metrics

float measured_width(const text_metrics& m) { return m.width; }
float left(const text_metrics& m) { return m.box.left; }
float right(const text_metrics& m) { return m.box.right; }
// The box is measured from the drawing point with y growing downwards, so a top of -12 is told as
// an ascent of 12.
float ascent(const text_metrics& m) { return std::abs(m.box.top); }
float descent(const text_metrics& m) { return std::abs(m.box.bottom); }
float font_ascent(const text_metrics& m) { return m.font_ascent; }
float font_descent(const text_metrics& m) { return m.font_descent; }
// Shared by the hanging, alphabetic and ideographic baselines.
int baseline(const text_metrics&) { return 0; }

constinit const auto metrics_members =
    members(tag("Graphics.TextMetrics"), getter<measured_width>("width"), getter<left>("actualBoundingBoxLeft"),
            getter<right>("actualBoundingBoxRight"), getter<ascent>("actualBoundingBoxAscent"),
            getter<descent>("actualBoundingBoxDescent"), getter<font_ascent>("fontBoundingBoxAscent"),
            getter<font_descent>("fontBoundingBoxDescent"), getter<ascent>("emHeightAscent"),
            getter<descent>("emHeightDescent"), getter<baseline>("hangingBaseline"),
            getter<baseline>("alphabeticBaseline"), getter<baseline>("ideographicBaseline"));

constinit const script_class metrics_class{.name = "TextMetrics",
                                           .engine_name = "Graphics.TextMetrics",
                                           .published_on = "Graphics",
                                           .holds = holds<text_metrics>,
                                           .constructor = unbound,
                                           .members = metrics_members};

}  // namespace

void need_short_text(tool::wchars text) {
    constexpr size_t longest = 200'000;  // about a second, where each letter needs another font than the one before it
    // Both conditions must hold: 200,000 units still pass, and where patience has no end, so does
    // a text of any length.
    if (text.length() > longest && tool::patience::has_end()) throw om::range_error("the text is too long");
}

void declare_text_classes(JSContext* c) {
    // Both classes are declared before text_class is published.
    declare(c, metrics_class);
    declare(c, text_class);
    publish(c, text_class, "Graphics", "Text");
}

}  // namespace qjs

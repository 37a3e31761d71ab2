/*
 * Makes colours out of script values, and arrays, numbers or geometry objects out of boxes. A box
 * is first scaled to 96 pixels per inch, then written in the form that the script names.
 */
#include "script/style_conversion.h"

#include "css/css_parser.h"
#include "script/binding/result_types.h"
#include "script/value_conversion.h"
#include "view/view.h"

namespace qjs {

html::color_v to_color(JSContext* c, JSValueConst v) {
    if (JS_IsString(v)) return html::parse_color_text(to_wstring(c, v));
    html::color_v color;
    // A Color is unpacked directly; other objects go through from_value, and a number, null or
    // undefined leaves the colour as constructed.
    if (const native_link link = native_in(v); link.stored && native<html::color_v>::held_as(link.type))
        return unpack<html::color_v>(link);
    if (JS_IsObject(v)) color.from_value(js_to_value(c, v));
    return color;
}

namespace {

gool::rectf in_page_pixels(const xcontext& c, const gool::rect& r, bool is_done) {
    const html::view* v = c.view();
    // At 192 pixels per inch both factors are 0.5, and a left of 100 becomes 50. Without a view,
    // or for a box already in page pixels, 96 / 96 leaves the numbers as they are.
    const gool::size ppi = v && !is_done ? v->pixels_per_inch() : gool::size{96, 96};
    const float x = 96.0f / float(ppi.width), y = 96.0f / float(ppi.height);
    return {float(r.left) * x, float(r.top) * y, float(r.right) * x, float(r.bottom) * y};
}

}  // namespace

JSValue rect_to_js(const xcontext& c, const gool::rect& device, tool::wchars form, bool is_in_page_pixels) {
    const gool::rectf r = in_page_pixels(c, device, is_in_page_pixels);
    // Sizes are never negative, even where the edges are swapped; the edges themselves keep their
    // order.
    const float width = std::abs(r.width()), height = std::abs(r.height());
    call to{c, JS_UNDEFINED, 0, nullptr};
    auto list = [&](std::initializer_list<float> numbers) { return to_script(to, std::vector<float>(numbers)); };

    if (form == u"xywh" || form == u"ltwh" || form == u"rectw") return list({r.left, r.top, width, height});
    if (form == u"position") return list({r.left, r.top});
    if (form == u"dimension") return list({width, height});
    if (form == u"left") return make_number(r.left);
    if (form == u"top") return make_number(r.top);
    if (form == u"right") return make_number(r.right);
    if (form == u"bottom") return make_number(r.bottom);
    if (form == u"width") return make_number(width);
    if (form == u"height") return make_number(height);
    if (form == u"Rect") return to_script(to, r);
    if (form == u"Point") return to_script(to, r.origin());
    if (form == u"Size") return to_script(to, gool::sizef{width, height});
    return list({r.left, r.top, r.right, r.bottom});
}

}  // namespace qjs

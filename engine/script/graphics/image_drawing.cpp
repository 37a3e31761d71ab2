// What a drawing context takes from elsewhere: pictures, elements, and texts and paths that are ready.
#include "graphics/opacity.h"
#include "layout/text/text_layout.h"
#include "script/dom/wrapper_cache.h"
#include "script/graphics/canvas_element.h"
#include "script/graphics/color_class.h"
#include "script/graphics/element_snapshot.h"
#include "script/graphics/graphics_members.h"
#include "script/graphics/script_painting.h"
#include "view/view.h"

namespace qjs {

namespace {

using gool::image, gool::pointf, gool::rect, gool::rectf, gool::sizef;

// Options are read while it is held: their getters may have the page painted, which ends a canvas's surface.
using surface_handle = tool::handle<gool::graphics>;

tool::handle<html::element> element_of(drawing_context& on) { return on.element(); }

// ---- drawImage(image, x, y), (image, x, y, width, height), and with the part of it in front

// An element stands for the picture that it shows. A canvas may be drawn on itself: then that of a moment ago.
shown_picture picture_in(const drawing_context& on, JSValueConst v) {
    auto* e = find_native<html::element>(native_in(v));
    if (!e) return picture_of(find_native<image>(native_in(v)));
    // The copy below is needed just where the canvas is its own source and its picture goes on
    // changing; otherwise pixels already drawn could be read again as source. The size shown stays
    // that of the element, even if the bitmap has another.
    shown_picture shown = picture_of(*e);
    if (e != on.element() || !shown.goes_on) return shown;
    const auto& pixels = static_cast<const gool::bitmap&>(*shown.image);
    const tool::handle<gool::bitmap> copy = new gool::bitmap(pixels.get_size(), true);
    copy->copy_from({}, pixels, rect::at({}, pixels.get_size()));
    shown.image = copy;
    return shown;
}

// The form is told by the last number that it needs, from the longest form down. With (image, 10,
// 20, 100, 50) argument 8 is no number but argument 4 is, so the whole picture is drawn into 100
// by 50 at (10, 20). Texts don't count as numbers here, and if none of the three places holds a
// number, nothing is drawn.
same_object draw_image(call& c, drawing_context& on, JSValueConst what) {
    const surface_handle g = on.surface();
    const shown_picture picture = g ? picture_in(on, what) : shown_picture();
    if (!picture.image) return {};
    auto is_given = [&](int argument) {
        return JS_IsNumber(c.argument(argument)) || JS_IsBigInt(c.context, c.argument(argument));
    };
    auto number = [&](int argument) { return float(to_double(c.context, c.argument(argument))); };
    auto area = [&](int first) {
        return rectf::at({number(first), number(first + 1)}, {number(first + 2), number(first + 3)});
    };
    if (is_given(8))
        picture.draw(*g, area(5), area(1), gool::opacity_of(on.now.opacity));
    else if (is_given(4))
        picture.draw(*g, area(1), rectf::at({}, picture.size), gool::opacity_of(on.now.opacity));
    else if (is_given(2))
        picture.draw(*g, rectf::at({number(1), number(2)}, picture.size), rectf::at({}, picture.size),
                     gool::opacity_of(on.now.opacity));
    return {};
}

// ---- draw(object, {x, y, …})

void draw_path(call& c, gool::graphics& g, const gool::path& shape, pointf at, JSValueConst options) {
    // Without options the path is both filled and stroked. With them just what they ask for is
    // done, and filling is what remains if they name neither: {x: 10} fills, {stroke: true}
    // strokes. They are read before the state is saved and moved, as their getters can run script.
    const bool has_options = JS_IsObject(options);
    const bool fills = option(c, options, "fill", !has_options), strokes = option(c, options, "stroke", !has_options);
    gool::state_guard state(g);
    g.translate(at.x, at.y);
    g.draw_path(shape, fills && strokes ? gool::paint_mode::both
                       : strokes        ? gool::paint_mode::stroke
                                        : gool::paint_mode::fill);
}

// Layout counts pixels of the view.
void draw_text(call& c, gool::graphics& g, const html::view& v, gool::text_layout& text, pointf at,
               JSValueConst options) {
    // The text is measured in view pixels but placed in dips: with a unit of 0.5, a text 200
    // pixels wide has a box 100 wide. That box is what the alignment moves around the point, and
    // scaling after translating keeps the position itself unscaled.
    const pointf unit = v.pixels_to_dips(1, 1);
    const gool::size size = text.get_size();
    const rectf box = rectf::at(at, {float(size.width) * unit.x, float(size.height) * unit.y})
                          .origin_for_anchor(gool::anchor(option(c, options, "alignment", 0)), at);
    const html::color_v color = option(c, options, "fill", html::color_v());
    gool::state_guard state(g);
    g.translate(box.left, box.top);
    g.scale(unit.x, unit.y);
    g.draw_text(text, 0, 0, color.is_transparent() ? gool::argb::none : color.to_color().to_argb());
}

void draw_picture(call& c, gool::graphics& g, image& picture, pointf at, JSValueConst options) {
    const gool::size own = picture.get_size();
    // The size drawn falls back to that of the whole picture, not to that of the part: srcWidth 50
    // alone, of a picture 100 wide, is stretched to 100.
    const sizef size{option(c, options, "width", float(own.width)), option(c, options, "height", float(own.height))};
    auto number = [&](const char* key, int usual) { return float(option(c, options, key, usual)); };
    const rectf part = rectf::at({number("srcX", 0), number("srcY", 0)},
                                 {number("srcWidth", own.width), number("srcHeight", own.height)});
    picture_of(&picture).draw(g, rectf::at(at, size), part, gool::opacity_of(option(c, options, "opacity", 1.0f)));
}

// With the corner of its border at that point. Whoever is being painted isn't painted within itself.
void draw_element(gool::graphics& g, html::element& e, pointf at) {
    const tool::handle<html::view> v = e.view();
    if (!v || painted_by_script::includes(e)) return;
    const pointf unit = v->pixels_to_dips(1, 1);
    // Minus the origin of the border box, so that the border's corner and not the content's falls
    // on the point: an origin of (-5, -3) puts the content at (5, 3).
    const gool::point content = gool::point() - e.get_border_box(*v).origin();
    gool::state_guard state(g);
    g.translate(at.x, at.y);
    g.scale(unit.x, unit.y);
    v->can_render() ? v->render(g, e, content) : e.draw(*v, g, content);
}

// A position wins over x and y, which then aren't read. What holds no native object, or one of
// another kind than the four below, is passed over without an error.
same_object draw(call& c, drawing_context& on, JSValueConst what, JSValueConst options) {
    const surface_handle g = on.surface();
    const tool::handle<html::view> v = on.view();
    const native_link link = native_in(what);
    if (!g || !v || !link.stored) return {};
    const hvalue place = JS_IsObject(options) ? c.context.get(options, "position") : hvalue();
    const pointf at = place.is_defined() ? to_shape<pointf>(c.context, place.get())
                                         : pointf{option(c, options, "x", 0.0f), option(c, options, "y", 0.0f)};
    if (auto* shape = find_native<gool::path>(link)) draw_path(c, *g, *shape, at, options);
    if (auto* text = find_native<gool::text_layout>(link)) draw_text(c, *g, *v, *text, at, options);
    if (auto* picture = find_native<image>(link)) draw_picture(c, *g, *picture, at, options);
    if (auto* e = find_native<html::element>(link)) {
        const tool::handle<html::element> own = on.element();
        // Lives until the element is drawn. draw_element() asks painted_by_script about whoever it
        // is given, so a canvas that draws itself this way gets nothing.
        std::optional<painted_by_script> canvas;  // it isn't seen on itself
        if (own && canvas_element::of(*own)) canvas.emplace(*own);
        draw_element(*g, *e, at);
    }
    return {};
}

// The longest call of drawImage has nine arguments: the picture, four numbers for the part and
// four for where it goes.
constinit const auto rows =
    members<of_context>(method<draw>("draw", 2), method<draw_image>("drawImage", 9), getter<element_of>("canvas"));

}  // namespace

constinit const member_rows image_drawing_members = rows;

}  // namespace qjs

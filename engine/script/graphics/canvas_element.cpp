/*
 * Gives a canvas element its size, its bitmap and the object that scripts draw with. The drawing
 * context hangs on the element's extras and owns the bitmap and its graphics, which open_surface()
 * makes when a script first needs them. Painting the element closes open layers, puts the context
 * to rest and draws the bitmap into the content box. The first request for the surface after that
 * wakes the context and has the element refreshed. A new width or height throws the bitmap away,
 * and the next drawing starts on one of the new size.
 */
#include "script/graphics/canvas_element.h"

#include "dom/element_extras.h"
#include "foundation/text_scan.h"
#include "graphics/skia/skia_drawing.h"
#include "layout/paint/box_shape.h"
#include "platform/application.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/graphics/drawing_context.h"
#include "script/graphics/element_snapshot.h"
#include "script/graphics/script_painting.h"
#include "script/value_conversion.h"
#include "script/webgl/webgl_element.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace qjs {

using html::element, html::view;

// What has been drawn on a canvas, and what scripts draw on it with. It belongs to the element.
class canvas_context final : public tool::resource_x<canvas_context, drawing_context> {
public:
    using resource_x::resource_x;
    // Null for an element without extras, so callers have to check.
    static canvas_context* of(const html::element& e) {
        const html::element_extras* extras = e.extras_if_any();
        return extras ? tool::as<canvas_context>(extras->drawing.get()) : nullptr;
    }

    const tool::handle<gool::bitmap>& picture();
    const tool::handle<gool::bitmap>& painted_picture();  // the next drawing has the element painted again
    void clear();

private:
    void open_surface() override;

    tool::handle<gool::bitmap> pixels_;
    tool::handle<gool::graphics> surface_;
};

namespace {

class canvas_factory final : public html::ctl_factory {
public:
    canvas_factory() : ctl_factory("graphics") {}
    tool::handle<html::ctl> create(element& e) override {
        // What the element has already decides: with a WebGL context it gets the WebGL behavior,
        // otherwise the one for drawing in 2D.
        if (webgl_context::of(e)) return new webgl_element(true);
        return new canvas_element;
    }
};

// "640px" is 640. What doesn't begin with a number leaves the usual length.
float length_of(const element& e, int attribute, float usual) {
    // The number isn't held to a range here; open_surface() deals with lengths below one.
    tool::wchars text = e.get_attribute(attribute);
    const tool::array<tool::value> numbers = tool::wscanf(text, u"%f");
    return numbers.is_empty() ? usual : float(numbers[0].get_double());
}

constexpr gool::sizef usual_size{300, 150};

}  // namespace

void register_canvas() { html::register_ctl_factory(new canvas_factory); }

html::script_answers* drawing_answers(const xcontext& c, element& e) {
    // An element that has a behavior keeps it, and without a view none can be attached.
    if (!e.behaviors() && e.tag == html::tag::canvas && c.view()) e.attach_behavior_by_name(*c.view(), "graphics");
    return html::script_answers::of(e);
}

gool::sizef canvas_size(const element& e) {
    return {length_of(e, html::attr::width, usual_size.width), length_of(e, html::attr::height, usual_size.height)};
}

void set_canvas_size(view& v, element& e, gool::sizef size) {
    // Read before either attribute is written. A length that stays the same is not written: a
    // canvas without attributes that is set to 300 by 200 only gets a height.
    const gool::sizef before = canvas_size(e);
    auto set = [&](int attribute, float length) {
        e.set_attribute(attribute, tool::value(double(length)).to_string(), &v);
    };
    if (size.width != before.width) set(html::attr::width, size.width);
    if (size.height != before.height) set(html::attr::height, size.height);
}

bool canvas_element::query_interface(std::string_view name, void** out) {
    if (name != script_answers::interface_name) return ctl::query_interface(name, out);
    // The cast matters, as script_answers is the second base and its part of the object can have
    // another address. With a null out the call only asks whether the interface is there.
    if (out) *out = static_cast<script_answers*>(this);
    return true;
}

// ---- Its size

void canvas_element::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute != html::attr::width && attribute != html::attr::height) return;
    // The bitmap has the old size, so it goes; the next request for the surface makes another.
    if (canvas_context* context = canvas_context::of(e)) context->clear();
    e.drop_intrinsic_sizes();
    v.request_relayout(e);
    v.refresh_element(e);
}

bool canvas_element::get_drawing_size(view&, element& e, gool::sizef& size) {
    size = canvas_size(e);
    return true;
}

// Setting a length that it has already is how scripts clear a canvas.
bool canvas_element::set_drawing_size(view& v, element& e, gool::sizef size) {
    // Cleared here because set_canvas_size() skips equal lengths, and then no attribute change
    // would do it.
    if (canvas_context* context = canvas_context::of(e)) context->clear();
    set_canvas_size(v, e, size);
    v.refresh_element(e);
    return true;
}

bool canvas_element::intrinsic_width(view& v, element& e, int& width) {
    // The zoom counts for the box only: at a zoom of 2 the usual 300 become 600 units here, while
    // open_surface() leaves the zoom out and painting stretches the bitmap. A width of zero
    // returns false.
    width = v.dips_to_pixels(canvas_size(e).width * e.used_style().zoom.or_default(1), 0).x;
    return width;
}
bool canvas_element::intrinsic_height(view& v, element& e, int& height) {
    height = v.dips_to_pixels(0, canvas_size(e).height * e.used_style().zoom.or_default(1)).y;
    return height;
}

// ---- What scripts draw on

void canvas_context::open_surface() {
    // The context holds both weakly, so either may be gone while a script still has the object.
    const tool::handle<html::view> v = view();
    const tool::handle<html::element> e = element();
    if (!v || !e) return;
    // An awake context with a surface doesn't come here again, so a run of drawing calls asks for
    // one refresh until the next painting.
    v->refresh_element(*e);
    // After a rest the surface is still there with its pixels, states and transform, and drawing
    // continues where it stopped.
    if (surface_) return go_on();
    gool::sizef size = canvas_size(*e);
    // One bad side replaces both: 0 by 500 gives 300 by 150.
    if (size.width < 1 || size.height < 1) size = usual_size;
    size = {std::floor(size.width), std::floor(size.height)};
    const gool::pointf extent = v->dips_to_pixels_f(size.width, size.height);
    // Without room there is no surface: surface() returns null, and calls such as save() do
    // nothing.
    if (!has_room_for_picture(int64_t(extent.x), int64_t(extent.y))) return;
    pixels_ = new gool::bitmap({int(std::lround(extent.x)), int(std::lround(extent.y))}, true);
    surface_ = v->application().create_graphics_for_image(*pixels_, gool::application::keep_pixels);
    static_cast<xskia::graphics&>(*surface_).is_own_picture = true;
    // Taken from the rounded bitmap, so that the units fill it exactly. At 1.5 pixels to a unit, a
    // width of 301 needs 451.5 pixels and gets 452, which makes a unit 452 / 301, about 1.502
    // pixels.
    const gool::pointf unit{float(pixels_->get_size().width) / size.width,
                            float(pixels_->get_size().height) / size.height};
    begin(*surface_, unit, gool::affine_t::scaling(unit.x, unit.y));
}

void canvas_context::clear() {
    // Has to come first: the base class keeps a plain pointer to the graphics and restores its
    // states through it, so the handle must still hold it.
    end();
    surface_ = nullptr;
    pixels_ = nullptr;
}

const tool::handle<gool::bitmap>& canvas_context::picture() {
    if (pixels_ && !is_resting()) pixels_->drop_caches();  // they don't know what has been drawn meanwhile
    return pixels_;
}

const tool::handle<gool::bitmap>& canvas_context::painted_picture() {
    while (now.layers) pop_layer();  // what a script has left open is seen, too
    // Called for its effect on the caches, and before rest(), because a resting context skips
    // that.
    picture();
    rest();
    return pixels_;
}

tool::handle<gool::bitmap> canvas_element::picture(const element& e) {
    canvas_context* context = canvas_context::of(e);
    return context ? context->picture() : nullptr;
}

bool canvas_element::draw_content(view&, element& e, gool::graphics& g, gool::point origin) {
    // Counts as drawn, though nothing is drawn here.
    if (painted_by_script::includes(e)) return true;
    canvas_context* context = canvas_context::of(e);
    const tool::handle<gool::bitmap> pixels = context ? context->painted_picture() : nullptr;
    if (!pixels) return false;
    gool::state_guard state(g);
    // Only where the style is silent; the guard takes the setting back afterwards.
    if (!e.used_style().image_rendering.is_set()) g.set_image_rendering(html::image_rendering::smooth);
    g.draw_image(*pixels, html::clip_area(e, html::clip::content_box).translated(origin).to_rectf());
    return true;
}

// ---- For scripts

// A script may keep nothing of a canvas but what it draws with.
void keep_canvas(JSContext* c, JSValueConst context, element& e) {
    // With flags of 0 scripts can neither write, delete nor list the property, so the tie holds as
    // long as the object. The call takes over the reference that wrap_node() returns.
    JS_DefinePropertyValueStr(c, context, "canvas", wrap_node(c, &e), 0);
}

tool::value canvas_element::context_value(view& v, element& e) {
    // An element outside of a document uses the scripts of the view's root document. Without a
    // script context the result is undefined, which both callers take as failure.
    const html::document* around = e.get_document() ? e.get_document() : v.root();
    context* page = around ? context::existing(*around) : nullptr;
    if (!page) return {};
    tool::handle<drawing_context> drawn = canvas_context::of(e);
    // Made once and then found again, so each request draws on the same pixels with the same
    // settings. The extras own the context, which refers back to the element weakly, so the two
    // don't keep each other alive.
    if (!drawn) e.extras().drawing = drawn = new canvas_context(v, &e);
    const hvalue object(wrap(*page, drawn));
    keep_canvas(*page, object.get(), e);
    return js_to_value(*page, object.get());
}

bool canvas_element::get_drawing_context(view& v, element& e, const tool::ustring& type, tool::value& out) {
    // A canvas that has a 2D context can't change over: other types then return false without
    // trying WebGL.
    if (type != u"2d") return !canvas_context::of(e) && begin_webgl(v, e, type, out);
    out = context_value(v, e);
    return !out.is_undefined();
}

bool canvas_element::update_canvas(view& v, element& e, const std::function<bool(const tool::value&)>& draw) {
    const tool::value context = context_value(v, e);
    if (context.is_undefined()) return false;
    // The callback says whether the element needs a refresh; the function's own result only says
    // that there was a context to call it with.
    if (draw(context)) v.refresh_element(e);
    return true;
}

}  // namespace qjs

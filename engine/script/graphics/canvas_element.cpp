#include "script/graphics/canvas_element.h"

#include "foundation/text_scan.h"
#include "graphics/decoded_image.h"
#include "layout/paint/box_shape.h"
#include "platform/application.h"
#include "script/document_context.h"
#include "script/graphics/drawing_context.h"
#include "script/graphics/script_painting.h"
#include "script/value_conversion.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace qjs {

using html::element, html::view;

// Scripts may keep it for longer than there is a canvas; then it draws nowhere.
class canvas_context final : public tool::resource_x<canvas_context, drawing_context> {
public:
    canvas_context(html::view& v, html::element& e, canvas_element& canvas) : resource_x(v, &e), canvas_(&canvas) {}
    void forget_canvas() { canvas_ = nullptr; }

private:
    void open_surface() override {
        const tool::handle<html::view> v = view();
        const tool::handle<html::element> e = element();
        if (canvas_ && v && e) canvas_->open_surface(*v, *e);
    }

    canvas_element* canvas_;
};

namespace {

class canvas_factory final : public html::ctl_factory {
public:
    canvas_factory() : ctl_factory("graphics") {}
    tool::handle<html::ctl> create(element&) override { return new canvas_element; }
};

// "640px" is 640. What doesn't begin with a number leaves the usual length.
float length_of(const element& e, int attribute, float usual) {
    tool::wchars text = e.get_attribute(attribute);
    const tool::array<tool::value> numbers = tool::wscanf(text, u"%f");
    return numbers.is_empty() ? usual : float(numbers[0].get_double());
}

constexpr gool::sizef usual_size{300, 150};

}  // namespace

void register_canvas() { html::register_ctl_factory(new canvas_factory); }

html::script_answers* drawing_answers(const xcontext& c, element& e) {
    if (!e.behaviors() && e.tag == html::tag::canvas && c.view()) e.attach_behavior_by_name(*c.view(), "graphics");
    return html::script_answers::of(e);
}

gool::sizef canvas_size(const element& e) {
    return {length_of(e, html::attr::width, usual_size.width), length_of(e, html::attr::height, usual_size.height)};
}

canvas_element::canvas_element() : resource_x(draw | attribute_change) {}
canvas_element::~canvas_element() {
    if (context_) context_->forget_canvas();
}

bool canvas_element::query_interface(std::string_view name, void** out) {
    if (name != script_answers::interface_name) return ctl::query_interface(name, out);
    if (out) *out = static_cast<script_answers*>(this);
    return true;
}

void canvas_element::detached(view*, element&) { clear(); }

// ---- Its size

void canvas_element::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute != html::attr::width && attribute != html::attr::height) return;
    clear();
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
    const gool::sizef before = canvas_size(e);
    clear();
    auto set = [&](int attribute, float length) {
        e.set_attribute(attribute, tool::value(double(length)).to_string(), &v);
    };
    if (size.width != before.width) set(html::attr::width, size.width);
    if (size.height != before.height) set(html::attr::height, size.height);
    v.refresh_element(e);
    return true;
}

bool canvas_element::intrinsic_width(view& v, element& e, int& width) {
    width = v.dips_to_pixels(canvas_size(e).width, 0).x;
    return width;
}
bool canvas_element::intrinsic_height(view& v, element& e, int& height) {
    height = v.dips_to_pixels(0, canvas_size(e).height).y;
    return height;
}

// ---- What scripts draw on

void canvas_element::open_surface(view& v, element& e) {
    gool::sizef size = canvas_size(e);
    if (size.width < 1 || size.height < 1) size = usual_size;
    const gool::pointf extent = v.dips_to_pixels_f(std::floor(size.width), std::floor(size.height));
    if (!gool::is_possible_size(int64_t(extent.x), int64_t(extent.y))) return;
    const gool::size pixels{int(std::lround(extent.x)), int(std::lround(extent.y))};
    const tool::handle<gool::bitmap> before = pixels_;
    if (!pixels_ || pixels_->get_size() != pixels) pixels_ = new gool::bitmap(pixels, true);
    surface_ = v.application().create_graphics_for_image(*pixels_, gool::application::keep_pixels);
    // On a screen with finer pixels, what is there looks as before.
    if (before && before != pixels_) surface_->draw_image(*before, gool::rect::at({}, pixels).to_rectf());
    const gool::pointf unit{float(pixels.width) / std::floor(size.width),
                            float(pixels.height) / std::floor(size.height)};
    context_->begin(*surface_, unit, gool::affine_t::scaling(unit.x, unit.y));
    v.refresh_element(e);
}

// The page shows what has been drawn until then; what comes next begins anew.
void canvas_element::close_surface() {
    if (context_) context_->end();
    surface_ = nullptr;
}

void canvas_element::clear() {
    close_surface();
    pixels_ = nullptr;
}

tool::handle<gool::bitmap> canvas_element::picture() {
    if (pixels_ && surface_) pixels_->drop_caches();  // they don't know what is drawn meanwhile
    return pixels_;
}

bool canvas_element::draw_content(view&, element& e, gool::graphics& g, gool::point origin) {
    if (painted_by_script::includes(e)) return true;
    if (!pixels_) return false;
    close_surface();
    gool::state_guard state(g);
    constexpr int smooth = 2;
    if (!e.used_style().image_rendering.is_set()) g.set_image_rendering(smooth);
    g.draw_image(*pixels_, html::clip_area(e, html::clip::content_box).translated(origin).to_rectf());
    return true;
}

// ---- For scripts

tool::value canvas_element::context_value(view& v, element& e) {
    const html::document* around = e.get_document() ? e.get_document() : v.root();
    context* page = around ? context::existing(*around) : nullptr;
    if (!page) return {};
    if (!context_) context_ = new canvas_context(v, e, *this);
    const hvalue object(wrap(*page, tool::handle<drawing_context>(context_.get())));
    return js_to_value(*page, object.get());
}

bool canvas_element::get_drawing_context(view& v, element& e, const tool::ustring& type, tool::value& out) {
    if (type != u"2d") return false;
    out = context_value(v, e);
    return !out.is_undefined();
}

bool canvas_element::update_canvas(view& v, element& e, const std::function<bool(const tool::value&)>& draw) {
    const tool::value context = context_value(v, e);
    if (context.is_undefined()) return false;
    if (draw(context)) v.refresh_element(e);
    return true;
}

}  // namespace qjs

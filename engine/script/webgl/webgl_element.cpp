#include "script/webgl/webgl_element.h"

#include "graphics/drawing_interface.h"
#include "layout/paint/box_shape.h"
#include "script/document_context.h"
#include "script/value_conversion.h"
#include "script/webgl/method_table.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace qjs {

using html::element, html::view;

namespace {

constexpr gool::size usual_size{300, 150};

class webgl_factory final : public html::ctl_factory {
public:
    webgl_factory() : ctl_factory("webgl") {}
    tool::handle<html::ctl> create(element&) override { return new webgl_element; }
};

constinit const auto no_members = members(tag("WebGL"));
constinit const script_class webgl_class{
    .name = "WebGL", .published_on = nullptr, .holds = holds<webgl_context>, .members = no_members};

}  // namespace

void register_webgl() { html::register_ctl_factory(new webgl_factory); }

namespace {

// With the first context of a page: most pages have none.
void declare_webgl(JSContext* c) {
    if (webgl_class.id && JS_IsObject(hvalue(JS_GetClassProto(c, webgl_class.id)).get())) return;
    declare(c, webgl_class);
    const hvalue prototype(JS_GetClassProto(c, webgl_class.id));
    for (const member_rows* group :
         {&webgl_constants, &webgl_drawing_members, &webgl_buffer_members, &webgl_attribute_members,
          &webgl_program_members, &webgl_uniform_members, &webgl_texture_members, &webgl_framebuffer_members,
          &webgl_transform_feedback_members, &webgl_query_members, &webgl_extension_members})
        install(c, prototype.get(), *group);
    declare_gl_objects(c);
}

}  // namespace

webgl_element::webgl_element() : resource_x(draw | size) {}

bool webgl_element::query_interface(std::string_view name, void** out) {
    if (name != script_answers::interface_name) return ctl::query_interface(name, out);
    if (out) *out = static_cast<script_answers*>(this);
    return true;
}

// ---- Its size: that of the attributes; without a height, that of the box.

bool webgl_element::attached(view&, element& e) {
    int width = usual_size.width, height = usual_size.height;
    e.get_attribute_or_style_int(html::attr::width, width);
    follows_box_ = !e.get_attribute_or_style_int(html::attr::height, height);
    set_size({width, height});
    return true;
}

void webgl_element::detached(view*, element&) { context_ = nullptr; }

void webgl_element::set_size(gool::size s) {
    size_ = s.width < 1 || s.height < 1 ? usual_size : s;
    if (context_) context_->size = size_;
}
void webgl_element::take_box(const element& e) {
    if (follows_box_ && e.is_layout_valid()) set_size({e.layout().width, e.layout().height});
}
void webgl_element::on_size(view&, element& e) { take_box(e); }

bool webgl_element::get_drawing_size(view&, element& e, gool::sizef& s) {
    take_box(e);
    s = {float(size_.width), float(size_.height)};
    return true;
}
bool webgl_element::set_drawing_size(view& v, element& e, gool::sizef s) {
    constexpr float most = 1 << 24;
    auto whole = [&](float n) { return n > 0 ? int(std::min(n, most)) : 0; };
    follows_box_ = false;
    set_size({whole(s.width), whole(s.height)});
    e.drop_intrinsic_sizes();
    v.request_relayout(e);
    return true;
}

// A picture that follows the box says nothing of the box.
bool webgl_element::intrinsic_width(view& v, element&, int& width) {
    width = v.dips_to_pixels(float(follows_box_ ? usual_size.width : size_.width), 0).x;
    return true;
}
bool webgl_element::intrinsic_height(view& v, element&, int& height) {
    height = v.dips_to_pixels(0, float(follows_box_ ? usual_size.height : size_.height)).y;
    return true;
}

bool webgl_element::draw_content(view&, element& e, gool::graphics& g, gool::point origin) {
    if (const tool::handle<gool::bitmap> shown = picture())
        g.draw_image(*shown, html::clip_area(e, html::clip::content_box).translated(origin).to_rectf());
    return false;
}

// ---- For scripts

tool::value webgl_element::context_value(view& v, element& e) {
    context* page = e.get_document() ? context::existing(*e.get_document()) : nullptr;
    if (!page) return {};
    declare_webgl(*page);
    if (!context_) context_ = new webgl_context(v, e);
    take_box(e);
    context_->size = size_;
    const hvalue object(wrap(*page, context_));
    return js_to_value(*page, object.get());
}

bool webgl_element::get_drawing_context(view& v, element& e, const tool::ustring& type, tool::value& out) {
    if (type != u"webgl" && type != u"webgl2") return false;
    out = context_value(v, e);
    return !out.is_undefined();
}

bool webgl_element::update_canvas(view& v, element& e, const std::function<bool(const tool::value&)>& draw) {
    const tool::value context = context_value(v, e);
    if (context.is_undefined()) return false;
    if (draw(context)) v.refresh_element(e);
    return true;
}

}  // namespace qjs

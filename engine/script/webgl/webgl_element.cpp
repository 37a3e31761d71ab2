/*
 * Registers the behaviors for drawing with GL and hands scripts their WebGL context. For a canvas,
 * begin_webgl() stores a context with the element, then exchanges the "graphics" behavior, and the
 * new one picks that context up when attached. Scripts' requests and update_canvas() both go
 * through context_value(), which declares the class for the page, makes the context if there is
 * none yet, and wraps it. An undefined value from there means refusal, which the callers turn into
 * false.
 */
#include "script/webgl/webgl_element.h"

#include "dom/element_extras.h"
#include "script/document_context.h"
#include "script/graphics/canvas_element.h"
#include "script/value_conversion.h"
#include "script/webgl/host_drawing_area.h"
#include "script/webgl/method_table.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace qjs {

using html::element, html::view;

namespace {

template <class Element>
class factory final : public html::ctl_factory {
public:
    explicit factory(const char* name) : ctl_factory(name) {}
    tool::handle<html::ctl> create(element&) override { return new Element; }
};

// Just the tag: declare_webgl() adds the methods and constants afterwards, group by group, from
// tables that several sources define.
constinit const auto no_members = members(tag("WebGL"));
constinit const script_class webgl_class{
    .name = "WebGL", .published_on = nullptr, .holds = holds<webgl_context>, .members = no_members};

}  // namespace

void register_webgl() {
    // Made without an argument, so is_of_canvas is false and the behavior calls itself "webgl",
    // not "graphics".
    html::register_ctl_factory(new factory<webgl_element>("webgl"));
    html::register_ctl_factory(new factory<host_drawing_area>("glesarea"));
}

namespace {

// With the first context of a page: most pages have none.
void declare_webgl(JSContext* c) {
    // Another thread may have declared it for its own scripts.
    const bool is_known = webgl_class.id && JS_IsRegisteredClass(JS_GetRuntime(c), webgl_class.id);
    // A class is registered once for a runtime, but each JSContext has its own prototype. A second
    // page in the same runtime therefore passes the first test, fails this one and gets its
    // prototype below.
    if (is_known && JS_IsObject(hvalue(JS_GetClassProto(c, webgl_class.id)).get())) return;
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

// ---- For scripts

tool::value webgl_element::context_value(view& v, element& e) {
    // An element that is in no document yet counts as part of the view's page.
    const html::document* around = e.get_document() ? e.get_document() : v.root();
    context* page = around ? context::existing(*around) : nullptr;
    if (!page || html::is_strangers_doing()) return {};
    declare_webgl(*page);
    // Stored with the element as well, so that webgl_context::of() finds it and a behavior
    // attached anew goes on with the same context.
    if (!context_) e.extras().drawing = context_ = new webgl_context(v, e);
    // Just noted here; the picture takes this size at the next draws().
    context_->size = picture_size(e);
    const hvalue object(wrap(*page, context_));
    keep_canvas(*page, object.get(), e);
    return js_to_value(*page, object.get());
}

// Both names lead to the same kind of context. The comparison is exact: "WebGL" is another type.
static bool is_webgl(const tool::ustring& type) { return type == u"webgl" || type == u"webgl2"; }

bool begin_webgl(view& v, element& canvas, const tool::ustring& type, tool::value& out) {
    if (!is_webgl(type) || html::is_strangers_doing()) return false;
    // This must come before the behavior is attached: attached() looks for the context in the
    // extras.
    canvas.extras().drawing = new webgl_context(v, canvas);
    canvas.detach_behavior_by_name(&v, "graphics");
    canvas.attach_behavior_by_name(v, "graphics");  // which is that of WebGL now
    html::script_answers* answers = html::script_answers::of(canvas);
    return answers && answers->get_drawing_context(v, canvas, type, out);
}

bool webgl_element::get_drawing_context(view& v, element& e, const tool::ustring& type, tool::value& out) {
    if (!is_webgl(type)) return false;
    out = context_value(v, e);
    return !out.is_undefined();
}

// True says that there was a context to draw with, even if draw() answers false; that answer
// decides about the refresh alone.
bool webgl_element::update_canvas(view& v, element& e, const std::function<bool(const tool::value&)>& draw) {
    const tool::value context = context_value(v, e);
    if (context.is_undefined()) return false;
    if (draw(context)) v.refresh_element(e);
    return true;
}

}  // namespace qjs

/*
 * Ties a GL device to an element and its view, and keeps the picture that scripts draw into. GL
 * work begins with enter(), which makes the device current and has the view leave it later;
 * check() and draws() use the device without a test, so they need an enter() that has succeeded.
 * draws() readies the picture and asks the page for a refresh, and fetching the picture through
 * read_picture() or draw_picture() allows the next request.
 */
#include "script/webgl/webgl_context.h"

#include "dom/element_extras.h"
#include "foundation/functor.h"
#include "foundation/text_format.h"
#include "script/script_view.h"

namespace qjs {

namespace {

class leave_gl final : public tool::resource_x<leave_gl, tool::functor> {
public:
    void invoke() override { xskia::offscreen_gl::leave(); }
};

}  // namespace

webgl_context::webgl_context(html::view& v, html::element& e) : view_(&v), element_(&e), device_(gl_device::create()) {
    xskia::offscreen_gl::leave();
}

webgl_context* webgl_context::of(const html::element& e) {
    const html::element_extras* extras = e.extras_if_any();
    return extras ? tool::as<webgl_context>(extras->drawing.get()) : nullptr;
}

// The picture needs the device to release what it has in GL, so this happens before the members
// are destroyed.
webgl_context::~webgl_context() {
    if (device_) picture_.release(*device_);
}

bool webgl_context::is_lost() const { return !device_ || !element_.get() || !view_.get(); }

bool webgl_context::enter() {
    if (!device_ || !device_->enter()) return false;
    // One serves the whole thread, so later calls allocate nothing.
    static thread_local const tool::handle<tool::functor> leaving = new leave_gl;
    if (auto* v = tool::as<xview>(view_.get())) v->defer(leaving);
    // For the first picture alone. A new size waits for draws(), or a resize would lose what is
    // shown.
    if (!picture_.framebuffer()) picture_.prepare(gl(), size);
    return true;
}

void webgl_context::check() {
    // GetError() also clears the flag it reports, so an error is thrown once. Codes without a case
    // are shown in hexadecimal: 0x506 reads "unknown GL error 506".
    switch (const GLenum error = gl().GetError()) {
        case GL_NO_ERROR: return;
        case GL_INVALID_ENUM: throw om::type_error("GL_INVALID_ENUM");
        case GL_INVALID_VALUE: throw om::type_error("GL_INVALID_VALUE");
        case GL_INVALID_OPERATION: throw om::type_error("GL_INVALID_OPERATION");
        case GL_STACK_OVERFLOW: throw om::type_error("GL_STACK_OVERFLOW");
        case GL_STACK_UNDERFLOW: throw om::type_error("GL_STACK_UNDERFLOW");
        case GL_OUT_OF_MEMORY: throw om::type_error("GL_OUT_OF_MEMORY");
        default: throw om::type_error(tool::format("unknown GL error %x", error));
    }
}

void webgl_context::draws() {
    picture_.prepare(gl(), size);
    picture_.changed();
    // A hundred draws between two paints ask for one refresh. The flag falls again when the
    // picture is fetched.
    if (std::exchange(is_announced_, true)) return;
    const tool::handle<html::view> v = view_.lock();
    const tool::handle<html::element> e = element();
    if (v && e) v->refresh_element(*e);
}

tool::handle<gool::bitmap> webgl_context::read_picture() {
    is_announced_ = false;
    return device_ ? picture_.read(*device_) : nullptr;
}

void webgl_context::draw_picture(gool::graphics& g, const gool::rectf& to) {
    is_announced_ = false;
    if (device_) picture_.draw(*device_, g, to);
}

}  // namespace qjs

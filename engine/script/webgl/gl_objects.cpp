/*
 * Makes the GL context that scripts draw with, deletes the names of dropped objects in it, and
 * declares the script classes of those objects. Dropped names wait in a list until the context is
 * entered the next time, as GL deletes in whichever context is the thread's at that moment.
 * Entering therefore has two effects: it makes the context current and empties the list.
 */
#include "script/webgl/gl_objects.h"

namespace qjs {

tool::handle<gl_device> gl_device::create() {
    tool::handle<gl_device> device = new gl_device;
    device->context_ = xskia::offscreen_gl::create();
    return device->context_ && device->context_->enter() && device->gl.load() ? device : nullptr;
}

// What it has shared with the thread's other contexts wouldn't end with it. The engine may come by here while another
// context is at work.
gl_device::~gl_device() {
    // Taken before enter() replaces it, so that it can be made current again afterwards. The call
    // of enter() is what deletes the buried names; with none waiting, the thread's context isn't
    // touched.
    xskia::offscreen_gl* const before = xskia::offscreen_gl::current();
    if (!context_ || buried_.empty() || !enter()) return;
    if (before && before != context_.get())
        before->enter();
    else
        xskia::offscreen_gl::leave();
}

bool gl_device::enter() {
    if (!context_->enter()) return false;
    if (!buried_.empty()) {
        // The list is emptied before the first deletion, so each name is deleted once.
        for (const grave& g : std::exchange(buried_, {})) erase(g.kind, g.name);
    }
    return true;
}

// Needs this context as the thread's. The deleted object may be a buffer that an attribute reads
// from, so the attributes have to be checked again before the next use.
void gl_device::erase(gl_kind kind, GLuint name) {
    has_checked_attributes = false;
    switch (kind) {
        case gl_kind::buffer: return gl.DeleteBuffers(1, &name);
        case gl_kind::framebuffer: return gl.DeleteFramebuffers(1, &name);
        case gl_kind::program: return gl.DeleteProgram(name);
        case gl_kind::renderbuffer: return gl.DeleteRenderbuffers(1, &name);
        case gl_kind::shader: return gl.DeleteShader(name);
        case gl_kind::texture: return gl.DeleteTextures(1, &name);
        case gl_kind::transform_feedback: return gl.DeleteTransformFeedbacks(1, &name);
        case gl_kind::vertex_array: return gl.DeleteVertexArrays(1, &name);
    }
}

namespace {

template <class Object, fixed_text Name>
constinit const auto no_members = members(tag(Name.text));

// The name is a template argument, so each class gets its own constant, which is initialized at
// compile time and doesn't depend on the order of static initialization.
template <class Object, fixed_text Name>
constinit const script_class object_class{
    .name = Name.text, .published_on = nullptr, .holds = holds<Object>, .members = no_members<Object, Name>};

}  // namespace

void declare_gl_objects(JSContext* c) {
    declare(c, object_class<webgl_buffer, "WebGLBuffer">);
    declare(c, object_class<webgl_framebuffer, "WebGLFramebuffer">);
    declare(c, object_class<webgl_program, "WebGLProgram">);
    declare(c, object_class<webgl_renderbuffer, "WebGLRenderbuffer">);
    declare(c, object_class<webgl_shader, "WebGLShader">);
    declare(c, object_class<webgl_texture, "WebGLTexture">);
    declare(c, object_class<webgl_transform_feedback, "WebGLTransformFeedback">);
    declare(c, object_class<webgl_vertex_array, "WebGLVertexArrayObject">);
    declare(c, object_class<webgl_uniform_location, "WebGLUniformLocation">);
}

}  // namespace qjs

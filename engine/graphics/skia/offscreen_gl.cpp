#include "graphics/skia/offscreen_gl.h"

#include "graphics/skia/egl_library.h"
#include "graphics/skia/window_context.h"

namespace xskia {

namespace {

struct outer_context {
    EGLDisplay display;
    EGLSurface draw, read;
    EGLContext context;
};
thread_local outer_context outer;  // the thread's own, while one of ours is entered
thread_local const offscreen_gl* entered = nullptr;

EGLConfig find_config(EGLDisplay display) {
    const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_NONE};
    EGLConfig found = nullptr;
    EGLint count = 0;
    egl().choose_config(display, wanted, &found, 1, &count);
    return found;
}

}  // namespace

std::unique_ptr<offscreen_gl> offscreen_gl::create() {
    const backend_kind wished = default_backend();
    if (wished == backend_kind::software || wished == backend_kind::raster || !egl().is_there()) return nullptr;
    const EGLDisplay display = shared_display(false);
    egl().bind_api(EGL_OPENGL_ES_API);
    const EGLConfig config = display ? find_config(display) : nullptr;
    if (!config) return nullptr;
    // Robust ones read nothing beyond the end of a buffer.
    const EGLint robust[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_OPENGL_ROBUST_ACCESS, EGL_TRUE, EGL_NONE};
    const EGLint plain[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_NONE};
    EGLContext context = egl().create_context(display, config, EGL_NO_CONTEXT, robust);
    if (!context) context = egl().create_context(display, config, EGL_NO_CONTEXT, plain);
    return context ? std::unique_ptr<offscreen_gl>(new offscreen_gl(context)) : nullptr;
}

offscreen_gl::~offscreen_gl() {
    if (entered == this) leave();
    egl().destroy_context(shared_display(false), context_);
}

bool offscreen_gl::enter() {
    if (entered == this) return true;
    if (!entered)
        outer = {egl().get_current_display(), egl().get_current_surface(EGL_DRAW), egl().get_current_surface(EGL_READ),
                 egl().get_current_context()};
    if (!egl().make_current(shared_display(false), EGL_NO_SURFACE, EGL_NO_SURFACE, context_)) return false;
    entered = this;
    return true;
}

void offscreen_gl::leave() {
    if (!std::exchange(entered, nullptr)) return;
    if (outer.context)
        egl().make_current(outer.display, outer.draw, outer.read, outer.context);
    else
        egl().make_current(shared_display(false), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

void* offscreen_gl::function(const char* name) {
    return name && egl().is_there() ? reinterpret_cast<void*>(egl().get_address(name)) : nullptr;
}

}  // namespace xskia

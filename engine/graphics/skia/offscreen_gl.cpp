/*
 * Creates OpenGL ES 3 contexts without a surface and switches the calling thread between them and
 * whatever context it had before. `create` tries the display of the windows first, then the
 * offscreen one, and returns a context that is already entered. Two thread-local variables hold
 * the state: which of these contexts is entered, and what was current before the first one was.
 * `draw_texture` lends a texture to a Skia canvas whose GPU context shares it.
 */
#include "graphics/skia/offscreen_gl.h"

#include "graphics/skia/egl_context.h"
#include "graphics/skia/egl_library.h"
#include "graphics/skia/skia_access.h"

#include "include/core/SkCanvas.h"
#include "include/core/SkColorSpace.h"
#include "include/gpu/ganesh/GrBackendSurface.h"
#include "include/gpu/ganesh/SkImageGanesh.h"
#include "include/gpu/ganesh/gl/GrGLBackendSurface.h"

#include <GLES3/gl3.h>

namespace xskia {

namespace {

struct outer_context {
    EGLDisplay display;
    EGLSurface draw, read;
    EGLContext context;
};
thread_local outer_context outer;  // the thread's own, while one of ours is entered
thread_local offscreen_gl* entered = nullptr;

EGLConfig find_config(EGLDisplay display) {
    const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_NONE};
    EGLConfig found = nullptr;
    EGLint count = 0;
    egl().choose_config(display, wanted, &found, 1, &count);
    return found;
}

}  // namespace

std::unique_ptr<offscreen_gl> offscreen_gl::create_on(void* display) {
    // EGL keeps the chosen API per thread, and the contexts created below follow it.
    egl().bind_api(EGL_OPENGL_ES_API);
    const EGLConfig config = display ? find_config(display) : nullptr;
    if (!config) return nullptr;
    // Robust ones read nothing beyond the end of a buffer.
    const EGLint robust[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_OPENGL_ROBUST_ACCESS, EGL_TRUE, EGL_NONE};
    const EGLint plain[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_NONE};
    // A driver that refuses robust access gets a second request without it.
    EGLContext context = egl().create_context(display, config, shared_root(display), robust);
    if (!context) context = egl().create_context(display, config, shared_root(display), plain);
    if (!context) return nullptr;
    std::unique_ptr<offscreen_gl> made(new offscreen_gl(display, context));
    // A context that can't be made current is destroyed with `made`, and `create` can go on to the
    // next display.
    return made->enter() ? std::move(made) : nullptr;
}

std::unique_ptr<offscreen_gl> offscreen_gl::create() {
    if (!egl().are_there()) return nullptr;
    // Where a GPU draws the windows, it shows the pictures, too.
    std::unique_ptr<offscreen_gl> made = create_on(window_display());
    return made ? std::move(made) : create_on(offscreen_display());
}

offscreen_gl::~offscreen_gl() {
    // EGL puts off destroying a context that is still current, so the thread gets its own back
    // first.
    if (entered == this) leave();
    egl().destroy_context(display_, context_);
}

offscreen_gl* offscreen_gl::current() { return entered; }

bool offscreen_gl::draw_texture(gool::graphics& g, unsigned texture, gool::size size, const gool::rectf& to) const {
    SkCanvas* canvas = canvas_of(g);
    GrRecordingContext* gpu = canvas ? canvas->recordingContext() : nullptr;
    if (!gpu || !shares_textures(gpu, display_)) return false;
    const GrBackendTexture shown =
        GrBackendTextures::MakeGL(size.width, size.height, skgpu::Mipmapped::kNo, {GL_TEXTURE_2D, texture, GL_RGBA8});
    // Skia borrows the texture without taking it over: the caller has to keep it until the drawing
    // is done.
    const sk_sp<SkImage> image = SkImages::BorrowTextureFrom(gpu, shown, kBottomLeft_GrSurfaceOrigin,
                                                             kRGBA_8888_SkColorType, kPremul_SkAlphaType, nullptr);
    if (image) canvas->drawImageRect(image, to_sk(to), SkSamplingOptions(SkFilterMode::kLinear));
    return image != nullptr;
}

bool offscreen_gl::enter() {
    if (entered == this) return true;
    // Noted only when coming from outside: after entering A and then B, `leave` still goes back to
    // what was there before A.
    if (!entered)
        outer = {egl().get_current_display(), egl().get_current_surface(EGL_DRAW), egl().get_current_surface(EGL_READ),
                 egl().get_current_context()};
    if (!egl().make_current(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, context_)) return false;
    entered = this;
    return true;
}

void offscreen_gl::leave() {
    const offscreen_gl* last = std::exchange(entered, nullptr);
    if (!last) return;
    // With nothing current before, there is no outer display either, so the last context's own
    // serves to release it.
    if (outer.context)
        egl().make_current(outer.display, outer.draw, outer.read, outer.context);
    else
        egl().make_current(last->display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

void* offscreen_gl::function(const char* name) {
    return name && egl().are_there() ? reinterpret_cast<void*>(egl().get_address(name)) : nullptr;
}

}  // namespace xskia

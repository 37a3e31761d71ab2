// Frames in a host's own OpenGL context.
#include "graphics/skia/skia_access.h"
#include "graphics/skia/window_context.h"

#include "include/core/SkColorSpace.h"
#include "include/gpu/ganesh/GrBackendSurface.h"
#include "include/gpu/ganesh/GrDirectContext.h"
#include "include/gpu/ganesh/SkSurfaceGanesh.h"
#include "include/gpu/ganesh/gl/GrGLAssembleInterface.h"
#include "include/gpu/ganesh/gl/GrGLBackendSurface.h"
#include "include/gpu/ganesh/gl/GrGLDirectContext.h"
#include "include/gpu/ganesh/gl/GrGLInterface.h"

#include <GLES3/gl3.h>

namespace xskia {

namespace {

class host_gl_context final : public window_context {
public:
    // Without glGetIntegerv or a GrDirectContext, resize returns early, surface_ stays null and
    // create_host_gl_context gives nullptr.
    host_gl_context(gool::size size, gl_lookup lookup)
        : get_integer_(reinterpret_cast<decltype(get_integer_)>(lookup("glGetIntegerv"))) {
        auto find = [](void* lookup, const char name[]) {
            return reinterpret_cast<GrGLFuncPtr>(reinterpret_cast<gl_lookup>(lookup)(name));
        };
        if (get_integer_)
            gpu_ = GrDirectContexts::MakeGL(GrGLMakeAssembledInterface(reinterpret_cast<void*>(lookup), find));
        resize(size);
    }
    ~host_gl_context() override {
        // The surface goes first, since it holds on to resources of the context that is about to
        // be abandoned.
        surface_ = nullptr;
        if (gpu_) gpu_->releaseResourcesAndAbandonContext();
    }

    bool is_working() const { return surface_ != nullptr; }
    backend_kind kind() const override { return backend_kind::open_gl; }

    // The host has used the context since, and may have bound another framebuffer.
    bool activate() override {
        if (!gpu_) return false;
        // Skia remembers which GL state it has set and skips what it believes unchanged; after the
        // host's calls that memory may be wrong, so it has to be dropped before any drawing.
        gpu_->resetContext();
        if (get(GL_DRAW_FRAMEBUFFER_BINDING) != framebuffer_) resize(get_size());
        return true;
    }

    void resize(gool::size size) override {
        surface_ = nullptr;
        if (!gpu_) return;
        // Samples and stencil bits below are also those of the framebuffer bound now, so the
        // host's context must be current with its target bound. activate compares against this
        // number and wraps anew when it differs.
        framebuffer_ = get(GL_DRAW_FRAMEBUFFER_BINDING);
        const GrGLFramebufferInfo target{GrGLuint(framebuffer_), GL_RGBA8};
        const SkSurfaceProps props = surface_props();
        // OpenGL counts rows from the bottom, hence the origin. The framebuffer stays the host's,
        // as it is only wrapped.
        surface_ = SkSurfaces::WrapBackendRenderTarget(
            gpu_.get(),
            GrBackendRenderTargets::MakeGL(size.width, size.height, get(GL_SAMPLES), get(GL_STENCIL_BITS), target),
            kBottomLeft_GrSurfaceOrigin, kRGBA_8888_SkColorType, nullptr, &props);
    }

    // Hands the recorded drawing to OpenGL, whatever the damage; buffers are not swapped here.
    void present(const gool::damage&) override { gpu_->flushAndSubmit(); }

private:
    int get(GLenum name) const {
        GLint value = 0;
        get_integer_(name, &value);
        return value;
    }

    decltype(&glGetIntegerv) get_integer_;
    sk_sp<GrDirectContext> gpu_;
    int framebuffer_ = 0;
};

}  // namespace

std::unique_ptr<window_context> create_host_gl_context(gool::size size, gl_lookup lookup) {
    if (!lookup) return nullptr;
    auto context = std::make_unique<host_gl_context>(size, lookup);
    return context->is_working() ? std::move(context) : nullptr;
}

}  // namespace xskia

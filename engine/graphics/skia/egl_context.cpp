#include "graphics/skia/egl_context.h"

#include "graphics/skia/egl_library.h"
#include "graphics/skia/skia_access.h"
#include "graphics/skia/window_context.h"

#include "include/core/SkCanvas.h"
#include "include/core/SkColorSpace.h"
#include "include/gpu/ganesh/GrBackendSurface.h"
#include "include/gpu/ganesh/GrDirectContext.h"
#include "include/gpu/ganesh/SkSurfaceGanesh.h"
#include "include/gpu/ganesh/gl/GrGLAssembleInterface.h"
#include "include/gpu/ganesh/gl/GrGLBackendSurface.h"
#include "include/gpu/ganesh/gl/GrGLDirectContext.h"
#include "include/gpu/ganesh/gl/GrGLInterface.h"

#include <GLES3/gl3.h>

#include <filesystem>

namespace xskia {

namespace {

// Those that may draw each other's textures.
struct sharing_gpu {
    const GrRecordingContext* gpu;
    EGLDisplay display;
};
thread_local std::vector<sharing_gpu> sharing;

// What is current on this thread, whose host may have contexts of its own.
class current_context {
public:
    void restore(EGLDisplay ours) const {
        if (context_)
            egl().make_current(display_, draw_, read_, context_);
        else
            egl().make_current(ours, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    }

private:
    EGLDisplay display_ = egl().get_current_display();
    EGLSurface draw_ = egl().get_current_surface(EGL_DRAW), read_ = egl().get_current_surface(EGL_READ);
    EGLContext context_ = egl().get_current_context();
};

// The GPU with all that it has been given: programs, letters and pictures. The windows of a thread share one, so that a
// menu opens without making them anew.
class gpu_store {
public:
    gpu_store(EGLDisplay display, EGLConfig config) : display_(display) {
        const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_NONE};
        // For windows of any visual, where the driver can do that.
        for (EGLConfig each : {EGLConfig(EGL_NO_CONFIG_KHR), config}) {
            if (!context_) context_ = egl().create_context(display, each, shared_root(display), version);
        }
    }
    gpu_store(const gpu_store&) = delete;
    ~gpu_store() {
        std::erase_if(sharing, [this](const sharing_gpu& s) { return s.gpu == skia_.get(); });
        const current_context before;
        if (skia_ && enter(EGL_NO_SURFACE)) {
            skia_->releaseResourcesAndAbandonContext();
            skia_ = nullptr;
            before.restore(display_);
        }
        if (context_) egl().destroy_context(display_, context_);
    }

    bool enter(EGLSurface shown) { return context_ && egl().make_current(display_, shown, shown, context_); }
    // To be called when it is entered.
    GrDirectContext* skia() {
        if (skia_) return skia_.get();
        skia_ = GrDirectContexts::MakeGL(GrGLMakeNativeInterface());
        sharing.push_back({skia_.get(), display_});
        return skia_.get();
    }

private:
    const EGLDisplay display_;
    EGLContext context_ = EGL_NO_CONTEXT;
    sk_sp<GrDirectContext> skia_;
};

thread_local std::weak_ptr<gpu_store> store_of_windows;

class egl_context final : public window_context {
public:
    egl_context(gool::size size, const x11_drawable* window)
        : display_(window ? open_window_display(window->connection) : offscreen_display()) {
        egl().bind_api(EGL_OPENGL_ES_API);
        if (!display_ || !choose_config(window)) return;
        if (window) {
            window_ = egl().create_window_surface(display_, config_, window->id, nullptr);
            is_there_ = window->is_there;
            sync_ = window->sync;
            if (!window_) return;
            store_ = store_of_windows.lock();
        }
        if (!store_ || !activate()) {
            store_ = std::make_shared<gpu_store>(display_, config_);
            is_lost_ = false;
            if (!activate()) return;
            if (window) store_of_windows = store_;
        }
        if (window_) egl().swap_interval(display_, 0);  // the loop keeps time for all windows; none may hold it up
        gpu_ = store_->skia();
        resize(size);
        deactivate();
    }

    ~egl_context() override {
        if (surface_ && activate()) {
            drop_surface();
            deactivate();
        }
        if (window_) egl().destroy_surface(display_, window_);
    }

    bool is_working() const { return surface_ != nullptr; }
    bool is_lost() const override { return is_lost_; }
    backend_kind kind() const override { return backend_kind::gpu; }

    bool activate() override {
        before_ = {};
        is_lost_ = is_lost_ || !store_->enter(window_);
        return !is_lost_;
    }
    void deactivate() override { before_.restore(display_); }

    void resize(gool::size size) override {
        if (!gpu_) return;
        drop_surface();
        const SkSurfaceProps props = surface_props();
        surface_ = SkSurfaces::RenderTarget(gpu_, skgpu::Budgeted::kNo,
                                            SkImageInfo::MakeN32Premul(size.width, size.height), 0, &props);
    }

    void present(const gool::damage&) override {
        if (!surface_) return;
        if (!window_) return gpu_->flushAndSubmit();
        const gool::size now = window_size();
        // The driver's buffers may follow the window's size only once they have been swapped. A window that got another
        // size before it was first shown has one more of the old one.
        const int old_buffers = now == shown_size_ ? 0 : !shown_size_.width ? 2 : 1;
        shown_size_ = now;
        for (int i = 0; i <= old_buffers; ++i) show();
        sync_();
    }

private:
    // Skia would keep the memory for another one of just this size.
    void drop_surface() {
        surface_ = nullptr;
        gpu_->purgeUnlockedResources(GrPurgeResourceOptions::kScratchResourcesOnly);
    }

    gool::size window_size() const {
        EGLint width = 0, height = 0;
        egl().query_surface(display_, window_, EGL_WIDTH, &width);
        egl().query_surface(display_, window_, EGL_HEIGHT, &height);
        return {width, height};
    }

    // A swap leaves the window's own buffer undefined, so the frame is kept in ours and copied. The window may have
    // another size yet, and counts its rows from below.
    void show() {
        GrGLFramebufferInfo info{0, GL_RGBA8};
        sk_sp<SkSurface> buffer = SkSurfaces::WrapBackendRenderTarget(
            gpu_, GrBackendRenderTargets::MakeGL(shown_size_.width, shown_size_.height, 0, 0, info),
            kBottomLeft_GrSurfaceOrigin, kRGBA_8888_SkColorType, nullptr, nullptr);
        if (!buffer || !buffer->width()) return void(is_lost_ = true);
        SkPaint copy;
        copy.setBlendMode(SkBlendMode::kSrc);
        surface_->draw(buffer->getCanvas(), 0, 0, SkSamplingOptions(), &copy);
        gpu_->flushAndSubmit();
        is_lost_ = !is_there_() || !egl().swap_buffers(display_, window_);
    }

    // A window shows only what was drawn for its own visual, whether that has alpha or not; without one, any will do.
    bool choose_config(const x11_drawable* window) {
        const EGLint wanted[] = {EGL_SURFACE_TYPE,
                                 window ? EGL_WINDOW_BIT : EGL_PBUFFER_BIT,
                                 EGL_RENDERABLE_TYPE,
                                 EGL_OPENGL_ES3_BIT,
                                 EGL_RED_SIZE,
                                 8,
                                 EGL_GREEN_SIZE,
                                 8,
                                 EGL_BLUE_SIZE,
                                 8,
                                 EGL_NONE};
        EGLint count = 0;
        egl().choose_config(display_, wanted, nullptr, 0, &count);
        std::vector<EGLConfig> found(size_t(count), nullptr);
        egl().choose_config(display_, wanted, found.data(), count, &count);
        const auto find = [&](EGLint attribute, unsigned long value) {
            for (EGLConfig each : found) {
                EGLint its = 0;
                egl().get_config_attribute(display_, each, attribute, &its);
                if (!config_ && its == EGLint(value)) config_ = each;
            }
        };
        if (!window && count) config_ = found[0];
        if (window) find(EGL_NATIVE_VISUAL_ID, window->visual);
        // Mesa names no visual with alpha, and draws in such windows all the same.
        if (window && window->is_see_through) find(EGL_ALPHA_SIZE, 8);
        return config_;
    }

    EGLDisplay display_;
    EGLConfig config_ = nullptr;
    std::shared_ptr<gpu_store> store_;
    GrDirectContext* gpu_ = nullptr;
    current_context before_;  // when this one was activated
    EGLSurface window_ = EGL_NO_SURFACE;
    std::function<bool()> is_there_;
    std::function<void()> sync_;
    gool::size shown_size_;
    bool is_lost_ = false;
};

}  // namespace

std::unique_ptr<window_context> create_egl_context(gool::size size, const x11_drawable* window) {
    if (!egl().are_there()) return nullptr;
    auto context = std::make_unique<egl_context>(size, window);
    return context->is_working() ? std::move(context) : nullptr;
}

bool shares_textures(const GrRecordingContext* gpu, void* display) {
    return std::any_of(sharing.begin(), sharing.end(),
                       [&](const sharing_gpu& s) { return s.gpu == gpu && s.display == display; });
}

bool has_egl_hardware() {
    static const bool found = [] {
        // Looked for first: a driver that plays the GPU takes long to load.
        std::error_code none;
        if (!std::filesystem::exists("/dev/dri", none) && !std::filesystem::exists("/dev/nvidiactl", none))
            return false;
        std::unique_ptr<window_context> probe = create_egl_context({1, 1});
        if (!probe || !probe->activate()) return false;
        const auto get_string = reinterpret_cast<decltype(&glGetString)>(egl().get_address("glGetString"));
        std::string_view renderer = reinterpret_cast<const char*>(get_string(GL_RENDERER));
        probe->deactivate();
        for (std::string_view software : {"llvmpipe", "softpipe", "swrast", "SwiftShader"}) {
            if (renderer.find(software) != renderer.npos) return false;
        }
        return true;
    }();
    return found;
}

bool egl_draws_windows() {
    const backend_kind wished = default_backend();
    return wished == backend_kind::open_gl || (wished > backend_kind::open_gl && has_egl_hardware());
}

}  // namespace xskia

// Skia calls it by this name, too. The version of its own, which this one replaces, would load EGL with the program.
sk_sp<const GrGLInterface> GrGLMakeNativeInterface() {
    return GrGLMakeAssembledGLESInterface(nullptr,
                                          [](void*, const char name[]) { return xskia::egl().get_address(name); });
}

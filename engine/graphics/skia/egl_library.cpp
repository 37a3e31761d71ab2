#include "graphics/skia/egl_library.h"

#include <vector>

namespace xskia {

const egl_library& egl() {
    static const egl_library library;
    return library;
}

EGLDisplay shared_display(bool for_windows) {
    auto open = [](EGLDisplay display) {
        return egl().initialize(display, nullptr, nullptr) ? display : EGL_NO_DISPLAY;
    };
    if (for_windows) {
        static EGLDisplay display = open(egl().get_display(EGL_DEFAULT_DISPLAY));
        return display;
    }
    static EGLDisplay display =
        open(egl().get_platform_display(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr));
    return display;
}

EGLContext shared_root(EGLDisplay display) {
    struct root {
        EGLDisplay display;
        EGLContext context;
    };
    struct thread_roots {
        std::vector<root> all;
        ~thread_roots() {
            for (const root& r : all) egl().destroy_context(r.display, r.context);
        }
    };
    static thread_local thread_roots roots;
    for (const root& known : roots.all) {
        if (known.display == display) return known.context;
    }
    const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_NONE};
    const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_NONE};
    EGLConfig config = nullptr;
    EGLint count = 0;
    egl().choose_config(display, wanted, &config, 1, &count);
    const EGLContext made = count ? egl().create_context(display, config, EGL_NO_CONTEXT, version) : EGL_NO_CONTEXT;
    if (made) roots.all.push_back({display, made});
    return made;
}

}  // namespace xskia

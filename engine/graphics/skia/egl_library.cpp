#include "graphics/skia/egl_library.h"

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

}  // namespace xskia

/*
 * Opens displays on demand and gives each thread a root context, through which its other contexts
 * share their objects. Windows use their thread's display, kept in of_windows until
 * close_window_display; other work uses one offscreen display for the whole process. Each root is
 * made when it is first asked for.
 */
#include "graphics/skia/egl_library.h"

namespace xskia {

namespace {

// Those of a thread that share their objects, and the one through which they do.
struct sharing_contexts {
    EGLDisplay display;
    EGLContext root;
    bool is_open;
};

// Plain data: the connection may close after the thread's objects have gone.
thread_local sharing_contexts of_windows;

EGLDisplay open(EGLenum platform, void* native) {
    const EGLDisplay display = egl().get_platform_display(platform, native, nullptr);
    return egl().initialize(display, nullptr, nullptr) ? display : EGL_NO_DISPLAY;
}

EGLContext create_root(EGLDisplay display) {
    const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_NONE};
    const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_NONE};
    EGLConfig config = nullptr;
    EGLint count = 0;
    egl().choose_config(display, wanted, &config, 1, &count);
    return count ? egl().create_context(display, config, EGL_NO_CONTEXT, version) : EGL_NO_CONTEXT;
}

}  // namespace

const egl_library& egl() {
    static const egl_library library;
    return library;
}

EGLDisplay offscreen_display() {
    static EGLDisplay display = open(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY);
    return display;
}

EGLDisplay window_display() { return of_windows.display; }

EGLDisplay open_window_display(void* x11_connection) {
    // Tried only once: is_open is set even when opening fails, so later calls get the same answer,
    // whatever connection they pass, until close_window_display resets it.
    if (!std::exchange(of_windows.is_open, true)) of_windows.display = open(EGL_PLATFORM_X11_KHR, x11_connection);
    return of_windows.display;
}

void close_window_display() {
    const sharing_contexts closing = std::exchange(of_windows, {});
    if (!closing.display) return;
    // EGL keeps a context for as long as it is current, even when its display is terminated, so it
    // is released first.
    if (egl().get_current_display() == closing.display)
        egl().make_current(closing.display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    egl().terminate(closing.display);
}

EGLContext shared_root(EGLDisplay display) {
    // The null check matters: of_windows.display is null too until a window display is open, and
    // would match.
    if (display && display == of_windows.display) {
        if (!of_windows.root) of_windows.root = create_root(display);
        return of_windows.root;
    }
    struct offscreen_root {
        EGLContext context = create_root(offscreen_display());
        ~offscreen_root() {
            if (context) egl().destroy_context(offscreen_display(), context);
        }
    };
    static thread_local offscreen_root root;
    return root.context;
}

}  // namespace xskia

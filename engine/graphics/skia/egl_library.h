// The system's EGL, and the displays that the process has opened with it.
#pragma once

#include "foundation/shared_libraries.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>

namespace xskia {

// Loaded for the first window that wants a GPU: programs that never open one start faster.
struct egl_library : tool::library_functions {
    egl_library() : library_functions({"libEGL.so.1"}) {}

    decltype(&eglGetProcAddress) get_address = find("eglGetProcAddress");
    decltype(&eglGetPlatformDisplay) get_platform_display = find("eglGetPlatformDisplay");
    decltype(&eglGetConfigAttrib) get_config_attribute = find("eglGetConfigAttrib");
    decltype(&eglGetCurrentContext) get_current_context = find("eglGetCurrentContext");
    decltype(&eglGetCurrentDisplay) get_current_display = find("eglGetCurrentDisplay");
    decltype(&eglGetCurrentSurface) get_current_surface = find("eglGetCurrentSurface");
    decltype(&eglInitialize) initialize = find("eglInitialize");
    decltype(&eglTerminate) terminate = find("eglTerminate");
    decltype(&eglBindAPI) bind_api = find("eglBindAPI");
    decltype(&eglChooseConfig) choose_config = find("eglChooseConfig");
    decltype(&eglCreateContext) create_context = find("eglCreateContext");
    decltype(&eglDestroyContext) destroy_context = find("eglDestroyContext");
    decltype(&eglCreateWindowSurface) create_window_surface = find("eglCreateWindowSurface");
    decltype(&eglDestroySurface) destroy_surface = find("eglDestroySurface");
    decltype(&eglMakeCurrent) make_current = find("eglMakeCurrent");
    decltype(&eglQuerySurface) query_surface = find("eglQuerySurface");
    decltype(&eglSwapBuffers) swap_buffers = find("eglSwapBuffers");
    decltype(&eglSwapInterval) swap_interval = find("eglSwapInterval");
};

const egl_library& egl();

// For what needs no window. Stays open as long as the process.
EGLDisplay offscreen_display();

// That of this thread's windows: their own X11 connection, so that the driver hears of a window, of its size and of all
// else in the order in which it happens. None before the first window is drawn there.
EGLDisplay window_display();
EGLDisplay open_window_display(void* x11_connection);
// Nothing may draw there any more. To be called before the connection closes.
void close_window_display();

// All contexts of this thread on one of these displays share their objects with this one, which does nothing else: none
// of them takes anything along when it ends. None where there is no driver.
EGLContext shared_root(EGLDisplay);

}  // namespace xskia

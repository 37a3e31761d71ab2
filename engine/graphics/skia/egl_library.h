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
    decltype(&eglGetDisplay) get_display = find("eglGetDisplay");
    decltype(&eglGetPlatformDisplay) get_platform_display = find("eglGetPlatformDisplay");
    decltype(&eglGetConfigAttrib) get_config_attribute = find("eglGetConfigAttrib");
    decltype(&eglGetCurrentContext) get_current_context = find("eglGetCurrentContext");
    decltype(&eglGetCurrentDisplay) get_current_display = find("eglGetCurrentDisplay");
    decltype(&eglGetCurrentSurface) get_current_surface = find("eglGetCurrentSurface");
    decltype(&eglInitialize) initialize = find("eglInitialize");
    decltype(&eglBindAPI) bind_api = find("eglBindAPI");
    decltype(&eglChooseConfig) choose_config = find("eglChooseConfig");
    decltype(&eglCreateContext) create_context = find("eglCreateContext");
    decltype(&eglDestroyContext) destroy_context = find("eglDestroyContext");
    decltype(&eglCreateWindowSurface) create_window_surface = find("eglCreateWindowSurface");
    decltype(&eglDestroySurface) destroy_surface = find("eglDestroySurface");
    decltype(&eglMakeCurrent) make_current = find("eglMakeCurrent");
    decltype(&eglSwapBuffers) swap_buffers = find("eglSwapBuffers");
};

const egl_library& egl();

// Stays open as long as the process: closing it would end the contexts of all windows.
EGLDisplay shared_display(bool for_windows);

// All contexts of this thread and display share their objects with this one, which does nothing else: none of them
// takes anything along when it ends. None where there is no driver.
EGLContext shared_root(EGLDisplay);

}  // namespace xskia

// Pages in the OpenGL context of a host.
#include "api/fenlow_events.h"
#include "platform/windowless/records.h"
#include "view/window_registry.h"

#include <gtest/gtest.h>

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES3/gl3.h>
#include <dlfcn.h>

#include <cstdlib>
#include <vector>

namespace {

constexpr int width = 200, height = 100;
using pixels = std::vector<uint32_t>;

// The functions of the system's library, as hosts find them.
template <class Function>
Function* find_egl(const char* name) {
    // Loaded at the first call and kept for the rest of the run. Without the library each lookup
    // gives null.
    static void* const library = dlopen("libEGL.so.1", RTLD_NOW | RTLD_LOCAL);
    return library ? reinterpret_cast<Function*>(dlsym(library, name)) : nullptr;
}
void* find_gl(const char* name) {
    // Needs the EGL library, as the result of the lookup is called at once. The test skips before
    // it gets here if there is none.
    return reinterpret_cast<void*>(find_egl<decltype(eglGetProcAddress)>("eglGetProcAddress")(name));
}
// The headers give just the type, and the address comes from the lookup by name, so the test need
// not be linked with EGL or OpenGL.
#define EGL_CALL(name) find_egl<decltype(name)>(#name)
#define GL_CALL(name) reinterpret_cast<decltype(&name)>(find_gl(#name))

// Draws the same page by one of two ways. With kind 0 the view paints into memory; with kind 1
// device is the function that finds OpenGL's functions, and the picture lands in the framebuffer
// that is bound. The address of handle stands for the window, so the view is destroyed before the
// function returns.
pixels draw(uint32_t surface_kind, void* device, void* memory) {
    int handle;
    auto send = [&](auto record) { return api::dispatch_proc_x(&handle, &record); };
    EXPECT_TRUE(send(fenlow_view_create{FENLOW_VIEW_CREATE, surface_kind, device}));
    pixels shown(width * height);
    // The stride is in bytes, 200 * 4 = 800 for a row.
    send(fenlow_view_size{
        .code = FENLOW_VIEW_SIZE, .width = width, .height = height, .pixels = memory, .stride = width * 4});
    html::window_registry::find_window(&handle)->load_url(
        "data:text/html,<body style='margin:0;background:white'><p style='margin:0;font:30px serif'>Text</p><div "
        "style='width:80px;height:40px;background:linear-gradient(red,blue)'></div>");
    EXPECT_TRUE(send(fenlow_view_render{.code = FENLOW_VIEW_RENDER, .area = {0, 0, width, height}}));
    if (device) {
        GL_CALL(glReadPixels)(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, shown.data());
    } else {
        std::copy_n(static_cast<uint32_t*>(memory), shown.size(), shown.begin());
    }
    send(fenlow_view_destroy{FENLOW_VIEW_DESTROY});
    return shown;
}

TEST(HostFramebuffer, HasThePictureOfAPixelBuffer) {
    if (!EGL_CALL(eglGetPlatformDisplay)) GTEST_SKIP() << "there is no EGL";
    // A surfaceless display needs neither a server nor a screen.
    const EGLDisplay display =
        EGL_CALL(eglGetPlatformDisplay)(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    ASSERT_TRUE(EGL_CALL(eglInitialize)(display, nullptr, nullptr));
    EGL_CALL(eglBindAPI)(EGL_OPENGL_ES_API);
    const EGLint wanted[] = {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_NONE};
    const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_NONE};
    EGLConfig config;
    EGLint count = 0;
    ASSERT_TRUE(EGL_CALL(eglChooseConfig)(display, wanted, &config, 1, &count) && count);
    const EGLContext context = EGL_CALL(eglCreateContext)(display, config, EGL_NO_CONTEXT, version);
    // The context is current without any surface, so there is no default framebuffer to draw to.
    // The one made below takes its place and must stay bound while the view draws and the pixels
    // are read.
    ASSERT_TRUE(EGL_CALL(eglMakeCurrent)(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context));
    GLuint framebuffer, colors;
    GL_CALL(glGenFramebuffers)(1, &framebuffer);
    GL_CALL(glBindFramebuffer)(GL_FRAMEBUFFER, framebuffer);
    GL_CALL(glGenRenderbuffers)(1, &colors);
    GL_CALL(glBindRenderbuffer)(GL_RENDERBUFFER, colors);
    GL_CALL(glRenderbufferStorage)(GL_RENDERBUFFER, GL_RGBA8, width, height);
    GL_CALL(glFramebufferRenderbuffer)(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, colors);

    pixels memory(width * height);
    // The context stays current during both calls, but the first one has no device and leaves its
    // picture in memory.
    const pixels expected = draw(0, nullptr, memory.data()), seen = draw(1, reinterpret_cast<void*>(&find_gl), nullptr);
    int different = 0, painted = 0;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            // From the bottom up, and with red first.
            const uint32_t a = expected[size_t(y * width + x)], b = seen[size_t((height - 1 - y) * width + x)];
            // Pure red is 0xFFFF0000 in the buffer. OpenGL's bytes FF 00 00 FF read as 0xFF0000FF
            // on a little-endian machine, so its red is in the lowest byte and the difference is
            // 0.
            const int red = int(a >> 16 & 0xFF) - int(b & 0xFF), blue = int(a & 0xFF) - int(b >> 16 & 0xFF);
            // Up to 16 of 255 levels may come from rounding and smoothing, in the gradient as well
            // as in the letters.
            different += std::abs(red) > 16 || std::abs(blue) > 16;
            painted += a != 0xFFFFFFFF;
        }
    }
    // The box alone has 3200 pixels that aren't white, so more than that means that the text is
    // there too. Two empty pictures would otherwise pass as equal.
    EXPECT_GT(painted, 80 * 40);
    EXPECT_LT(different, 40) << "along the edges of letters";
    // A context that is current lives on after it is destroyed, so it is released first.
    EGL_CALL(eglMakeCurrent)(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    EGL_CALL(eglDestroyContext)(display, context);
}

}  // namespace

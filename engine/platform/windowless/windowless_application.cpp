/*
 * Holds the one application object for views without a window, makes the drawing context that fits
 * a kind of surface, and gives fixed metrics.
 */
#include "platform/windowless/windowless_application.h"

namespace lite {

application& application::instance() {
    // Allocated and never freed, so it still exists while other static objects are destroyed at
    // exit.
    static tool::handle<application>& the_one = *new tool::handle<application>(new application);
    return *the_one;
}

std::unique_ptr<xskia::window_context> application::create_window_context(surface_kind kind, const host_pixels& host,
                                                                          void* host_device) {
    switch (kind) {
        case surface_kind::pixels: return std::make_unique<raster_window_context>(host);
        case surface_kind::open_gl:
            // Here host_device is the function that looks up OpenGL's functions.
            return xskia::create_host_gl_context(host.size, reinterpret_cast<xskia::gl_lookup>(host_device));
        default: return nullptr;
    }
}

// The same on every system, as nobody's desktop is around the view.
int system_metric(int length_keyword) {
    switch (length_keyword) {
        case 19:
        case 20: return 16;
        case 21:
        case 22:
        case 25:
        case 26:
        case 27: return 24;
        case 23: return 1;
        case 24: return 2;
        case 28: return 0;
        default: return 10;
    }
}

}  // namespace lite

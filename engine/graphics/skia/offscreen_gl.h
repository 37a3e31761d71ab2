// OpenGL ES 3 without a window, for those who draw into textures of their own.
#pragma once

#include "graphics/drawing_interface.h"

#include <memory>

namespace xskia {

// Belongs to its thread, whose other contexts know its textures, buffers and programs: these don't end with it.
class offscreen_gl {
public:
    // Null without a driver.
    static std::unique_ptr<offscreen_gl> create();
    ~offscreen_gl();
    offscreen_gl(const offscreen_gl&) = delete;

    // Makes it the thread's context, until `leave` or until another one is entered. Those who need another context
    // meanwhile give this one back: asking each time who is current would take longer than most calls of GL.
    bool enter();
    // Gives the thread back the context that it had before the first of these was entered.
    static void leave();
    static offscreen_gl* current();  // null when none is entered

    static void* function(const char* name);

    // Draws a texture of this context, whose first row is the lowest, without reading it back. False where the drawing
    // isn't done by the same GPU.
    bool draw_texture(gool::graphics&, unsigned texture, gool::size, const gool::rectf& to) const;

private:
    offscreen_gl(void* display, void* context) : display_(display), context_(context) {}
    static std::unique_ptr<offscreen_gl> create_on(void* display);

    void *const display_, *const context_;
};

}  // namespace xskia

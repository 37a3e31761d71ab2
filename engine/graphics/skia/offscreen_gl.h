// OpenGL ES 3 without a window, for those who draw into textures of their own.
#pragma once

#include <memory>

namespace xskia {

// Belongs to its thread. All that it has made ends with it.
class offscreen_gl {
public:
    // Null without a driver, and where the host wants no GPU to be used.
    static std::unique_ptr<offscreen_gl> create();
    ~offscreen_gl();
    offscreen_gl(const offscreen_gl&) = delete;

    // Makes it the thread's context, until `leave` or until another one is entered. Whoever needs a context of his own
    // meanwhile gives this one back: asking each time who is current would take longer than most calls of GL.
    bool enter();
    // Gives the thread back the context that it had before the first of these was entered.
    static void leave();

    static void* function(const char* name);

private:
    explicit offscreen_gl(void* context) : context_(context) {}

    void* const context_;
};

}  // namespace xskia

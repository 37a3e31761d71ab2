/*
 * Fills the table of function pointers by looking up each listed name with its gl prefix, and
 * reports whether all were found.
 */
#include "script/webgl/gl_functions.h"

#include "graphics/skia/offscreen_gl.h"

namespace qjs {

bool gl_functions::load() {
    bool is_complete = true;
#define LOOK_UP(name)                                                                    \
    name = reinterpret_cast<decltype(name)>(xskia::offscreen_gl::function("gl" #name)); \
    is_complete &= name != nullptr;
    GL_FUNCTIONS(LOOK_UP)
#undef LOOK_UP
    return is_complete;
}

}  // namespace qjs

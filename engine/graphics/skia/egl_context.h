// OpenGL ES through EGL, with or without a display.
#pragma once

namespace xskia {

// Whether a GPU does the work; found out once.
bool has_egl_hardware();

}  // namespace xskia

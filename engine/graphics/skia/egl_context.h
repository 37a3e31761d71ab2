// OpenGL ES through EGL, with or without a display.
#pragma once

class GrRecordingContext;

namespace xskia {

// Whether a GPU does the work; found out once.
bool has_egl_hardware();

// Whether what draws there knows the textures of this thread's other contexts on that display.
bool shares_textures(const GrRecordingContext*, void* display);

}  // namespace xskia

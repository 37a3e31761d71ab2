// OpenGL ES through EGL, with or without a display.
#pragma once

class GrRecordingContext;

namespace xskia {

// Whether a GPU does the work; found out once.
bool has_egl_hardware();
// Whether new windows are drawn there: by a GPU or, where the host wants OpenGL itself, also by a driver that plays
// one.
bool egl_draws_windows();

// Whether what draws there knows the textures of this thread's other contexts on that display.
bool shares_textures(const GrRecordingContext*, void* display);

}  // namespace xskia

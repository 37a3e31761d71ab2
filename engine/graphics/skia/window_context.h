// Where the frames of a window are drawn: in memory, or through OpenGL ES.
#pragma once

#include "graphics/damage.h"

#include "include/core/SkSurface.h"

#include <functional>
#include <memory>
#include <string_view>

namespace xskia {

// The numbers that hosts and windows use.
enum class backend_kind { unknown = 0, software = 1, raster = 4, open_gl = 5, metal = 7, gpu = 9 };

// Unknown unless the name is exactly one of those that hosts may give.
backend_kind backend_by_name(std::string_view);
// For new windows; the GPU at first. False, and all as it was, for a name that is unknown.
backend_kind default_backend();
void set_default_backend(backend_kind);
bool set_default_backend(std::string_view name);

// Used by one thread at a time, between activate and deactivate.
class window_context {
public:
    virtual ~window_context() = default;
    virtual backend_kind kind() const = 0;
    bool is_gpu() const { return kind() == backend_kind::gpu; }
    virtual bool activate() { return true; }
    virtual void deactivate() {}
    // Empties the surface.
    virtual void resize(gool::size) = 0;
    gool::size get_size() const;
    // Keeps what was drawn on it from frame to frame. Null when there is no room for it.
    SkSurface* surface() const { return surface_.get(); }
    // Shows the surface in the window: these parts of it at least.
    virtual void present(const gool::damage& /*changed*/) {}
    // Nothing that is drawn there will show any more.
    virtual bool is_lost() const { return false; }

protected:
    sk_sp<SkSurface> surface_;
};

// Without a window. Null for kinds that have no window context here. Where the GPU is only played by the processor,
// drawing in memory is faster, and is what one gets.
std::unique_ptr<window_context> create_window_context(backend_kind, gool::size);

std::unique_ptr<window_context> create_raster_context(gool::size);
struct x11_drawable {
    void* connection;
    unsigned long id, visual;
    bool is_see_through;
    std::function<bool()> is_there;  // asked before each picture: drivers may wait for a lost display without end
    std::function<void()> sync;  // after each picture: the driver may leave its requests unsent, and read the events
};
// Also without a window, and without any display. Null when there is no driver, or none for windows of this visual.
std::unique_ptr<window_context> create_egl_context(gool::size, const x11_drawable* = nullptr);
// Draws into the framebuffer that a host has bound, in the context that is current on its thread whenever this is used.
using gl_lookup = void* (*)(const char* name);
std::unique_ptr<window_context> create_host_gl_context(gool::size, gl_lookup);

}  // namespace xskia

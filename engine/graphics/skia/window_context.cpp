/*
 * Creates what a window draws on, in memory or through EGL, and holds the kind that new windows
 * get by default. Names become numbers in backend_by_name, and create_window_context turns a
 * number into a context. A request for the GPU can end in memory, so ask the result for its kind.
 */
#include "graphics/skia/window_context.h"

#include "graphics/skia/egl_context.h"
#include "graphics/skia/skia_access.h"

#include <atomic>

namespace xskia {

namespace {

// Atomic, so that one thread may set it while others read it.
std::atomic<backend_kind> default_kind{backend_kind::gpu};

class raster_context final : public window_context {
public:
    explicit raster_context(gool::size size) { resize(size); }
    backend_kind kind() const override { return backend_kind::raster; }
    void resize(gool::size size) override {
        const SkSurfaceProps props = surface_props();
        // Skia gives no surface for a width or height of 0; surface_ is null then, and get_size
        // answers with a default gool::size.
        surface_ = SkSurfaces::Raster(SkImageInfo::MakeN32Premul(size.width, size.height), &props);
    }
};

}  // namespace

backend_kind backend_by_name(std::string_view name) {
    constexpr struct {
        std::string_view name;
        int kind;
    } names[] = {{"raster", 1}, {"software", 1}, {"direct2d-warp", 2}, {"direct2d", 3},
                 {"opengl", 5}, {"vulkan", 5},   {"metal", 7},         {"gpu", 9}};
    for (const auto& n : names) {
        if (n.name == name) return backend_kind(n.kind);
    }
    return backend_kind::unknown;
}

backend_kind default_backend() { return default_kind; }
void set_default_backend(backend_kind kind) { default_kind = kind; }
bool set_default_backend(std::string_view name) {
    backend_kind kind = backend_by_name(name);
    if (kind == backend_kind::unknown) return false;
    default_kind = kind;
    return true;
}

gool::size window_context::get_size() const {
    return surface_ ? gool::size{surface_->width(), surface_->height()} : gool::size();
}

std::unique_ptr<window_context> create_raster_context(gool::size size) {
    return std::make_unique<raster_context>(size);
}

std::unique_ptr<window_context> create_window_context(backend_kind kind, gool::size size) {
    // Compared as numbers because 17 to 20 and 31 have no name in backend_kind.
    switch (int(kind)) {
        case int(backend_kind::raster): return create_raster_context(size);
        case int(backend_kind::gpu):
        case 17:
        case 18:
        case 19:
        case 20:
        case 31: {  // the same, as hosts ask for it with a certain driver
            if (has_egl_hardware()) {
                // Even with hardware there, the context may fail to be made; then drawing goes to
                // memory instead of the caller getting null.
                if (auto context = create_egl_context(size)) return context;
            }
            return create_raster_context(size);
        }
        default: return nullptr;
    }
}

}  // namespace xskia

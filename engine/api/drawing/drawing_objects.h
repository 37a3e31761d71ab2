// What hosts draw with. The handles are the engine's objects, which count their references.
#pragma once

#include "api/fenlow.h"
#include "graphics/image.h"
#include "graphics/path.h"

namespace gool {
class text_layout;
}

namespace api {

inline gool::image& own(fenlow_image* i) { return *reinterpret_cast<gool::image*>(i); }
inline gool::path& own(fenlow_path* p) { return *reinterpret_cast<gool::path*>(p); }
inline gool::text_layout& own(fenlow_text* t) { return *reinterpret_cast<gool::text_layout*>(t); }

// Hosts count colours as RGBA makes them: 0xAABBGGRR.
inline gool::color own_color(uint32_t c) { return {uint8_t(c), uint8_t(c >> 8), uint8_t(c >> 16), uint8_t(c >> 24)}; }

// For the host, who gets a reference.
template <class Handle, class T>
fenlow_value_result hand_out(const tool::handle<T>& made, Handle** out) {
    if (!made) return FENLOW_VALUE_NOT_MADE;
    made->add_ref();
    *out = reinterpret_cast<Handle*>(made.get());
    return FENLOW_VALUE_OK;
}

template <class Handle>
fenlow_value_result add_reference(Handle* object) {
    if (!object) return FENLOW_VALUE_BAD_PARAMETER;
    reinterpret_cast<tool::resource*>(object)->add_ref();
    return FENLOW_VALUE_OK;
}
template <class Handle>
fenlow_value_result release_reference(Handle* object) {
    if (!object) return FENLOW_VALUE_BAD_PARAMETER;
    reinterpret_cast<tool::resource*>(object)->release();
    return FENLOW_VALUE_OK;
}

}  // namespace api

// What the library says of itself.
#include "api/api_table.h"
#include "foundation/engine_version.h"
#include "graphics/skia/offscreen_gl.h"

#include <iterator>

const char16_t* FenlowClassNameImp() { return u"fenlow-view"; }

uint32_t FenlowVersionImp(uint32_t index) {
    constexpr auto& v = tool::engine_version;
    constexpr int parts[] = {v[0], v[1], v[2], v[3], tool::engine_build};
    return index < std::size(parts) ? uint32_t(parts[index]) : 0;
}

fenlow_bool FenlowGraphicsCapsImp(uint32_t* capabilities) {
    if (!capabilities) return false;
    *capabilities = 1;
    return true;
}

void* GLGetProcAddressImp(const char* name) { return xskia::offscreen_gl::function(name); }

const graphics_api_table* FenlowGraphicsAPIImp() { return &api::drawing_functions; }
const request_api_table* FenlowRequestAPIImp() { return &api::request_functions; }

// Nobody has ever had these.
fenlow_result FenlowGetObjectImp(fenlow_element*, void*, void*) { return FENLOW_FAILED; }
fenlow_result FenlowGetElementNamespaceImp(fenlow_element*, void*) { return FENLOW_FAILED; }
fenlow_result FenlowGetAttributeByNameImp(fenlow_element*, void*, void*) { return FENLOW_FAILED; }
fenlow_result FenlowGetNthAttributeImp(fenlow_element*, uint32_t, void*, void*) { return FENLOW_FAILED; }

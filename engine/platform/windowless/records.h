// How a host drives a view without a window: by records that begin with their code.
#pragma once

#include <cstdint>

namespace api {

struct create_record {
    int32_t code = 0;
    int32_t surface_kind = 0;  // 0 for a pixel buffer
    void* host_device = nullptr;
};

struct destroy_record {
    int32_t code = 1;
};

struct size_record {
    int32_t code = 2;
    int32_t width = 0, height = 0;
    void* pixels = nullptr;  // 32 bits each: blue, green, red, alpha
    int32_t stride = 0;      // bytes from row to row
};

struct render_record {
    int32_t code = 3;
    void* element = nullptr;  // null for the whole view
    int32_t include_popups = 0;
    int32_t left = 0, top = 0, right = 0, bottom = 0;
};

struct resolution_record {
    int32_t code = 4;
    int32_t pixels_per_inch = 96;
};

struct heartbeat_record {
    int32_t code = 5;
};

// The handle is any value but null by which the host calls the view. On the thread that has created it. Answers 0 when
// there is no such view, or nothing was drawn.
int32_t dispatch_proc_x(void* handle, const void* record);

}  // namespace api

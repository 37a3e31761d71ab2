// The records that hosts and the engine pass to each other, and the callbacks that get them.
#pragma once

#include "fenlow_assets.h"

#include <stddef.h>

#ifdef __cplusplus
extern "C" {
#endif

// Handles are the objects themselves. What a function finds lives as long as its page holds it; what a function makes
// belongs to the host, which releases it.
typedef struct fenlow_element fenlow_element;
typedef struct fenlow_node fenlow_node;  // an element, a text or a comment
typedef struct fenlow_request fenlow_request;
typedef struct fenlow_archive fenlow_archive;
typedef struct fenlow_graphics fenlow_graphics;
typedef struct fenlow_image fenlow_image;
typedef struct fenlow_path fenlow_path;
typedef struct fenlow_text fenlow_text;
typedef void* fenlow_window;

typedef struct fenlow_value fenlow_value;
typedef struct fom_asset_t fom_asset_t;

typedef struct {
    int32_t x, y;
} fenlow_point;
typedef struct {
    int32_t width, height;
} fenlow_size;
typedef struct {
    int32_t left, top, right, bottom;  // right and bottom are outside
} fenlow_rect;

typedef struct {
    uint32_t color;
    float offset;  // from 0 to 1
} fenlow_color_stop;

// ---- Receivers of what functions hand out. Texts end with a zero that the length doesn't count.

typedef void (*fenlow_text_receiver)(const char* text, uint32_t length, void* parameter);
typedef void (*fenlow_wide_text_receiver)(const char16_t* text, uint32_t length, void* parameter);
typedef void (*fenlow_bytes_receiver)(const uint8_t* bytes, uint32_t size, void* parameter);
typedef fenlow_bool (*fenlow_element_receiver)(fenlow_element*, void* parameter);  // true ends the search

// Below zero when `a` comes before `b`.
typedef int32_t (*fenlow_element_comparator)(fenlow_element* a, fenlow_element* b, void* parameter);

// The key is undefined for the items of a list; false ends the walk.
typedef fenlow_bool (*fenlow_item_receiver)(void* parameter, const fenlow_value* key, const fenlow_value* item);

// A function in a value: `out` comes undefined. The tag is released once, with the last copy.
typedef void (*fenlow_function)(void* tag, uint32_t count, const fenlow_value* arguments, fenlow_value* out);
typedef void (*fenlow_release)(void* tag);

// Subsystems: 0 markup, 1 style scripts, 2 style sheets, 3 scripts. Severities: 0 told, 1 ignored, 2 wrong.
typedef void (*fenlow_debug_receiver)(void* parameter, uint32_t subsystem, uint32_t severity, const char16_t* text,
                                      uint32_t length);

// The graphics work until the painter returns.
typedef void (*fenlow_painter)(void* parameter, fenlow_graphics*, uint32_t width, uint32_t height);
typedef void (*fenlow_image_receiver)(void* parameter, const uint8_t* bytes, uint32_t size);

// For scripts without a window: the bytes of a resource, or nothing when it is left to the engine.
typedef void (*fenlow_resource_loader)(const char16_t* url, const uint8_t** bytes, uint32_t* size);

// ---- What a window tells its host

enum {
    FENLOW_LOAD_DATA = 1,
    FENLOW_DATA_LOADED = 2,
    FENLOW_ATTACH_BEHAVIOR = 4,
    FENLOW_CALLBACK_RELEASED = 5,  // the last one: there is another callback, or the window has closed
    FENLOW_POSTED = 6,
    FENLOW_TEXT_INPUT = 8,
    FENLOW_INVALIDATED = 9,
    FENLOW_CURSOR = 10
};

// All records begin like this. The answer counts for FENLOW_LOAD_DATA only.
struct fenlow_notification {
    uint32_t code;
    fenlow_window window;
};
typedef uint32_t (*fenlow_callback)(struct fenlow_notification*, void* parameter);

enum {
    FENLOW_DATA_HTML = 0,
    FENLOW_DATA_IMAGE = 1,
    FENLOW_DATA_STYLE = 2,
    FENLOW_DATA_CURSOR = 3,
    FENLOW_DATA_SCRIPT = 4,
    FENLOW_DATA_DATA = 5,
    FENLOW_DATA_FONT = 6,
    FENLOW_DATA_MEDIA = 7
};

// What the host answers when the page needs a resource.
enum {
    FENLOW_LOAD = 0,     // the engine loads it, unless `data` or FenlowDataReady has it now
    FENLOW_REFUSE = 1,   // nobody gets it
    FENLOW_DELAYED = 2,  // FenlowDataReadyAsync brings it, and releases the request
    FENLOW_TAKEN = 3     // the request functions complete it
};
struct fenlow_load_data {
    uint32_t code;
    fenlow_window window;
    const char16_t* url;
    const uint8_t* data;  // the host may set both; they are copied
    uint32_t data_size;
    uint32_t data_type;
    fenlow_request* request;
    fenlow_element* principal;  // who gets the data, and who has asked for it; either may be null
    fenlow_element* initiator;
};

struct fenlow_data_loaded {
    uint32_t code;
    fenlow_window window;
    const char16_t* url;
    const uint8_t* data;
    uint32_t data_size;
    uint32_t data_type;
    uint32_t status;  // as of HTTP
    fenlow_request* request;
};

// Events and questions for a behavior of the host; the group says what the record is. True when it is handled.
typedef fenlow_bool (*fenlow_element_procedure)(void* tag, fenlow_element*, uint32_t group, void* record);

// A style names a behavior that the engine doesn't have; the host may have it.
struct fenlow_attach_behavior {
    uint32_t code;
    fenlow_window window;
    fenlow_element* element;
    const char* name;
    fenlow_element_procedure procedure;  // out
    void* tag;                           // out
};

struct fenlow_posted {
    uint32_t code;
    fenlow_window window;
    uintptr_t first;  // as FenlowPostCallback got them
    intptr_t second;
};

struct fenlow_text_input {
    uint32_t code;
    fenlow_window window;
    const char* text;  // "\1" when the new focus takes text, else ""
};

struct fenlow_invalidated {
    uint32_t code;
    fenlow_window window;
    fenlow_rect area;
};

struct fenlow_cursor {  // of views without a window
    uint32_t code;
    fenlow_window window;
    int32_t kind;
    const char* text;  // null when it has none
};

// ---- Views without a window, driven by FenlowProcX. Each record begins with its code.

enum {
    FENLOW_VIEW_CREATE = 0,
    FENLOW_VIEW_DESTROY = 1,
    FENLOW_VIEW_SIZE = 2,
    FENLOW_VIEW_RENDER = 3,
    FENLOW_VIEW_RESOLUTION = 4,
    FENLOW_VIEW_HEARTBEAT = 5,
    FENLOW_VIEW_MOUSE = 6,
    FENLOW_VIEW_KEY = 7,
    FENLOW_VIEW_FOCUS = 8
};

struct fenlow_view_create {
    uint32_t code;
    uint32_t surface_kind;  // 0 for a pixel buffer
    void* host_device;
};

struct fenlow_view_destroy {
    uint32_t code;
};

struct fenlow_view_size {
    uint32_t code;
    int32_t width, height;
    void* pixels;    // the host's, 32 bits each: blue, green, red, alpha, with colours multiplied by alpha
    int32_t stride;  // bytes from row to row
};

struct fenlow_view_render {
    uint32_t code;
    fenlow_element* element;  // null for the whole view
    fenlow_bool include_popups;
    fenlow_rect area;
};

struct fenlow_view_resolution {
    uint32_t code;
    int32_t pixels_per_inch;
};

// Posted work, timers, animations and updates: as often as the host wants frames.
struct fenlow_view_heartbeat {
    uint32_t code;
};

struct fenlow_view_mouse {
    uint32_t code;
    uint32_t event;  // FENLOW_MOUSE_…
    uint32_t buttons, modifiers;
    int32_t x, y;
};

struct fenlow_view_key {
    uint32_t code;
    uint32_t event;  // FENLOW_KEY_…
    uint32_t key, modifiers;
};

struct fenlow_view_focus {
    uint32_t code;
    fenlow_bool has_focus;
};

#ifdef __cplusplus
}
#endif

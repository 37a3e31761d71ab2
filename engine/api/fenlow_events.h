// What the engine tells a behavior of the host, and asks it: a record for each group of events.
#pragma once

#include "fenlow_records.h"

#ifdef __cplusplus
extern "C" {
#endif

// The groups are also the bits of a subscription.
enum {
    FENLOW_ATTACHMENT = 0,
    FENLOW_MOUSE = 0x1,
    FENLOW_KEY = 0x2,
    FENLOW_FOCUS = 0x4,  // who subscribes can have the focus
    FENLOW_SCROLL = 0x8,
    FENLOW_TIMER = 0x10,
    FENLOW_SIZE = 0x20,  // no record
    FENLOW_DRAW = 0x40,
    FENLOW_DATA_ARRIVED = 0x80,
    FENLOW_BEHAVIOR_EVENT = 0x100,
    FENLOW_METHOD_CALL = 0x200,
    FENLOW_SCRIPT_CALL = 0x400,
    FENLOW_STYLE = 0x800,
    FENLOW_EXCHANGE = 0x1000,
    FENLOW_GESTURE = 0x2000,
    FENLOW_ATTRIBUTE = 0x4000,
    FENLOW_ASSET = 0x8000,
    FENLOW_ALL_GROUPS = 0xFFFF
};
// Asked first: whoever answers true has put the groups that it wants into the record, a uint32_t.
#define FENLOW_SUBSCRIPTION 0xFFFFFFFFu

// Events come twice: on the way down to their target with the first flag, and on the way up. The flags stand in the
// event's code, so compare `code & FENLOW_CODE`.
enum { FENLOW_CODE = 0x7FFF, FENLOW_SINKING = 0x8000, FENLOW_HANDLED = 0x10000, FENLOW_DEFAULT_PREVENTED = 0x20000 };

struct fenlow_attachment {
    uint32_t command;  // 1 attached, 0 detached
};

enum {
    FENLOW_MOUSE_ENTER = 0,
    FENLOW_MOUSE_LEAVE = 1,
    FENLOW_MOUSE_MOVE = 2,
    FENLOW_MOUSE_UP = 3,
    FENLOW_MOUSE_DOWN = 4,
    FENLOW_MOUSE_DOUBLE_CLICK = 5,
    FENLOW_MOUSE_WHEEL = 6,
    FENLOW_MOUSE_TICK = 7,
    FENLOW_MOUSE_IDLE = 8,
    FENLOW_MOUSE_CLICK = 255
};
struct fenlow_mouse_event {
    uint32_t code;
    fenlow_element* target;
    fenlow_point position;  // in the element
    fenlow_point position_in_view;
    uint32_t buttons, modifiers;
    int32_t cursor;  // −1, or the one to show
    fenlow_bool is_on_icon;
    fenlow_element* dragging;  // both may be changed
    uint32_t dragging_mode;
};

enum { FENLOW_KEY_DOWN = 0, FENLOW_KEY_UP = 1, FENLOW_KEY_CHARACTER = 2 };
struct fenlow_key_event {
    uint32_t code;
    fenlow_element* target;
    uint32_t key, modifiers;  // both may be changed
};

struct fenlow_focus_event {
    uint32_t code;
    fenlow_element* target;
    uint32_t cause;
};

struct fenlow_scroll_event {
    uint32_t code;
    fenlow_element* target;
    int32_t position;
    fenlow_bool is_vertical;
    uint32_t source, reason;
};

struct fenlow_timer_event {
    uintptr_t id;
};

enum { FENLOW_BACKGROUND = 0, FENLOW_CONTENT = 1, FENLOW_FOREGROUND = 2, FENLOW_OUTLINE = 3 };
struct fenlow_draw_event {  // true when nobody else needs to draw this layer
    uint32_t layer;
    fenlow_graphics* graphics;
    fenlow_rect area;  // in pixels of the screen, as all that is drawn; a CSS pixel has FenlowGetPPI(window) / 96
    uint32_t reserved;
};

struct fenlow_data_arrived {
    fenlow_element* initiator;
    const uint8_t* data;
    uint32_t data_size;
    uint32_t data_type;
    uint32_t status;
    const char16_t* url;
};

// The most frequent codes; FenlowFireEvent takes others, and names of the host's own.
enum {
    FENLOW_CLICK = 0,
    FENLOW_PRESS = 1,
    FENLOW_CHANGE = 2,
    FENLOW_CHANGING = 3,
    FENLOW_SELECTION_CHANGE = 6,
    FENLOW_HYPERLINK_CLICK = 128,
    FENLOW_SUBMIT = 150,  // its data: the values of the form, by name
    FENLOW_DOCUMENT_COMPLETE = 152,
    FENLOW_DOCUMENT_CLOSE = 194,
    FENLOW_DOCUMENT_READY = 195,
    FENLOW_NAMED_EVENT = 240
};
struct fenlow_behavior_event {
    uint32_t code;
    fenlow_element* target;
    fenlow_element* source;  // may be changed, as `data`
    uintptr_t reason;
    fenlow_value data;
    const char16_t* name;
    uint32_t reserved;
};
static_assert(offsetof(struct fenlow_behavior_event, data) == 32, "");
static_assert(offsetof(struct fenlow_behavior_event, name) == 48, "");

// Records of method calls begin with the method. Hosts may define others.
enum {
    FENLOW_TAKE_FOCUS = 0,
    FENLOW_GL_EVENT = 12,
    FENLOW_IS_EMPTY = 252,
    FENLOW_GET_VALUE = 253,
    FENLOW_SET_VALUE = 254
};
struct fenlow_method_call {
    uint32_t method;
};
struct fenlow_gl_event {
    uint32_t method;
    uintptr_t first, second;
};
struct fenlow_is_empty_call {
    uint32_t method;
    fenlow_bool is_empty;  // out
};
struct fenlow_value_call {
    uint32_t method;
    fenlow_value value;
};

struct fenlow_script_call {
    const char* name;
    const fenlow_value* arguments;
    uint32_t count;
    fenlow_value result;  // out
};

enum {
    FENLOW_DRAG_ENTER = 0,
    FENLOW_DRAG_LEAVE = 1,
    FENLOW_DRAG_MOVE = 2,
    FENLOW_DROP = 3,
    FENLOW_DRAG_CANCEL = 6,
    FENLOW_DRAG_ACCEPT = 7  // comes first: who handles it gets the others
};
struct fenlow_exchange_event {
    uint32_t code;
    fenlow_element* target;
    fenlow_element* source;  // null for what comes from elsewhere
    fenlow_point position;
    fenlow_point position_in_view;
    uint32_t mode;      // what is to happen: 1 copy, 2 move, or both; may be changed
    fenlow_value data;  // a map: "text", "html" and so on
};

enum {
    FENLOW_GESTURE_START = 0,
    FENLOW_GESTURE_END = 1,
    FENLOW_GESTURE_PRESS = 2,
    FENLOW_GESTURE_PAN = 3,
    FENLOW_GESTURE_SWIPE = 4,
    FENLOW_GESTURE_PINCH = 5
};
struct fenlow_gesture_event {
    uint32_t code;
    fenlow_element* target;
    fenlow_point position;
    fenlow_point position_in_view;
    // In pixels of 1/96 inch, the speed for each second
    float pan_x, pan_y, speed_x, speed_y;
    float zoom, rotation;
};

struct fenlow_style_change {
    uint32_t level;  // 0 for what nobody sees, then the more, the more has to be done anew
};

struct fenlow_attribute_change {
    fenlow_element* element;
    const char* name;
    const char16_t* value;  // null when it has gone
};

struct fenlow_asset_query {
    uint32_t command;  // 0 for its passport, which is asked for once, 1 for the asset itself
    const void* out;
};

#ifdef __cplusplus
}
#endif

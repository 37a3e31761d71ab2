// The C interface of the engine, for C11 and C++. One function leads to all others:
//
//     const struct api_table* fenlow = FenlowAPI();
//     void* window = fenlow->FenlowCreateWindow(FENLOW_MAIN_WINDOW, NULL, NULL, NULL, NULL);
//     fenlow->FenlowLoadFile(window, u"home://page.html");
//     return (int)fenlow->FenlowExec(FENLOW_RUN, 0, 0);
//
// The same functions are exported with the ending "Imp", for programs that link with the library: FenlowLoadFileImp.
//
// - A window belongs to the thread that creates it, and its elements and nodes do so, too. That thread needs a stack of
//   512 KB, or more for pages with hundreds of elements in one another: with less, it gets no window.
//   - From any thread: functions that take a window, that change an element, or ask for its place, its style or its
//     value. They wait until the window's thread has done it, and fail after 20 seconds. FenlowPostCallback,
//     FenlowDataReadyAsync, the request functions, and those that hold a node or let go of it never wait.
//   - On the window's own thread: FenlowProcX, and what only reads the tree, as FenlowGetParentElement,
//     FenlowGetNthChild, FenlowGetElementHtmlCB, FenlowGetElementTextCB, FenlowGetAttributeByNameCB,
//     FenlowGetElementState and their kin for nodes.
//   - By one thread at a time: a value, an image, a path.
// - A null pointer where something is needed does no harm: the function answers that it has failed. These may be null:
//   `parameter`, `tag` and `unused`; texts and lists whose length is 0; base addresses; the `out` of functions that
//   call scripts; and what a comment says.
// - Windows go by their X11 id, cast to a pointer. Views without a window go by any address that the host chooses.
// - 8-bit text is UTF-8, wide text UTF-16. Without a length, it ends with a zero.
// - What a function passes to a callback is valid during that call, unless it says otherwise.
#pragma once

#include "fenlow_events.h"
#include "fenlow_records.h"
#include "fenlow_video.h"

#define FENLOW_EXPORT __attribute__((visibility("default")))

#ifdef __cplusplus
extern "C" {
#endif

// ---- What functions answer

// Of elements, nodes and script variables.
typedef int32_t fenlow_result;
enum {
    FENLOW_OK = 0,
    FENLOW_NO_WINDOW = 1,  // there is none of this name
    FENLOW_NULL_HANDLE = 2,
    FENLOW_NO_VIEW = 3,  // nothing shows the element
    FENLOW_BAD_PARAMETER = 4,
    FENLOW_FAILED = 5,
    FENLOW_NOT_FOUND = -1  // what was asked for isn't there, or nobody has handled the call
};

// Of values, requests and the drawing functions.
typedef int32_t fenlow_value_result;
enum {
    FENLOW_VALUE_OK = 0,
    FENLOW_VALUE_BAD_PARAMETER = 1,
    FENLOW_VALUE_INCOMPATIBLE = 2,  // the value has another type; an index is out of range; there is nothing to draw
    FENLOW_VALUE_UNSUPPORTED = 3,
    FENLOW_VALUE_NOT_MADE = -1
};

// ---- What functions take

// The first parameter of FenlowCreateWindow.
enum { FENLOW_MAIN_WINDOW = 0x80, FENLOW_POPUP_WINDOW = 0x100, FENLOW_DEBUG_WINDOW = 0x200 };

// Of FenlowExec. What isn't said to have parameters takes two zeros.
enum {
    FENLOW_QUIT = 0,        // ends the loop; its exit value
    FENLOW_RUN = 1,         // the engine's own loop, until somebody quits; answers the exit value
    FENLOW_START = 2,       // before the first window: the count of arguments, and an array of wide texts
    FENLOW_SHUT_DOWN = 3,   // after the last window
    FENLOW_RUN_SCRIPT = 4,  // without a window: its path or address (wide), and a fenlow_resource_loader or 0. Answers
                            // the exit value of the last loop that it ran; −1 when there is no such script
    FENLOW_STEP = 6,        // one round of the loop, which may wait a moment; answers whether the loop goes on
    FENLOW_POLL = 7,        // the same without waiting
    FENLOW_DESCRIPTOR = 8   // readable when FENLOW_POLL has something to do, for hosts with a loop of their own
};

// Of FenlowWindowExec.
enum {
    FENLOW_SET_STATE = 1,  // a state; with 0, the second parameter closes the window: 1 at once, 0 if its page agrees
    FENLOW_GET_STATE = 2,
    FENLOW_ACTIVATE = 3,  // to the front, and with the keyboard
    FENLOW_SET_PLACE = 4,  // const fenlow_point*, const fenlow_size*; null keeps what is
    FENLOW_GET_PLACE = 5   // fenlow_point*, fenlow_size*; either may be null
};
enum { FENLOW_HIDDEN = 1, FENLOW_SHOWN = 2, FENLOW_MINIMIZED = 3, FENLOW_MAXIMIZED = 4, FENLOW_FULL_SCREEN = 5 };

// Of FenlowSetOption. Those of the process are to be set before there are windows.
enum {
    FENLOW_CONNECT_TIMEOUT = 2,       // milliseconds; 10000
    FENLOW_UNKNOWN_AUTHORITIES = 3,   // of HTTPS servers: 0 refuse, 1 ask the user, 2 accept; 1
    FENLOW_ON_GLASS = 6,              // of a window: what style sheets see as "on-glass"
    FENLOW_SCRIPT_FEATURES = 8,       // the sum of 1 files, 2 sockets, 4 native libraries, 8 the system; 0
    FENLOW_GRAPHICS = 9,              // of new windows: 1 processor, 5 OpenGL even without a card, 9 the best there is; 9
    FENLOW_DEBUG_MODE = 10,           // of a window, or of all; 0
    FENLOW_INIT_SCRIPT = 13,          // 8-bit text that every new page of the program runs before its own scripts
    FENLOW_IS_MAIN_WINDOW = 14,       // of a window: the loop ends when it closes
    FENLOW_RESPONSE_LIMIT = 15,       // megabytes; 128
    FENLOW_SCALES_SIZES = 16,         // by the resolution, in a window or in new ones; 1
    FENLOW_ACCESSIBILITY = 17,        // 0
    FENLOW_OWN_HTTP_CLIENT = 18,      // in place of the system's; 0
    FENLOW_WHOLE_WHEEL_NOTCHES = 19,  // pages see no parts of them; 1
    FENLOW_AUTHORITIES = 21,          // 8-bit text, PEM: whom HTTPS trusts, in place of the system's authorities
    FENLOW_SILENCE_TIMEOUT = 22       // milliseconds without a byte from a server, after which requests fail; 300000
};

// Of FenlowGetElementLocation: the sum of a box and an origin.
enum {
    FENLOW_CONTENT_BOX = 0x00,
    FENLOW_PADDING_BOX = 0x10,
    FENLOW_BORDER_BOX = 0x20,
    FENLOW_MARGIN_BOX = 0x30,
    FENLOW_FOREGROUND_IMAGE_BOX = 0x50,
    FENLOW_SCROLLABLE_BOX = 0x60,  // the content box without the scroll bars

    FENLOW_FROM_ROOT = 0,  // of the page, or of the popup that holds the element
    FENLOW_FROM_DOCUMENT = 1,
    FENLOW_FROM_SELF = 2,  // the corner of its content box
    FENLOW_FROM_PARENT = 3,
    FENLOW_FROM_VIEW = 4
};

// Of FenlowScrollToView.
enum { FENLOW_TO_TOP = 0x1, FENLOW_SMOOTHLY = 0x10 };

// Where FenlowSetElementHtml puts the new nodes.
enum {
    FENLOW_REPLACE_CONTENT = 0,
    FENLOW_AT_START = 1,
    FENLOW_AT_END = 2,
    FENLOW_REPLACE_ELEMENT = 3,
    FENLOW_BEFORE_ELEMENT = 4,
    FENLOW_AFTER_ELEMENT = 5
};

// Where FenlowNodeInsert puts a node, and what FenlowNodeType answers.
enum { FENLOW_BEFORE_NODE = 0, FENLOW_AFTER_NODE = 1, FENLOW_AS_LAST_CHILD = 2, FENLOW_AS_FIRST_CHILD = 3 };
enum { FENLOW_ELEMENT_NODE = 0, FENLOW_TEXT_NODE = 1, FENLOW_COMMENT_NODE = 2 };

// Of FenlowTraverseUIEvent: the record is a fenlow_mouse_event or a fenlow_key_event.
enum { FENLOW_TRAVERSE_MOUSE = 1, FENLOW_TRAVERSE_KEY = 2 };

// Of FenlowHttpRequest. The latter two report when the request can't be sent.
enum { FENLOW_GET = 0, FENLOW_POST = 1, FENLOW_CHECKED_GET = 2, FENLOW_CHECKED_POST = 3 };
struct fenlow_request_parameter {
    const char16_t* name;
    const char16_t* value;
};

// The bits of FenlowGetElementState that hosts set.
enum {
    FENLOW_STATE_LINK = 0x1,
    FENLOW_STATE_HOVER = 0x2,
    FENLOW_STATE_ACTIVE = 0x4,
    FENLOW_STATE_FOCUS = 0x8,
    FENLOW_STATE_VISITED = 0x10,
    FENLOW_STATE_CURRENT = 0x20,
    FENLOW_STATE_CHECKED = 0x40,
    FENLOW_STATE_DISABLED = 0x80,
    FENLOW_STATE_READONLY = 0x100,
    FENLOW_STATE_EXPANDED = 0x200,
    FENLOW_STATE_COLLAPSED = 0x400,
    FENLOW_STATE_BUSY = 0x80000,
    FENLOW_STATE_PRESSED = 0x4000000,
    FENLOW_STATE_POPUP = 0x8000000
};

// ---- The tables, from the lists of their functions. A function that this build lacks is null.

#define FENLOW_FUNCTION(slot, result, name, arguments) result(*name) arguments
#define FENLOW_TABLE_FUNCTION(slot, result, name, arguments) result(*name) arguments
#define FENLOW_EMPTY(slot) void (*empty_##slot)(void)

struct graphics_api_table {
#include "fenlow_drawing.h"
};

struct request_api_table {
#include "fenlow_requests.h"
};

struct api_table {
    uint32_t version;  // 10
#include "fenlow_functions.h"
};

#undef FENLOW_FUNCTION
#undef FENLOW_TABLE_FUNCTION
#undef FENLOW_EMPTY

static_assert(sizeof(struct graphics_api_table) == 72 * 8, "");
static_assert(sizeof(struct request_api_table) == 29 * 8, "");
static_assert(sizeof(struct api_table) == 8 + 189 * 8, "");

// ---- Native libraries, which extend scripts and pages where the host allows it (FENLOW_SCRIPT_FEATURES). They lie
// beside the program, and stay loaded once they have given something.

// A library for scripts, loaded by loadLibrary("sensors"), exports FenlowLibraryInit. It puts its object into the
// value.
typedef void (*fenlow_library_init)(const struct api_table*, struct fenlow_value* out);

// A library for pages exports FenlowBehaviorFactoryInit. It answers the function that finds the behaviors which styles
// name: `behavior: gauge library(widgets)` asks the library "widgets" for "gauge". The first parameter is 0.
typedef fenlow_bool (*fenlow_behavior_factory)(uint32_t reserved, const char* name, fenlow_element* element,
                                               fenlow_element_procedure* procedure, void** tag);
typedef void (*fenlow_behavior_factory_init)(const struct api_table*, fenlow_behavior_factory* out);

// ---- The exports

// From any thread, at any time; always the same table.
FENLOW_EXPORT const struct api_table* FenlowAPI(void);

#define FENLOW_TABLE_FUNCTION(slot, result, name, arguments) struct fenlow_not_exported
#define FENLOW_EMPTY(slot) struct fenlow_not_exported

#define FENLOW_FUNCTION(slot, result, name, arguments) FENLOW_EXPORT result name##Imp arguments
#include "fenlow_drawing.h"
#include "fenlow_functions.h"
#undef FENLOW_FUNCTION

#define FENLOW_FUNCTION(slot, result, name, arguments) FENLOW_EXPORT result name arguments
#include "fenlow_requests.h"
#undef FENLOW_FUNCTION

#undef FENLOW_TABLE_FUNCTION
#undef FENLOW_EMPTY

// Kept for old programs: they answer FENLOW_FAILED.
FENLOW_EXPORT fenlow_result FenlowGetNthAttributeImp(fenlow_element*, uint32_t, void*, void*);
FENLOW_EXPORT fenlow_result FenlowGetAttributeByNameImp(fenlow_element*, void*, void*);

#ifdef __cplusplus
}
#endif

// The libraries of X11. Programs that never open a window neither load nor need them.
#pragma once

#include "foundation/shared_libraries.h"

#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xcursor/Xcursor.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XInput2.h>
#include <X11/extensions/XShm.h>
#include <X11/extensions/Xfixes.h>
#include <X11/extensions/Xrandr.h>
#include <X11/extensions/shape.h>
#include <xkbcommon/xkbcommon-compose.h>
#include <xkbcommon/xkbcommon.h>

// Names that are ours as well.
#undef None
#undef Status
#undef Bool
#undef Success

namespace x11 {

// Xlib defines None as a macro, which would replace that word wherever else it is used. It is
// undefined above, and this typed constant takes its place. X uses 0 for no window, no atom and no
// cursor alike, so an id can also be tested directly, as in `if (!id)`.
inline constexpr XID none = 0;

// Called as `x().XFlush(display)`.
struct libraries : tool::library_functions {
    // Those that are silent do nothing, and answer 0.
    explicit libraries(bool are_silent)
        : library_functions({"libX11.so.6", "libXi.so.6", "libXrandr.so.2", "libXfixes.so.3", "libXext.so.6",
                             "libXcursor.so.1", "libxkbcommon.so.0"}),
          are_silent_(are_silent) {}

private:
    // Read by find, which answers with one and the same empty function where this is set. It is
    // const, so an object stays of one kind for life, and x() holds two objects to choose from.
    // The base class is constructed before this member, so its constructor can't depend on it.
    const bool are_silent_;

public:
    // clang-format off
#define F FENLOW_LIBRARY_FUNCTION
    // A function has to be named here to be called through x(), and its library has to be in the
    // constructor's list. Macros such as DefaultScreen, ConnectionNumber and NextRequest need no
    // entry, as they read the Display structure directly. On a silent object a call leaves its
    // output arguments untouched and yields 0 or null, which callers have to allow for:
    // monitor_list::read starts its count at 0 and checks the pointer before it walks the array.
    F(XAddToSaveSet) F(XAllocClassHint) F(XChangeProperty) F(XChangeWindowAttributes) F(XCheckIfEvent) F(XCheckTypedWindowEvent)
    F(XCloseDisplay) F(XConfigureWindow) F(XConvertSelection)
    F(XCreateBitmapFromData) F(XCreateColormap) F(XCreateGC) F(XCreateImage) F(XCreatePixmapCursor)
    F(XCreateRegion) F(XCreateWindow) F(XDefineCursor) F(XDeleteProperty) F(XDestroyRegion) F(XDestroyWindow)
    F(XEventsQueued) F(XFlush) F(XFree) F(XFreeColormap) F(XFreeCursor) F(XFreeEventData) F(XFreeGC)
    F(XFreePixmap) F(XGetAtomName) F(XGetErrorText) F(XGetEventData) F(XGetInputFocus) F(XGetSelectionOwner)
    F(XGetWindowAttributes) F(XGetWindowProperty) F(XGrabPointer) F(XMapWindow) F(XMatchVisualInfo)
    F(XNextEvent) F(XOpenDisplay) F(XPeekEvent) F(XPolygonRegion) F(XPutBackEvent) F(XPutImage)
    F(XQueryExtension) F(XQueryKeymap) F(XQueryPointer) F(XQueryTree) F(XRaiseWindow) F(XRemoveFromSaveSet) F(XReparentWindow) F(XResizeWindow) F(XResourceManagerString)
    F(XSelectInput) F(XSendEvent) F(XSetClassHint) F(XSetErrorHandler) F(XSetIOErrorExitHandler) F(XSetIOErrorHandler)
    F(XSetInputFocus) F(XSetSelectionOwner) F(XSetWMHints) F(XSetWMNormalHints) F(XStoreName) F(XSync)
    F(XTranslateCoordinates) F(XUndefineCursor) F(XUngrabPointer) F(XUnmapWindow) F(XWarpPointer)
    F(XWithdrawWindow) F(XXorRegion) F(XLookupString) F(XRefreshKeyboardMapping) F(XkbKeycodeToKeysym) F(XkbLookupKeySym) F(XkbQueryExtension)
    F(XkbRefreshKeyboardMapping) F(XkbSelectEventDetails) F(XkbSetDetectableAutoRepeat) F(XFixesCreateRegion)
    F(XFixesDestroyRegion) F(XFixesQueryExtension) F(XFixesSelectSelectionInput) F(XFixesSetWindowShapeRegion)
    F(XIFreeDeviceInfo) F(XIGetClientPointer) F(XIGetProperty) F(XIGrabDevice) F(XIQueryDevice)
    F(XIQueryVersion) F(XISelectEvents) F(XIUngrabDevice) F(XIconifyWindow) F(XInitThreads) F(XInternAtom) F(XInternAtoms)
    F(XRRAllocGamma) F(XRRFreeCrtcInfo) F(XRRFreeGamma) F(XRRFreeMonitors) F(XRRFreeOutputInfo)
    F(XRRFreeScreenResources) F(XRRGetCrtcGamma) F(XRRGetCrtcInfo) F(XRRGetMonitors) F(XRRGetOutputInfo)
    F(XRRGetScreenResourcesCurrent) F(XRRQueryExtension) F(XRRSelectInput) F(XRRSetCrtcGamma)
    F(XShapeCombineMask) F(XShapeCombineRegion) F(XShapeQueryExtension) F(XShmAttach) F(XShmCreateImage) F(XShmDetach) F(XShmPutImage)
    F(XShmQueryExtension) F(XcursorImageCreate) F(XcursorImageDestroy) F(XcursorImageLoadCursor)
    F(XcursorLibraryLoadCursor) F(xkb_compose_state_feed) F(xkb_compose_state_get_status)
    F(xkb_compose_state_get_utf8) F(xkb_compose_state_new) F(xkb_compose_state_reset)
    F(xkb_compose_state_unref) F(xkb_compose_table_new_from_locale) F(xkb_compose_table_unref) F(xkb_context_new)
    F(xkb_context_unref) F(xkb_keysym_to_upper) F(xkb_keysym_to_utf32)
#undef F
    // clang-format on

    private : entry find(const char* name);
};

// Silent once the thread's display has gone: Xlib doesn't survive what is asked of it then.
const libraries& x();

}  // namespace x11

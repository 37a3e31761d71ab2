/*
 * Asks the server for input and turns both of its protocols into one form. With an XInput opcode
 * it sends XInput 2 masks; without one it makes the core calls, or does nothing where the core has
 * no counterpart. Core events go through core_input, which copies their fields into XInput
 * structures of its own and points its cookie there. A cookie without data means that there is
 * nothing to handle. A grab and its release have to use the same device.
 */
#include "platform/x11/input_source.h"

namespace x11 {
namespace {

constexpr long core_pointer_events = ButtonPressMask | ButtonReleaseMask | PointerMotionMask;

// Which bits a list of events has.
struct event_bits {
    // The mask points at the bits of this very object. They are declared first, so they are zero
    // before it is made; a copy would still point at the old ones.
    event_bits(int device, std::initializer_list<int> events) : mask{device, sizeof bits, bits} {
        for (int e : events) XISetMask(bits, e);
    }
    unsigned char bits[XIMaskLen(XI_LASTEVENT)] = {};
    XIEventMask mask;
};

int pointer_device(const connection& c) {
    int device = 0;
    x().XIGetClientPointer(c.display, none, &device);
    return device;
}

}  // namespace

void select_input(const connection& c, Window w) {
    if (!c.xinput_opcode) {
        XSetWindowAttributes wanted{};
        // This replaces the whole mask, so window_events has to be in it again.
        wanted.event_mask = core_pointer_events | KeyPressMask | KeyReleaseMask | EnterWindowMask | LeaveWindowMask |
                            FocusChangeMask | window_events;
        x().XChangeWindowAttributes(c.display, w, CWEventMask, &wanted);
        return;
    }
    event_bits wanted(XIAllMasterDevices,
                      {XI_KeyPress, XI_KeyRelease, XI_ButtonPress, XI_ButtonRelease, XI_Motion, XI_Enter, XI_Leave,
                       XI_FocusIn, XI_FocusOut, XI_TouchBegin, XI_TouchUpdate, XI_TouchEnd});
    if (c.has_gestures) {
        for (int e : {XI_GesturePinchBegin, XI_GesturePinchUpdate, XI_GesturePinchEnd}) XISetMask(wanted.bits, e);
    }
    x().XISelectEvents(c.display, w, &wanted.mask, 1);
    x().XSelectInput(c.display, w, window_events);  // the core protocol has told it of input until now
}

void select_device_changes(const connection& c) {
    if (!c.xinput_opcode) return;
    // The server takes this event for XIAllDevices only, not for master devices.
    event_bits wanted(XIAllDevices, {XI_HierarchyChanged});
    x().XISelectEvents(c.display, c.root, &wanted.mask, 1);
}

void select_presses(const connection& c, bool on) {
    if (!c.xinput_opcode) return;
    // An empty mask takes the wish back. The server keeps masks by device, so the one of
    // select_device_changes on the same root window stays.
    event_bits wanted(XIAllMasterDevices, {});
    if (on) XISetMask(wanted.bits, XI_RawButtonPress);
    x().XISelectEvents(c.display, c.root, &wanted.mask, 1);
}

void grab_pointer(const connection& c, Window w, Cursor cursor, bool shares, std::initializer_list<int> events) {
    if (!c.xinput_opcode) {
        // `events` has no say here: the core grab takes the fixed set of pointer events.
        x().XGrabPointer(c.display, w, shares, core_pointer_events, GrabModeAsync, GrabModeAsync, none, cursor,
                         CurrentTime);
        return;
    }
    const int device = pointer_device(c);
    event_bits wanted(device, events);
    x().XIGrabDevice(c.display, device, w, CurrentTime, cursor, GrabModeAsync, GrabModeAsync, shares, &wanted.mask);
}

void release_pointer(const connection& c) {
    if (c.xinput_opcode)
        x().XIUngrabDevice(c.display, pointer_device(c), CurrentTime);
    else
        x().XUngrabPointer(c.display, CurrentTime);
}

// ---- The core protocol

void core_input::read(const connection& c, XEvent& e) {
    switch (e.type) {
        case KeyPress: return tell(XI_KeyPress, e.xkey);
        case KeyRelease: {
            // A key that is held goes up and down again at the same time, and for us it only goes down again.
            XEvent next;
            // XPeekEvent would block on an empty queue, so it's called only when something is
            // there. Returning without tell leaves the cookie empty, which drops the release.
            const bool has_next = x().XEventsQueued(c.display, QueuedAfterReading) && x().XPeekEvent(c.display, &next);
            if (has_next && next.type == KeyPress && next.xkey.keycode == e.xkey.keycode &&
                next.xkey.time == e.xkey.time)
                return;
            return tell(XI_KeyRelease, e.xkey);
        }
        case ButtonPress: return tell(XI_ButtonPress, e.xkey);
        case ButtonRelease: return tell(XI_ButtonRelease, e.xkey);
        case MotionNotify: return tell(XI_Motion, e.xkey);
        case EnterNotify: return tell(XI_Enter, e.xcrossing);
        case LeaveNotify: return tell(XI_Leave, e.xcrossing);
        case FocusIn:
        case FocusOut: {
            Window root, child;
            int ignored;
            unsigned state = 0;
            // Grabs move the focus too, maybe with a button down, and the core event doesn't say
            // which. For a plain change the state stays 0, which clears the buttons.
            if (e.xfocus.mode != NotifyNormal)
                x().XQueryPointer(c.display, c.root, &root, &child, &ignored, &ignored, &ignored, &ignored, &state);
            // The core has button 1 at bit 8, XInput has button n at bit n. With button 3 down,
            // 0x400 becomes 4 and then 8, which is bit 3.
            buttons_[0] = (state >> 8 & 0x1F) << 1;
            return tell(e.type == FocusIn ? XI_FocusIn : XI_FocusOut, e.xfocus);
        }
        default: return;
    }
}

// The state holds modifiers, buttons and layout together: 0x2004 is Control, 4, in group 1.
void core_input::tell(int kind, const XKeyEvent& e) {
    device_ = {.serial = e.serial,
               .evtype = kind,
               .time = e.time,
               .detail = int(e.keycode),
               .event = e.window,
               .root_x = double(e.x_root),
               .root_y = double(e.y_root),
               .event_x = double(e.x),
               .event_y = double(e.y),
               .mods = {.effective = int(e.state & 0xFF)},
               .group = {.effective = int(e.state >> 13 & 3)}};
    if (kind == XI_Motion) device_.detail = 0;  // has something else there
    cookie_.evtype = kind;
    cookie_.data = &device_;
}

void core_input::tell(int kind, const XCrossingEvent& e) {
    crossing_ = {.serial = e.serial,
                 .evtype = kind,
                 .time = e.time,
                 .detail = e.detail,
                 .event = e.window,
                 .event_x = double(e.x),
                 .event_y = double(e.y),
                 .mode = e.mode};
    cookie_.evtype = kind;
    cookie_.data = &crossing_;
}

// Core focus events carry no time, so it stays 0. read has filled the buttons before.
void core_input::tell(int kind, const XFocusChangeEvent& e) {
    crossing_ = {.serial = e.serial,
                 .evtype = kind,
                 .detail = e.detail,
                 .event = e.window,
                 .mode = e.mode,
                 .buttons = {sizeof buttons_, buttons_}};
    cookie_.evtype = kind;
    cookie_.data = &crossing_;
}

}  // namespace x11

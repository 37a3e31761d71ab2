// The connection to the X server: what all windows, the clipboard and others need of it.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"
#include "platform/x11/libraries.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace x11 {

// Plain names, and those that the server knows with an underscore in front.
// clang-format off
#define FENLOW_ATOMS(A) \
    A(ATOM_PAIR) A(CLIPBOARD) A(INCR) A(MULTIPLE) A(TARGETS) A(TIMESTAMP) A(WM_CHANGE_STATE) \
    A(WM_CLIENT_LEADER) A(WM_DELETE_WINDOW) A(WM_PROTOCOLS) A(WM_S0) A(WM_STATE) A(WM_TAKE_FOCUS) \
    A(RESOURCE_MANAGER) A(UTF8_STRING) A(XdndActionCopy) A(XdndActionList) A(XdndActionMove) A(XdndAware) \
    A(XdndDrop) A(XdndEnter) A(XdndFinished) A(XdndLeave) A(XdndPosition) A(XdndProxy) A(XdndSelection) \
    A(XdndStatus) A(XdndTypeList)
#define FENLOW_UNDERSCORED_ATOMS(A) \
    A(MOTIF_WM_HINTS) A(NET_ACTIVE_WINDOW) A(NET_CURRENT_DESKTOP) A(NET_FRAME_EXTENTS) A(NET_REQUEST_FRAME_EXTENTS) \
    A(NET_SUPPORTED) A(NET_SUPPORTING_WM_CHECK) A(NET_WM_BYPASS_COMPOSITOR) A(NET_WM_CM_S0) A(NET_WM_ICON) \
    A(NET_WM_MOVERESIZE) A(NET_WM_NAME) A(NET_WM_PID) A(NET_WM_PING) A(NET_WM_STATE) A(NET_WM_STATE_ABOVE) \
    A(NET_WM_STATE_DEMANDS_ATTENTION) A(NET_WM_STATE_FULLSCREEN) A(NET_WM_STATE_HIDDEN) \
    A(NET_WM_STATE_MAXIMIZED_HORZ) A(NET_WM_STATE_MAXIMIZED_VERT) A(NET_WM_STATE_MODAL) \
    A(NET_WM_STATE_SKIP_TASKBAR) A(NET_WM_USER_TIME) A(NET_WM_WINDOW_OPACITY) A(NET_WM_WINDOW_TYPE) \
    A(NET_WM_WINDOW_TYPE_DIALOG) A(NET_WM_WINDOW_TYPE_NORMAL) A(NET_WM_WINDOW_TYPE_POPUP_MENU) \
    A(NET_WM_WINDOW_TYPE_UTILITY) A(NET_WORKAREA)
// clang-format on

// One for each thread that has windows. Errors of its requests are dropped: windows of others may go at
// any time.
class connection {
public:
    // Null without a display or its libraries.
    static std::unique_ptr<connection> open();
    // That of the thread; null while there is none.
    static connection* current();
    ~connection();

    Display* const display;
    const Window root;
    struct {
#define FENLOW_ATOM_MEMBER(name) Atom name;
        FENLOW_ATOMS(FENLOW_ATOM_MEMBER)
        FENLOW_UNDERSCORED_ATOMS(FENLOW_ATOM_MEMBER)
#undef FENLOW_ATOM_MEMBER
    } atoms;
    // 0 where the server has none: remote ones lack any of them, also XInput 2.
    int xinput_opcode = 0, randr_events = 0, xkb_events = 0;
    bool has_gestures = false;  // of touchpads: XInput 2.4
    // That takes eight questions, one after another. Until then the core protocol tells of mouse and keys.
    void find_xinput();
    bool knows_xinput = false;
    int fixes_events = 0;            // known once somebody watches a selection
    std::optional<bool> has_shapes;  // known once somebody asks
    bool can_shape();                // windows other than as rectangles
    // By "ssh -X" a program may get none of them. What it sends to others is dropped then, also to the window manager.
    bool is_trusted() { return randr_events || xkb_events || can_shape(); }

    Atom atom(const char* name) const { return x().XInternAtom(display, name, false); }

    // From now on, this window is told (XFixesSelectionNotify) when a selection has another owner.
    void watch_selection(Window told, Atom selection);

    // Of 32-bit items; empty when there is none of that type.
    std::vector<unsigned long> get_property(Window, Atom name, Atom type) const;
    Window selection_owner(Atom) const;
    // The one around it that its program has opened on the desktop, within the frame of the window manager.
    Window find_top(Window) const;
    // Whether it has changed within this time; for what another program is to write.
    bool await_property(Window, Atom name, int milliseconds) const;
    tool::string get_text_property(Window, Atom name, Atom type) const;
    void set_property(Window, Atom name, Atom type, std::initializer_list<unsigned long>) const;
    void set_property(Window, Atom name, Atom type, tool::slice<unsigned long>) const;
    void set_text_property(Window, Atom name, tool::chars utf8) const;
    // To the root window, where the window manager reads it.
    void ask_manager(Window, Atom message, std::initializer_list<long>) const;
    void send_message(Window to, Window about, Atom message, std::initializer_list<long>, long event_mask = 0) const;

    // The time of the last event that had one: selections, focus and the window manager want to know it.
    Time last_time = CurrentTime;
    bool is_lost = false;  // the server has gone
    bool has_gone();       // looks for that, where Xlib wouldn't notice in time
    // Between two pumps, requests lie in a buffer, and events in another one: this has the loop look into both.
    void touch();
    void begin_pump() { ++pumps_; }
    void end_pump() { --pumps_, touched_ = false; }

    // For events that the windows don't know; true when it was theirs. It stays as long as the connection.
    void add_listener(std::function<bool(XEvent&)>);
    bool offer_to_listeners(XEvent&);

private:
    explicit connection(Display*);

    std::vector<std::function<bool(XEvent&)>> listeners_;
    int pumps_ = 0;  // one may run within another
    bool touched_ = false;
};

}  // namespace x11

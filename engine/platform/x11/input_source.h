// Where mouse and keyboard come from: XInput 2. Servers without it, as remote ones often are, know only the core
// protocol; what that tells is put into the words of the other.
#pragma once

#include "platform/x11/connection.h"

namespace x11 {

// What each window of ours hears of itself.
inline constexpr long window_events = StructureNotifyMask | ExposureMask | VisibilityChangeMask | PropertyChangeMask;

// And what people do in it.
void select_input(const connection&, Window);
// Of devices that come and go.
void select_device_changes(const connection&);
// Anywhere on the screen. Without XInput 2 nobody tells them.
void select_presses(const connection&, bool on);

// From now on this window gets what the pointer does, wherever that is; or with `shares`, what no other window of ours
// gets. The events are those of XInput 2 that come beyond what the window hears anyway.
void grab_pointer(const connection&, Window, Cursor, bool shares, std::initializer_list<int> events);
void release_pointer(const connection&);

// An event of the core protocol as XInput 2 would tell it.
class core_input {
public:
    core_input(const connection& c, XEvent& e) { read(c, e); }
    core_input(const core_input&) = delete;
    bool is_input() const { return cookie_.data; }
    XGenericEventCookie& cookie() { return cookie_; }

private:
    void read(const connection&, XEvent&);
    void tell(int kind, const XKeyEvent&);  // buttons and moves are laid out alike
    void tell(int kind, const XCrossingEvent&);
    void tell(int kind, const XFocusChangeEvent&);

    XGenericEventCookie cookie_{};
    XIDeviceEvent device_{};
    XIEnterEvent crossing_{};
    unsigned char buttons_[2] = {};  // that are down
};

}  // namespace x11

// Mouse, touchpad and touch screen: from the server's events to those of the windowing layer.
#pragma once

#include "platform/wing/window.h"
#include "platform/x11/connection.h"

#include <map>
#include <optional>

namespace x11 {

// A wheel or the surface of a touchpad, as a device reports it: by a number that only grows or shrinks.
struct scroll_axis {
    int valuator = 0;
    bool vertical = true;
    double notch = 1;  // what one notch adds
    double value = 0;
};

struct scroll_device {
    std::vector<scroll_axis> axes;
    bool is_touchpad = false;
    bool in_gesture = false;
};

class pointer {
public:
    // Without a connection it knows no devices but those that it is given.
    explicit pointer(connection* c) : connection_(c) {}

    // Moves wait until something else happens, or `flush`: many become one.
    void on_motion(wing::window&, const XIDeviceEvent&);
    void on_button(wing::window&, const XIDeviceEvent&);
    void on_crossing(wing::window&, const XIEnterEvent&);
    void on_touch(wing::window&, const XIDeviceEvent&);
    // A finger that stays where it is opens the menu that other people get by the right button.
    void check_held(int64_t now);
    int64_t held_due() const { return held_due_; }  // 0 when none is waited for
    void on_pinch(wing::window&, const XIGesturePinchEvent&);
    void on_raw_motion(wing::window&, const XIRawEvent&);
    void flush();

    void release_lost_buttons(wing::window&, const XIButtonState&);
    void read_devices();
    // Where the pointer has come from, they may have scrolled. Asked once the window has shown what that changes in it.
    void follow_devices() {
        if (std::exchange(is_new_here_, false)) read_devices();
    }
    void add_device(int id, scroll_device device) { devices_[id] = std::move(device); }

    // Holds the pointer in the window, and hides it, as the mode says.
    void hold(Window, wing::cursor_mode, gool::size window_size, bool raw_motion);

private:
    struct touch {
        double x, y;    // now
        double x0, y0;  // where it began
    };

    void scroll(wing::window&, const XIDeviceEvent&);
    void pan(wing::window&, scroll_device&, double dx, double dy, Time);
    void move_to(wing::window&, double x, double y);
    void ask_for_menu(wing::window&, double x, double y);
    bool send_gesture(wing::window&, wing::gesture_sample::step_kind, wing::gesture_sample);
    void touches_changed(wing::window&, Time);
    void drag(wing::window&, bool on);

    connection* const connection_;
    std::map<int, scroll_device> devices_;  // that scroll, by their number
    bool is_new_here_ = false;
    tool::weak_handle<wing::window> moved_;
    double moved_x_ = 0, moved_y_ = 0;

    std::map<int, touch> touches_;
    wing::gesture_sample::gesture_kind touch_gesture_ = wing::gesture_sample::none;
    double first_distance_ = 1, first_angle_ = 0;
    bool touch_moved_ = false;
    bool drags_ = false;  // what doesn't scroll: the finger is the mouse there
    tool::weak_handle<wing::window> touched_;
    int64_t held_due_ = 0;

    // While the cursor is held in place: it is put back, and where the server believes it to be is no position.
    Window held_in_ = none;
    wing::cursor_mode held_mode_ = wing::cursor_mode::normal;
    gool::point center_, before_;  // before: where it returns to
    gool::geom::point_t<double> last_;
    unsigned long warp_serial_ = 0;  // of the request that puts it back, until that is done
    bool raw_ = false;
};

}  // namespace x11

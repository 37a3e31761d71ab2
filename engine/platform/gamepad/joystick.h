// Game controllers: what the device tells, and the standard layout that most of them can be brought to.
#pragma once

#include "foundation/resource.h"
#include "platform/gamepad/mappings.h"

#include <functional>
#include <vector>

namespace wing {

struct gamepad_state {
    std::array<bool, gamepad_button_count> buttons{};
    std::array<float, gamepad_axis_count> axes{};  // -1 to 1
};

// What a device is and has, by the codes of the kernel.
struct joystick_description {
    struct axis {
        int code, lowest, highest, value;
    };
    std::string name, id;
    std::vector<int> button_codes;
    std::vector<axis> axes;  // hats apart
    int hat_count = 0;
};

// Lives on the thread of the windows.
class joystick : public tool::resource_x<joystick> {
public:
    joystick(int index, joystick_description);

    const std::string& name() const { return description_.name; }
    const std::string& id() const { return description_.id; }
    int index() const { return index_; }  // -1 once it is gone
    const std::vector<float>& axes() const { return axes_; }
    // The buttons of the device, then four for each hat: up, right, down, left.
    const std::vector<uint8_t>& buttons() const { return buttons_; }
    const std::vector<uint8_t>& hats() const { return hats_; }  // bits: 1 up, 2 right, 4 down, 8 left

    // False when nobody knows what its buttons mean.
    bool get_state(gamepad_state&) const;
    // What the kernel reports: an event of input-event-codes.h.
    void on_event(int type, int code, int value);
    void disconnected() { index_ = -1; }

private:
    bool fits(const gamepad_mapping&) const;
    void set_hat(int hat, bool vertical, int value);

    int index_;
    const joystick_description description_;
    std::vector<float> axes_;
    std::vector<uint8_t> buttons_, hats_;
    const gamepad_mapping* mapping_;
};

// Looks for controllers from now on, 16 at most, and tells when one comes or goes.
void watch_joysticks(std::function<void(joystick&, bool connected)>);
bool watches_joysticks();
void stop_joysticks();
void read_joysticks();              // what they have to tell: each pump does
joystick* get_joystick(int index);  // null when there is none
bool get_gamepad_state(int index, gamepad_state&);

}  // namespace wing

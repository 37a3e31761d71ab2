/*
 * Keeps the current state of one controller and translates it to the standard layout. Kernel
 * events pass through on_event into axes_, buttons_ and hats_, and the constructor sends the first
 * axis values the same way. get_state then reads these arrays through the mapping that was found
 * by the device's id. That mapping is checked once against the sizes of the arrays, so get_state
 * can index them without checks.
 */
#include "platform/gamepad/joystick.h"

#include <linux/input-event-codes.h>

#include <algorithm>

namespace wing {
namespace {

float moved(const gamepad_mapping::source& s, float axis) { return float(s.scale) * axis + float(s.offset); }

}  // namespace

joystick::joystick(int index, joystick_description d)
    : index_(index),
      description_(std::move(d)),
      axes_(description_.axes.size()),
      buttons_(description_.button_codes.size() + size_t(description_.hat_count) * 4),
      hats_(size_t(description_.hat_count)),
      mapping_(find_gamepad_mapping(description_.id)) {
    if (mapping_ && !fits(*mapping_)) mapping_ = nullptr;
    for (const joystick_description::axis& a : description_.axes) on_event(EV_ABS, a.code, a.value);
}

// A negative index becomes a huge size_t and so fails here too.
bool joystick::fits(const gamepad_mapping& m) const {
    auto exists = [this](const gamepad_mapping::source& s) {
        const size_t index = size_t(s.index);
        return s.kind == s.none || (s.kind == s.axis && index < axes_.size()) ||
               (s.kind == s.button && index < buttons_.size()) || (s.kind == s.hat && index / 16 < hats_.size());
    };
    return std::all_of(m.buttons.begin(), m.buttons.end(), exists) && std::all_of(m.axes.begin(), m.axes.end(), exists);
}

void joystick::on_event(int type, int code, int value) {
    if (type == EV_KEY) {
        const std::vector<int>& codes = description_.button_codes;
        const auto found = std::find(codes.begin(), codes.end(), code);
        if (found != codes.end()) buttons_[size_t(found - codes.begin())] = value != 0;
        return;
    }
    if (type != EV_ABS) return;
    // The codes alternate between x and y: ABS_HAT1Y lies 3 behind ABS_HAT0X, which gives hat 3 /
    // 2 = 1 and vertical 3 % 2 = 1.
    if (code >= ABS_HAT0X && code <= ABS_HAT3Y) return set_hat((code - ABS_HAT0X) / 2, (code - ABS_HAT0X) % 2, value);
    for (size_t i = 0; i < axes_.size(); ++i) {
        const joystick_description::axis& a = description_.axes[i];
        // With a range of 0 to 255, 0 becomes -1 and 255 becomes 1. An axis without a range stays
        // at 0 instead of dividing by zero.
        if (a.code == code && a.highest > a.lowest)
            axes_[i] = 2 * float(value - a.lowest) / float(a.highest - a.lowest) - 1;
    }
}

void joystick::set_hat(int hat, bool vertical, int value) {
    if (hat >= description_.hat_count) return;
    const int back = vertical ? 1 : 8, forth = vertical ? 4 : 2;  // up and down, left and right
    uint8_t& bits = hats_[size_t(hat)];
    // Both directions of the line are cleared first, so opposite ones are never set together: up
    // (1) and then right gives 3.
    bits = uint8_t((bits & ~(back | forth)) | (value < 0 ? back : value > 0 ? forth : 0));
    for (size_t i = 0; i < 4; ++i) buttons_[description_.button_codes.size() + size_t(hat) * 4 + i] = bits >> i & 1;
}

bool joystick::get_state(gamepad_state& state) const {
    state = {};
    if (!mapping_) return false;
    auto hat = [this](int index) { return (hats_[size_t(index / 16)] & index % 16) != 0; };
    for (size_t i = 0; i < state.buttons.size(); ++i) {
        const gamepad_mapping::source& s = mapping_->buttons[i];
        if (s.kind == s.button) state.buttons[i] = buttons_[size_t(s.index)];
        if (s.kind == s.hat) state.buttons[i] = hat(s.index);
        if (s.kind != s.axis) continue;
        const float value = moved(s, axes_[size_t(s.index)]);
        // "+a2" has scale 2 and offset -1, so the button is down from 0.5 upwards; "-a2" has
        // offset 1 and is down from -0.5 downwards.
        state.buttons[i] = s.offset < 0 || (s.offset == 0 && s.scale > 0) ? value >= 0 : value <= 0;
    }
    for (size_t i = 0; i < state.axes.size(); ++i) {
        const gamepad_mapping::source& s = mapping_->axes[i];
        // Half an axis can leave the range: "+a2" at -1 gives 2 * -1 - 1 = -3.
        if (s.kind == s.axis) state.axes[i] = std::clamp(moved(s, axes_[size_t(s.index)]), -1.f, 1.f);
        if (s.kind == s.hat) state.axes[i] = hat(s.index) ? 1 : -1;
        if (s.kind == s.button) state.axes[i] = buttons_[size_t(s.index)] ? 1 : -1;
    }
    return true;
}

}  // namespace wing

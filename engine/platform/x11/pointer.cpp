/*
 * Turns XInput events into the windowing layer's native events: moves, buttons, wheel steps,
 * gestures, and pushes of a held cursor. A move is only stored until flush() tells the latest one,
 * while a button event drops it and brings its own place. Scrolling is the difference between
 * absolute device values, so devices_ must be read again after the pointer was elsewhere. Touches
 * go through touches_changed(), which decides by the number of fingers which gesture ends and
 * which begins. While the cursor is disabled, hold() and flush() keep it at the window's centre,
 * and motion counts as the distance from last_.
 */
#include "platform/x11/pointer.h"

#include "foundation/dispatch.h"
#include "platform/wing/library_state.h"
#include "platform/x11/input_source.h"
#include "platform/x11/keyboard.h"

#include <cmath>

namespace x11 {
namespace {

using wing::gesture_sample;
namespace native = wing::native;

// Eight bits to a byte, the lowest first: bit 10 is bit 2 of mask[1]. A bit beyond the mask counts
// as unset, so nothing is read past its end.
bool has(const unsigned char* mask, int length, int bit) { return bit / 8 < length && (mask[bit / 8] >> bit % 8 & 1); }

// The value of one of them; they are packed in the order of their numbers.
std::optional<double> value_of(const XIValuatorState& valuators, int number) {
    if (!has(valuators.mask, valuators.mask_len, number)) return std::nullopt;
    // The place in the array is the number of set bits below this one: with bits 0, 1 and 3 set,
    // valuator 3 is values[2].
    int before = 0;
    for (int i = 0; i < number; ++i) before += has(valuators.mask, valuators.mask_len, i);
    return valuators.values[before];
}

// Buttons 4 to 7 have no case, because on_button() takes them as wheel steps before it asks here.
// release_lost_buttons() dereferences the answer unchecked, so its list must keep to the numbers
// that have one.
std::optional<wing::mouse_button> button_of(int detail) {
    switch (detail) {
        case 1: return wing::mouse_button::left;
        case 2: return wing::mouse_button::middle;
        case 3: return wing::mouse_button::right;
        case 8: return wing::mouse_button::back;
        case 9: return wing::mouse_button::forward;
        default: return std::nullopt;
    }
}

}  // namespace

// ---- Moves and buttons

void pointer::on_motion(wing::window& w, const XIDeviceEvent& e) {
    follow_modifiers(unsigned(e.mods.effective));
    follow_devices();
    // Comes after follow_devices(): against axis values from before the pointer went elsewhere,
    // the first step would be a jump.
    scroll(w, e);
    if (held_mode_ == wing::cursor_mode::disabled) {
        // Events that the server sent before it did the warp still count from the old place. The
        // first one with the warp's serial or a later one is measured from the centre, so the jump
        // back is no push.
        if (warp_serial_ && e.serial >= warp_serial_) {  // it has been put back
            warp_serial_ = 0;
            last_ = {double(center_.x), double(center_.y)};
        }
        const gool::geom::point_t<double> now{e.event_x, e.event_y}, by = now - std::exchange(last_, now);
        // With raw motion, on_raw_motion() tells the pushes and this would double them. last_ is
        // kept up to date all the same, as flush() sees by it that the cursor has strayed.
        if (!raw_ && by != gool::geom::point_t<double>())
            wing::handle_native_event(w, native::pointer_pushed{by.x, by.y});
        return;
    }
    // Only one move can wait, so the other window's is told before this one replaces it.
    if (moved_ != &w) flush();
    moved_ = &w;
    moved_x_ = e.event_x;
    moved_y_ = e.event_y;
}

void pointer::flush() {
    if (tool::handle<wing::window> w = moved_.lock()) {
        // Cleared before the handler runs, so that a flush from within it doesn't tell the same
        // move twice.
        moved_ = nullptr;
        wing::handle_native_event(*w, native::pointer_moved{moved_x_, moved_y_});
    }
    // The cursor goes back only when it has strayed and no earlier warp is under way, so a burst
    // of motion costs one request.
    if (held_mode_ == wing::cursor_mode::disabled && !warp_serial_ &&
        last_ != gool::geom::point_t<double>{double(center_.x), double(center_.y)}) {
        // Has to be read right before the warp: it is the serial that the next request will get.
        warp_serial_ = NextRequest(connection_->display);
        x().XWarpPointer(connection_->display, none, held_in_, 0, 0, 0, 0, center_.x, center_.y);
    }
}

// Buttons come with their place, which nobody may have told before.
void pointer::move_to(wing::window& w, double x, double y) {
    // The button's own place is newer than the move that waits.
    moved_ = nullptr;
    const gool::geom::point_t<double> place{x, y};
    if (held_mode_ != wing::cursor_mode::disabled && (place != w.cursor_position() || !w.is_hovered()))
        wing::handle_native_event(w, native::pointer_moved{x, y});
}

void pointer::on_button(wing::window& w, const XIDeviceEvent& e) {
    // A handler may let go of the window, which is still needed for the events after it.
    tool::handle<wing::window> keep(&w);
    const bool down = e.evtype == XI_ButtonPress;
    follow_modifiers(unsigned(e.mods.effective));
    move_to(w, e.event_x, e.event_y);
    if (e.detail >= 4 && e.detail <= 7) {
        // Devices that tell fractions also send whole notches, for programs that know no others.
        if (!down || (e.flags & XIPointerEmulated)) return;
        // Signs agree with scroll(): button 4 gives y = 1 for up, 5 gives -1, 6 gives x = 1 for
        // left, 7 gives -1.
        const double x = e.detail == 6 ? 1 : e.detail == 7 ? -1 : 0, y = e.detail == 4 ? 1 : e.detail == 5 ? -1 : 0;
        wing::handle_native_event(w, native::wheel{x, y});
        return;
    }
    const std::optional<wing::mouse_button> button = button_of(e.detail);
    if (!button) return;
    wing::handle_native_event(w, native::button{*button, down, unsigned(e.time)});
    if (!down && button == wing::mouse_button::right) ask_for_menu(w, e.event_x, e.event_y);
}

void pointer::ask_for_menu(wing::window& w, double x, double y) {
    wing::handle_native_event(w, native::context_menu{x, y});
}

void pointer::on_crossing(wing::window& w, const XIEnterEvent& e) {
    // An inferior is a child of this window: the pointer has crossed between the two without
    // getting outside.
    if (e.detail == NotifyInferior || held_mode_ == wing::cursor_mode::disabled) return;
    flush();
    if (e.evtype == XI_Leave) {
        wing::handle_native_event(w, native::pointer_left{});
        return;
    }
    // The next motion then reads the devices again, through follow_devices().
    is_new_here_ = true;
    wing::handle_native_event(w, native::pointer_moved{e.event_x, e.event_y});
}

// Sends a release for each of these buttons that the server shows as up, without knowing whether a
// press was told: whoever receives them must bear spare ones.
void pointer::release_lost_buttons(wing::window& w, const XIButtonState& down) {
    for (int detail : {1, 2, 3, 8, 9}) {
        if (!has(down.mask, down.mask_len, detail))
            wing::handle_native_event(w, native::button{*button_of(detail), false});
    }
}

// ---- Wheels and touchpads

void pointer::read_devices() {
    // Leaves before the exchange below, so devices given through add_device() stay.
    if (!connection_->xinput_opcode) return;
    int count = 0;
    XIDeviceInfo* all = x().XIQueryDevice(connection_->display, XIAllDevices, &count);
    const Atom tapping = connection_->atom("libinput Tapping Enabled");
    std::map<int, scroll_device> before = std::exchange(devices_, {});
    for (int i = 0; i < count; ++i) {
        const XIDeviceInfo& info = all[i];
        // scroll() looks devices up by sourceid, the physical device, so the master devices are of
        // no use here.
        if (info.use != XISlavePointer && info.use != XIFloatingSlave) continue;
        scroll_device device;
        for (int c = 0; c < info.num_classes; ++c) {
            if (info.classes[c]->type != XIScrollClass) continue;
            const auto& scroll = *reinterpret_cast<XIScrollClassInfo*>(info.classes[c]);
            device.axes.push_back({scroll.number, scroll.scroll_type == XIScrollTypeVertical, scroll.increment, 0});
        }
        if (device.axes.empty()) continue;
        // A second pass, because a valuator may be listed before the scroll class that refers to
        // it.
        for (int c = 0; c < info.num_classes; ++c) {
            if (info.classes[c]->type != XIValuatorClass) continue;
            const auto& valuator = *reinterpret_cast<XIValuatorClassInfo*>(info.classes[c]);
            for (scroll_axis& axis : device.axes) {
                if (axis.valuator == valuator.number) axis.value = valuator.value;
            }
        }
        // A known device keeps its gesture, which may be under way, and saves the question to the
        // server.
        if (auto known = before.find(info.deviceid); known != before.end()) {
            device.is_touchpad = known->second.is_touchpad;
            device.in_gesture = known->second.in_gesture;
        } else {
            Atom type = none;
            int format = 0;
            unsigned long items = 0, left = 0;
            unsigned char* data = nullptr;
            x().XIGetProperty(connection_->display, info.deviceid, tapping, 0, 1, false, AnyPropertyType, &type,
                              &format, &items, &left, &data);
            // Only the property's existence counts, whatever its value: the type stays none where
            // a device doesn't have it.
            device.is_touchpad = type != none;
            if (data) x().XFree(data);
        }
        devices_[info.deviceid] = std::move(device);
    }
    if (all) x().XIFreeDeviceInfo(all);
}

void pointer::scroll(wing::window& w, const XIDeviceEvent& e) {
    const auto found = devices_.find(e.sourceid);
    if (found == devices_.end()) return;
    double x = 0, y = 0;
    bool scrolls = false;
    for (scroll_axis& axis : found->second.axes) {
        // Events carry only some of the valuators, and an axis that is absent keeps its value.
        const std::optional<double> value = value_of(e.valuators, axis.valuator);
        if (!value) continue;
        scrolls = true;
        // With a notch of 15, a wheel that goes from 30 to 45 gives a step of -15, told as -1: one
        // notch down.
        const double step = axis.value - *value;  // up and to the left count up for us, and down for the server
        axis.value = *value;
        (axis.vertical ? y : x) += found->second.is_touchpad ? step : step / axis.notch;
    }
    if (!scrolls) return;
    // Goes on even when both are 0, since pan() takes that for the end; a wheel that hasn't turned
    // tells nothing.
    if (found->second.is_touchpad) return pan(w, found->second, x, y, e.time);
    if (x || y) wing::handle_native_event(w, native::wheel{x, y});
}

// A touchpad counts pixels, and a step of nothing tells that the fingers have left it.
void pointer::pan(wing::window& w, scroll_device& device, double dx, double dy, Time time) {
    gesture_sample sample{.kind = gesture_sample::panning, .time = double(time) / 1000};
    const bool ends = dx == 0 && dy == 0;
    // These are equal just when something changes: in a gesture and a zero step ends it, in none
    // and a real step begins one. Further zero steps after the end do nothing.
    if (device.in_gesture == ends) {
        device.in_gesture = !ends;
        send_gesture(w, ends ? gesture_sample::end : gesture_sample::begin, sample);
    }
    if (ends) return;
    sample.dx = dx;
    sample.dy = dy;
    send_gesture(w, gesture_sample::pan, sample);
}

bool pointer::send_gesture(wing::window& w, gesture_sample::step_kind step, gesture_sample sample) {
    return wing::handle_native_event(w, native::gesture{step, sample}).handled;
}

void pointer::on_pinch(wing::window& w, const XIGesturePinchEvent& e) {
    flush();
    gesture_sample sample{.kind = gesture_sample::pinching,
                          .time = double(e.time) / 1000,
                          .dx = e.delta_x,
                          .dy = e.delta_y,
                          .rotation = e.delta_angle * M_PI / 180,
                          .scale = e.scale};
    send_gesture(w,
                 e.evtype == XI_GesturePinchBegin ? gesture_sample::begin
                 : e.evtype == XI_GesturePinchEnd ? gesture_sample::end
                                                  : gesture_sample::pinch,
                 sample);
}

// ---- Touch screens: one finger taps, stays, scrolls or drags; two pinch.

void pointer::on_touch(wing::window& w, const XIDeviceEvent& e) {
    tool::handle<wing::window> keep(&w);
    flush();
    if (e.evtype == XI_TouchBegin) {
        constexpr int until_menu_ms = 600;
        // A second finger makes it a gesture, so the button that the first one held as a mouse is
        // let go.
        drag(w, false);
        if (touches_.empty()) touch_moved_ = false;
        // Only a lone finger can ask for the menu; another one calls it off.
        held_due_ = touches_.empty() ? tool::async::clock_ms() + until_menu_ms : 0;
        touched_ = &w;
        touches_[e.detail] = {e.event_x, e.event_y, e.event_x, e.event_y};
        if (touches_.size() == 1) move_to(w, e.event_x, e.event_y);
        return touches_changed(w, e.time);
    }
    const auto found = touches_.find(e.detail);
    if (found == touches_.end()) return;
    touch& finger = found->second;
    if (e.evtype == XI_TouchEnd) {
        // Worked out before the finger is erased. After a pinch touch_moved_ is set, so the last
        // finger to leave doesn't click.
        const bool is_tap = touches_.size() == 1 && !touch_moved_;
        held_due_ = 0;
        touches_.erase(found);
        drag(w, false);
        touches_changed(w, e.time);
        if (!is_tap) return;
        for (bool down : {true, false}) wing::handle_native_event(w, native::button{wing::mouse_button::left, down});
        return;
    }
    gesture_sample sample{.time = double(e.time) / 1000, .dx = e.event_x - finger.x, .dy = e.event_y - finger.y};
    // Small tremors still count as a tap: 6 across and 5 down are about 7.8 and don't begin, 6 and
    // 6 are about 8.5 and do.
    const bool begins = !touch_moved_ && std::hypot(e.event_x - finger.x0, e.event_y - finger.y0) >= 8;
    if (!touch_moved_ && !begins) return;
    // Has to precede touches_changed(), which reads the finger's place for the beginning of the
    // pan.
    finger.x = e.event_x;
    finger.y = e.event_y;
    if (begins) {
        touch_moved_ = true;
        held_due_ = 0;
        touches_changed(w, e.time);
    }
    if (drags_) return move_to(w, e.event_x, e.event_y);
    if (touches_.size() == 1) return void(send_gesture(w, gesture_sample::pan, sample));
    const touch &a = touches_.begin()->second, &b = std::next(touches_.begin())->second;
    // Measured from the pinch's beginning, not from the last event. Fingers at x = 100 and 200
    // that go to 90 and 230 give dx = (320 - 300) / 2 = 10 and, on one height, a scale of 140 /
    // 100 = 1.4.
    sample.dx = (a.x + b.x - a.x0 - b.x0) / 2;
    sample.dy = (a.y + b.y - a.y0 - b.y0) / 2;
    sample.scale = std::hypot(b.x - a.x, b.y - a.y) / first_distance_;
    sample.rotation = std::atan2(b.y - a.y, b.x - a.x) - first_angle_;
    send_gesture(w, gesture_sample::pinch, sample);
}

// Ends the gesture that was, and begins the one that so many fingers make.
void pointer::touches_changed(wing::window& w, Time time) {
    const gesture_sample::gesture_kind wanted = touches_.size() >= 2                   ? gesture_sample::pinching
                                                : touches_.size() == 1 && touch_moved_ ? gesture_sample::panning
                                                                                       : gesture_sample::none;
    if (wanted == touch_gesture_) return;
    const double seconds = double(time) / 1000;
    if (touch_gesture_) send_gesture(w, gesture_sample::end, {.kind = touch_gesture_, .time = seconds});
    touch_gesture_ = wanted;
    if (wanted == gesture_sample::panning) {
        const touch& finger = touches_.begin()->second;
        const gesture_sample begun{
            .kind = wanted, .time = seconds, .dx = finger.x - finger.x0, .dy = finger.y - finger.y0};
        // The answer decides what the finger is: where nobody handles the beginning of a pan, the
        // gesture ends at once and the finger drags with the left button.
        if (send_gesture(w, gesture_sample::begin, begun)) return;
        send_gesture(w, gesture_sample::end, {.kind = wanted, .time = seconds});
        touch_gesture_ = gesture_sample::none;
        return drag(w, true);
    }
    if (wanted != gesture_sample::pinching) return;
    send_gesture(w, gesture_sample::begin, {.kind = wanted, .time = seconds});
    // The finger that stays after a pinch then pans, and doesn't tap when it leaves.
    touch_moved_ = true;
    touch &a = touches_.begin()->second, &b = std::next(touches_.begin())->second;
    // Places count from here on, so the pinch begins with no shift, a scale of 1 and no rotation.
    for (touch* finger : {&a, &b}) finger->x0 = finger->x, finger->y0 = finger->y;
    // It becomes a divisor, and two fingers may be reported at one point.
    first_distance_ = std::max(1.0, std::hypot(b.x - a.x, b.y - a.y));
    first_angle_ = std::atan2(b.y - a.y, b.x - a.x);
}

// The mouse is where the finger came down.
void pointer::drag(wing::window& w, bool on) {
    // Acts only on a change, so callers may end a drag without knowing whether there is one.
    if (std::exchange(drags_, on) != on) wing::handle_native_event(w, native::button{wing::mouse_button::left, on});
}

void pointer::check_held(int64_t now) {
    if (!held_due_ || now < held_due_) return;
    held_due_ = 0;
    const tool::handle<wing::window> w = touched_.lock();
    if (!w || touches_.empty()) return;
    const touch finger = touches_.begin()->second;
    touches_.clear();  // what it does from now on means nothing
    for (bool down : {true, false}) wing::handle_native_event(*w, native::button{wing::mouse_button::right, down});
    ask_for_menu(*w, finger.x, finger.y);
}

// ---- Cursors that are held

void pointer::hold(Window w, wing::cursor_mode mode, gool::size size, bool raw_motion) {
    const bool holds = mode >= wing::cursor_mode::disabled, disabled = mode == wing::cursor_mode::disabled;
    // A window can't release a cursor that another one holds.
    if (!holds && held_in_ != w) return;
    Display* display = connection_->display;
    const bool was_disabled = held_mode_ == wing::cursor_mode::disabled;
    // Asked only on the way in: when the cursor is already disabled, its place is the centre and
    // would overwrite the one to return to.
    if (disabled && !was_disabled) {
        Window root, child;
        int x_on_screen, y_on_screen;
        unsigned mask;
        x().XQueryPointer(display, w, &root, &child, &x_on_screen, &y_on_screen, &before_.x, &before_.y, &mask);
    }
    held_in_ = holds ? w : none;
    held_mode_ = holds ? mode : wing::cursor_mode::normal;
    raw_ = disabled && raw_motion && connection_->xinput_opcode;

    if (was_disabled) release_pointer(*connection_);
    if (!holds) x().XUngrabPointer(display, CurrentTime);
    // Comes after the release, so that the old grab no longer binds the cursor when it returns.
    if (was_disabled && !disabled) x().XWarpPointer(display, none, w, 0, 0, 0, 0, before_.x, before_.y);
    if (!disabled) {
        if (holds) x().XGrabPointer(display, w, true, 0, GrabModeAsync, GrabModeAsync, w, none, CurrentTime);
        return;
    }
    // The grab brings the raw events; selected for the root window, they would come twice.
    if (raw_)
        grab_pointer(*connection_, w, none, true, {XI_RawMotion});
    else
        grab_pointer(*connection_, w, none, true, {});
    center_ = {size.width / 2, size.height / 2};
    last_ = {double(center_.x), double(center_.y)};
    warp_serial_ = NextRequest(display);
    x().XWarpPointer(display, none, w, 0, 0, 0, 0, center_.x, center_.y);
}

void pointer::on_raw_motion(wing::window& w, const XIRawEvent& e) {
    if (!raw_ || held_mode_ != wing::cursor_mode::disabled) return;
    double moved[2] = {};
    const double* value = e.raw_values;
    // Raw values are packed too: when only axis 1 has moved, its value is the first in the array,
    // so the pointer advances only for axes that are there.
    for (int axis = 0; axis < 2; ++axis) {
        if (has(e.valuators.mask, e.valuators.mask_len, axis)) moved[axis] = *value++;
    }
    wing::handle_native_event(w, native::pointer_pushed{moved[0], moved[1]});
}

}  // namespace x11

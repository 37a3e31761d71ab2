// Hosts give elements the mouse, and input of their own.
#include "api/elements/node_call.h"
#include "view/events/event_records.h"

using namespace api;
using html::element;
using html::view;

namespace {

// Sets or clears the capture of the view that `e` belongs to. When clearing, `e` serves only to
// find that view. A missing view is reported to the host as a missing window.
fenlow_result capture(fenlow_element* e, bool on) {
    auto set = [](view& v, element& e, bool on) -> fenlow_result {
        return v.set_capture(on ? &e : nullptr), FENLOW_OK;
    };
    const fenlow_result result = call_element(set, e, on);
    return result == FENLOW_NO_VIEW ? FENLOW_NO_WINDOW : result;
}

// Whoever has captured the mouse, unless the target lies inside.
element* capture_beside(const view& v, const element& target) {
    element* found = v.capture_element();
    return found && !target.is_descendant_of(*found, true) ? found : nullptr;
}

constexpr auto send_mouse = [](view& v, element& target, const fenlow_mouse_event& record,
                               fenlow_bool* handled) -> fenlow_result {
    // A capturing element takes the target's place altogether: the mouse event goes out once, to
    // one of the two.
    element* capturing = capture_beside(v, target);
    // Only the low twelve bits of the code are kept, so 0x8002 arrives as 2.
    html::event_mouse event(capturing ? capturing : &target, int(record.code & 0xFFF),
                            {record.position_in_view.x, record.position_in_view.y}, record.buttons, record.modifiers);
    event.local = {record.position.x, record.position.y};
    *handled = v.dispatch_event(event);
    return FENLOW_OK;
};

constexpr auto send_key = [](view& v, element& target, const fenlow_key_event& record,
                             fenlow_bool* handled) -> fenlow_result {
    // Builds a fresh event for each receiver, since a key may be offered twice.
    auto send = [&](element& to) {
        html::event_key event(&to, int(record.code & 0xFFF), int(record.key), record.modifiers);
        return v.dispatch_event(event);
    };
    // The capturing element is asked first. If it handles the key, the `||` stops there; otherwise
    // the target gets it as well.
    element* capturing = capture_beside(v, target);
    *handled = (capturing && send(*capturing)) || send(target);
    return FENLOW_OK;
};

}  // namespace

fenlow_result FenlowSetCaptureImp(fenlow_element* e) { return capture(e, true); }
fenlow_result FenlowReleaseCaptureImp(fenlow_element* e) { return capture(e, false); }

// `kind` alone decides how `record` is read, so the two must agree. The target comes from inside
// the record.
fenlow_result FenlowTraverseUIEventImp(uint32_t kind, const void* record, fenlow_bool* handled) {
    if (!record || !handled) return FENLOW_BAD_PARAMETER;
    if (kind == FENLOW_TRAVERSE_MOUSE) {
        const auto& mouse = *static_cast<const fenlow_mouse_event*>(record);
        // The record goes by reference and `handled` is written inside the call, so both must
        // outlive it: no late calls.
        return call_element(lateness::forbidden, send_mouse, mouse.target, mouse, handled);
    }
    // Unknown kinds are turned away before the cast below.
    if (kind != FENLOW_TRAVERSE_KEY) return FENLOW_BAD_PARAMETER;
    const auto& key = *static_cast<const fenlow_key_event*>(record);
    return call_element(lateness::forbidden, send_key, key.target, key, handled);
}

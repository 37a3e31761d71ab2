/*
 * Lets a host draw into an element with GL: a method call asks for a moment, the context is
 * entered and the picture bound, and an event to the element's behaviors runs the host's code. If
 * the view can't render just then, the request is posted and carried out later. The device is made
 * on the first request and given up on detaching.
 */
#include "script/webgl/host_drawing_area.h"

#include "view/events/delivery.h"
#include "view/events/event_records.h"
#include "view/view.h"

namespace qjs {

using html::element, html::view;

void host_drawing_area::detached(view*, element&) {
    if (device_) picture_.release(*device_);
    device_ = nullptr;
}

bool host_drawing_area::on_method_call(view& v, element& e, html::method_call& call) {
    constexpr int gl_call = 12;
    if (call.id != gl_call || call.arguments.size() < 2) return false;
    const auto number = int(call.arguments[0].get_int64());
    const auto data = intptr_t(call.arguments[1].get_int64());
    if (v.can_render()) {
        call_host(v, e, number, data);
        return true;
    }
    // The view is painting: its own context is in use.
    v.post([area = tool::weak_handle<host_drawing_area>(this), view = tool::weak_handle<html::view>(&v),
            element = tool::weak_handle<html::element>(&e), number, data] {
        // The request holds weak handles only, so it lapses if the area, view or element has gone
        // meanwhile.
        const auto self = area.lock();
        const auto v = view.lock();
        const auto e = element.lock();
        if (self && v && e) self->call_host(*v, *e, number, data);
    });
    return true;
}

void host_drawing_area::call_host(view& v, element& e, int number, intptr_t data) {
    constexpr int frame = 32;
    if (!device_) device_ = gl_device::create();
    if (!device_ || !device_->enter()) return;
    // The handler may remove the element; this keeps the area and its picture alive until the end
    // of the call.
    const tool::handle<host_drawing_area> alive(this);
    picture_.prepare(device_->gl, picture_size(e));
    device_->gl.BindFramebuffer(GL_FRAMEBUFFER, picture_.framebuffer());
    const auto event = tool::make_handle<html::event_behavior>(&e, &e, number, data);
    html::offer_to_behaviors(v, e, *event);
    if (number == frame) {
        picture_.changed();
        v.refresh_element(e);
    }
    xskia::offscreen_gl::leave();
}

}  // namespace qjs

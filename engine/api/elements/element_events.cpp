// Hosts listen to elements, and send them events.
#include "api/elements/host_behavior.h"
#include "api/elements/node_call.h"
#include "api/values.h"
#include "view/window_registry.h"

using namespace api;
using html::element;
using html::view;

fenlow_result FenlowAttachEventHandlerImp(fenlow_element* e, fenlow_element_procedure procedure, void* tag) {
    if (e && !procedure) return FENLOW_BAD_PARAMETER;
    auto attach = [](view& v, element& e, fenlow_element_procedure procedure, void* tag) -> fenlow_result {
        return e.attach_behavior(v, new ext_ctl({}, procedure, tag)) ? FENLOW_OK : FENLOW_FAILED;
    };
    return call_element(attach, e, procedure, tag);
}

fenlow_result FenlowDetachEventHandlerImp(fenlow_element* e, fenlow_element_procedure procedure, void* tag) {
    auto detach = [](view& v, element& e, fenlow_element_procedure procedure, void* tag) -> fenlow_result {
        for (html::ctl* c = e.behaviors(); c; c = c->next.get()) {
            auto* found = tool::as<ext_ctl>(c);
            if (!found || found->procedure != procedure || found->tag != tag) continue;
            e.detach_behavior(&v, *found);
            break;
        }
        return FENLOW_OK;
    };
    return call_element(detach, e, procedure, tag);
}

fenlow_result FenlowSendEventImp(fenlow_element* source, uint32_t code, fenlow_element* target, uintptr_t reason,
                                 fenlow_bool* handled) {
    // Kept beside the call: `handled` may be gone when it ends late.
    auto send = [](view& v, element& source, uint32_t code, element* target, uintptr_t reason) -> fenlow_result {
        html::event_behavior event(&source, target, int(code), intptr_t(reason));
        return v.send_event(event) ? FENLOW_OK : FENLOW_NOT_FOUND;
    };
    const fenlow_result result = call_element(send, source, code, target ? &own(target) : nullptr, reason);
    if (result != FENLOW_OK && result != FENLOW_NOT_FOUND) return result;
    if (handled) *handled = result == FENLOW_OK;
    return FENLOW_OK;
}

fenlow_result FenlowPostEventImp(fenlow_element* source, uint32_t code, fenlow_element* target, uintptr_t reason) {
    auto post = [](view& v, element& source, uint32_t code, element* target, uintptr_t reason) -> fenlow_result {
        v.post_event(html::event_behavior(&source, target, int(code), intptr_t(reason)));
        return FENLOW_OK;
    };
    return call_element(post, source, code, target ? &own(target) : nullptr, reason);
}

namespace {

tool::handle<html::event_behavior> make_event(const fenlow_behavior_event& record) {
    const tool::handle<html::event_behavior> made = new html::event_behavior(
        record.source ? &own(record.source) : nullptr, record.target ? &own(record.target) : nullptr, int(record.code),
        intptr_t(record.reason));
    made->data = own(&record.data);
    made->custom_name = tool::wchars(record.name);
    return made;
}

// Each window gets an event of its own.
fenlow_bool tell_all_windows(const html::event_behavior& event, fenlow_bool later) {
    auto post = [](view& v, html::event_behavior* event) { return v.post_event(*event, true), false; };
    auto send = [](view& v, html::event_behavior* event) { return v.send_event(*event); };
    bool is_handled = false;
    for (void* window : html::window_registry::handles()) {
        const tool::handle<html::event_behavior> copy = new html::event_behavior(event);
        if (later)
            called_window(window).post(post, copy.get());
        else
            is_handled |= called_window(window).call(send, copy.get()).value_or(false);
    }
    return is_handled;
}

}  // namespace

fenlow_result FenlowFireEventImp(const fenlow_behavior_event* record, fenlow_bool later, fenlow_bool* handled) {
    if (!record) return FENLOW_BAD_PARAMETER;
    const tool::handle<html::event_behavior> event = make_event(*record);
    fenlow_bool is_handled = false;
    if (!record->target) {
        is_handled = tell_all_windows(*event, later);
    } else {
        auto fire = [](view& v, element&, html::event_behavior* event, fenlow_bool later) -> fenlow_result {
            if (later) return v.post_event(*event), FENLOW_NOT_FOUND;
            return v.send_event(*event) ? FENLOW_OK : FENLOW_NOT_FOUND;
        };
        const fenlow_result result = call_element(fire, record->target, event.get(), later);
        if (result != FENLOW_OK && result != FENLOW_NOT_FOUND) return result;
        is_handled = result == FENLOW_OK;
    }
    if (handled) *handled = is_handled;
    return FENLOW_OK;
}

fenlow_result FenlowCallBehaviorMethodImp(fenlow_element* e, void* record) {
    if (e && !record) return FENLOW_BAD_PARAMETER;
    auto call = [](view& v, element& e, void* record) -> fenlow_result {
        return ext_ctl::call_method(v, e, record) ? FENLOW_OK : FENLOW_NOT_FOUND;
    };
    return call_element(lateness::forbidden, call, e, record);
}

fenlow_result FenlowEGLSendEventImp(fenlow_element* e, uintptr_t first, uintptr_t second) {
    fenlow_gl_event record{FENLOW_GL_EVENT, first, second};
    return FenlowCallBehaviorMethodImp(e, &record);
}

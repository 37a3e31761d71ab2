// Hosts listen to elements, send them events and start their timers.
#include "api/elements/host_behavior.h"
#include "api/elements/node_call.h"
#include "api/values.h"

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
        html::event_behavior event(&source, target, int(code), int(reason));
        return v.send_event(event) ? FENLOW_OK : FENLOW_NOT_FOUND;
    };
    const fenlow_result result = call_element(send, source, code, target ? &own(target) : nullptr, reason);
    if (result != FENLOW_OK && result != FENLOW_NOT_FOUND) return result;
    if (handled) *handled = result == FENLOW_OK;
    return FENLOW_OK;
}

fenlow_result FenlowPostEventImp(fenlow_element* source, uint32_t code, fenlow_element* target, uintptr_t reason) {
    auto post = [](view& v, element& source, uint32_t code, element* target, uintptr_t reason) -> fenlow_result {
        v.post_event(html::event_behavior(&source, target, int(code), int(reason)));
        return FENLOW_OK;
    };
    return call_element(post, source, code, target ? &own(target) : nullptr, reason);
}

fenlow_result FenlowCallBehaviorMethodImp(fenlow_element* e, void* record) {
    if (e && !record) return FENLOW_BAD_PARAMETER;
    auto call = [](view& v, element& e, void* record) -> fenlow_result {
        return ext_ctl::call_method(v, e, record) ? FENLOW_OK : FENLOW_NOT_FOUND;
    };
    return call_element(lateness::forbidden, call, e, record);
}

fenlow_result FenlowRequestPaintImp(fenlow_element* e) {
    return call_element([](view& v, element& e) -> fenlow_result { return v.refresh_element(e), FENLOW_OK; }, e);
}

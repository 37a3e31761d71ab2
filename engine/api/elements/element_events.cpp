// Hosts listen to elements, and send them events.
#include "api/elements/host_behavior.h"
#include "api/elements/node_call.h"
#include "api/values.h"
#include "view/window_registry.h"

using namespace api;
using html::element;
using html::view;

// Lets a host hang its procedures on elements and send, post or fire events at them. Work on a
// single element is a captureless lambda handed to call_element, which supplies the view and the
// element and brings back a fenlow_result. Sending has an outcome, which travels as FENLOW_OK or
// FENLOW_NOT_FOUND and is turned into `handled` only after the call; posting has none to give. An
// event fired without a target goes to the registered windows instead, and told_event carries it
// there.
fenlow_result FenlowAttachEventHandlerImp(fenlow_element* e, fenlow_element_procedure procedure, void* tag) {
    // A missing procedure is reported only when there is an element. With a null element the call
    // goes on, so that call_element's own answer comes first.
    if (e && !procedure) return FENLOW_BAD_PARAMETER;
    auto attach = [](view& v, element& e, fenlow_element_procedure procedure, void* tag) -> fenlow_result {
        return e.attach_behavior(v, new ext_ctl({}, procedure, tag)) ? FENLOW_OK : FENLOW_FAILED;
    };
    return call_element(attach, e, procedure, tag);
}

fenlow_result FenlowDetachEventHandlerImp(fenlow_element* e, fenlow_element_procedure procedure, void* tag) {
    auto detach = [](view& v, element& e, fenlow_element_procedure procedure, void* tag) -> fenlow_result {
        // Only the first match is taken off, so a pair attached twice needs two calls. The break
        // also keeps the loop from stepping on through a behavior it has just detached.
        for (html::ctl* c = e.behaviors(); c; c = c->next.get()) {
            auto* found = tool::as<ext_ctl>(c);
            // Procedure and tag must both match: if one procedure hangs there with tags A and B,
            // asking for B leaves A in place.
            if (!found || found->procedure != procedure || found->tag != tag) continue;
            e.detach_behavior(&v, *found);
            break;
        }
        // Finding no match is a success too.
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
    // Other results mean the event never had an outcome, so `handled` stays as the caller left it.
    if (result != FENLOW_OK && result != FENLOW_NOT_FOUND) return result;
    if (handled) *handled = result == FENLOW_OK;
    return FENLOW_OK;
}

// FENLOW_OK says that the event was posted, not that anyone handled it.
fenlow_result FenlowPostEventImp(fenlow_element* source, uint32_t code, fenlow_element* target, uintptr_t reason) {
    auto post = [](view& v, element& source, uint32_t code, element* target, uintptr_t reason) -> fenlow_result {
        v.post_event(html::event_behavior(&source, target, int(code), intptr_t(reason)));
        return FENLOW_OK;
    };
    return call_element(post, source, code, target ? &own(target) : nullptr, reason);
}

namespace {

// What a host says of an event. Each window that hears of it makes one of its own, on its thread.
class told_event {
public:
    // Takes all it needs out of the record, so that make() does not go back to the host's memory.
    // A null source or target becomes a resource value made from null.
    explicit told_event(const fenlow_behavior_event& record)
        : source_(value_of(record.source)),
          target_(value_of(record.target)),
          data_(own(&record.data)),
          name_(record.name),
          code_(int(record.code)),
          cause_(intptr_t(record.reason)) {}

    html::event_behavior make() const {
        html::event_behavior made(element_in(source_), element_in(target_), code_, cause_);
        made.data = data_;
        made.custom_name = name_;
        return made;
    }

private:
    static tool::value value_of(fenlow_element* e) { return tool::value::make_resource(e ? &own(e) : nullptr); }
    static element* element_in(const tool::value& v) { return tool::as<element>(v.get_resource()); }

    const tool::value source_, target_, data_;
    const tool::ustring name_;
    const int code_;
    const intptr_t cause_;
};

// True if at least one window handled the event. With `later` set it is false, as posting brings
// no outcome.
fenlow_bool tell_all_windows(const told_event& event, fenlow_bool later) {
    auto post = [](view& v, const told_event& event) { return v.post_event(event.make(), true), false; };
    auto send = [](view& v, const told_event& event) {
        html::event_behavior made = event.make();
        return v.send_event(made);
    };
    bool is_handled = false;
    for (void* window : html::window_registry::handles()) {
        // The `|=` does not cut the round short: once one window has handled the event, the others
        // still get it. A window whose call brings back no value counts as not having handled it.
        if (later)
            called_window(window).post(post, event);
        else
            is_handled |= called_window(window).call(send, event).value_or(false);
    }
    return is_handled;
}

}  // namespace

fenlow_result FenlowFireEventImp(const fenlow_behavior_event* record, fenlow_bool later, fenlow_bool* handled) {
    if (!record) return FENLOW_BAD_PARAMETER;
    const told_event event(*record);
    fenlow_bool is_handled = false;
    if (!record->target) {
        is_handled = tell_all_windows(event, later);
    } else {
        auto fire = [](view& v, element&, const told_event& event, fenlow_bool later) -> fenlow_result {
            html::event_behavior made = event.make();
            // A posted event has no outcome yet. FENLOW_NOT_FOUND passes the check below and ends
            // as `handled` false with FENLOW_OK.
            if (later) return v.post_event(made), FENLOW_NOT_FOUND;
            return v.send_event(made) ? FENLOW_OK : FENLOW_NOT_FOUND;
        };
        const fenlow_result result = call_element(fire, record->target, event, later);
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
    // The record is a bare pointer to the caller's memory, so this call may not end late.
    return call_element(lateness::forbidden, call, e, record);
}

fenlow_result FenlowEGLSendEventImp(fenlow_element* e, uintptr_t first, uintptr_t second) {
    // The record lives in this stack frame, which works because FenlowCallBehaviorMethodImp
    // forbids a late call.
    fenlow_gl_event record{FENLOW_GL_EVENT, first, second};
    return FenlowCallBehaviorMethodImp(e, &record);
}

// Members of elements with which scripts listen to events and send some.
#include "foundation/plain_copy.h"
#include "foundation/text_convert.h"
#include "script/binding/class_table.h"
#include "script/document_context.h"
#include "script/dom/element_members.h"
#include "script/dom/element_stay.h"
#include "script/dom/wrapper_cache.h"
#include "script/events/event_class.h"
#include "script/events/event_delivery.h"
#include "script/events/listeners.h"
#include "script/window/script_window.h"
#include "view/page_rights.h"

namespace qjs {

namespace {

using html::element;

// For adding: makes the list if the element has none. Removing asks the keeper's own listeners_of,
// which may give null, and so makes nothing.
std::shared_ptr<listener_list> listeners_of(JSContext* c, element& e) { return keeper_of(c).make_listeners(c, e); }

// What is no event handler is passed on as undefined, which listener_list::remove takes for any
// handler. So addEventListener("click", null), which ends here, removes all click listeners of the
// element that don't capture.
same_object remove_listener(call& c, element& e, tool::wchars names, JSValueConst handler, JSValueConst options) {
    listener_list* listeners = keeper_of(c.context).listeners_of(e);
    if (listeners)
        listeners->remove(names, is_event_handler(c.context, handler) ? handler : JS_UNDEFINED,
                          read_listener_options(c, options).capture);
    return {};
}

same_object add_listener(call& c, element& e, tool::ustring names, JSValueConst handler, JSValueConst options) {
    if (JS_IsNull(handler)) return remove_listener(c, e, names, handler, options);
    // Throws before a list is made, so a refused handler leaves nothing behind.
    check_event_handler(c.context, handler, (tool::string(" for ") + tool::utf8::from_wchars(names)).to_slice());
    listeners_of(c.context, e)->add(names, {}, handler, read_listener_options(c, options));
    return {};
}

// With a selector between them, when there are three.
same_object listen(call& c, element& e, bool once) {
    const tool::ustring names = to_wstring(c.context, c.argument(0));
    // on("click", f) has its handler second, on("click", "button.ok", f) third.
    const JSValueConst handler = c.argument(c.count < 3 ? 1 : 2);
    const tool::ustring selector = c.count < 3 ? tool::ustring() : to_wstring(c.context, c.argument(1));
    check_event_handler(c.context, handler);
    // Only once is set here. Unlike read_listener_options, this leaves only_once_each at its
    // default.
    listeners_of(c.context, e)->add(names, selector, handler, {.once = once});
    return {};
}
same_object on(call& c, element& e) { return listen(c, e, false); }
same_object once(call& c, element& e) { return listen(c, e, true); }

same_object off(call& c, element& e, JSValueConst what) {
    listener_list* listeners = keeper_of(c.context).listeners_of(e);
    if (!listeners) return {};
    // A function or handler object is removed whatever name it listens to; anything else is turned
    // into text and matched as a name.
    if (is_event_handler(c.context, what))
        listeners->remove_handler(what);
    else
        listeners->remove_name(to_wstring(c.context, what));
    return {};
}

// ---- Events of the whole window. A sandboxed page hears nothing of the page around it.

same_object on_global(call& c, element& e, tool::ustring names, JSValueConst handler) {
    check_event_handler(c.context, handler);
    const auto listeners = window_listeners_of(c.context, e);
    if (!listeners) throw om::type_error("element is not in DOM");
    // Kept in the list of the window but owned by e, which is how offGlobalEvent finds the
    // listeners of this element alone.
    listeners->add(names, {}, handler, {}, &e);
    return {};
}

// Each removal names e as the owner, so what other elements have added to the same window stays.
// Given neither a handler nor a string, all that e owns go.
same_object off_global(call& c, element& e, JSValueConst what) {
    const auto listeners = window_listeners_of(c.context, e);
    if (!listeners) return {};
    if (is_event_handler(c.context, what))
        listeners->remove_handler(what, &e);
    else if (JS_IsString(what))
        listeners->remove_name(to_wstring(c.context, what), &e);
    else
        listeners->remove_owned_by(e);
    return {};
}

// ---- Events that scripts send

// To a stranger's page, only plain data go along.
void take_out_objects(const xcontext& c, const element& e, html::event& sent) {
    const html::document* page = e.get_document();
    if (page && c.page().is_trusted() && !html::is_trusted(page)) sent.data = tool::plain_copy(sent.data);
}

// Takes behavior events only and drops others. The answer is false even when the event has been
// posted, so it tells a script nothing about delivery.
bool post_event(const xcontext& c, element& e, html::event_proxy& what) {
    auto* notice = tool::as<html::event_behavior>(&what.current());
    if (!notice) return false;
    notice->target = notice->from = &e;
    take_out_objects(c, e, *notice);
    if (c.view()) c.view()->post_event(*notice);
    return false;
}

// For input it answers whether nobody has handled it, for other events whether somebody has.
bool dispatch(const xcontext& c, element& e, html::event_proxy& what, bool later) {
    if (later) return post_event(c, e, what);
    xview* v = tool::as<xview>(c.view());
    if (!v) return false;
    const xview::dispatch_scope depth(*v);
    // The clone takes the target, the marks of handlers and perhaps replaced data, so the sender's
    // own event stays as it was until the outcome is copied back at the end.
    const tool::handle<html::event> sent = what.current().clone();
    // Keeps the low twelve bits and default_prevented. Other marks, left from an earlier trip,
    // would otherwise count in this one.
    sent->code_word &= 0xFFF | html::event::default_prevented;
    sent->is_made = true;
    take_out_objects(c, e, *sent);
    const bool is_outside = !e.is_connected();
    bool answer = false;
    switch (sent->group()) {
        case html::event_group::mouse:
        case html::event_group::key:
            sent->target = &e;
            // The routes answer whether somebody has handled it, and the negation turns that
            // round: for a click that a handler took, the route gives true and dispatchEvent
            // false. Behavior events below keep the answer as it is.
            answer = !(is_outside                                  ? deliver_outside(c.page(), e, *sent)
                       : sent->group() == html::event_group::mouse ? v->dispatch_event(*sent)
                                                                   : e.handle_event(*v, *sent));
            break;
        case html::event_group::behavior: {
            auto& notice = static_cast<html::event_behavior&>(*sent);
            notice.target = notice.from = &e;
            answer = is_outside ? deliver_outside(c.page(), e, notice) : v->send_event(notice);
            break;
        }
        // A proxy of an event on its way can hold other groups. Nothing has been sent then, so
        // nothing is copied back.
        default: return false;
    }
    // Whoever has sent it can ask it what has become of it.
    what.current().code_word |= sent->code_word & (html::event::handled | html::event::default_prevented);
    what.current().target = sent->target;
    return answer;
}

// The event may be for another element, which comes first.
bool dispatch_event(call& c, element& e) {
    // dispatchEvent(event, later) has its event at 0, dispatchEvent(other, event, later) at 1.
    // Whether the first argument is an element tells the two apart.
    element* other = find_native<element>(native_in(c.argument(0)));
    const int at = other ? 1 : 0;
    return dispatch(c.context, other ? *other : e, unwrap<html::event_proxy>(c.argument(at)),
                    to_bool(c.context, c.argument(at + 1)));
}

constinit const auto rows =
    members(method<add_listener>("addEventListener", 3), method<remove_listener>("removeEventListener", 3),
            method<dispatch_event>("dispatchEvent", 2), method<post_event>("postEvent", 1), method<on>("on", 3),
            method<once>("once", 3), method<off>("off", 1), method<on_global>("onGlobalEvent", 2),
            method<off_global>("offGlobalEvent", 1));

}  // namespace

// constinit has the table filled before any dynamic initialization, so code that runs at start-up
// may read it whatever the order of files.
constinit const member_rows listener_members = rows;

// more ends the message, as in "… is not an event handler for click".
void check_event_handler(const xcontext& c, JSValueConst handler, tool::chars more) {
    if (!is_event_handler(c, handler))
        throw om::type_error(to_string(c, handler) + " is not an event handler" + tool::string(more));
}

listener_options read_listener_options(call& c, JSValueConst given) {
    // A plain boolean stands for capture: true means the same as {capture: true}. Both forms set
    // only_once_each, so adding the same handler twice with addEventListener leaves one listener.
    if (JS_IsBool(given)) return {.capture = bool(JS_VALUE_GET_BOOL(given)), .only_once_each = true};
    return {.capture = option(c, given, name::capture, false),
            .once = option(c, given, name::once, false),
            .passive = option(c, given, name::passive, false),
            .only_once_each = true};
}

}  // namespace qjs

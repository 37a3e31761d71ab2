// Members of elements that act on them as a user would, and that reach what their behaviors offer.
#include "controls/shared/control_codes.h"
#include "foundation/text_convert.h"
#include "script/binding/class_table.h"
#include "script/context_parts.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/events/event_class.h"
#include "script/events/event_delivery.h"
#include "script/graphics/canvas_element.h"
#include "script/presentation/measured_view.h"
#include "script/script_view.h"
#include "script/window/window_members.h"
#include "view/document_events.h"
#include "view/events/script_answers.h"
#include "view/focus/focus.h"

namespace qjs {

namespace {

using html::element, html::event_behavior, html::behavior_code;

// The answer is true even when no view is around the element and nothing was refreshed.
bool request_paint(const xcontext& c, element& e) {
    if (html::view* v = view_around(c, e)) v->refresh_element(e);
    return true;
}

// At once, instead of with the next frame.
bool flush_paint(const xcontext& c, element& e) {
    // A context without a view flushes nothing, even if the element itself is in one.
    html::view* v = c.view() ? e.view() : nullptr;
    if (!v) return false;
    // The pending updates come first, so that what the window then paints contains them. The
    // answer tells whether there was a native window to paint.
    v->flush_updates();
    wing::window* shows_it = native_window(*v);
    if (shows_it) shows_it->update_now();
    return shows_it;
}

// Controls press themselves; others only say that they have been clicked.
bool click(const xcontext& c, element& e) {
    html::view* v = view_around(c, e);
    if (!v || e.is_disabled()) return false;
    // The press is offered first, and the click is sent only if send_event() answers false for it.
    // A control that takes the press so gets one event, not both.
    event_behavior activation(&e, &e, behavior_code::access_key), click(&e, &e, behavior_code::click);
    // An element that isn't connected is in no tree that a view shows, so its click is passed
    // along its own ancestors instead.
    if (!e.is_connected()) return deliver_outside(c.page(), e, click);
    return v->send_event(activation) || v->send_event(click);
}

bool focus(const xcontext& c, element& e) {
    html::view* v = view_around(c, e);
    if (!v) return false;
    // Pending updates go first, so the focus is set on the current state. The answer is read back
    // from the view, as asking for the focus doesn't mean getting it.
    v->flush_updates();
    v->set_focus(&e, html::focus_cause::code);
    return v->focus().chosen() == &e;
}

tool::value call_behavior(const xcontext& c, element& e, tool::ustring name, rest<tool::value> arguments) {
    // The method is looked up by its name, with the arguments in the order of the script's. No
    // view and no behavior that takes the call end in the same type error.
    html::method_call method{.id = html::behavior::by_name, .name = name};
    for (const tool::value& a : arguments) method.arguments.push(a);
    html::view* v = view_around(c, e);
    if (!v || !e.call_behavior_method(*v, method))
        throw om::type_error("unknown name '" + tool::utf8::from_wchars(name) + "'");
    return method.result;
}

// A function is called with the next update, an event is sent then.
bool post(call& c, element& e, JSValueConst what, bool once) {
    context& page = c.context.page();
    // The comma makes the answer true whatever the queue returns. The flag for once matters to
    // functions alone; an event ignores it.
    if (JS_IsFunction(c.context, what)) return page.parts().posted.post(page, &e, what, once), true;
    auto* notice = tool::as<event_behavior>(&from_script<html::event_proxy&>(c, what).current());
    if (!notice) return false;
    // Whatever target and source the script gave the event, both become this element.
    notice->target = notice->from = &e;
    if (html::view* v = view_around(c.context, e)) v->post_event(*notice);
    return true;
}

tool::value drawing_context(const xcontext& c, element& e, tool::ustring type) {
    tool::value context;
    html::script_answers* answers = drawing_answers(c, e);
    html::view* v = view_around(c, e);
    // Scripts get null both when nobody offers a drawing and when the type isn't accepted.
    if (!answers || !v || !answers->get_drawing_context(*v, e, type, context)) return tool::value::make_null();
    return context;
}

bool update_canvas(const xcontext& c, element& e, JSValueConst painter) {
    if (!JS_IsFunction(c, painter)) throw om::type_error("function expected");
    html::script_answers* answers = drawing_answers(c, e);
    html::view* v = view_around(c, e);
    if (!answers || !v) return false;
    const hvalue self(wrap_node(c, &e));
    return answers->update_canvas(*v, e, [&](const tool::value& canvas) {
        // A painter that throws is reported and counts as not having drawn, so the element is
        // refreshed only after a painter that ran to its end.
        const bool has_drawn = reported(c, [&] { c.call(painter, self.get(), {hvalue(value_to_js(c, canvas))}); });
        if (has_drawn) v->refresh_element(e);
        return has_drawn;
    });
}

// ---- Commands

tool::value query(const xcontext& c, element& e, tool::ustring command, tool::value parameter) {
    html::view* v = view_around(c, e);
    return v ? html::query_command(*v, e, e, command, parameter).state : tool::value();
}

// Without a value the command couldn't be tried, for want of a name or of a view; false means that
// it was tried and not done, or that the flush took the element from its view.
std::optional<bool> execute(element& e, tool::ustring command, tool::value parameter) {
    // The handle keeps the view alive while the flush and the command run.
    const tool::handle<html::view> v = e.view();
    if (command.is_empty() || !v) return std::nullopt;
    v->flush_updates();
    // The flush can move the element out of this view, so its view is compared again before the
    // command gets it.
    return e.view() == v && html::exec_command(*v, e, e, command, parameter);
}
JSValue execute_command(element& e, tool::ustring command, tool::value parameter) {
    const std::optional<bool> done = execute(e, std::move(command), std::move(parameter));
    // Scripts see the untried command as undefined, apart from true and false.
    return done ? JS_MKVAL(JS_TAG_BOOL, *done) : JS_UNDEFINED;
}

// Anything but a function is ignored, and the answer is false in either case, so it tells nothing
// about whether a timer runs.
bool set_timer(const xcontext& c, element& e, int milliseconds, JSValueConst function) {
    if (JS_IsFunction(c, function)) c.page().parts().timers.start_for(e, milliseconds, function);
    return false;
}

constinit const auto rows = members(
    method<request_paint>("requestPaint", 0), method<flush_paint>("flushPaint", 0),
    method<drawing_context>("getContext", 1), method<update_canvas>("canvasUpdate", 1), method<click>("click", 0),
    method<focus>("focus", 0), method<call_behavior>("xcall", 2), method<post>("post", 2),
    method<query>("queryCommand", 2), method<execute_command>("execCommand", 3), method<set_timer>("timer", 2));

}  // namespace

constinit const member_rows command_members = rows;

}  // namespace qjs

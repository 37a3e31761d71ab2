/*
 * Gives scripts the `console` object and lets a script function listen to the messages of its
 * page. The printing methods format their arguments and pass them to the context, or straight to
 * the view's own receiver for `print` and `out`. `report_exception` goes back through the script
 * object, so that a replaced `warn` or `error` is called. The listener puts itself in as the
 * debugger of the view, and what its function doesn't take goes on to `debug_printf`.
 */
#include "script/console.h"

#include "foundation/text_convert.h"
#include "script/binding/class_table.h"
#include "script/document_context.h"
#include "script/object_properties.h"
#include "script/text_formatting.h"
#include "view/view.h"

namespace qjs {

// ---- The object

namespace {

// These are indices into `severities` in `print`, handed over by the table of members, so both
// must keep the same order.
enum : int { log, info, warn, error };

// None answers anything: e => console.log(e) as a handler would say that it has taken the event.
void print(call& c, rest<hvalue> arguments) {
    constexpr html::debug_severity severities[] = {html::debug_severity::info, html::debug_severity::info,
                                                   html::debug_severity::ignored, html::debug_severity::rejected};
    const xcontext context = c.context;
    context.print(severities[c.number], console_text(context, arguments) + u"\n");
}

// ---- To the host's own receiver, past a debugger's

void tell_host(const xcontext& c, int subsystem, int severity, const tool::ustring& text) {
    if (html::view* v = c.view())
        v->tell_host(html::debug_subsystem(subsystem), html::debug_severity(severity), text + u"\n");
    else
        c.print(html::debug_severity(severity), text + u"\n");
}

void print_plainly(const xcontext& c, rest<tool::ustring> texts) {
    tool::ustring all;
    // The first text is known by its address, so print("a", "b") gives "a,b".
    for (const tool::ustring& one : texts) all += (&one == texts.data() ? u"" : u",") + one;
    tell_host(c, int(html::debug_subsystem::script), 0, all);
}

void out(const xcontext& c, int subsystem, int severity, tool::array<hvalue> values) {
    // Without a view this does nothing, whereas `print_plainly` falls back to the context.
    if (c.view()) tell_host(c, subsystem, severity, console_text(c, {values.data(), size_t(values.size())}));
}

// ---- What is wrong

tool::ustring listed_properties(const xcontext& c, JSValueConst object) {
    tool::ustring all;
    for_each_property(c, object, [&](JSAtom name, const hvalue& value) {
        if (!all.is_empty()) all += u", ";
        all += tool::utf8::to_wide_string(atom_text(c, name)) + u": " + to_wstring(c, value.get());
    });
    // An object with a = 1 and b = 2 gives "{a: 1, b: 2 }".
    return u"{" + all + u" }";
}

// A failed condition throws only when a message came with it. If the message starts with an
// object, its properties are the whole text and later arguments are left out.
JSValue check(const xcontext& c, bool is_true, rest<hvalue> message) {
    if (is_true || message.empty()) return JS_UNDEFINED;
    const JSValueConst first = message[0].get();
    throw om::assertion_error(
        tool::utf8::from_wchars(JS_IsObject(first) ? listed_properties(c, first) : console_text(c, message)));
}

// By the console's own "warn" or "error", which a page may have replaced. Something is left to say when that answers
// false.
tool::ustring report_exception(call& c, JSValueConst thrown, bool is_rejection) {
    tool::ustring text = c.context.error_text(thrown, is_rejection);
    while (text.to_slice().ends_with(u"\n")) text = text.to_slice().sub(0, size_t(text.length()) - 1);  // of the stack
    const hvalue member = c.context.get(c.self, is_rejection ? name::warn : name::error);
    if (!c.context.view() || !JS_IsFunction(c.context, member.get())) return text;
    const hvalue answer = c.context.call(member.get(), c.self, {hvalue(make_string(c.context, text))});
    // Only a real false gives the text back. The built-in methods answer undefined, which counts
    // as reported.
    return JS_IsBool(answer.get()) && !to_bool(c.context, answer.get()) ? text : tool::ustring();
}

constinit const auto console_members = functions(
    tag("Console"), method<print>("log", 1, hidden, log), method<print>("info", 1, hidden, info),
    method<print>("warn", 1, hidden, warn), method<print>("error", 1, hidden, error), method<print_plainly>("print", 1),
    method<out>("out", 3), method<check>("assert", 2), method<report_exception>("reportException", 2));

constinit const script_class console_class{.name = "Console", .constructor = unbound, .members = console_members};

}  // namespace

void declare_console(JSContext* c) {
    // The class has to be there before an object of it is made. That object has no native one
    // behind it.
    declare(c, console_class);
    JS_SetPropertyStr(c, hvalue(JS_GetGlobalObject(c)).get(), "console", new_object(c, console_class, nullptr));
}

// ---- The listener

hvalue console_listener::set(hvalue function) {
    // Anything but a function ends the listening, as the destructor does with an empty value so
    // that the view keeps no pointer to a dead listener.
    const bool is_set = JS_IsFunction(page_, function.get());
    hvalue before = std::exchange(function_, is_set ? std::move(function) : hvalue());
    // Its page may have left the window meanwhile.
    if (html::view* v = listened_to_.get(); v && v->debugger() == this) v->set_debugger(nullptr);
    // The view is looked up anew at each call. The old one was let go above, and only if this
    // listener was still its debugger, so that another one set since stays.
    listened_to_ = is_set ? page_.view() : nullptr;
    if (html::view* v = listened_to_.get()) v->set_debugger(this);
    return before;
}

// The view keeps what comes up meanwhile away from here.
void console_listener::message(html::debug_subsystem subsystem, html::debug_severity severity,
                               const tool::ustring& text) {
    // The function may close the page or call `set`, so both the page and the function are held
    // here until the call is over.
    const tool::handle<context> page = &page_;
    const hvalue function = function_;
    bool is_taken = false;
    reported(*page, [&] {
        const hvalue answer = page->call(function.get(), JS_UNDEFINED,
                                         {hvalue(JS_NewInt32(*page, int(subsystem))),
                                          hvalue(JS_NewInt32(*page, int(severity))), hvalue(make_string(*page, text))});
        is_taken = to_bool(*page, answer.get());
    });
    // A function that throws leaves `is_taken` false, and the message goes on. The text is an
    // argument, not the format, so percent signs in it stay as they are.
    if (!is_taken) html::debug_printf(subsystem, severity, "%S", text);
}

}  // namespace qjs

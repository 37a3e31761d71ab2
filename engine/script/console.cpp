#include "script/console.h"

#include "script/binding/class_table.h"
#include "script/document_context.h"
#include "script/text_formatting.h"
#include "view/view.h"

namespace qjs {

// ---- The object

namespace {

enum : int { log, info, warn, error };

void print(call& c, rest<hvalue> arguments) {
    constexpr html::debug_severity severities[] = {html::debug_severity::info, html::debug_severity::info,
                                                   html::debug_severity::ignored, html::debug_severity::rejected};
    const xcontext context = c.context;
    context.print(severities[c.number], console_text(context, arguments) + u"\n");
}

constinit const auto console_members =
    functions(tag("Console"), method<print>("log", 1, hidden, log), method<print>("info", 1, hidden, info),
              method<print>("warn", 1, hidden, warn), method<print>("error", 1, hidden, error));

constinit const script_class console_class{.name = "Console", .members = console_members};

}  // namespace

void declare_console(JSContext* c) {
    declare(c, console_class);
    JS_SetPropertyStr(c, hvalue(JS_GetGlobalObject(c)).get(), "console", new_object(c, console_class, nullptr));
}

// ---- The listener

void console_listener::set(hvalue function) {
    const bool was_set = function_.is_defined();
    function_ = std::move(function);
    html::view* v = page_.view();
    if (v && was_set != function_.is_defined()) v->set_debug_output(function_.is_defined() ? this : nullptr);
}

// The view keeps what comes up meanwhile away from here.
void console_listener::message(html::debug_subsystem subsystem, html::debug_severity severity,
                               const tool::ustring& text) {
    const tool::handle<context> page = &page_;
    const hvalue function = function_;
    bool is_taken = false;
    reported(*page, [&] {
        const hvalue answer = page->call(function.get(), JS_UNDEFINED,
                                         {hvalue(JS_NewInt32(*page, int(subsystem))),
                                          hvalue(JS_NewInt32(*page, int(severity))), hvalue(make_string(*page, text))});
        is_taken = to_bool(*page, answer.get());
    });
    if (!is_taken) html::debug_printf(subsystem, severity, "%S", text);
}

}  // namespace qjs

/*
 * Serves the script module "@debug" and starts the script that uses it. start_debugger() evaluates
 * the client when the page is in debug mode; the client hands over handlers and breakpoints, which
 * are kept in the page's parts. From there page_debugger calls back at stops, and tell_debugger()
 * at finished requests. While a handler holds up a script, it can call doEvent to keep the window,
 * or the connections alone, going.
 */
#include "script/debugger/debug_module.h"

#include "platform/desktop/window_host.h"
#include "script/context_parts.h"
#include "script/debugger/frames.h"
#include "script/debugger/value_descriptions.h"
#include "script/script_startup.h"
#include "script/web/request_class.h"
#include "view/view.h"

#include <uv.h>

namespace qjs {

namespace {

// Names both the file that is loaded and, by default, the one whose lines never stop, so
// eval_in_page has to be given this same name.
constexpr char client[] = "fenlow:debug-peer.js";

page_debugger& debugger_of(const xcontext& c) { return c.page().parts().debugger; }

// ---- Handlers

void keep_nothing(JSValueConst) {}

hvalue set_console_handler(const xcontext& c, hvalue function) {
    return c.page().parts().console_listener.set(std::move(function));
}

bool set_resource_handler(const xcontext& c, hvalue function) {
    debugger_of(c).resource_handler = std::move(function);
    return true;
}

bool set_breakpoint_handler(const xcontext& c, hvalue function, tool::string own_file) {
    debugger_of(c).set_handler(c, std::move(function), own_file.is_empty() ? tool::string(client) : own_file);
    return true;
}

// The list replaces the former one as a whole. Anything but an array counts as empty, and so
// removes all breakpoints.
bool set_breakpoints(const xcontext& c, JSValueConst list) {
    std::vector<page_debugger::place> places;
    for (int i = 0, count = JS_IsArray(c, list) > 0 ? length_of_array(c, list) : 0; i < count; ++i) {
        const hvalue one = item_of_array(c, list, i);
        const tool::string file = to_string(c, c.get(one.get(), "filename").get());
        // Atoms are made once here, so that each line reached later compares integers instead of
        // texts.
        places.push_back({hatom(c, JS_NewAtom(c, file.c_str())), to_int(c, c.get(one.get(), "lineno").get())});
    }
    debugger_of(c).set_breakpoints(std::move(places));
    return true;
}

// ---- The loop of a script that waits for the debugger

bool has_unsent_bytes(uv_loop_t* loop) {
    bool any = false;
    uv_walk(
        loop,
        [](uv_handle_t* h, void* any) {
            const uv_handle_type type = uv_handle_get_type(h);
            if (type == UV_TCP || type == UV_NAMED_PIPE)
                *static_cast<bool*>(any) |= uv_stream_get_write_queue_size(reinterpret_cast<uv_stream_t*>(h)) > 0;
        },
        &any);
    return any;
}

// Moves connections alone. Whether something is left to send.
bool move_connections(tool::async::dispatch& loop) {
    constexpr int a_moment = 10;
    // With nothing queued it returns without waiting, so a script can repeat doEvent("I/O") until
    // it answers false.
    if (!has_unsent_bytes(loop.get_loop())) return false;
    loop.wait(a_moment);
    loop.pump();
    return has_unsent_bytes(loop.get_loop());
}

bool do_event(const xcontext& c, tool::string mode) {
    // The handle keeps the view alive, as the events that run below may close it.
    const tool::handle<html::view> v = c.view();
    if (!v) throw om::type_error("window closed");
    c.request_pending_jobs();
    if (mode == "I/O") return move_connections(*c.dispatch());
    using loop = xwing::window_host::loop;
    if (xwing::window_host* window = xwing::window_host::of(*v))
        return window->do_events(mode == "noWait"         ? loop::without_waiting
                                 : mode == "untilQuit"    ? loop::until_closed
                                 : mode == "untilMouseUp" ? loop::until_mouse_up
                                                          : loop::one_round);
    // A view without a window_host gets a single round in every mode, even "untilQuit"; false
    // tells the script that the view is closing.
    constexpr int a_moment = 8;
    if (mode != "noWait") v->dispatch().wait(a_moment);
    v->update();
    return !v->is_closing();
}

// Both spellings of the first name are accepted and do nothing, so calling either is no error.
constinit const auto rows = functions(method<keep_nothing>("setUnhandledExeceptionHandler", 1),
                                      method<keep_nothing>("setUnhandledExceptionHandler", 1),
                                      method<set_console_handler>("setConsoleOutputHandler", 1),
                                      method<set_resource_handler>("setResourceArrivalHandler", 1),
                                      method<set_breakpoint_handler>("setBreakpointHandler", 2),
                                      method<set_breakpoints>("setBreakpoints", 1), method<do_event>("doEvent", 1));

}  // namespace

constinit const builtin_module debug_module{
    .name = "@debug", .exports = rows, .more_exports = {&element_inspection, &frame_functions, &description_functions}};

// ---- The debugger's own script

void start_debugger(context& page) {
    html::document* of = page.document();
    if (!of || !of->is_debug_mode() || page.is_sandboxed()) return;
    const tool::handle<html::request> script = load_script_file(page, client, true);
    if (has_arrived(*script)) eval_in_page(page, script_text(*script), client, true);
    page.ScriptContext::keeps_lines = true;
    // The document was requested before there was a handler to hear of it, so it is reported now.
    if (const tool::handle<html::request> own = of->document_request) tell_debugger(page, *own);
}

void tell_debugger(context& page, html::request& r) {
    // On a closed page the handler counts as missing. The copy keeps the function alive should it
    // set another while it runs.
    const hvalue handler = page.is_closed() ? hvalue() : page.parts().debugger.resource_handler;
    if (!JS_IsFunction(page, handler.get())) return;
    reported(page, [&] { page.call(handler.get(), JS_UNDEFINED, {hvalue(wrap(page, response{&r}))}); });
}

}  // namespace qjs

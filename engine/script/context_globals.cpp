/*
 * Puts the global functions and properties of scripts on the global object of a context. One table
 * holds what pages and programs share, the other what needs a page, such as timers, scrolling and
 * the document. The functions behind them are thin: they check their arguments, then pass the work
 * to the timers, the frame animator, the view or the module loader. Where a view is needed and
 * there is none, they answer 0 or false instead of throwing.
 */
#include "script/context_globals.h"

#include "foundation/text_scan.h"
#include "script/binding/class_table.h"
#include "script/context_parts.h"
#include "script/dom/wrapper_cache.h"
#include "script/module_loading.h"
#include "script/program.h"
#include "script/text_formatting.h"
#include "script/value_conversion.h"
#include "view/view.h"

namespace qjs {

namespace {

// ---- Timers

using timer_kind = script_timers::kind;

// Answers the number by which the timer can be stopped. The view is asked for first, so without
// one even a wrong argument gives 0 and no error.
int64_t start_timer(const xcontext& c, const char* name, JSValueConst function, int milliseconds, timer_kind kind,
                    std::vector<hvalue> arguments = {}) {
    if (!c.view()) return 0;
    if (!JS_IsFunction(c, function)) throw om::type_error(tool::string(name) + ": not a function");
    return c.page().parts().timers.start(function, milliseconds, kind, std::move(arguments));
}
// Raises short delays to the least one allowed: setTimeout with 0 waits 1 ms, setInterval with 5
// repeats at 16, and 100 stays 100 in both.
int delay(JSContext* c, JSValueConst milliseconds, int least) { return std::max(least, to_int(c, milliseconds)); }

int64_t set_timeout(JSContext* c, JSValueConst function, JSValueConst ms, rest<hvalue> arguments) {
    return start_timer(c, "setTimeout", function, delay(c, ms, 1), timer_kind::once, std::move(arguments));
}
// This is a one-time timer like that of setTimeout, so clearTimeout is the one to stop it.
int64_t post(JSContext* c, JSValueConst function) { return start_timer(c, "post", function, 1, timer_kind::once); }
int64_t set_interval(JSContext* c, JSValueConst function, JSValueConst ms, rest<hvalue> arguments) {
    return start_timer(c, "setInterval", function, delay(c, ms, 16), timer_kind::repeating, std::move(arguments));
}

// True says that the request was passed on, not that a timer with this number was running.
bool stop_timer(const xcontext& c, JSValueConst number, timer_kind kind) {
    if (!JS_IsNumber(number) || !c.view()) return false;
    c.page().parts().timers.stop(to_int64(c, number), kind);
    return true;
}
bool clear_timeout(JSContext* c, JSValueConst number) { return stop_timer(c, number, timer_kind::once); }
bool clear_interval(JSContext* c, JSValueConst number) { return stop_timer(c, number, timer_kind::repeating); }

int64_t request_animation_frame(JSContext* c, JSValueConst function) {
    if (!JS_IsFunction(c, function)) throw om::type_error("requestAnimationFrame: not a function");
    return script_frame_animator::request(context::of(c), function);
}
bool cancel_animation_frame(JSContext* c, int64_t number) {
    // The handle keeps the animator alive through `cancel`, even should the page drop its own
    // meanwhile. It is empty while no frames are asked for.
    const tool::handle<script_frame_animator> frames = context::of(c).parts().frames;
    return frames && frames->cancel(number);
}

// ---- The window

JSValue global_object(JSContext* c) { return JS_GetGlobalObject(c); }

double pixel_ratio(JSContext* c) {
    const html::view* v = xcontext(c).view();
    // 144 pixels per inch give 1.5. Without a view the ratio is 1.
    return v ? v->pixels_per_inch().width / 96.0 : 1;
}

bool scroll_to(JSContext* c, double x, double y) {
    const xcontext context = c;
    html::view* v = context.view();
    if (!v) return false;
    v->scroll_to(*context.document(), v->dips_to_pixels(float(x), float(y)), false);
    return true;
}

// ---- Texts

tool::ustring print_formatted(JSContext* c, tool::wchars format, rest<hvalue> arguments) {
    // The text goes back to the script as the result.
    return format_script_text(c, format, arguments);
}

std::vector<hvalue> scan(JSContext* c, tool::wchars format, tool::wchars input) {
    std::vector<hvalue> found;
    // Scripts give the format first, while `tool::wscanf` wants the input first.
    for (const tool::value& item : tool::wscanf(input, format)) found.emplace_back(value_to_js(c, item));
    return found;
}

// ---- More scripts. What goes wrong in them is reported here, not thrown at who has loaded them.

hvalue eval_module_text(JSContext* c, tool::string text, tool::string url) {
    const xcontext context = c;
    // A text without an address runs under that of the document. In a context without a document
    // the address stays empty.
    if (url.is_empty() && context.document()) url = context.document()->url().source;
    return eval_module(context, text, url);
}

bool load_script_at(JSContext* c, tool::string url) { return load_script(c, url); }

hvalue load_module(JSContext* c, tool::string url) {
    hvalue exports;
    // When the import fails, `exports` is still the empty value it began as, and the script gets
    // that.
    reported(c, [&] { exports = import_module(c, url); });
    return exports;
}

// Truth or not, it does nothing: a place for a debugger's breakpoint.
bool test(bool) { return false; }

// Without the writable flag an assignment doesn't change these, but being configurable they can
// still be redefined by Object.defineProperty.
constexpr uint8_t read_only = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

html::document* page_document(const xcontext& c) { return c.document(); }
tool::url page_address(const xcontext& c) { return c.document() ? c.document()->url() : tool::url(); }

constinit const auto page_globals =
    functions(tag("Window"), getter<page_document>("document", read_only), getter<page_address>("location", read_only),
              method<set_timeout>("setTimeout", 2), method<post>("post", 1), method<clear_timeout>("clearTimeout", 1),
              method<set_interval>("setInterval", 2), method<clear_interval>("clearInterval", 1),
              method<request_animation_frame>("requestAnimationFrame", 1),
              method<cancel_animation_frame>("cancelAnimationFrame", 1), getter<global_object>("window", read_only),
              getter<global_object>("self", read_only), method<scroll_to>("scrollTo", 2), method<test>("test", 1));

// Programs get these too, so what is added here has to work without a view or a document, as
// `pixel_ratio` and `eval_module_text` do.
constinit const auto common_globals =
    functions(getter<pixel_ratio>("devicePixelRatio", read_only), method<print_formatted>("printf", 2),
              method<scan>("scanf", 2), method<eval_module_text>("evalModule", 2),
              method<load_script_at>("loadScript", 1), method<load_module>("loadScriptModule", 1));

}  // namespace

void declare_program_globals(JSContext* c) {
    const hvalue global(JS_GetGlobalObject(c));
    install(c, global.get(), common_globals);
    declare_application(c);
}

// Both tables go onto the same global object. They have no name in common, so neither hides
// anything of the other; a name added to both would be installed twice.
void declare_page_globals(JSContext* c) {
    const hvalue global(JS_GetGlobalObject(c));
    install(c, global.get(), common_globals);
    install(c, global.get(), page_globals);
}

}  // namespace qjs

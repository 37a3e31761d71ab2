/*
 * Passes the window's event functions and its onload on to the page's document object, so
 * listeners set by either end up in one place. A table of rows, installed on the global object,
 * leads the three methods to one function that tells them apart by number. The handler in the
 * markup of the body is compiled into a function and stored by the same setter that scripts reach.
 */
#include "script/events/window_events.h"

#include "dom/document.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "script/binding/class_table.h"
#include "script/document_context.h"
#include "script/scalar_conversion.h"
#include "script/script_errors.h"

namespace qjs {

namespace {

// A row below takes its name from here and passes the same index on as its number: 1 calls
// removeEventListener of the document.
constexpr const char* members[] = {"addEventListener", "removeEventListener", "dispatchEvent"};

hvalue call_document(call& c) {
    const hvalue self = c.context.page().document_object();
    const hvalue function(JS_GetPropertyStr(c.context, self.get(), members[c.number]));
    std::vector<hvalue> arguments;
    for (int i = 0; i < c.count; ++i) arguments.push_back(hvalue::hold(c.arguments[i]));
    return c.context.call(function.get(), self.get(), arguments);
}

hvalue load_handler(const xcontext& c) {
    return hvalue(JS_GetPropertyStr(c, c.page().document_object().get(), "onload"));
}
// Setting a property uses up a reference, and the handler is only lent: hence one more is taken
// and released into the call.
void set_load_handler(const xcontext& c, JSValueConst handler) {
    JS_SetPropertyStr(c, c.page().document_object().get(), "onload", hvalue::hold(handler).release());
}

constinit const auto rows =
    functions(method<call_document>(members[0], 3, hidden, 0), method<call_document>(members[1], 3, hidden, 1),
              method<call_document>(members[2], 1, hidden, 2), accessor<load_handler, set_load_handler>("onload"));

}  // namespace

void declare_window_events(JSContext* c) { install(c, hvalue(JS_GetGlobalObject(c)).get(), rows); }

void listen_for_body(html::document& d) {
    static const int onload = html::attr::id_of_name("onload");
    for (const tool::handle<html::node>& child : d.children()) {
        const html::element* e = child->as_element();
        const html::attribute_item* handler = e ? e->attributes().find(onload) : nullptr;
        if (!handler || e->tag != html::tag::body) continue;
        if (html::is_from_anybody(*e, onload)) continue;
        const tool::handle<context> c = context::of(d);
        if (!c || c->is_closed()) return;
        // The line break before the brace matters: a handler that ends in a // comment would
        // otherwise swallow the end of the function.
        const tool::string text = "(function(event) {" + tool::utf8::from_wchars(handler->value) + "\n})";
        reported(*c, [&] { set_load_handler(*c, c->eval(text, d.url().source, JS_EVAL_TYPE_GLOBAL, 1).get()); });
        return;
    }
}

}  // namespace qjs

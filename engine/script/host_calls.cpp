#include "script/host_calls.h"

#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/object_proxy.h"
#include "script/value_conversion.h"
#include "view/view.h"

#include <optional>

namespace qjs {

namespace {

constexpr char file_name[] = "<eval>";

// What the scripts lead to is said to the page's own listeners.
struct current_scopes {
    explicit current_scopes(const context& c) : script(c.view()) {
        if (html::view* v = c.view()) current.emplace(*v);
    }
    const script_call_scope script;
    std::optional<html::current_view_scope> current;
};

hvalue find_function(const xcontext& c, const tool::string& name) {
    try {
        return xcontext::is_path(name) ? c.global(name) : c.eval(name, file_name);
    } catch (const exec_exception&) {
        JS_FreeValue(c, JS_GetException(c));
        return {};
    }
}

// Runs it, and converts what it gives or throws.
template <class Body>
void answer_with(const xcontext& c, tool::value* answer, Body&& body) {
    tool::value converted;
    try {
        converted = js_to_value(c, body().get());
    } catch (...) {
        converted = js_to_value(c, raise_current(c));
    }
    if (answer) *answer = converted;
}

tool::handle<context> context_of(const html::element& e) {
    html::document* page = e.get_document();
    return page ? context::of(*page) : nullptr;
}

bool call_found(const xcontext& c, const hvalue& function, const hvalue& self, tool::slice<tool::value> arguments,
                tool::value* answer) {
    if (!JS_IsFunction(c, function.get())) return false;
    return reported(c, [&] {
        std::vector<hvalue> converted;
        for (const tool::value& argument : arguments) converted.emplace_back(value_to_js(c, argument));
        const tool::value given = js_to_value(c, c.call(function.get(), self.get(), converted).get());
        if (answer) *answer = given;
    });
}

}  // namespace

bool call_function(html::document& page, const tool::string& name, tool::slice<tool::value> arguments,
                   tool::value* answer) {
    const tool::handle<context> c = context::of(page);
    if (!c) return false;
    const current_scopes scopes(*c);
    return call_found(*c, find_function(*c, name), hvalue(JS_GetGlobalObject(*c)), arguments, answer);
}

bool call_method(html::element& e, const tool::string& name, tool::slice<tool::value> arguments, tool::value* answer) {
    const tool::handle<context> c = context_of(e);
    if (!c) return false;
    const current_scopes scopes(*c);
    const hvalue self(wrap_node(*c, &e));
    hvalue method(JS_GetPropertyStr(*c, self.get(), name.c_str()));
    if (JS_IsException(method.get())) JS_FreeValue(*c, JS_GetException(*c));
    return call_found(*c, method, self, arguments, answer);
}

tool::value script_object_of(html::element& e) {
    const tool::handle<context> c = context_of(e);
    if (!c) return {};
    const current_scopes scopes(*c);
    return tool::value::make_script_object(new object_proxy(*c, hvalue(wrap_node(*c, &e)).get()),
                                           tool::value::script_map);
}

bool eval_text(html::document& page, const tool::string& text, tool::value* answer) {
    const tool::handle<context> c = context::of(page);
    if (!c) return false;
    const current_scopes scopes(*c);
    answer_with(*c, answer, [&] { return c->eval(text, file_name); });
    return true;
}

bool eval_on(html::element& e, const tool::string& text, tool::value* answer) {
    const tool::handle<context> c = context_of(e);
    if (!c) return false;
    const current_scopes scopes(*c);
    return reported(*c, [&] {
        const hvalue self(wrap_node(*c, &e));
        const tool::value converted = js_to_value(*c, c->eval_this(self.get(), text, file_name).get());
        if (answer) *answer = converted;
    });
}

}  // namespace qjs

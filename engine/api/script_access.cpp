// Hosts and the scripts of their pages.
#include "api/values.h"
#include "api/window_call.h"
#include "dom/element.h"
#include "foundation/text_convert.h"
#include "script/document_context.h"
#include "script/host_calls.h"
#include "script/object_proxy.h"
#include "script/script_runtime.h"
#include "script/value_conversion.h"

using api::called_window;
using api::own;
using html::view;

namespace {

// What a call gives; nothing when there was nothing to call.
using answer = std::optional<tool::value>;

fenlow_bool give(std::optional<answer>&& called, fenlow_value* out) {
    if (!called || !*called) return false;
    if (out) own(out) = std::move(**called);
    return true;
}

}  // namespace

fenlow_bool FenlowCallImp(fenlow_window window, const char* name, uint32_t count, const fenlow_value* arguments,
                          fenlow_value* out) {
    if (!name || (!arguments && count)) return false;
    auto call = [](view& v, tool::chars name, tool::slice<tool::value> arguments) -> answer {
        tool::value result;
        if (!v.root() || !qjs::call_function(*v.root(), name, arguments, &result)) return {};
        return result;
    };
    return give(called_window(window).call(call, tool::chars(name), own(arguments, count)), out);
}

fenlow_bool FenlowEvalImp(fenlow_window window, const char16_t* script, uint32_t length, fenlow_value* out) {
    if (!script) return false;
    auto evaluate = [](view& v, tool::wchars script) -> answer {
        tool::value result;
        if (!v.root() || !qjs::eval_text(*v.root(), tool::utf8::from_wchars(script), &result)) return {};
        return result;
    };
    return give(called_window(window).call(evaluate, tool::wchars(script, length)), out);
}

// ---- Variables: properties of the page's global object

fenlow_result FenlowSetVariableImp(fenlow_window window, const char* name, const fenlow_value* value) {
    if (!name || !value) return FENLOW_BAD_PARAMETER;
    if (!window) return qjs::runtime::variables.set(tool::utf8::to_wide_string(name), own(value)), FENLOW_OK;
    const called_window called(window);
    if (!called) return FENLOW_NO_WINDOW;
    auto set = [](view& v, tool::chars name, const tool::value& value) -> fenlow_result {
        qjs::context* page = v.root() ? qjs::context::of(*v.root()) : nullptr;
        const bool is_set = page && qjs::reported(*page, [&] {
                                const qjs::hvalue global(JS_GetGlobalObject(*page));
                                if (JS_SetPropertyStr(*page, global.get(), tool::string(name).c_str(),
                                                      qjs::value_to_js(*page, value)) < 0)
                                    throw qjs::exec_exception();
                            });
        return is_set ? FENLOW_OK : FENLOW_BAD_PARAMETER;
    };
    return called.call(set, tool::chars(name), own(value)).value_or(FENLOW_FAILED);
}

fenlow_result FenlowGetVariableImp(fenlow_window window, const char* name, fenlow_value* out) {
    if (!name || !out) return FENLOW_BAD_PARAMETER;
    const called_window called(window);
    if (!called) return FENLOW_NO_WINDOW;
    auto get = [](view& v, tool::chars name) -> answer {
        qjs::context* page = v.root() ? qjs::context::of(*v.root()) : nullptr;
        if (!page) return {};
        const qjs::script_call_scope scope(&v);
        const qjs::hvalue global(JS_GetGlobalObject(*page));
        return qjs::js_to_value(*page,
                                qjs::hvalue(JS_GetPropertyStr(*page, global.get(), tool::string(name).c_str())).get());
    };
    const std::optional<answer> found = called.call(get, tool::chars(name));
    if (!found) return FENLOW_FAILED;
    if (!*found) return FENLOW_BAD_PARAMETER;
    own(out) = **found;
    return FENLOW_OK;
}

// ---- Elements and nodes in values

namespace {

// Also in what scripts know it by.
template <class Node>
Node* unwrap(const tool::value& v) {
    auto* script = tool::as<qjs::object_proxy>(v.get_script_object());
    const tool::value native = script ? script->native() : v;
    return tool::as<Node>(native.get_resource());
}

fenlow_result wrap(void* node, fenlow_value* out) {
    if (!node || !out) return FENLOW_BAD_PARAMETER;
    own(out) = tool::value::make_resource(static_cast<html::node*>(node));
    return FENLOW_OK;
}

}  // namespace

fenlow_result FenlowElementWrapImp(fenlow_value* out, fenlow_element* element) { return wrap(element, out); }
fenlow_result FenlowNodeWrapImp(fenlow_value* out, fenlow_node* node) { return wrap(node, out); }

fenlow_result FenlowElementUnwrapImp(const fenlow_value* value, fenlow_element** out) {
    if (!value || !out) return FENLOW_BAD_PARAMETER;
    *out = reinterpret_cast<fenlow_element*>(unwrap<html::element>(own(value)));
    return *out ? FENLOW_OK : FENLOW_FAILED;
}

fenlow_result FenlowNodeUnwrapImp(const fenlow_value* value, fenlow_node** out) {
    if (!value || !out) return FENLOW_BAD_PARAMETER;
    *out = reinterpret_cast<fenlow_node*>(unwrap<html::node>(own(value)));
    return *out ? FENLOW_OK : FENLOW_FAILED;
}

// What scripts and behaviors know of an element: its functions, its value and its kind.
#include "api/elements/node_call.h"
#include "api/values.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "script/host_calls.h"

using namespace api;
using html::element;
using html::view;

namespace {

using script_call = bool (*)(element&, const tool::string& name, tool::slice<tool::value>, tool::value* answer);

// The common path of calls by name: `how` decides whether the name is looked up on the element or
// in its document. A false answer from it becomes FENLOW_FAILED.
fenlow_result call_script(script_call how, fenlow_element* e, const char* name, const fenlow_value* arguments,
                          uint32_t count, fenlow_value* out) {
    if (!e) return FENLOW_NULL_HANDLE;
    // Null arguments are fine as long as the count is zero.
    if (!name || (!arguments && count)) return FENLOW_BAD_PARAMETER;
    auto call = [](view&, element& e, script_call how, tool::chars name, tool::slice<tool::value> arguments,
                   tool::value* out) -> fenlow_result {
        return how(e, name, arguments, out) ? FENLOW_OK : FENLOW_FAILED;
    };
    // Name, arguments and `out` all point into the caller's memory, so the call has to end before
    // this returns. A null `out` is passed on as null, for hosts that don't want the answer.
    return call_element(lateness::forbidden, call, e, how, tool::chars(name), own(arguments, count),
                        out ? &own(out) : nullptr);
}

// Of those that say nothing of the window when there is none.
fenlow_result without_view(fenlow_result result) { return result == FENLOW_NO_VIEW ? FENLOW_NULL_HANDLE : result; }

}  // namespace

fenlow_result FenlowCallScriptingMethodImp(fenlow_element* e, const char* name, const fenlow_value* arguments,
                                           uint32_t count, fenlow_value* out) {
    return call_script(qjs::call_method, e, name, arguments, count, out);
}

fenlow_result FenlowCallScriptingFunctionImp(fenlow_element* e, const char* name, const fenlow_value* arguments,
                                             uint32_t count, fenlow_value* out) {
    auto call = [](element& e, const tool::string& name, tool::slice<tool::value> arguments, tool::value* answer) {
        html::document* page = e.get_document();
        // An element without a document has nowhere to look for the function, which counts as a
        // failed call.
        return page && qjs::call_function(*page, name, arguments, answer);
    };
    return call_script(call, e, name, arguments, count, out);
}

// The length is given, so the script needs no terminator and may be part of a longer text. It is
// turned into UTF-8 before it runs.
fenlow_result FenlowEvalElementScriptImp(fenlow_element* e, const char16_t* script, uint32_t length,
                                         fenlow_value* out) {
    if (!e) return FENLOW_NULL_HANDLE;
    if (!script) return FENLOW_BAD_PARAMETER;
    auto evaluate = [](view&, element& e, tool::wchars script, tool::value* out) -> fenlow_result {
        return qjs::eval_on(e, tool::utf8::from_wchars(script), out) ? FENLOW_OK : FENLOW_FAILED;
    };
    return call_element(lateness::forbidden, evaluate, e, tool::wchars(script, length), out ? &own(out) : nullptr);
}

fenlow_result FenlowGetExpandoImp(fenlow_element* e, fenlow_value* out, fenlow_bool) {
    if (!out) return FENLOW_BAD_PARAMETER;
    auto wrap = [](view&, element& e, tool::value* out) -> fenlow_result {
        *out = qjs::script_object_of(e);
        // `out` has been written by now, so on failure it holds an undefined value and not what
        // the host had in it.
        return out->is_defined() ? FENLOW_OK : FENLOW_NULL_HANDLE;
    };
    // No view and no script object look the same to the host: both are FENLOW_NULL_HANDLE.
    return without_view(call_element(lateness::forbidden, wrap, e, &own(out)));
}

// ---- Behaviors

fenlow_result FenlowControlGetTypeImp(fenlow_element* e, uint32_t* type) {
    if (!type) return FENLOW_BAD_PARAMETER;
    // The role is read only after the style has been used, because behaviors arrive with it; read
    // earlier, it could miss them.
    auto read = [](view& v, element& e, uint32_t* type) -> fenlow_result {
        e.used_style(v);  // brings the behaviors
        *type = uint32_t(e.role());
        return FENLOW_OK;
    };
    return without_view(call_element(lateness::forbidden, read, e, type));
}

fenlow_result FenlowGetValueImp(fenlow_element* e, fenlow_value* out) {
    if (!out) return FENLOW_BAD_PARAMETER;
    auto read = [](view& v, element& e, tool::value* out) -> fenlow_result {
        // Updates still waiting are taken in first, so that the value is read from the element as
        // they leave it.
        v.flush_updates();
        // Starts from a fresh value, so that nothing `out` held before can pass for the answer.
        tool::value found;
        e.get_value(&v, found);
        *out = found;
        return FENLOW_OK;
    };
    return without_view(call_element(lateness::forbidden, read, e, &own(out)));
}

fenlow_result FenlowSetValueImp(fenlow_element* e, const fenlow_value* value) {
    if (!value) return FENLOW_BAD_PARAMETER;
    auto set = [](view& v, element& e, const tool::value& value) -> fenlow_result {
        // Flushed before setting, so that waiting updates are not applied on top of the new value.
        v.flush_updates();
        e.set_value(&v, value);
        return FENLOW_OK;
    };
    // Unlike the readers above, this writes nothing back to the host and so does not forbid a late
    // call.
    return without_view(call_element(set, e, own(value)));
}

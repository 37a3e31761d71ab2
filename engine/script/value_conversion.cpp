/*
 * Converts between the host's values and the script's, in both directions. value_to_js() copies
 * lists and maps item by item, while js_to_value() wraps most objects in a proxy and converts
 * simple values, errors, dates and tagged lists at once. Nested conversions pass along a path of
 * the containers around them, which ends cycles and limits the depth. Towards scripts, a failure
 * is JS_EXCEPTION with the exception left pending; from scripts, a getter that throws ends in a
 * C++ exec_exception.
 */
#include "script/value_conversion.h"

#include "controls/editor/script_transactions.h"
#include "foundation/date_time.h"
#include "foundation/native_function.h"
#include "foundation/plain_copy.h"
#include "graphics/brush.h"
#include "graphics/path.h"
#include "platform/gamepad/joystick.h"
#include "script/asset_class.h"
#include "script/binding/class_table.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/native_functor.h"
#include "script/object_proxy.h"
#include "script/scalar_conversion.h"
#include "script/script_runtime.h"

#include <array>
#include <atomic>
#include <cmath>

namespace qjs {

namespace {

using tool::value;

// Indexed by kind, so asset has to stay the highest one; a null entry means the built-in
// conversion. The entries are atomic, so setting one while another thread converts is no data
// race.
std::array<std::atomic<object_maker*>, size_t(value::kind::asset) + 1> object_makers;

// The lists and objects around the one that is being converted. One that contains itself ends in null there.
struct path {
    // Points into the caller's frame, so a path is valid only while the conversion that made it
    // runs.
    const path* above;
    const void* item;
    int depth;

    bool leads_to(const void* next) const {
        // Too deep counts as found, so nesting beyond max_depth also ends in null. Only the
        // containers around the current one are compared: in [b, b] both are converted, while a
        // list inside itself isn't.
        bool is_there = depth >= value::max_depth;
        for (const path* p = this; p && !is_there; p = p->above) is_there = p->item == next;
        return is_there;
    }
    path enter(const void* next) const { return {this, next, depth + 1}; }
};

void forget_exception(JSContext* c) { JS_FreeValue(c, JS_GetException(c)); }

// ---- To scripts

JSValue null_to_js(JSContext* c, uint32_t keyword) {
    switch (keyword) {
        case value::cancel: return JS_NewString(c, "cancel");
        case value::none: return JS_NewString(c, "none");
        case value::automatic: return JS_NewString(c, "auto");
        case value::inherit: return JS_NewString(c, "inherit");
        default: return JS_NULL;
    }
}

JSValue date_to_js(JSContext* c, const value& v) {
    tool::date_time moment(v);
    // The units say whether the date has a zone; one without goes through as_local() before it
    // becomes milliseconds since 1970.
    const bool is_local = !(v.units() & tool::date_time::has_zone);
    return script_new_date(c, double((is_local ? moment.as_local() : moment).unix_ms()));
}

JSValue resource_to_js(JSContext* c, const value& v) {
    if (tool::native_functor_holder* function = v.get_native_function()) return new_native_functor(c, *function);
    void* found = nullptr;
    JSValue object = JS_UNDEFINED;
    tool::resource* resource = v.get_resource();
    if (auto* n = tool::as<html::node>(resource)) return wrap_node(c, n);
    if (auto* image = tool::as<gool::image>(resource)) return wrap(c, tool::handle<gool::image>(image));
    if (auto* b = tool::as<gool::brush>(resource)) return wrap(c, tool::handle<gool::brush>(b));
    if (auto* p = tool::as<gool::path>(resource)) return wrap(c, tool::handle<gool::path>(p));
    if (auto* pad = tool::as<wing::joystick>(resource)) return wrap(c, tool::handle<wing::joystick>(pad));
    if (auto* t = tool::as<html::behavior::transact_ctx>(resource)) return wrap(c, tool::handle(t));
    // Tried last, after the classes that have wrappers of their own. A resource without this
    // interface, and a null one, give undefined.
    if (resource && resource->query_interface(tool::script_expando_interface::interface_name, &found))
        static_cast<tool::script_expando_interface*>(found)->get_script_object(c, &object);
    return object;
}

JSValue to_js(JSContext* c, const value& v, const path& way);

JSValue list_to_js(JSContext* c, tool::slice<value> items, const path& way) {
    hvalue list(JS_NewArray(c));
    for (size_t i = 0; i < items.size(); ++i) {
        JSValue item = to_js(c, items[i], way);
        // The define call takes over the item even when it fails, so there is nothing to free
        // here; the list itself goes with its hvalue. One failing item fails the whole list.
        if (JS_IsException(item) || JS_DefinePropertyValueUint32(c, list.get(), uint32_t(i), item, JS_PROP_C_W_E) < 0)
            return JS_EXCEPTION;
    }
    return list.release();
}

JSValue map_to_js(JSContext* c, const value& map, const path& way) {
    // Only a copied object gets the usual prototype. Other maps have none, so looking up
    // "toString" finds it only if the map has such a key.
    hvalue object(map.units() == value::copied_object ? JS_NewObject(c) : JS_NewObjectProto(c, JS_NULL));
    for (const auto& entry : map.get_function()->params) {
        hvalue text(make_string(c, entry.key.to_string()));
        hatom key(c, JS_ValueToAtom(c, text.get()));
        JSValue item = to_js(c, entry.value, way);
        if (JS_IsException(item) || JS_DefinePropertyValue(c, object.get(), key, item, JS_PROP_C_W_E) < 0)
            return JS_EXCEPTION;
    }
    return object.release();
}

JSValue to_js(JSContext* c, const value& v, const path& way) {
    // A maker set for this kind replaces the whole switch below, also for items inside lists and
    // maps.
    if (object_maker* make = object_makers[size_t(v.type())].load(std::memory_order_relaxed)) return make(c, v);
    switch (v.type()) {
        case value::kind::undefined: return JS_UNDEFINED;
        case value::kind::null: return null_to_js(c, v.units());
        case value::kind::boolean: return JS_NewBool(c, v.get_bool());
        case value::kind::integer: return JS_NewInt32(c, v.get_int());
        case value::kind::real: return make_number(v.get_double());
        case value::kind::int64: return JS_NewBigInt64(c, v.get_int64());
        // In "/home/a/b.txt" the last slash is at 7, so 8 characters are skipped and "b.txt" is
        // left. Without a slash, the not-found result plus 1 wraps to 0 and the name stays whole.
        case value::kind::string:
            // Strangers learn how a file is called that people have chosen, and not where it lies.
            if (v.units() == value::file && !context::of(c).is_trusted())
                return make_string(c, v.get_chars().skip(v.get_chars().view().rfind(u'/') + 1));
            if (v.units() != value::error) return make_string(c, v.get_chars());
            // An error isn't returned as text but thrown as a TypeError with that text, so one
            // inside a list makes the conversion of the list fail.
            return script_throw(c, SCRIPT_TYPE_ERROR, v.to_string_utf8().c_str());
        case value::kind::date: return date_to_js(c, v);
        case value::kind::array:
            return way.leads_to(v.get_array()) ? JS_NULL
                                               : list_to_js(c, v.get_array()->items, way.enter(v.get_array()));
        case value::kind::map:
            return way.leads_to(v.get_function()) ? JS_NULL : map_to_js(c, v, way.enter(v.get_function()));
        case value::kind::bytes: {
            tool::bytes content = v.get_bytes();
            return JS_NewArrayBufferCopy(c, content.data(), content.size());
        }
        case value::kind::script_object:
            // A proxy that is for this context gives back its object itself. For another one a
            // plain copy is converted instead, under the same path.
            if (!object_proxy::is_for(c, *v.get_script_object())) return to_js(c, tool::plain_copy(v), way);
            return object_proxy::object_of(c, *v.get_script_object());
        case value::kind::resource: return resource_to_js(c, v);
        case value::kind::asset: return wrap_asset(c, v.get_asset());
        default: return make_string(c, v.to_string());
    }
}

// ---- From scripts

value error_to_value(JSContext* c, JSValueConst error) {
    hvalue message(JS_GetPropertyStr(c, error, "message")), stack(JS_GetPropertyStr(c, error, "stack"));
    if (JS_IsException(message.get()) || JS_IsException(stack.get())) forget_exception(c);
    tool::ustring text = to_wstring(c, message.get());
    if (JS_ToBool(c, stack.get()) > 0) text += u"\n" + to_wstring(c, stack.get());
    return value(text, value::error);
}

value pending_to_value(JSContext* c) {
    // JS_GetException also clears the pending exception. A thrown value that isn't an Error, such
    // as a number, becomes the text "exception".
    hvalue thrown(JS_GetException(c));
    return JS_IsError(c, thrown.get()) ? error_to_value(c, thrown.get()) : value(u"exception", value::error);
}

value from_js(JSContext* c, JSValueConst v, const path& way);

// Grows while it reads: the length is what the script says it is.
tool::array<value> items_from_js(JSContext* c, JSValueConst list, const path& way) {
    hvalue length(JS_GetPropertyStr(c, list, "length"));
    if (JS_IsException(length.get())) throw exec_exception();
    const int count = to_int(c, length.get());
    tool::array<value> items;
    // Reading an item can run a getter, which may throw or change the list, so each item is
    // checked as it comes. A negative length gives no items.
    for (int i = 0; i < count; ++i) {
        hvalue item(JS_GetPropertyUint32(c, list, uint32_t(i)));
        if (JS_IsException(item.get())) throw exec_exception();
        items.push(from_js(c, item.get(), way));
    }
    return items;
}

value list_from_js(JSContext* c, JSValueConst v, const path& way) {
    hvalue tag(JS_GetProperty(c, v, runtime::of(c)[name::tag]));
    if (JS_IsException(tag.get())) throw exec_exception();
    // An ordinary list isn't copied: the proxy stands for the script's own list, so cycles in it
    // need no check here. A tagged one is converted at once, into a call with its items as
    // parameters.
    if (!tag.is_defined()) return value::make_script_object(new object_proxy(c, v), value::script_list);
    if (way.leads_to(JS_VALUE_GET_PTR(v))) return value::make_null();
    const tool::ustring call_name = to_wstring(c, tag.get());
    tool::array<value> items = items_from_js(c, v, way.enter(JS_VALUE_GET_PTR(v)));
    // ["a.png"] tagged url becomes the url a.png; with two items, or one that isn't a string, it
    // stays a call named url.
    if (call_name == u"url" && items.size() == 1 && items[0].is_string())
        return value(items[0].get_string(), value::url);
    auto* call = new tool::function_value(call_name.view());
    for (value& item : items) call->add_param(std::move(item));
    return value::make_function(call);
}

value object_from_js(JSContext* c, JSValueConst v, const path& way) {
    // JS_IsArray answers -1 for an error, which also enters this branch and is sorted out first.
    if (const int is_list = JS_IsArray(c, v)) {
        if (is_list < 0) throw exec_exception();
        return list_from_js(c, v, way);
    }
    if (JS_IsFunction(c, v)) return value::make_script_object(new object_proxy(c, v), value::script_function);
    if (ScriptBytes content; script_bytes_of(v, &content))
        return value::make_script_object(new object_proxy(c, v), value::script_bytes);
    if (JS_IsError(c, v)) return error_to_value(c, v);
    // An invalid date has the time NaN, which has no integer to be cast to; it becomes undefined.
    if (double time; script_date_of(v, &time))
        return std::isnan(time)
                   ? value()
                   : value::make_date(tool::date_time::from_unix_ms(int64_t(time)).ticks(), tool::date_time::has_zone);
    const script_class* known = class_of(v);
    return known && known->to_value ? known->to_value(c, v)
                                    : value::make_script_object(new object_proxy(c, v), value::script_map);
}

value from_js(JSContext* c, JSValueConst v, const path& way) {
    // The normalized tag is the same for all doubles; in builds that pack a value into 64 bits the
    // raw tag of a double varies.
    switch (JS_VALUE_GET_NORM_TAG(v)) {
        case JS_TAG_STRING: return value(to_wstring(c, v));
        case JS_TAG_INT: return value(JS_VALUE_GET_INT(v));
        case JS_TAG_UNDEFINED:
        case JS_TAG_UNINITIALIZED: return value();
        case JS_TAG_NULL: return value::make_null();
        case JS_TAG_BOOL: return value(JS_VALUE_GET_BOOL(v) != 0);
        case JS_TAG_BIG_INT: return value(to_int64(c, v));
        case JS_TAG_FLOAT64: return value(JS_VALUE_GET_FLOAT64(v));
        case JS_TAG_EXCEPTION: return pending_to_value(c);
        case JS_TAG_OBJECT: return object_from_js(c, v, way);
        default: return value(to_wstring(c, v));
    }
}

}  // namespace

JSValue value_to_js(JSContext* c, const value& v) { return to_js(c, v, {}); }
value js_to_value(JSContext* c, JSValueConst v) { return from_js(c, v, {}); }

// A null maker brings the built-in conversion back.
void set_object_maker(value::kind kind, object_maker* make) { object_makers[size_t(kind)] = make; }

tool::string kind_name(JSContext* c, JSValueConst v) {
    // 1 is "integer" and 1.5 is "float", by how the engine stores the number; objects answer the
    // name of their class.
    switch (JS_VALUE_GET_NORM_TAG(v)) {
        case JS_TAG_INT: return "integer";
        case JS_TAG_BOOL: return "bool";
        case JS_TAG_NULL: return "null";
        case JS_TAG_UNDEFINED: return "undefined";
        case JS_TAG_UNINITIALIZED: return "void";
        case JS_TAG_FLOAT64: return "float";
        case JS_TAG_STRING: return "string";
        case JS_TAG_SYMBOL: return "symbol";
        case JS_TAG_BIG_INT: return "big int";
        case JS_TAG_BIG_FLOAT: return "big float";
        case JS_TAG_BIG_DECIMAL: return "big decimal";
        case JS_TAG_MODULE: return "module";
        case JS_TAG_FUNCTION_BYTECODE: return "bytecode";
        case JS_TAG_EXCEPTION: return "exception";
        case JS_TAG_OBJECT: return to_string(c, hvalue(JS_AtomToString(c, script_class_name(c, v))).get());
        default: return "internal";
    }
}

}  // namespace qjs

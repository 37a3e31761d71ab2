// What lies in a value of a host: items of lists, maps and objects, and functions.
#include "api/elements/node_call.h"
#include "api/native_objects.h"
#include "api/values.h"
#include "foundation/native_function.h"
#include "script/object_proxy.h"

using api::of_host;
using api::own;
using kind = tool::value::kind;

namespace {

// A function of the host, as values hold it and scripts call it.
class host_function final : public tool::resource_x<host_function, tool::native_functor_holder> {
public:
    // The tag is never looked into, only handed back to the two callbacks of the host.
    host_function(fenlow_function call, fenlow_release release, void* tag)
        : call_(call), release_(release), tag_(tag) {}
    ~host_function() override {
        // Runs when the function object is destroyed, which is the last use of the tag. A host
        // with nothing to free passes no release.
        if (release_) release_(tag_);
    }
    tool::value invoke(tool::slice<tool::value> arguments) override {
        // Constructed before the call, so the host can assign to it right away; if it writes
        // nothing, the script gets this initial value. The arguments are passed without a copy and
        // are the host's only during the call.
        tool::value result;
        call_(tag_, uint32_t(arguments.size()), of_host(arguments.data()), of_host(&result));
        return result;
    }

private:
    const fenlow_function call_;
    const fenlow_release release_;
    void* const tag_;
};

// Elements and other resources aren't among them, so they are reached by key and not by index.
bool has_items(const tool::value& v) {
    return v.is(kind::array) || v.is(kind::map) || v.is(kind::function) || v.is(kind::script_object);
}

// Negative ones count like positive ones; −1 for those that no list has.
int as_index(int32_t index) {
    // Widened first, because the lowest 32-bit number has no positive counterpart: −2147483648
    // becomes 2147483648 and then −1, while −3 becomes 3. The highest index accepted is 16777215.
    const int64_t size = std::abs(int64_t(index));
    return size < api::most_items ? int(size) : -1;
}

// By which the properties of an element are found; undefined for anything else.
tool::value script_object_of(const tool::value& v) {
    tool::value object;
    if (auto* e = tool::as<html::element>(v.get_resource())) FenlowGetExpandoImp(of_host(e), of_host(&object), false);
    return object;
}

}  // namespace

fenlow_value_result ValueElementsCountImp(const fenlow_value* value, int32_t* count) {
    if (!value || !count) return FENLOW_VALUE_BAD_PARAMETER;
    if (!has_items(own(value))) return FENLOW_VALUE_INCOMPATIBLE;
    *count = own(value).size();
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueNthElementValueImp(const fenlow_value* value, int32_t index, fenlow_value* out) {
    if (!value || !out) return FENLOW_VALUE_BAD_PARAMETER;
    if (!has_items(own(value))) return FENLOW_VALUE_INCOMPATIBLE;
    // An index out of range is no error here, unlike in the setter below: get_element receives the
    // −1 and the answer is OK.
    own(out) = own(value).get_element(as_index(index));
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueNthElementValueSetImp(fenlow_value* value, int32_t index, const fenlow_value* item) {
    if (!value || !item || as_index(index) < 0) return FENLOW_VALUE_BAD_PARAMETER;
    tool::value& v = own(value);
    const tool::value given = own(item);  // it may lie in the list
    const int at = as_index(index);
    // A value without items loses what it held: setting index 4 on a number makes a list of 5.
    if (!has_items(v)) v = tool::value::make_array_of_size(at + 1);
    if (v.is(kind::script_object)) return v.set_element(at, given) ? FENLOW_VALUE_OK : FENLOW_VALUE_INCOMPATIBLE;
    // An existing entry gets a new value and keeps its key. An index past the end adds one entry,
    // however large it is: index 9 among 3 entries makes a fourth. Lists are limited likewise,
    // min(9, 3) being the place right behind the last, so no gap arises.
    if (tool::function_value* entries = v.get_function(); entries && at < entries->params.size())
        entries->params.value_at(at) = given;
    else if (entries)
        entries->add_param(given);
    else
        v.set_element(std::min(at, v.size()), given);
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueNthElementKeyImp(const fenlow_value* value, int32_t index, fenlow_value* out) {
    if (!value || !out) return FENLOW_VALUE_BAD_PARAMETER;
    const tool::function_value* entries = own(value).get_function();
    if (!entries) return FENLOW_VALUE_INCOMPATIBLE;
    const int at = as_index(index);
    // Past the end the host gets an empty value and OK, so it should ask for the count first.
    own(out) = at >= 0 && at < entries->params.size() ? entries->params.at(at).key : tool::value();
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueEnumElementsImp(const fenlow_value* value, fenlow_item_receiver receiver, void* parameter) {
    if (!value || !receiver) return FENLOW_VALUE_BAD_PARAMETER;
    const tool::value walked = own(value);  // the host may change its own meanwhile
    const bool can_be_walked = walked.for_each([&](const tool::value& key, const tool::value& item) {
        // Key and item are passed without a copy, so the host copies what it wants to keep. A 0
        // from the receiver reaches the walk as false.
        return receiver(parameter, of_host(&key), of_host(&item)) != 0;
    });
    return can_be_walked ? FENLOW_VALUE_OK : FENLOW_VALUE_INCOMPATIBLE;
}

fenlow_value_result ValueSetValueToKeyImp(fenlow_value* value, const fenlow_value* key, const fenlow_value* item) {
    if (!value || !key || !item) return FENLOW_VALUE_BAD_PARAMETER;
    tool::value& v = own(value);
    if (v.is(kind::function) && !own(key).is_string()) return FENLOW_VALUE_INCOMPATIBLE;
    // Name and item are copied before anything changes, as they may lie in the value that is about
    // to be replaced. An element is represented by its script object, which is why that is tried
    // before resources are refused.
    const tool::value name = own(key), given = own(item), object = v.is(kind::script_object) ? v : script_object_of(v);
    if (tool::object_proxy* script = object.get_script_object())
        return script->set_by_key(name, given) ? FENLOW_VALUE_OK : FENLOW_VALUE_INCOMPATIBLE;
    if (v.get_resource()) return FENLOW_VALUE_INCOMPATIBLE;  // an image, a function
    if (v.is(kind::asset))
        return name.is_string() && api::set_member(v.get_asset(), name, given) ? FENLOW_VALUE_OK
                                                                               : FENLOW_VALUE_INCOMPATIBLE;
    // Anything else without entries, a list too, is replaced by a new map: a list of two items
    // given the key "a" ends as a map with that one member.
    if (!v.get_function()) v = tool::value::make_map();
    v.set_item(name, given);
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueGetValueOfKeyImp(const fenlow_value* value, const fenlow_value* key, fenlow_value* out) {
    if (!value || !key || !out) return FENLOW_VALUE_BAD_PARAMETER;
    const tool::value& v = own(value);
    if (tool::resource* object = v.get_resource()) {
        tool::value found;
        // The object's own properties win; only when it doesn't know the key is the script object
        // of an element asked. `found` keeps `out` untouched until both lookups are over, since
        // `out` may be the key.
        if (!object->get_property(own(key), found)) found = script_object_of(v).get_item(own(key));
        own(out) = found;
        return FENLOW_VALUE_OK;
    }
    if (v.is(kind::asset)) {
        if (!own(key).is_string()) return FENLOW_VALUE_INCOMPATIBLE;
        own(out) = api::get_member(v.get_asset(), own(key));
        return FENLOW_VALUE_OK;
    }
    // Lists are refused here and read by index, although setting a key on one turns it into a map.
    if (!has_items(v) || v.is(kind::array) || (v.is(kind::function) && !own(key).is_string()))
        return FENLOW_VALUE_INCOMPATIBLE;
    own(out) = v.get_item(own(key));
    return FENLOW_VALUE_OK;
}

// ---- Functions

fenlow_value_result ValueInvokeImp(const fenlow_value* value, fenlow_value* self, uint32_t count,
                                   const fenlow_value* arguments, fenlow_value* out, const char16_t*) {
    if (!value || !self || !out || (!arguments && count)) return FENLOW_VALUE_BAD_PARAMETER;
    // This copy holds the function while it runs, even if the call overwrites the host's value or
    // `out` is that same value.
    const tool::value function = own(value);
    if (!function.get_script_object() && !function.get_native_function()) return FENLOW_VALUE_INCOMPATIBLE;
    if (auto* script = tool::as<qjs::object_proxy>(function.get_script_object())) {
        // No answer means that the call failed: `out` is then reset to an empty value, so that no
        // earlier content passes for a result.
        std::optional<tool::value> answer = script->try_call(own(self), own(arguments, count));
        own(out) = answer.value_or(tool::value());
        return answer ? FENLOW_VALUE_OK : FENLOW_VALUE_INCOMPATIBLE;
    }
    own(out) = function.call(own(self), own(arguments, count));
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueNativeFunctorSetImp(fenlow_value* value, fenlow_function call, fenlow_release release,
                                             void* tag) {
    if (!value || !call) return FENLOW_VALUE_BAD_PARAMETER;
    // From here on the value owns the tag through this object, and its release follows the
    // object's end. When the parameters were refused above, nothing is released and the tag
    // remains the host's.
    own(value) = tool::value::make_resource(new host_function(call, release, tag));
    return FENLOW_VALUE_OK;
}

fenlow_bool ValueIsNativeFunctorImp(const fenlow_value* value) { return value && own(value).get_native_function(); }

/*
 * Turns script values into plain data with at most one level of content. describe() passes simple
 * values on, and gives an object a type, a length and a number from the page's described_values; a
 * debugger hands that number to describe_content() later to open the object. Items and properties
 * are described without their own content, so objects that contain each other can't lead to
 * endless recursion. Reading properties may run getters of the page.
 */
#include "script/debugger/value_descriptions.h"

#include "script/context_parts.h"
#include "script/text_formatting.h"
#include "script/value_conversion.h"

#include <set>

namespace qjs {

namespace {

void set(const xcontext& c, const hvalue& object, const char* key, JSValue value) {
    JS_DefinePropertyValueStr(c, object.get(), key, value, JS_PROP_C_W_E);
}

// A getter that throws has nothing to show.
hvalue value_at(const xcontext& c, JSValueConst object, JSAtom key) {
    const JSValue found = JS_GetProperty(c, object, key);
    if (!JS_IsException(found)) return hvalue(found);
    // The exception is taken from the engine and freed, so that it isn't left pending for the next
    // call.
    hvalue(JS_GetException(c));
    return hvalue(JS_UNDEFINED);
}

// What a loop over the keys of the object visits: those of its prototypes, too.
hvalue describe_properties(const xcontext& c, JSValueConst object, int& count) {
    hvalue all(JS_NewObject(c));
    // Keys that aren't enumerable are noted as well: a hidden "x" of the object keeps an
    // enumerable "x" of its prototype out, as in a for-in loop.
    std::set<JSAtom> seen;
    std::vector<hatom> names;
    for (hvalue from = hvalue::hold(object); JS_IsObject(from.get()); from = hvalue(JS_GetPrototype(c, from.get()))) {
        JSPropertyEnum* keys = nullptr;
        uint32_t length = 0;
        if (JS_GetOwnPropertyNames(c, &keys, &length, from.get(), JS_GPN_STRING_MASK | JS_GPN_SET_ENUM)) break;
        for (uint32_t i = 0; i < length; ++i) {
            // The list takes over the atom and keeps it to the end. If it were freed earlier, its
            // number could go to another name, which would then seem to be known already. The
            // js_free below releases just the array.
            names.emplace_back(c, keys[i].atom);
            if (!seen.insert(keys[i].atom).second || !keys[i].is_enumerable) continue;
            // The value is read from the object itself, not from the prototype that has the key,
            // so a getter finds the right this.
            JS_DefinePropertyValue(c, all.get(), keys[i].atom,
                                   describe(c, value_at(c, object, keys[i].atom).get(), false).release(),
                                   JS_PROP_C_W_E);
            ++count;
        }
        js_free(c, keys);
    }
    return all;
}

hvalue describe_items(const xcontext& c, JSValueConst list) {
    hvalue all(new_array(c));
    for (int i = 0, length = length_of_array(c, list); i < length; ++i)
        add_item(c, all.get(), i, describe(c, item_of_array(c, list, i).get(), false).release());
    return all;
}

bool is_plain(JSValueConst value) {
    switch (JS_VALUE_GET_NORM_TAG(value)) {
        case JS_TAG_OBJECT:
        case JS_TAG_SYMBOL: return false;
        default: return true;
    }
}

tool::string caption(const xcontext& c, JSValueConst value) {
    const tool::string text = to_string(c, value);
    constexpr std::string_view object = "[object ";
    if (!text.to_slice().starts_with(object)) return text;
    // Of "[object Date]", which has 13 characters, this takes those from 8 up to 12: "Date".
    return text.to_slice().sub_range(int(object.size()), text.length() - 1);
}

int own_length(const xcontext& c, JSValueConst object) {
    JSPropertyEnum* keys = nullptr;
    uint32_t count = 0;
    constexpr int which = JS_GPN_STRING_MASK | JS_GPN_SYMBOL_MASK | JS_GPN_ENUM_ONLY;
    if (!JS_IsObject(object) || JS_GetOwnPropertyNames(c, &keys, &count, object, which)) return 0;
    // The caller owns each atom as well as the array, though only the count is wanted here.
    for (uint32_t i = 0; i < count; ++i) JS_FreeAtom(c, keys[i].atom);
    js_free(c, keys);
    return int(count);
}

}  // namespace

hvalue describe(const xcontext& c, JSValueConst value, bool is_deep) {
    if (is_plain(value)) return hvalue::hold(value);
    described_values& known = c.page().parts().debugger.values;
    hvalue made(JS_NewObject(c));
    // JS_IsArray can also answer -1, for a failure, hence the comparison. Arrays get elements in
    // place of properties, and no caption.
    if (JS_IsArray(c, value) > 0) {
        set(c, made, "type", make_string_utf8(c, "Array"));
        set(c, made, "length", JS_NewInt32(c, length_of_array(c, value)));
        set(c, made, "reference", JS_NewInt32(c, known.number_of(value)));
        if (is_deep) set(c, made, "elements", describe_items(c, value).release());
        return made;
    }
    set(c, made, "type", make_string_utf8(c, kind_name(c, value)));
    set(c, made, "reference", JS_NewInt32(c, known.number_of(value)));
    set(c, made, "caption", make_string_utf8(c, caption(c, value)));
    const hvalue uid = JS_IsObject(value) ? value_at(c, value, hatom(c, JS_NewAtom(c, "uid"))) : hvalue();
    if (uid.is_defined()) set(c, made, "uid", hvalue(uid).release());
    // With content, the length counts enumerable text keys, inherited ones included; without, it
    // counts the object's own, symbols included. An object with its own "a" and an inherited "b"
    // has 2 and 1.
    int length = 0;
    if (is_deep) set(c, made, "properties", describe_properties(c, value, length).release());
    set(c, made, "length", JS_NewInt32(c, is_deep ? length : own_length(c, value)));
    return made;
}

namespace {

hvalue describe_content(const xcontext& c, int64_t reference) {
    // A number that has been dropped finds an empty value, neither array nor object, so the answer
    // is undefined.
    const hvalue value = c.page().parts().debugger.values.find(reference);
    if (JS_IsArray(c, value.get()) > 0) return describe_items(c, value.get());
    int count = 0;
    return JS_IsObject(value.get()) ? describe_properties(c, value.get(), count) : hvalue(JS_UNDEFINED);
}

std::vector<hvalue> describe_message(const xcontext& c, tool::array<hvalue> list) {
    return console_parts(c, {list.data(), size_t(list.size())},
                         [](const xcontext& c, JSValueConst value) { return describe(c, value, false); });
}

constinit const auto rows =
    functions(method<kind_name>("objectKind", 1), method<describe>("sublimatedValue", 2),
              method<describe_content>("sublimatedValueElements", 1), method<describe_message>("sublimatedPrint", 1));

}  // namespace

constinit const member_rows description_functions = rows;

}  // namespace qjs

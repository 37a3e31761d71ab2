// What an object lists by names: its own enumerable properties.
#pragma once

#include "script/scalar_conversion.h"
#include "script/script_calls.h"

#include <vector>

namespace qjs {

inline std::vector<hatom> property_names(const xcontext& c, JSValueConst object) {
    JSPropertyEnum* keys = nullptr;
    uint32_t count = 0;
    if (JS_GetOwnPropertyNames(c, &keys, &count, object, JS_GPN_STRING_MASK | JS_GPN_ENUM_ONLY)) throw exec_exception();
    std::vector<hatom> names;
    for (uint32_t i = 0; i < count; ++i) names.emplace_back(c, keys[i].atom);
    js_free(c, keys);
    return names;
}

// Calls `take` with the name, as an atom, and the value of each. Getters may run scripts and throw exec_exception.
template <class Take>
void for_each_property(const xcontext& c, JSValueConst object, Take&& take) {
    for (const hatom& name : property_names(c, object)) take(JSAtom(name), c.get(object, name));
}

// What hooks for properties answer to leave the name to the engine's own way.
inline constexpr int ordinary = 12345;

inline tool::string atom_text(JSContext* c, JSAtom name) {
    const hvalue text(JS_AtomToString(c, name));
    return to_string(c, text.get());
}

}  // namespace qjs

// An element gets a class of its own: class Clock extends Element { … }. Its object stays the one that scripts know.
#pragma once

#include "script/binding/class_table.h"
#include "script/dom/wrapper_cache.h"

namespace qjs {

// Calls the constructor, to which `this` is the element's object. Throws, with the object as it was, when that throws,
// and when the class doesn't stand on Element.
void give_class(const xcontext&, html::element&, JSValueConst its_class, std::span<const hvalue> arguments = {});
// Back to the class that the engine gives it.
void take_class(const xcontext&, html::element&);

// Of the element classes. By itself, `new` makes an object without an element.
JSValue construct_element(JSContext*, JSValueConst new_target, int, JSValueConst*, int class_id);
inline constexpr constructor_kind element_constructor{construct_element};

}  // namespace qjs

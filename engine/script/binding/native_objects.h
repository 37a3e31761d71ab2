// Which C++ object a script object stands for, and the script objects that stand for one.
#pragma once

#include "foundation/resource.h"
#include "script/script_errors.h"

#include <atomic>
#include <cstring>
#include <type_traits>

namespace html {
class node;
}

namespace qjs {

struct script_class;

// Script objects share counted objects with the engine. A small plain value, a point for instance, lies in the object's
// own pointer. Of other values each script object owns a copy.
template <class T>
concept counted = std::derived_from<T, tool::resource>;
template <class T>
concept packed = !counted<T> && std::is_trivially_copyable_v<T> && sizeof(T) <= sizeof(void*);

template <class T>
void release_native(void* stored) {
    if constexpr (counted<T>)
        static_cast<T*>(stored)->release();
    else if constexpr (!packed<T>)
        delete static_cast<T*>(stored);
}

// What the objects of a class hold. There is one for each C++ type, known by its address.
struct native_type {
    void (*release)(void* stored);
    // Results of this type become objects of this class: the first one that holds it.
    mutable std::atomic<const script_class*> own_class = nullptr;
};
template <class T>
inline constinit const native_type native_type_of{release_native<T>};
template <class T>
inline constexpr const native_type* holds = &native_type_of<T>;

// What a script value stands for. No type: it isn't an object of one of our classes. No pointer: the object is unbound.
struct native_link {
    const native_type* type = nullptr;
    void* stored = nullptr;
};

inline constexpr JSClassID most_script_classes = 1024;
extern std::atomic<const native_type*> held_types[most_script_classes];  // by class id

// Whether the page that has the object may see what that stands for: a window shows another page by now, or somebody has
// moved the element into one, with its controls and its text.
bool is_in_reach(JSValueConst object, native_link);  // script/dom/wrapper_cache.cpp
inline constinit const native_type out_of_reach{};   // all that is known then

inline native_link native_in(JSValueConst value) {
    JSClassID id = script_class_of(value);
    const native_type* type = id < most_script_classes ? held_types[id].load(std::memory_order_relaxed) : nullptr;
    if (!type) return {};
    const native_link link{type, script_native_of(value)};
    return script_is_apart(value) && !is_in_reach(value, link) ? native_link{&out_of_reach} : link;
}

// For the garbage collector, which asks what script values the object holds. Null while others hold the T, too: they
// still use these.
template <class T>
const T* held_alone(JSValueConst object) {
    const auto* held = static_cast<const T*>(script_native_of(object));
    return held && held->ref_count() == 1 ? held : nullptr;
}

// How a T is found in script objects. Specialise it for a type that objects of several classes lead to.
template <class T>
struct native {
    static_assert(!std::is_base_of_v<html::node, T>, "include script/dom/wrapper_cache.h");

    // What a script is told about a value without a T, and about an unbound object. Null: "… expected", with the name
    // of the type's own class.
    static constexpr const char* expected = nullptr;
    static constexpr const char* deleted = nullptr;

    static bool held_as(const native_type* type) { return type == &native_type_of<T>; }
    // Called for types that may hold a T, and for objects that hold something.
    static T* find(native_link link) { return static_cast<T*>(link.stored); }

    // Optional: what answers when the members of a prototype are read, and how a T that scripts already know is
    // wrapped. static T* stand_in(JSContext*, JSValueConst prototype); static JSValue wrap(JSContext*, T&);
};

[[noreturn]] void refuse_native(native_link, const native_type& wanted, const char* message);

// Throws the om::type_error for a value that has no T.
template <class T>
[[noreturn]] void refuse(native_link link) {
    refuse_native(
        link, native_type_of<T>,
        native<T>::held_as(link.type) && !link.stored && native<T>::deleted ? native<T>::deleted : native<T>::expected);
}

// Null when the value stands for no T.
template <class T>
    requires(!packed<T>)
T* find_native(native_link link) {
    return link.stored && native<T>::held_as(link.type) ? native<T>::find(link) : nullptr;
}

// Throws om::type_error when the value stands for no T.
template <class T>
    requires(!packed<T>)
T& unwrap(JSValueConst value) {
    native_link link = native_in(value);
    if (T* found = find_native<T>(link)) return *found;
    refuse<T>(link);
}

// Packed values are stored inverted, so that zeros aren't null.
template <packed T>
void* pack(const T& value) {
    uintptr_t bits = 0;
    std::memcpy(&bits, &value, sizeof value);
    return reinterpret_cast<void*>(~bits);
}
template <packed T>
T unpack(native_link link) {
    if (!link.stored || !native<T>::held_as(link.type)) refuse<T>(link);
    uintptr_t bits = ~reinterpret_cast<uintptr_t>(link.stored);
    T value;
    std::memcpy(&value, &bits, sizeof value);
    return value;
}

// A new object of the class, which takes over what it is to hold. Throws when that can't be.
JSValue new_object(JSContext*, const script_class&, void* stored);
// The same, for objects of a type's own class.
JSValue new_object_for(JSContext*, const native_type&, void* stored);

// What an object that is to hold the value gets as its pointer.
template <class T>
void* stored_form(tool::handle<T> object) {
    if (object) object->add_ref();
    return object.get();
}
template <class T>
    requires(!counted<T>)
void* stored_form(T value) {
    if constexpr (packed<T>)
        return pack(value);
    else
        return new T(std::move(value));
}

// A new object of the class that holds Ts.
template <class T>
    requires(!counted<T>)
JSValue wrap(JSContext* context, T value) {
    return new_object_for(context, native_type_of<T>, stored_form(std::move(value)));
}
// Null for a null handle.
template <counted T>
JSValue wrap(JSContext* context, tool::handle<T> object) {
    if (!object) return JS_NULL;
    if constexpr (requires { native<T>::wrap(context, *object); })
        return native<T>::wrap(context, *object);
    else
        return new_object_for(context, native_type_of<T>, stored_form(std::move(object)));
}

}  // namespace qjs

// Script values and names that native code holds.
#pragma once

#include "script/engine/script_engine.h"

#include <utility>

namespace qjs {

// That of the calling thread's programs; null before its first script and after its last one.
JSRuntime* engine_runtime();

// It belongs to its thread and dies there. One that outlives the scripts of its thread lets go of nothing.
// What may die on another thread holds an object_proxy.
class hvalue {
public:
    hvalue() = default;
    explicit hvalue(JSValue owned) : value_(owned) {}
    static hvalue hold(JSValueConst lent) {
        if (JS_VALUE_HAS_REF_COUNT(lent)) ++static_cast<JSRefCountHeader*>(JS_VALUE_GET_PTR(lent))->ref_count;
        return hvalue(lent);
    }
    hvalue(const hvalue& other) : hvalue(hold(other.value_)) {}
    hvalue(hvalue&& other) noexcept : value_(std::exchange(other.value_, JS_UNINITIALIZED)) {}
    hvalue& operator=(hvalue other) noexcept {
        std::swap(value_, other.value_);
        return *this;
    }
    ~hvalue() {
        if (JS_VALUE_HAS_REF_COUNT(value_)) let_go();
    }
    void clear() { *this = hvalue(); }

    bool is_empty() const { return JS_VALUE_GET_TAG(value_) == JS_TAG_UNINITIALIZED; }
    bool is_defined() const { return !is_empty() && !JS_IsUndefined(value_); }
    JSValueConst get() const { return value_; }
    // For the engine, which then owns it.
    JSValue release() { return std::exchange(value_, JS_UNINITIALIZED); }

private:
    void let_go();

    JSValue value_ = JS_UNINITIALIZED;
};
static_assert(sizeof(hvalue) == sizeof(JSValue));  // lists of them are handed to the engine as they are

// A name of a property, which other runtimes don't know by it.
class hatom {
public:
    hatom() = default;
    hatom(JSContext* c, JSAtom owned) : runtime_(JS_GetRuntime(c)), atom_(owned) {}
    hatom(const hatom&) = delete;
    hatom(hatom&& other) noexcept : runtime_(other.runtime_), atom_(std::exchange(other.atom_, JS_ATOM_NULL)) {}
    hatom& operator=(hatom&& other) noexcept {
        std::swap(runtime_, other.runtime_);
        std::swap(atom_, other.atom_);
        return *this;
    }
    ~hatom() {
        if (atom_ != JS_ATOM_NULL) let_go();
    }
    operator JSAtom() const { return atom_; }

private:
    void let_go();

    JSRuntime* runtime_ = nullptr;
    JSAtom atom_ = JS_ATOM_NULL;
};

}  // namespace qjs

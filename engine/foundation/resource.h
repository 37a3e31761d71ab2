// The base of every reference-counted object, and the handle that owns one.
#pragma once

#include "foundation/small_blocks.h"

#include <atomic>
#include <cassert>
#include <concepts>
#include <cstdint>
#include <string_view>
#include <utility>

namespace tool {

class value;

// The identity of a class at run time: compared, never dereferenced.
using type_id = const void*;

template <class T>
struct type_tag {
    static inline char here = 0;
};

template <class T>
type_id type_of() {
    return &type_tag<T>::here;
}

// Born with a count of 0; the first handle raises it to 1, and the last release destroys the object.
// Handles may be copied and dropped on several threads, unless the object stays on one.
class resource {
public:
    resource() = default;
    resource(const resource&) noexcept {}  // a copy is an object of its own, with its own count
    resource& operator=(const resource&) noexcept { return *this; }
    virtual ~resource() = default;

    int add_ref() const noexcept { return home_ ? count_alone(1) : count_.fetch_add(1, std::memory_order_relaxed) + 1; }
    int release() const noexcept {
        int left = home_ ? count_alone(-1) : count_.fetch_sub(1, std::memory_order_acq_rel) - 1;
        if (left == 0) const_cast<resource*>(this)->last_release();
        return left;
    }
    int ref_count() const noexcept { return count_.load(std::memory_order_relaxed); }

    virtual type_id type() const { return nullptr; }
    virtual bool is_type(type_id id) const { return id == nullptr; }
    virtual std::string_view class_name() const { return "[native resource]"; }

    // The interface of that name, through out unless it is null.
    virtual bool query_interface(std::string_view name, void** out);
    virtual bool get_property(const value& key, value& out);
    // Told to what is bound to an element, when the element leaves its view.
    virtual void detach(void* view);

    static void* operator new(size_t size) { return small_blocks::take(size); }
    static void* operator new(size_t, void* place) noexcept { return place; }
    static void operator delete(void* block, size_t size) noexcept { small_blocks::give_back(block, size); }
    static void operator delete(void*, void*) noexcept {}

protected:
    // Nobody holds it on another thread than this one: it is counted without locks, which take longer than all else
    // that a handle does.
    void stay_on_thread() noexcept { home_ = this_thread(); }
    // For what is there until the program ends, and held by everybody: a count that misses some does no harm.
    void live_forever() noexcept {
        count_.store(1 << 30, std::memory_order_relaxed);
        home_ = no_single_home;
    }

    // Runs once, before the destructor: the place to unhook from others while still whole.
    virtual void finalize() {}
    // Finalizes and deletes; replaced by objects that another owner destroys.
    virtual void final_release();

private:
    void last_release() noexcept {
        // Pinned, so that handles made for a moment while the object dies don't destroy it again.
        count_.store(1 << 30, std::memory_order_relaxed);
        final_release();
    }

    static constexpr uint16_t no_single_home = UINT16_MAX;
    int count_alone(int more) const noexcept {
        assert(home_ == no_single_home || home_ == this_thread());
        int count = count_.load(std::memory_order_relaxed) + more;
        count_.store(count, std::memory_order_relaxed);
        return count;
    }
#ifdef NDEBUG
    static uint16_t this_thread() noexcept { return 1; }
#else
    static uint16_t this_thread() noexcept;
#endif

    mutable std::atomic<int> count_{0};
    uint16_t home_ = 0;  // the number of the one thread that holds it; 0 when there may be several
};

// Gives a class its identity; a class with an identified base accepts the base's identity too.
template <class T, class Base = resource>
class resource_x : public Base {
public:
    using Base::Base;
    type_id type() const override { return type_of<T>(); }
    bool is_type(type_id id) const override { return id == type_of<T>() || Base::is_type(id); }
};

// The object as a T, or null when it is none.
template <class T>
T* as(resource* object) {
    return object && object->is_type(type_of<T>()) ? static_cast<T*>(object) : nullptr;
}
template <class T>
const T* as(const resource* object) {
    return as<T>(const_cast<resource*>(object));
}

// Owns a reference to a T, which derives from resource, virtually or not.
template <class T>
class handle {
public:
    handle() noexcept = default;
    handle(std::nullptr_t) noexcept {}
    handle(T* object) noexcept : object_(object) {
        if (object_) object_->add_ref();
    }
    handle(const handle& other) noexcept : handle(other.object_) {}
    handle(handle&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <class U>
        requires std::convertible_to<U*, T*>
    handle(const handle<U>& other) noexcept : handle(other.get()) {}
    ~handle() {
        if (object_) object_->release();
    }

    // The old object is released last: it may have kept the new one alive.
    handle& operator=(handle other) noexcept {
        swap(other);
        return *this;
    }
    void swap(handle& other) noexcept { std::swap(object_, other.object_); }

    // Lets go of the object; answers the count that is left.
    int reset() noexcept {
        T* old = std::exchange(object_, nullptr);
        return old ? old->release() : 0;
    }

    T* get() const noexcept { return object_; }
    T* operator->() const noexcept { return object_; }
    T& operator*() const noexcept { return *object_; }
    explicit operator bool() const noexcept { return object_ != nullptr; }

    // For functions that answer a handle by reference when there is none.
    static const handle& null_ref() {
        static const handle none;
        return none;
    }

private:
    T* object_ = nullptr;
};

template <class T, class U>
bool operator==(const handle<T>& a, const handle<U>& b) {
    return a.get() == b.get();
}
template <class T, class U>
bool operator==(const handle<T>& a, const U* b) {
    return a.get() == b;
}
template <class T>
bool operator==(const handle<T>& a, std::nullptr_t) {
    return a.get() == nullptr;
}

template <class T, class... Arguments>
handle<T> make_handle(Arguments&&... arguments) {
    return handle<T>(new T(std::forward<Arguments>(arguments)...));
}

}  // namespace tool

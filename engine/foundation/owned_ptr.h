// An owning pointer to a class that need not be known where it is held: it remembers how to delete its object.
#pragma once

#include <utility>

namespace tool {

template <class T>
class owned_ptr {
public:
    owned_ptr() = default;
    owned_ptr(std::nullptr_t) {}
    explicit owned_ptr(T* object) : object_(object), destroy_([](T* o) { delete o; }) {}
    owned_ptr(owned_ptr&& other) noexcept : object_(std::exchange(other.object_, nullptr)), destroy_(other.destroy_) {}
    owned_ptr& operator=(owned_ptr other) noexcept {
        std::swap(object_, other.object_);
        std::swap(destroy_, other.destroy_);
        return *this;
    }
    ~owned_ptr() {
        if (object_) destroy_(object_);
    }

    T* get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_; }
    void reset() { *this = {}; }

private:
    T* object_ = nullptr;
    void (*destroy_)(T*) = nullptr;
};

template <class T, class... Arguments>
owned_ptr<T> make_owned(Arguments&&... arguments) {
    return owned_ptr<T>(new T(std::forward<Arguments>(arguments)...));
}

}  // namespace tool

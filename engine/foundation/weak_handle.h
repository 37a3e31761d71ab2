// Weak references: they observe an object without keeping it alive.
#pragma once

#include "foundation/resource.h"

namespace tool {

class weakable;

namespace weak {

// The cell that an object and all weak handles to it share.
class proxy final : public resource {
public:
    weakable* target = nullptr;  // null once the object has begun to die
};

}  // namespace weak

// A part of every object that can be observed. Weak handles to it are made and resolved on its own thread.
class weakable {
public:
    weakable() = default;
    weakable(const weakable&) noexcept {}
    weakable& operator=(const weakable&) noexcept { return *this; }
    ~weakable() {
        if (proxy_) proxy_->target = nullptr;
    }

    // Made on first use: most objects are never observed.
    weak::proxy* get_proxy() {
        if (!proxy_) {
            proxy_ = new weak::proxy;
            proxy_->target = this;
        }
        return proxy_.get();
    }

    bool is_observed() const { return bool(proxy_); }  // or was once

private:
    handle<weak::proxy> proxy_;
};

template <class T>
class weak_handle {
public:
    weak_handle() noexcept = default;
    weak_handle(std::nullptr_t) noexcept {}
    weak_handle(T* object) : proxy_(object ? object->get_proxy() : nullptr) {}
    weak_handle(const handle<T>& object) : weak_handle(object.get()) {}

    // The live object, or null. Who keeps it makes a handle from it at once.
    T* get() const noexcept { return proxy_ && proxy_->target ? static_cast<T*>(proxy_->target) : nullptr; }
    handle<T> lock() const noexcept { return handle<T>(get()); }
    void reset() noexcept { proxy_.reset(); }

    // Whether it ever referred to an object, which may be dead by now.
    bool is_assigned() const noexcept { return bool(proxy_); }

    // Two handles whose objects are both gone count as the same.
    friend bool operator==(const weak_handle& a, const weak_handle& b) { return a.get() == b.get(); }
    friend bool operator==(const weak_handle& a, const T* b) { return a.get() == b; }

private:
    handle<weak::proxy> proxy_;
};

}  // namespace tool

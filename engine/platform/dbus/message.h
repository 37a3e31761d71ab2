// What goes over the bus.
#pragma once

#include "foundation/text.h"

typedef struct _GVariant GVariant;

namespace dbus {

// A value of a message, or a tuple of them. Asking for what isn't there, or is of another kind, gives an empty value:
// the other side may be of any version.
class message {
public:
    message() = default;
    explicit message(GVariant* takes_over);  // a new one, or a reference
    message(message&& other) noexcept : value_(std::exchange(other.value_, nullptr)) {}
    message& operator=(message&& other) noexcept {
        std::swap(value_, other.value_);
        return *this;
    }
    ~message();

    explicit operator bool() const { return value_; }
    message operator[](size_t index) const;  // seen through variants
    tool::string to_string() const;          // also of object paths
    bool to_bool() const;
    int to_int() const;  // of 32 bits, signed or not
    double to_double() const;
    size_t size() const;  // of a list, a dictionary or a tuple
    GVariant* get() const { return value_; }

private:
    bool is(char type) const;
    bool has_parts() const { return is('(') || is('a') || is('{'); }

    GVariant* value_ = nullptr;
};

}  // namespace dbus

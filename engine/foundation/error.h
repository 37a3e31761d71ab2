// The base of the engine's exceptions: a message in UTF-8.
#pragma once

#include "foundation/text.h"

#include <exception>

namespace tool {

class error : public std::exception {
public:
    explicit error(string message) : message_(std::move(message)) {}
    const char* what() const noexcept override { return message_.c_str(); }
    const string& message() const noexcept { return message_; }

private:
    string message_;
};

}  // namespace tool

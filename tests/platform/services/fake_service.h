// Programs of the desktop that the engine asks over D-Bus, played by a test.
#pragma once

#include <gio/gio.h>

#include <functional>
#include <memory>
#include <mutex>
#include <string>

namespace tests {

class child_process;

// While it lives, it is the user's bus for this process.
class private_bus {
public:
    private_bus();
    ~private_bus();

private:
    std::unique_ptr<child_process> daemon_;
};

class fake_service {
public:
    // Answers a call with a tuple, or with null for an error. Called on a thread of its own.
    using answer = std::function<GVariant*(const std::string& method, GVariant* arguments)>;
    fake_service(const char* name, answer);
    ~fake_service();

    void emit(const char* object, const char* interface, const char* signal, GVariant* arguments);
    std::string caller() const;  // who has called last, as ":1.7"
    // Asks the program that has called last. The answer comes through its loop; null for an error.
    void call(const char* object, const char* interface, const char* method, GVariant* arguments,
              std::function<void(GVariant*)> answer = {});

private:
    static GDBusMessage* filter(GDBusConnection*, GDBusMessage*, int incoming, void* self);

    GDBusConnection* connection_;
    const answer answer_;
    mutable std::mutex lock_;
    std::string caller_;
};

}  // namespace tests

// Connections to D-Bus: nobody waits for an answer, and signals arrive in the pump of the windowing layer.
#pragma once

#include "platform/dbus/message.h"

#include "foundation/weak_handle.h"

#include <functional>
#include <vector>

typedef struct _GDBusConnection GDBusConnection;
typedef struct _GVariant GVariant;

namespace dbus {

// Who on the bus is meant: the name of the service, its object and the interface of that.
struct address {
    const char* service;
    tool::string object;
    const char* interface;
    bool may_start = true;  // the bus starts it when it isn't running
};

// Lives on the thread of the windows. When the last handle goes, nothing is called any more.
class bus : public tool::resource_x<bus>, public tool::weakable {
public:
    enum kind { system, session };
    // What is asked before it is connected goes out then. A bus that isn't there never answers.
    static tool::handle<bus> open(kind);
    static tool::handle<bus> open(const tool::string& address);
    static tool::string session_address();  // empty when the user has no bus

    using answer = std::function<void(message)>;  // an empty one when the call failed
    void call(const address&, const char* method, message arguments = {}, answer = nullptr, int patience_ms = 25'000);
    using listener = std::function<void(const tool::string& signal, message arguments)>;
    void listen(const address&, listener);  // to all signals of the interface

    // ---- For those who can't go on without an answer
    bool wait_until_connected();  // for two seconds: then it counts as failed
    void wait_until(const std::function<bool()>& done, int patience_ms);
    message call_now(const address&, const char* method, message arguments = {}, int patience_ms = 1000);

    // ---- Others call us, once it is connected
    void once_connected(std::function<void()>);
    tool::string own_name() const;
    struct served_object {
        const char *path, *interfaces;                                     // in the XML of introspection; one interface
        std::function<void(const tool::string& method, message)> on_call;  // none of them answers anything
        std::function<GVariant*(const tool::string& property)> get;
    };
    void serve(served_object);
    void emit(const char* path, const char* interface, const char* signal);

    bool is_connected() const { return connection_; }
    bool has_failed() const;

    void connected(GDBusConnection*);  // null when it has failed

private:
    bus() = default;
    ~bus() override;

    GDBusConnection* connection_ = nullptr;
    bool failed_ = false;
    std::vector<std::function<void()>> waiting_;
    std::vector<unsigned> subscriptions_, served_;
};

// Calls answers and listeners. Hosts whose own loop runs GLib's default context do that themselves.
void pump();

}  // namespace dbus

/*
 * Gives a test a D-Bus session of its own and plays services on it. A private_bus has to exist
 * first, since it sets the address in the environment that each fake_service connects to. Incoming
 * calls arrive in filter() on GLib's worker thread, which notes the sender and replies with what
 * the test's answer returns. Through the noted sender, call() can then turn to the program under
 * test, so somebody must have called before; emit() needs no caller. The lock covers that name
 * alone.
 */
#include "tests/platform/services/fake_service.h"

#include "tests/platform/x11_desktop.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace tests {

private_bus::private_bus() {
    int ends[2];
    EXPECT_EQ(pipe(ends), 0);
    // That of a user would start the services of this machine.
    char settings[] = "/tmp/fenlow-bus-XXXXXX";
    // mkstemp writes the final name into the array, which is why it isn't a constant string.
    const int file = mkstemp(settings);
    constexpr std::string_view text =
        "<busconfig><type>session</type><listen>unix:tmpdir=/tmp</listen><auth>EXTERNAL</auth><policy "
        "context='default'><allow send_destination='*'/><allow receive_sender='*'/><allow "
        "own='*'/></policy></busconfig>";
    EXPECT_EQ(write(file, text.data(), text.size()), ssize_t(text.size()));
    close(file);
    daemon_ = std::make_unique<child_process>(
        std::vector<std::string>{"dbus-daemon", "--config-file=" + std::string(settings), "--nofork", "--nopidfile",
                                 "--print-address=" + std::to_string(ends[1])});
    // Only the daemon may keep the writing end. Otherwise the loop below would wait forever if the
    // daemon ended without an address.
    close(ends[1]);
    std::string address;
    // Waits for the daemon's line, which comes once it listens. By then it has read its settings,
    // so the file can go.
    for (char c; read(ends[0], &c, 1) == 1 && c != '\n';) address += c;
    close(ends[0]);
    unlink(settings);
    setenv("DBUS_SESSION_BUS_ADDRESS", address.c_str(), 1);
}

private_bus::~private_bus() { unsetenv("DBUS_SESSION_BUS_ADDRESS"); }

fake_service::fake_service(const char* name, answer a) : answer_(std::move(a)) {
    // A connection of its own instead of the process's shared one, so the service has another name
    // on the bus than the program that it answers.
    connection_ =
        g_dbus_connection_new_for_address_sync(getenv("DBUS_SESSION_BUS_ADDRESS"),
                                               GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                                    G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
                                               nullptr, nullptr, nullptr);
    g_dbus_connection_set_exit_on_close(connection_, false);
    // The filter comes before the name, as calls may arrive as soon as the name is taken.
    g_dbus_connection_add_filter(connection_, filter, this, nullptr);
    GVariant* taken = g_dbus_connection_call_sync(connection_, "org.freedesktop.DBus", "/org/freedesktop/DBus",
                                                  "org.freedesktop.DBus", "RequestName", g_variant_new("(su)", name, 0),
                                                  nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr);
    EXPECT_TRUE(taken) << name;
    if (taken) g_variant_unref(taken);
}

fake_service::~fake_service() {
    // Closed here, while answer_ and lock_, which the filter uses, still exist.
    g_dbus_connection_close_sync(connection_, nullptr, nullptr);
    g_object_unref(connection_);
}

void fake_service::emit(const char* object, const char* interface, const char* signal, GVariant* arguments) {
    // No destination, so it goes to whoever has subscribed. The flush then waits until it has been
    // written to the bus.
    g_dbus_connection_emit_signal(connection_, nullptr, object, interface, signal, arguments, nullptr);
    g_dbus_connection_flush_sync(connection_, nullptr, nullptr);
}

std::string fake_service::caller() const {
    // The worker thread may be writing the name, so the caller gets a copy made under the lock.
    const std::lock_guard guard(lock_);
    return caller_;
}

void fake_service::call(const char* object, const char* interface, const char* method, GVariant* arguments,
                        std::function<void(GVariant*)> answer) {
    g_dbus_connection_call(
        connection_, caller().c_str(), object, interface, method, arguments, nullptr, G_DBUS_CALL_FLAGS_NONE, -1,
        nullptr,
        [](GObject* c, GAsyncResult* result, void* data) {
            // The function was put on the heap, as the reply comes long after call() has returned;
            // it is deleted here whether the call succeeded or not. The reply is released right
            // after the answer, which needs a reference of its own to keep it.
            auto* answer = static_cast<std::function<void(GVariant*)>*>(data);
            GVariant* reply = g_dbus_connection_call_finish(reinterpret_cast<GDBusConnection*>(c), result, nullptr);
            if (*answer) (*answer)(reply);
            if (reply) g_variant_unref(reply);
            delete answer;
        },
        new std::function(std::move(answer)));
}

GDBusMessage* fake_service::filter(GDBusConnection* c, GDBusMessage* m, int incoming, void* self) {
    // Returning the message passes it on. The replies to call() and GLib's own traffic depend on
    // that.
    if (!incoming || g_dbus_message_get_message_type(m) != G_DBUS_MESSAGE_TYPE_METHOD_CALL) return m;
    auto& service = *static_cast<fake_service*>(self);
    {
        const std::lock_guard guard(service.lock_);
        service.caller_ = g_dbus_message_get_sender(m);
    }
    // The lock is released before this, since an answer may use caller() or call(), which take it
    // again.
    GVariant* body = service.answer_(g_dbus_message_get_member(m), g_dbus_message_get_body(m));
    GDBusMessage* reply = body ? g_dbus_message_new_method_reply(m)
                               : g_dbus_message_new_method_error_literal(m, "org.example.Refused", "refused");
    if (body) g_dbus_message_set_body(reply, body);
    g_dbus_connection_send_message(c, reply, G_DBUS_SEND_MESSAGE_FLAGS_NONE, nullptr, nullptr);
    g_object_unref(reply);
    // Returning null tells GLib that the message is used up, and the filter then owns the
    // reference.
    g_object_unref(m);
    return nullptr;
}

}  // namespace tests

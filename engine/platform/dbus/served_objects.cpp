// Objects of ours that other programs call.
#include "foundation/debug_output.h"
#include "foundation/dispatch.h"
#include "platform/dbus/bus.h"
#include "platform/dbus/glib.h"

#include <unistd.h>

namespace dbus {

namespace {

// The pointer is the heap copy that serve() made for this registration, and it stays valid until
// GLib runs the deleter given there.
const bus::served_object& served(void* data) { return *static_cast<const bus::served_object*>(data); }

// The caller gets its answer after the handler has returned, and that answer is empty whatever the
// handler did. GLib merely lends the arguments for the length of the call, so the message gets a
// reference of its own.
void on_call(GDBusConnection*, const char*, const char*, const char*, const char* method, GVariant* arguments,
             GDBusMethodInvocation* call, void* data) {
    served(data).on_call(method, message(glib().g_variant_ref(arguments)));
    glib().g_dbus_method_invocation_return_value(call, nullptr);
}

GVariant* on_get(GDBusConnection*, const char*, const char*, const char*, const char* property, GError**, void* data) {
    return served(data).get(property);
}

}  // namespace

// Runs the main context by hand, because the connection arrives through it. It sleeps half a
// millisecond when a round had nothing to dispatch, so the wait doesn't burn a processor. Once two
// seconds have passed, failed_ is set, and a later call that finds it set skips the loop instead
// of waiting again.
bool bus::wait_until_connected() {
    constexpr int patience = 2000;
    for (const int64_t end = tool::async::clock_ms() + patience; !connection_ && !failed_;) {
        if (!glib().g_main_context_iteration(nullptr, false)) usleep(500);
        if (tool::async::clock_ms() < end) continue;
        failed_ = true;
        html::debug_printf(html::debug_subsystem::markup, html::debug_severity::ignored,
                           "The desktop's message bus doesn't answer\n");
    }
    return !has_failed();
}

// Doesn't tell why it ended: the condition, a failed bus or the time limit. A caller who needs to
// know must look at the condition again. If it holds at the start, nothing is dispatched.
void bus::wait_until(const std::function<bool()>& done, int patience) {
    const int64_t end = tool::async::clock_ms() + patience;
    while (!done() && !has_failed() && tool::async::clock_ms() < end) {
        if (!glib().g_main_context_iteration(nullptr, false)) usleep(500);
    }
}

// With a connection the function runs inside this call, before it returns; otherwise it's queued.
// Callers must cope with both orders.
void bus::once_connected(std::function<void()> then) {
    if (connection_)
        then();
    else
        waiting_.push_back(std::move(then));
}

// Blocks the thread, first for the connection and then for up to `patience` milliseconds. The
// error is freed and not passed on, so a failed call shows itself only as a reply without content.
message bus::call_now(const address& to, const char* method, message arguments, int patience) {
    if (!wait_until_connected()) return {};
    GError* problem = nullptr;
    message reply(glib().g_dbus_connection_call_sync(connection_, to.service, to.object.c_str(), to.interface, method,
                                                     arguments.get(), nullptr, G_DBUS_CALL_FLAGS_NONE, patience,
                                                     nullptr, &problem));
    if (problem) glib().g_error_free(problem);
    return reply;
}

// The text belongs to the connection, so it's copied. Before there is a connection the result is
// an empty string.
tool::string bus::own_name() const {
    const char* name = connection_ ? glib().g_dbus_connection_get_unique_name(connection_) : nullptr;
    return name ? name : "";
}

// Does nothing without a connection or when the interface description can't be parsed, so call it
// once connected, for instance from once_connected().
void bus::serve(served_object object) {
    static const GDBusInterfaceVTable table{on_call, on_get, nullptr, {}};
    GDBusNodeInfo* node = connection_ ? glib().g_dbus_node_info_new_for_xml(object.interfaces, nullptr) : nullptr;
    if (!node) return;
    // Read beforehand, because the object is moved away within the argument list below, whose
    // order of evaluation isn't fixed.
    const char* path = object.path;
    // Only the first interface of the description is registered. The registration owns the new
    // copy of the object and deletes it through the lambda when it ends.
    served_.push_back(glib().g_dbus_connection_register_object(
        connection_, path, node->interfaces[0], &table, new served_object(std::move(object)),
        [](void* data) { delete static_cast<served_object*>(data); }, nullptr));
    // The registration holds its own reference to the interface description, so ours can go.
    glib().g_dbus_node_info_unref(node);
}

// No destination means that whoever listens gets the signal, which carries no arguments. Without a
// connection it's dropped, not kept for later.
void bus::emit(const char* path, const char* interface, const char* signal) {
    if (connection_)
        glib().g_dbus_connection_emit_signal(connection_, nullptr, path, interface, signal, nullptr, nullptr);
}

}  // namespace dbus

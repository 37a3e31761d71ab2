/*
 * Connects to D-Bus through GLib without blocking, and lets GLib's events take part in the
 * program's own loop. Opening gives a bus object at once; the connection arrives later in a GLib
 * callback, which passes it to connected. Calls and listeners that came earlier wait in a queue
 * until then, and later ones go straight to GLib. Replies and signals reach their functions when
 * somebody iterates GLib's default context: pump, where this thread owns it, or else the host.
 */
#include "platform/dbus/bus.h"

#include "foundation/dispatch.h"
#include "foundation/wake_source.h"
#include "platform/dbus/glib.h"

#include <poll.h>
#include <unistd.h>

#include <memory>

namespace dbus {

const glib_functions& glib() {
    static const glib_functions bound;
    return bound;
}

namespace {

// Messages arrive through GLib's default context, on the first thread that expects some. A host may be running it; then
// it is not ours to ask.
class glib_context final : public tool::async::wake_source {
public:
    // False on other threads, as long as that one lives.
    static bool start() {
        // One for each thread that asks; its destructor runs when the thread ends. Only the thread
        // that wins in settle gets true, then and on later calls.
        static thread_local glib_context of_thread;
        return of_thread.is_here_ || of_thread.settle();
    }
    // A depth above zero means that we are inside a callback of GLib, perhaps from a host's loop
    // on this very thread. Iterating there would nest one dispatch in another.
    static bool is_ours() { return owned_ && glib().g_main_depth() == 0; }

    void add_descriptors(std::vector<pollfd>& list) override { ask(&list); }
    int next_due_ms() override { return ask(nullptr); }

private:
    glib_context() : dispatch_(tool::async::dispatch::current()) {}
    ~glib_context() {
        // Leaves the loop before releasing the context, so that the loop doesn't ask about a
        // context that is no longer owned.
        if (std::exchange(owned_, false)) {
            tool::async::remove_wake_source(*this);
            glib().g_main_context_release(glib().g_main_context_default());
        }
        // Threads that were turned away leave the flag alone. Once the settled one has ended,
        // another may take its place.
        if (is_here_) is_settled_ = false;
    }

    // Other threads wake only a context that somebody owns.
    bool settle() {
        // The exchange lets one of several threads through: the first finds false, the others
        // true.
        if (is_settled_.exchange(true)) return false;
        owned_ = glib().g_main_context_acquire(glib().g_main_context_default());
        if (owned_) tool::async::add_wake_source(*this);
        // True even if the context couldn't be acquired: whoever owns it then runs the callbacks,
        // and owned_ keeps pump and ask away from it.
        return is_here_ = true;
    }

    // What it waits for; answers for how many milliseconds, as poll counts them.
    static int ask(std::vector<pollfd>* list) {
        GMainContext* context = glib().g_main_context_default();
        // For poll, -1 means no time limit, so a context that isn't ours doesn't shorten the wait.
        if (!is_ours()) return -1;
        int priority = 0, timeout = -1;
        const bool ready = glib().g_main_context_prepare(context, &priority);
        GPollFD files[32];
        // The count is of the descriptors GLib needs, which may be more than fit: for 40, only 32
        // are filled in, and the loop must stop there.
        const int count = glib().g_main_context_query(context, priority, &timeout, files, std::size(files));
        for (int i = 0; list && i < std::min(count, int(std::size(files))); ++i)
            list->push_back({files[i].fd, short(files[i].events), 0});
        // Something that is ready must not wait for poll, hence 0.
        return ready ? 0 : timeout;
    }

    const tool::handle<tool::async::dispatch> dispatch_;  // whose end comes after this one's
    bool is_here_ = false;
    // Kept per thread, so is_ours is false on threads that don't own the context, while
    // is_settled_ is shared by all.
    static inline thread_local bool owned_ = false;
    static inline std::atomic<bool> is_settled_ = false;
};

// GLib calls with a plain pointer: it leads to a function, and is freed with the last call.
template <class Function>
struct callback {
    // Each make needs exactly one destroy. Callbacks with a single result do it themselves at
    // their end; subscriptions leave it to GLib.
    static void* make(Function f) { return new Function(std::move(f)); }
    static void destroy(void* f) { delete static_cast<Function*>(f); }
};

using connection_ready = std::function<void(GDBusConnection*)>;

// Finding a bus takes its time, and nobody may be waiting any more.
connection_ready tell(const tool::handle<bus>& b) {
    // A weak handle doesn't keep the bus alive. If it is gone by now, nobody else would release
    // the new connection, so that happens here.
    return [b = tool::weak_handle<bus>(b)](GDBusConnection* c) {
        if (tool::handle<bus> waiting = b.lock())
            waiting->connected(c);
        else if (c)
            glib().g_object_unref(c);
    };
}

}  // namespace

void pump() {
    if (!glib_context::is_ours()) return;
    // Doesn't block, and stops as soon as nothing was dispatched. The limit keeps a flood of
    // messages from holding up the windows.
    for (int i = 0; i < 100 && glib().g_main_context_iteration(nullptr, false); ++i) {
    }
}

// ---- Messages

message::message(GVariant* value) : value_(value ? glib().g_variant_take_ref(value) : nullptr) {}

// A message owns one reference, or nothing after it has been moved from.
message::~message() {
    if (value_) glib().g_variant_unref(value_);
}

// Looks at the first character of the type alone: "a{sv}" counts as 'a', "(si)" as '('.
bool message::is(char type) const { return value_ && *glib().g_variant_get_type_string(value_) == type; }

message message::operator[](size_t index) const {
    // Variants are opened on both sides: this one before the index is applied, and the part before
    // it is returned. For an entry "{sv}", [1] is thus the value itself, not its wrapping.
    if (is('v')) return message(glib().g_variant_get_variant(value_))[index];
    // Also catches values without parts, whose size is 0.
    if (index >= size()) return {};
    message part(glib().g_variant_get_child_value(value_, index));
    return part.is('v') ? message(glib().g_variant_get_variant(part.value_)) : std::move(part);
}

tool::string message::to_string() const {
    return is('s') || is('o') ? glib().g_variant_get_string(value_, nullptr) : "";
}
bool message::to_bool() const { return is('b') && glib().g_variant_get_boolean(value_); }
int message::to_int() const {
    // Unsigned values beyond the range of int turn negative: 4294967295 becomes -1.
    return is('u') ? int(glib().g_variant_get_uint32(value_)) : is('i') ? glib().g_variant_get_int32(value_) : 0;
}
double message::to_double() const { return is('d') ? glib().g_variant_get_double(value_) : 0; }
size_t message::size() const { return has_parts() ? glib().g_variant_n_children(value_) : 0; }

// ---- Connections

tool::string bus::session_address() {
    // The variable wins whenever it is set, without a look at the folder.
    if (const char* told = getenv("DBUS_SESSION_BUS_ADDRESS")) return told;
    // With /run/user/1000 this gives unix:path=/run/user/1000/bus, provided that the file exists.
    // Whether anybody answers there shows only on connecting.
    const char* folder = getenv("XDG_RUNTIME_DIR");
    const std::string socket = folder ? std::string(folder) + "/bus" : "";
    return access(socket.c_str(), F_OK) == 0 ? tool::string("unix:path=" + socket) : tool::string();
}

tool::handle<bus> bus::open(kind k) {
    // GLib would start a bus for a user who has none, and leave it running.
    if (k == session) return open(session_address());
    tool::handle<bus> b = new bus;
    // The order counts: start already calls GLib, so the library must be there. Callers get a bus
    // that has failed, not null.
    if (!glib().are_there() || !glib_context::start()) return b->failed_ = true, b;
    glib().g_bus_get(
        G_BUS_TYPE_SYSTEM, nullptr,
        [](GObject*, GAsyncResult* result, void* ready) {
            GError* problem = nullptr;
            GDBusConnection* c = glib().g_bus_get_finish(result, &problem);
            // On failure c is null, which is how connected learns of it.
            if (problem) glib().g_error_free(problem);
            (*static_cast<connection_ready*>(ready))(c);
            callback<connection_ready>::destroy(ready);
        },
        callback<connection_ready>::make(tell(b)));
    return b;
}

tool::handle<bus> bus::open(const tool::string& address) {
    tool::handle<bus> b = new bus;
    if (address.is_empty() || !glib().are_there() || !glib_context::start()) return b->failed_ = true, b;
    // Makes a connection of our own, where g_bus_get gives one that the process shares. The second
    // flag says that a message bus is at the other end, so GIO registers with it for a name.
    glib().g_dbus_connection_new_for_address(
        address.c_str(),
        GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                             G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
        nullptr, nullptr,
        [](GObject*, GAsyncResult* result, void* ready) {
            GError* problem = nullptr;
            GDBusConnection* c = glib().g_dbus_connection_new_for_address_finish(result, &problem);
            if (problem) glib().g_error_free(problem);
            (*static_cast<connection_ready*>(ready))(c);
            callback<connection_ready>::destroy(ready);
        },
        callback<connection_ready>::make(tell(b)));
    return b;
}

void bus::connected(GDBusConnection* c) {
    // Takes over the reference; the destructor gives it back.
    connection_ = c;
    failed_ = !c;
    if (c) glib().g_dbus_connection_set_exit_on_close(c, false);  // else GLib would end the program with the bus
    // The queue is emptied before its requests run, in the order they came. They find connection_
    // set and so don't queue up again. Without a connection they are dropped unasked.
    for (const auto& request : std::exchange(waiting_, {})) {
        if (c) request();
    }
}

bus::~bus() {
    if (!connection_) return;
    // The connection may be shared and live on, so subscriptions and objects have to be removed
    // one by one.
    for (unsigned id : subscriptions_) glib().g_dbus_connection_signal_unsubscribe(connection_, id);
    for (unsigned id : served_) glib().g_dbus_connection_unregister_object(connection_, id);
    glib().g_object_unref(connection_);
}

// Covers both a connection that never came about and one that was closed later. While it is still
// being made, this is false.
bool bus::has_failed() const { return failed_ || (connection_ && glib().g_dbus_connection_is_closed(connection_)); }

void bus::call(const address& to, const char* method, message arguments, answer a, int patience) {
    if (!connection_) {
        // A message can only be moved, but std::function wants something it can copy, hence the
        // shared pointer. The queued request runs once, so it may move the message out. Method,
        // service and interface are kept as bare pointers: their text must last until the bus is
        // connected.
        auto kept = std::make_shared<message>(std::move(arguments));
        waiting_.push_back([=, this] { call(to, method, std::move(*kept), a, patience); });
        return;
    }
    glib().g_dbus_connection_call(
        connection_, to.service, to.object.c_str(), to.interface, method, arguments.get(), nullptr,
        to.may_start ? G_DBUS_CALL_FLAGS_NONE : G_DBUS_CALL_FLAGS_NO_AUTO_START, patience, nullptr,
        [](GObject* connection, GAsyncResult* result, void* a) {
            GError* problem = nullptr;
            // A failed call yields null and so an empty message: the answer is still called, once.
            message reply(
                glib().g_dbus_connection_call_finish(reinterpret_cast<GDBusConnection*>(connection), result, &problem));
            if (problem) glib().g_error_free(problem);
            // Callers who don't care for a reply pass no function, and calling an empty one would
            // throw.
            if (const answer& call = *static_cast<answer*>(a)) call(std::move(reply));
            callback<answer>::destroy(a);
        },
        callback<answer>::make(std::move(a)));
}

void bus::listen(const address& from, listener l) {
    if (!connection_) {
        waiting_.push_back([=, this] { listen(from, l); });
        return;
    }
    // Without a signal name, all signals of the interface on this object match. GIO only lends the
    // arguments, so the callback takes a reference for its message. The id is kept for the
    // destructor, and GLib frees the listener after the subscription ends.
    subscriptions_.push_back(glib().g_dbus_connection_signal_subscribe(
        connection_, from.service, from.interface, nullptr, from.object.c_str(), nullptr, G_DBUS_SIGNAL_FLAGS_NONE,
        [](GDBusConnection*, const char*, const char*, const char*, const char* signal, GVariant* arguments, void* l) {
            (*static_cast<listener*>(l))(signal, message(glib().g_variant_ref(arguments)));
        },
        callback<listener>::make(std::move(l)), callback<listener>::destroy));
}

}  // namespace dbus

/*
 * Passes on what the login service tells over the system bus about sleep, shutdown and the lock.
 * The constructor first listens to the manager, then asks it for the session's object and listens
 * to that once the answer is there. Signals from both go through on_signal() to tell_windows().
 */
#include "platform/x11/session.h"

#include "platform/dbus/glib.h"
#include "platform/wing/library_state.h"

namespace x11 {
namespace {

constexpr const char *service = "org.freedesktop.login1", *manager = "org.freedesktop.login1.Manager",
                     *manager_object = "/org/freedesktop/login1";

void tell_windows(wing::session_notice notice) {
    // Meanwhile somebody may have plugged in another monitor.
    if (notice == wing::session_notice::resume || notice == wing::session_notice::unlocked) wing::refresh_monitors();
    // Walks a copy, because a handler may open or close windows.
    for (const tool::handle<wing::window>& w : std::vector(wing::all_windows()))
        wing::handle_native_event(*w, wing::native::session_changed{notice});
}

void on_signal(const tool::string& signal, const dbus::message& arguments) {
    using enum wing::session_notice;
    // Sleep is announced with true and its end with false; a shutdown counts only when it begins.
    const bool begins = arguments[0].to_bool();
    if (signal == "PrepareForSleep") tell_windows(begins ? suspend : resume);
    if (signal == "PrepareForShutdown" && begins) tell_windows(ending);
    if (signal == "Lock") tell_windows(locked);
    if (signal == "Unlock") tell_windows(unlocked);
}

}  // namespace

session::session() : bus_(dbus::bus::open(dbus::bus::system)) {
    if (bus_->has_failed()) return;
    bus_->listen({service, manager_object, manager}, on_signal);
    const char* id = getenv("XDG_SESSION_ID");
    bus_->call({service, manager_object, manager}, "GetSession",
               dbus::message(dbus::glib().g_variant_new("(s)", id && *id ? id : "auto")),
               [bus = tool::weak_handle<dbus::bus>(bus_.get())](dbus::message answer) {
                   // The answer may come when the session is gone: then this is null, and nobody
                   // listens.
                   tool::handle<dbus::bus> b = bus.lock();
                   const tool::string object = answer[0].to_string();
                   if (b && !object.is_empty())
                       b->listen({service, object, "org.freedesktop.login1.Session"}, on_signal);
               });
}

}  // namespace x11

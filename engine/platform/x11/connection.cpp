/*
 * Opens a thread's connection to the X server and does the requests that windows and selections
 * need. The constructor enters the connection in a thread-local pointer, sets the error handlers,
 * and looks up atoms and extensions; the destructor takes this back. Errors of its requests are
 * dropped, so a property that can't be read comes back empty. The handlers are the process's, and
 * are counted under a lock.
 */
#include "platform/x11/connection.h"

#include "foundation/dispatch.h"
#include "foundation/program_end.h"
#include "graphics/skia/egl_library.h"
#include "platform/wing/errors.h"
#include "platform/wing/wing.h"

#include <poll.h>

#include <cstdio>
#include <mutex>

namespace x11 {
namespace {

thread_local connection* open_connection;

// The handlers are the process's. What happens on connections of the host is the host's.
std::mutex handlers_lock;
int open_connections = 0;
XErrorHandler host_handler;
XIOErrorHandler host_handler_of_loss;

bool is_ours(Display* display) { return open_connection && display == open_connection->display; }

int on_error(Display* display, XErrorEvent* error) {
    if (!is_ours(display)) return host_handler ? host_handler(display, error) : 0;
#ifndef NDEBUG
    char text[100];
    x().XGetErrorText(display, error->error_code, text, sizeof text);
    std::fprintf(stderr, "X11: request %d.%d: %s\n", error->request_code, error->minor_code, text);
#endif
    return 0;
}

// Xlib's own would end the program. After this one, it calls on_lost.
int on_loss(Display* display) { return is_ours(display) || !host_handler_of_loss ? 0 : host_handler_of_loss(display); }

void on_lost(Display*, void* self) { static_cast<connection*>(self)->is_lost = true; }

void set_handlers() {
    std::lock_guard guard(handlers_lock);
    // Only the step from 0 to 1 installs them. A second time would save on_error as the host's
    // handler, and it would then call itself without end.
    if (open_connections++) return;
    host_handler = x().XSetErrorHandler(on_error);
    host_handler_of_loss = x().XSetIOErrorHandler(on_loss);
}

// Somebody may have put a handler above ours; then it stays, and passes on.
void restore_handlers() {
    std::lock_guard guard(handlers_lock);
    if (--open_connections) return;
    // Xlib shows a handler only when another is set. So the host's goes in first, and what comes
    // back tells whether ours was on top; if not, that one is put back.
    if (XErrorHandler above = x().XSetErrorHandler(host_handler); above != on_error) x().XSetErrorHandler(above);
    if (XIOErrorHandler above = x().XSetIOErrorHandler(host_handler_of_loss); above != on_loss)
        x().XSetIOErrorHandler(above);
}

}  // namespace

std::unique_ptr<connection> connection::open() {
    using wing::error_code;
    if (!x().are_there()) {
        const tool::string& missing = x().missing_file();
        wing::report_error(error_code::platform_unavailable, "%s is missing",
                           missing.is_empty() ? "A function of the X11 libraries" : missing.c_str());
        return nullptr;
    }
    // XInitThreads has to run before a display opens. The static runs it once for the process,
    // even when two threads come here together.
    [[maybe_unused]] static const bool may_have_threads = x().XInitThreads() && (tool::threads_rest_from_here(), true);
    Display* display = x().XOpenDisplay(nullptr);
    if (display) return std::unique_ptr<connection>(new connection(display));
    const char* name = getenv("DISPLAY");
    if (name && *name)
        wing::report_error(error_code::platform_unavailable, "There is no display \"%s\" for this user", name);
    else
        wing::report_error(error_code::platform_unavailable, "There is no display: DISPLAY isn't set");
    return nullptr;
}

connection* connection::current() { return open_connection; }

connection::connection(Display* d) : display(d), root(DefaultRootWindow(d)) {
    // Entered before the handlers and the requests below: is_ours goes by this pointer, and would
    // take an early error for the host's.
    open_connection = this;
    set_handlers();
    x().XSetIOErrorExitHandler(display, on_lost, this);

#define FENLOW_ATOM_NAME(name) #name,
#define FENLOW_UNDERSCORED_NAME(name) "_" #name,
    static const char* const names[] = {FENLOW_ATOMS(FENLOW_ATOM_NAME)
                                            FENLOW_UNDERSCORED_ATOMS(FENLOW_UNDERSCORED_NAME)};
    // XInternAtoms writes over the struct as if it were an array. That works because names and
    // members come from the same lists in the same order; the assertion checks that their numbers
    // agree. NET_WM_NAME, for one, is asked for as "_NET_WM_NAME".
    static_assert(sizeof atoms == std::size(names) * sizeof(Atom));
    x().XInternAtoms(display, const_cast<char**>(names), int(std::size(names)), false, reinterpret_cast<Atom*>(&atoms));

    int ignored;
    x().XRRQueryExtension(display, &randr_events, &ignored);
    x().XkbQueryExtension(display, &ignored, &xkb_events, &ignored, nullptr, nullptr);
}

// What draws on the display closes before it. A lost display isn't closed, as that would talk to a
// server that has gone. The pointer outlasts the closing, so that errors on the way still count as
// ours.
connection::~connection() {
    xskia::close_window_display();
    if (!is_lost) x().XCloseDisplay(display);
    open_connection = nullptr;
    restore_handlers();
}

// Where a graphics card draws, its driver sends requests of its own on this connection. When the server goes after one
// of them, Xlib has no room for the next request, and writes it nowhere.
bool connection::has_gone() {
    if (is_lost || !xskia::window_display()) return is_lost;
    // poll reports POLLHUP and POLLERR without being asked for them, and the timeout of 0 keeps it
    // from waiting. Once true, is_lost stays so.
    pollfd socket{ConnectionNumber(display), 0, 0};
    return is_lost = poll(&socket, 1, 0) > 0 && (socket.revents & (POLLHUP | POLLERR));
}

void connection::find_xinput() {
    int ignored, major = 2, minor = 4;
    knows_xinput = true;
    // The version goes in as the one wanted and comes back as the server's: 2.2 leaves
    // has_gestures false.
    if (!x().XQueryExtension(display, "XInputExtension", &xinput_opcode, &ignored, &ignored) ||
        x().XIQueryVersion(display, &major, &minor) != 0)
        xinput_opcode = 0;
    has_gestures = major > 2 || minor >= 4;
}

bool connection::can_shape() {
    int ignored;
    // Tests whether the answer is known, not whether it is yes: a no is kept too.
    if (!has_shapes) has_shapes = x().XShapeQueryExtension(display, &ignored, &ignored);
    return *has_shapes;
}

void connection::watch_selection(Window told, Atom selection) {
    int ignored;
    if (!fixes_events) x().XFixesQueryExtension(display, &fixes_events, &ignored);
    x().XFixesSelectSelectionInput(display, told, selection,
                                   XFixesSetSelectionOwnerNotifyMask | XFixesSelectionWindowDestroyNotifyMask |
                                       XFixesSelectionClientCloseNotifyMask);
}

Window connection::selection_owner(Atom selection) const { return x().XGetSelectionOwner(display, selection); }

Window connection::find_top(Window w) const {
    for (;;) {
        // Window managers put WM_STATE on a program's own window, not on their frame. If 30 lies
        // in 20, 20 in the frame 10, and 20 has the state, then 30 leads to 20. Without any, the
        // walk ends at the window just below the root.
        if (!get_property(w, atoms.WM_STATE, atoms.WM_STATE).empty()) return w;
        Window its_root, parent = none, *children = nullptr;
        unsigned count;
        if (!x().XQueryTree(display, w, &its_root, &parent, &children, &count)) return w;
        if (children) x().XFree(children);
        if (!parent || parent == its_root) return w;
        w = parent;
    }
}

std::vector<unsigned long> connection::get_property(Window w, Atom name, Atom type) const {
    Atom actual = none;
    int format = 0;
    unsigned long count = 0, left = 0;
    unsigned char* data = nullptr;
    x().XGetWindowProperty(display, w, name, 0, 1 << 16, false, type, &actual, &format, &count, &left, &data);
    std::vector<unsigned long> items;
    if (data && actual == type && format == 32) {
        // Xlib delivers items of format 32 as longs, of 8 bytes each on 64-bit Linux, so they
        // can't be read as uint32_t.
        const auto* first = reinterpret_cast<unsigned long*>(data);
        items.assign(first, first + count);
    }
    if (data) x().XFree(data);
    return items;
}

bool connection::await_property(Window w, Atom name, int milliseconds) const {
    std::pair<Window, Atom> wanted{w, name};
    auto is_wanted = [](Display*, XEvent* e, char* of) -> int {
        const auto& [window, atom] = *reinterpret_cast<std::pair<Window, Atom>*>(of);
        return e->type == PropertyNotify && e->xproperty.window == window && e->xproperty.atom == atom;
    };
    XEvent event;
    const int64_t end = tool::async::clock_ms() + milliseconds;
    // Takes out the event that fits and leaves the others queued for the loop. It also sends
    // buffered requests, which poll wouldn't. Each round waits only for the rest: of 500 ms, 300
    // are left when something else comes after 200. The window's PropertyChangeMask must have been
    // selected before.
    while (!x().XCheckIfEvent(display, &event, is_wanted, reinterpret_cast<char*>(&wanted))) {
        const int64_t left = end - tool::async::clock_ms();
        pollfd socket{ConnectionNumber(display), POLLIN, 0};
        if (is_lost || left <= 0 || poll(&socket, 1, int(left)) <= 0) return false;
    }
    return true;
}

tool::string connection::get_text_property(Window w, Atom name, Atom type) const {
    Atom actual = none;
    int format = 0;
    unsigned long count = 0, left = 0;
    unsigned char* data = nullptr;
    x().XGetWindowProperty(display, w, name, 0, 1 << 20, false, type, &actual, &format, &count, &left, &data);
    tool::string text;
    if (data && actual == type && format == 8) text.assign({reinterpret_cast<char*>(data), count});
    if (data) x().XFree(data);
    return text;
}

void connection::set_property(Window w, Atom name, Atom type, tool::slice<unsigned long> items) const {
    x().XChangeProperty(display, w, name, type, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(items.data()), int(items.size()));
}

void connection::set_property(Window w, Atom name, Atom type, std::initializer_list<unsigned long> items) const {
    set_property(w, name, type, tool::slice<unsigned long>(items.begin(), items.size()));
}

void connection::set_text_property(Window w, Atom name, tool::chars utf8) const {
    x().XChangeProperty(display, w, name, atoms.UTF8_STRING, 8, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(utf8.data()), int(utf8.size()));
}

void connection::ask_manager(Window w, Atom message, std::initializer_list<long> data) const {
    send_message(root, w, message, data, SubstructureNotifyMask | SubstructureRedirectMask);
}

void connection::send_message(Window to, Window about, Atom message, std::initializer_list<long> data,
                              long event_mask) const {
    XEvent e{};
    e.xclient.type = ClientMessage;
    e.xclient.window = about;
    e.xclient.message_type = message;
    e.xclient.format = 32;
    // There is room for five items; those not given stay 0.
    std::copy(data.begin(), data.end(), e.xclient.data.l);
    // With a mask of 0, the event goes to the program that made the window `to`.
    x().XSendEvent(display, to, false, event_mask, &e);
}

void connection::touch() {
    // Wakes the loop once, until end_pump clears touched_. While a pump runs, it does nothing.
    if (!pumps_ && !std::exchange(touched_, true)) wing::wake();
}

void connection::add_listener(std::function<bool(XEvent&)> listener) { listeners_.push_back(std::move(listener)); }

bool connection::offer_to_listeners(XEvent& e) {
    // Goes through a copy, so that a listener may add another; the new one gets the next event.
    for (const auto& listener : std::vector(listeners_)) {
        if (listener(e)) return true;
    }
    return false;
}

}  // namespace x11

// A program that drags, or takes what is dragged. It speaks the protocol of X11 by itself, on a thread of its own.
#pragma once

#include <gtest/gtest.h>

#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include <poll.h>

#include <algorithm>
#include <atomic>
#include <string>

namespace tests {

// Plays either side of a drag between programs, over a connection to the X server of its own. As
// the source, drop owns the selection, announces itself, waits for consent, drops and waits for
// the result; as the target, take consents to what comes, asks for the text once it is dropped and
// reports the end. Both send with tell and wait in await, which also hands out the dragged data on
// request. These waits block, so the window at the other end needs its loop run by another thread.
class other_program {
public:
    other_program() : display(XOpenDisplay(nullptr)) {
        window = XCreateSimpleWindow(display, DefaultRootWindow(display), 600, 100, 200, 200, 0, 0, 0xFFFFFF);
    }
    ~other_program() { XCloseDisplay(display); }

    // Drags the addresses to a place of the screen, in that window, and answers what became of them.
    std::string drop(Window to, int x, int y, const std::string& addresses) {
        // Owned before the first message, because the target may ask for the data from then on.
        XSetSelectionOwner(display, atom("XdndSelection"), window, CurrentTime);
        // The top byte is the protocol's version, 5. The lowest bit is clear, as the one type fits
        // into the message.
        tell(to, "XdndEnter", {5L << 24, long(atom("text/uri-list"))});
        // Both coordinates share one number: 600, 100 becomes 0x02580064.
        tell(to, "XdndPosition", {0, long(x) << 16 | y, 0, long(atom("XdndActionCopy"))});
        XEvent e = await("XdndStatus", addresses);
        // The lowest bit says whether the target would take the drop.
        if (!(e.xclient.data.l[1] & 1)) return tell(to, "XdndLeave", {}), "refused";
        tell(to, "XdndDrop", {});
        e = await("XdndFinished", addresses);
        return e.xclient.data.l[1] & 1 ? name(Atom(e.xclient.data.l[2])) : "failed";
    }

    // Shows a window and takes the text that is dropped there.
    std::string take(std::atomic<bool>& is_over) {
        // Set before the window is mapped, so that no window manager moves or frames it.
        XSetWindowAttributes unmanaged{.override_redirect = true};
        XChangeWindowAttributes(display, window, CWOverrideRedirect, &unmanaged);
        const Atom version = 5;
        XChangeProperty(display, window, atom("XdndAware"), XA_ATOM, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(&version), 1);
        XMapRaised(display, window);
        XEvent e = await("XdndPosition");
        const auto source = Window(e.xclient.data.l[0]);
        tell(source, "XdndStatus", {1, 0, 0, long(atom("XdndActionCopy"))});
        // Told after the consent has been sent, so the other thread may let go of the button now.
        is_over = true;
        await("XdndDrop");
        XConvertSelection(display, atom("XdndSelection"), atom("UTF8_STRING"), atom("DATA"), window, CurrentTime);
        await("");
        Atom type;
        int format;
        unsigned long count = 0, left;
        unsigned char* data = nullptr;
        // The length counts units of four bytes, so up to 4000 bytes are read.
        XGetWindowProperty(display, window, atom("DATA"), 0, 1000, false, AnyPropertyType, &type, &format, &count,
                           &left, &data);
        const std::string text(reinterpret_cast<char*>(data), count);
        tell(source, "XdndFinished", {1, long(atom("XdndActionCopy"))});
        return text;
    }

private:
    Atom atom(const char* name) { return XInternAtom(display, name, false); }
    std::string name(Atom a) { return XGetAtomName(display, a); }

    void tell(Window to, const char* message, std::initializer_list<long> data) {
        XEvent e{.xclient = {.type = ClientMessage, .window = to, .message_type = atom(message), .format = 32}};
        // The first number is the sender's window, which leaves room for four more. Those not
        // given stay zero.
        e.xclient.data.l[0] = long(window);
        std::copy(data.begin(), data.end(), e.xclient.data.l + 1);
        XSendEvent(display, to, false, 0, &e);
        XFlush(display);
    }

    // The next message of that name; without one, the data that were asked for. Meanwhile it gives away its own.
    XEvent await(const std::string& message, const std::string& own_data = {}) {
        XEvent e{};
        pollfd server{ConnectionNumber(display), POLLIN, 0};
        // Xlib may have read events already that poll can't see, so its queue is asked first. The
        // 5 seconds limit a silence, not the whole wait.
        while (XPending(display) || poll(&server, 1, 5000) > 0) {
            if (!XPending(display)) continue;
            XNextEvent(display, &e);
            if (e.type == SelectionNotify && message.empty()) return e;
            if (e.type == ClientMessage && name(e.xclient.message_type) == message) return e;
            if (e.type != SelectionRequest) continue;
            const XSelectionRequestEvent asked = e.xselectionrequest;
            XChangeProperty(display, asked.requestor, asked.property, asked.target, 8, PropModeReplace,
                            reinterpret_cast<const unsigned char*>(own_data.data()), int(own_data.size()));
            XEvent answer{.xselection = {.type = SelectionNotify,
                                         .requestor = asked.requestor,
                                         .selection = asked.selection,
                                         .target = asked.target,
                                         .property = asked.property}};
            XSendEvent(display, asked.requestor, false, 0, &answer);
        }
        ADD_FAILURE() << "nobody says " << message;
        // An empty event has no consent in it, so drop goes on to answer "refused" or "failed".
        return {};
    }

    Display* const display;
    Window window;
};

}  // namespace tests

// Dragging from one program to another. The other one speaks the protocol of drags by itself, on a thread of its own.
#include "dom/document.h"
#include "platform/exchange/clipboard_items.h"
#include "script/host_calls.h"
#include "tests/platform/page_windows.h"
#include "view/input/mouse.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/extensions/Xfixes.h>

#include <poll.h>
#include <future>

namespace {

class other_program {
public:
    other_program() : display(XOpenDisplay(nullptr)) {
        window = XCreateSimpleWindow(display, DefaultRootWindow(display), 600, 100, 200, 200, 0, 0, 0xFFFFFF);
    }
    ~other_program() { XCloseDisplay(display); }

    // Drags the addresses to a place of the screen, in that window, and answers what became of them.
    std::string drop(Window to, int x, int y, const std::string& addresses) {
        XSetSelectionOwner(display, atom("XdndSelection"), window, CurrentTime);
        tell(to, "XdndEnter", {5L << 24, long(atom("text/uri-list"))});
        tell(to, "XdndPosition", {0, long(x) << 16 | y, 0, long(atom("XdndActionCopy"))});
        XEvent e = await("XdndStatus", addresses);
        if (!(e.xclient.data.l[1] & 1)) return tell(to, "XdndLeave", {}), "refused";
        tell(to, "XdndDrop", {});
        e = await("XdndFinished", addresses);
        return e.xclient.data.l[1] & 1 ? name(Atom(e.xclient.data.l[2])) : "failed";
    }

    // Shows a window and takes the text that is dropped there.
    std::string take(std::atomic<bool>& is_over) {
        XSetWindowAttributes unmanaged{.override_redirect = true};
        XChangeWindowAttributes(display, window, CWOverrideRedirect, &unmanaged);
        const Atom version = 5;
        XChangeProperty(display, window, atom("XdndAware"), XA_ATOM, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(&version), 1);
        XMapRaised(display, window);
        XEvent e = await("XdndPosition");
        const auto source = Window(e.xclient.data.l[0]);
        tell(source, "XdndStatus", {1, 0, 0, long(atom("XdndActionCopy"))});
        is_over = true;
        await("XdndDrop");
        XConvertSelection(display, atom("XdndSelection"), atom("UTF8_STRING"), atom("DATA"), window, CurrentTime);
        await("");
        Atom type;
        int format;
        unsigned long count = 0, left;
        unsigned char* data = nullptr;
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
        e.xclient.data.l[0] = long(window);
        std::copy(data.begin(), data.end(), e.xclient.data.l + 1);
        XSendEvent(display, to, false, 0, &e);
        XFlush(display);
    }

    // The next message of that name; without one, the data that were asked for. Meanwhile it gives away its own.
    XEvent await(const std::string& message, const std::string& own_data = {}) {
        XEvent e{};
        pollfd server{ConnectionNumber(display), POLLIN, 0};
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
        return {};
    }

    Display* const display;
    Window window;
};

class X11Drag : public tests::page_windows {
protected:
    tool::handle<tests::page_view> open_target(gool::point at) {
        const tool::handle<tests::page_view> view = open(
            "<body style='margin: 0'><div id=d style='height: 100px'></div><script>const heard = [], d = "
            "document.querySelector('#d');"
            "for (const name of ['dragenter', 'drag', 'drop', 'dragaccept']) d.on(name, e => {"
            "if (name != 'dragaccept') heard.push(name); if (name == 'drop') heard.push(JSON.stringify(e.data));"
            "return true; })</script>",
            at);
        EXPECT_TRUE(run_until([&] { return desktop.move_mouse(at.x + 50, at.y + 50), view->hover_element(); }));
        return view;
    }
    std::string heard(tests::page_view& v) {
        tool::value all;
        qjs::eval_text(*v.root(), "heard.join(' ')", &all);
        return all.to_string_utf8().c_str();
    }
    bool run_until_ready(std::future<std::string>& f) {
        return run_until([&] { return f.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
    }
    // Presses the mouse there, drags, and lets go over the other place once the data would be taken.
    int drag(tests::page_view& v, gool::point from, gool::point to, const std::function<bool()>& is_over) {
        desktop.move_mouse(from.x, from.y);
        desktop.press(1, true);
        EXPECT_TRUE(run_until([&] { return v.mouse().is_pressed(); }));
        const tool::handle<html::clipboard::data> text = new html::clipboard::data;
        text->add_item(new html::clipboard::text_item(u"dragged"));
        play(v, {{[] { return true; }, [&] { desktop.move_mouse(to.x, to.y); }},
                 {is_over, [&] { desktop.press(1, false); }}});
        int effects = html::drag_effect::either;
        const bool is_done = v.mouse().drags.start(*v.root()->select_first(u"#d"), *text, effects);
        EXPECT_EQ(is_done, effects != 0);
        return effects;
    }
};

TEST_F(X11Drag, TakesFilesOfOtherPrograms) {
    const tool::handle<tests::page_view> view = open_target({100, 100});
    auto drop = [&](int x, int y) {
        auto dropped = std::async(std::launch::async, [=, to = Window(view->host().window()->native())] {
            return other_program().drop(to, x, y, "file:///a\r\nfile:///b\r\n");
        });
        EXPECT_TRUE(run_until_ready(dropped));
        return dropped.get();
    };
    EXPECT_EQ(drop(150, 150), "XdndActionCopy");
    EXPECT_EQ(heard(*view), "dragenter drag drop {\"file\":[\"file:///a\",\"file:///b\"]}");
    EXPECT_FALSE(view->root()->select_first(u":drag-over"));
    EXPECT_EQ(drop(150, 250), "refused");
}

TEST_F(X11Drag, GivesTextToOtherPrograms) {
    const tool::handle<tests::page_view> view = open_target({100, 100});
    std::atomic<bool> is_over = false;
    auto taken = std::async(std::launch::async, [&] { return other_program().take(is_over); });
    EXPECT_EQ(drag(*view, {150, 150}, {700, 200}, [&] { return is_over.load(); }), html::drag_effect::copy);
    EXPECT_TRUE(run_until_ready(taken));
    EXPECT_EQ(taken.get(), "dragged");
    EXPECT_FALSE(view->mouse().is_pressed());
}

TEST_F(X11Drag, GoesFromPageToPageAndShowsIt) {
    const tool::handle<tests::page_view> from = open_target({100, 100}), to = open_target({600, 100});
    auto cursor_size = [&] {
        XFixesCursorImage* shown = XFixesGetCursorImage(desktop.user());
        const int size = shown->width;
        XFree(shown);
        return size;
    };
    EXPECT_EQ(
        drag(*from, {150, 150}, {700, 150}, [&] { return heard(*to) == "dragenter drag" && cursor_size() > 100; }),
        html::drag_effect::copy);
    EXPECT_EQ(heard(*to), "dragenter drag drop {\"text\":\"dragged\"}");

    // Escape ends it; so does a place that takes nothing.
    EXPECT_EQ(drag(*from, {150, 150}, {700, 250}, [&] { return desktop.type("Escape"), true; }), 0);
    EXPECT_EQ(drag(*from, {150, 150}, {700, 250}, [] { return true; }), 0);
}

}  // namespace

// Windows as programs in C have them: one after the other, busy, and called from several threads.
#include "tests/api/host_value.h"
#include "tests/platform/page_windows.h"
#include "view/window_registry.h"

#include <thread>

namespace {

class HostWindows : public tests::page_windows {
protected:
    // Without markup no page is loaded, so a test can look at the window before it has one.
    fenlow_window open(const std::string& markup, uint32_t flags = 0) {
        const fenlow_window window = fenlow.FenlowCreateWindow(flags, nullptr, nullptr, nullptr, nullptr);
        if (!markup.empty()) load(window, markup);
        return window;
    }
    void load(fenlow_window window, const std::string& markup) {
        EXPECT_TRUE(fenlow.FenlowLoadHtml(window, markup.data(), uint32_t(markup.size()), u"file:///page"));
    }
    gool::rect place_of(fenlow_window window) {
        // The call fills both through their addresses. They start at zero, so a call that fails
        // gives an empty place and not a random one.
        fenlow_point at{};
        fenlow_size size{};
        EXPECT_EQ(fenlow.FenlowWindowExec(window, FENLOW_GET_PLACE, uintptr_t(&at), uintptr_t(&size)), 0);
        return gool::rect::at({at.x, at.y}, {size.width, size.height});
    }

    const api_table& fenlow = *FenlowAPI();
};

TEST_F(HostWindows, KeepThePlaceThatTheirProgramHasRestored) {
    const fenlow_window window = open("");
    const fenlow_point at{200, 150};
    const fenlow_size size{300, 200};
    std::atomic<bool> is_done = false;
    // The program moves and asks about its window from another thread, while this one runs the
    // loop.
    std::thread other([&] {
        EXPECT_EQ(fenlow.FenlowWindowExec(window, FENLOW_SET_PLACE, uintptr_t(&at), uintptr_t(&size)), 0);
        EXPECT_EQ(fenlow.FenlowWindowExec(window, FENLOW_GET_STATE, 0, 0), FENLOW_SHOWN);
        is_done = true;
    });
    // The loop has to run before the join: waiting right away would stop the thread of the window
    // while the other may still need it.
    EXPECT_TRUE(run_until([&] { return is_done.load(); }));
    other.join();
    const gool::rect wanted = gool::rect::at({200, 150}, {300, 200});
    EXPECT_TRUE(run_until([&] { return place_of(window) == wanted; }));
    load(window, "<html window-width=500><body><input autofocus>");
    const tool::handle<html::view> view = html::window_registry::find_window(window);
    // The field gets the keyboard when the page is there. Without this wait the next check could
    // pass before the page had asked for its width of 500.
    ASSERT_TRUE(run_until([&] { return has_keyboard(*view); }));
    EXPECT_TRUE(run_until([&] { return place_of(window) == wanted; })) << "the page wants another one";
    desktop.type("a");
    EXPECT_TRUE(run_until([&] {
        tests::host_value typed;
        fenlow.FenlowEval(window, u"document.querySelector('input').value", 37, &typed);
        // The script has 37 characters, and its string comes back with quotes around it.
        return typed.text() == "\"a\"";
    }));
    fenlow.FenlowWindowExec(window, FENLOW_SET_STATE, 0, 1);
    // The window is closed by now, and a closed one answers -2.
    EXPECT_EQ(fenlow.FenlowWindowExec(window, FENLOW_GET_STATE, 0, 0), -2);
}

TEST_F(HostWindows, AppearWithTheirPageOrSoon) {
    for (const bool has_page : {true, false}) {
        const fenlow_window window = open("");
        const tool::handle<html::view> view = html::window_registry::find_window(window);
        const wing::window& native = *tool::as<tests::page_view>(view.get())->host().window();
        EXPECT_EQ(native.state(), wing::window_state::hidden) << "it would be an empty area";
        // The program hears that the window is shown while the native one is still hidden, because
        // showing waits for the page.
        EXPECT_EQ(fenlow.FenlowWindowExec(window, FENLOW_GET_STATE, 0, 0), FENLOW_SHOWN);
        if (has_page) load(window, "<html window-width=500 window-height=200><body>");
        // With a page the window appears in the size that the page wants, 500 by 200. Without one
        // it must appear all the same, after a while.
        ASSERT_TRUE(run_until([&] { return native.state() == wing::window_state::shown; }));
        if (has_page) EXPECT_EQ(native.size(), gool::size(500, 200));
        fenlow.FenlowWindowExec(window, FENLOW_SET_STATE, 0, 1);
    }
}

TEST_F(HostWindows, ComeOneAfterTheOther) {
    const fenlow_window log_in = open("<p>log in", FENLOW_MAIN_WINDOW);
    // The result tells whether this thread still has a main window. It turns false when the log in
    // window closes and true again with the next one, so a program can run its loop more than
    // once.
    EXPECT_TRUE(fenlow.FenlowExec(FENLOW_POLL, 0, 0));
    fenlow.FenlowWindowExec(log_in, FENLOW_SET_STATE, 0, 1);
    EXPECT_FALSE(fenlow.FenlowExec(FENLOW_POLL, 0, 0));
    const fenlow_window main = open("<p>main", FENLOW_MAIN_WINDOW);
    EXPECT_TRUE(fenlow.FenlowExec(FENLOW_POLL, 0, 0));
    // The thread opens and closes a main window of its own, so its loop ends while the main window
    // of the first thread is still open. The join at once keeps the two from running side by side.
    std::thread([&] {
        const fenlow_window document = open("<p>document", FENLOW_MAIN_WINDOW);
        EXPECT_TRUE(fenlow.FenlowExec(FENLOW_POLL, 0, 0));
        fenlow.FenlowWindowExec(document, FENLOW_SET_STATE, 0, 1);
        EXPECT_FALSE(fenlow.FenlowExec(FENLOW_POLL, 0, 0));
    }).join();
    EXPECT_TRUE(fenlow.FenlowExec(FENLOW_POLL, 0, 0)) << "each thread has a loop of its own";
    fenlow.FenlowWindowExec(main, FENLOW_SET_STATE, 0, 1);
}

TEST_F(HostWindows, ShowTheProgressOfABusyProgram) {
    const fenlow_window window = open("<div style='height: 200px; background: #FF0000'></div>");
    const gool::point at = place_of(window).origin() + gool::point{50, 50};
    ASSERT_TRUE(run_until([&] { return color_at(at.x, at.y) == 0xFF0000; }));
    fenlow_element *root = nullptr, *box = nullptr;
    fenlow.FenlowGetRootElement(window, &root);
    auto take = [](fenlow_element* e, void* out) -> fenlow_bool {
        // Stores the element in box, whose address arrives as out, and then returns true. The page
        // has a single div, so there is nothing to choose from.
        return *static_cast<fenlow_element**>(out) = e, true;
    };
    fenlow.FenlowSelectElements(root, "div", take, &box);
    auto shows = [&](unsigned color) {  // without its loop
        // Sleeps up to 100 times 10 ms and handles no events, so the color can only come from the
        // update called before it. That is how a program looks that is busy and doesn't return to
        // its loop.
        for (int i = 0; i < 100 && color_at(at.x, at.y) != color; ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return color_at(at.x, at.y) == color;
    };
    fenlow.FenlowSetStyleAttribute(box, "background-color", u"#00FF00");
    // Two ways to paint at once are tried, each with a new color so that the result of the first
    // can't pass for the second: here one element, below the whole window.
    fenlow.FenlowUpdateElement(box, true);
    EXPECT_TRUE(shows(0x00FF00));
    fenlow.FenlowSetStyleAttribute(box, "background-color", u"#0000FF");
    fenlow.FenlowUpdateWindow(window);
    EXPECT_TRUE(shows(0x0000FF));
    fenlow.FenlowWindowExec(window, FENLOW_SET_STATE, 0, 1);
}

}  // namespace

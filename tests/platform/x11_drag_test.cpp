// Dragging from one program to another.
#include "dom/document.h"
#include "platform/exchange/clipboard_items.h"
#include "script/host_calls.h"
#include "tests/platform/drag_partner.h"
#include "tests/platform/page_windows.h"
#include "view/input/mouse.h"

#include <X11/extensions/Xfixes.h>

#include <future>

namespace {

using tests::other_program;

// Drags between pages of this process and a simulated other program. open_target() makes a page
// that logs its drag events, heard() reads that log, and drag() plays the user. Whatever the other
// program does runs on a second thread, because this one has to keep handling events for it.
class X11Drag : public tests::page_windows {
protected:
    tool::handle<tests::page_view> open_target(gool::point at) {
        // The target is 100 pixels high at the top of the page; below it nothing accepts a drop.
        // Its handler returns true for "dragaccept" too, but leaves that event out of the log.
        const tool::handle<tests::page_view> view = open(
            "<body style='margin: 0'><div id=d style='height: 100px'></div><script>const heard = [];"
            "for (const name of ['dragenter', 'drag', 'drop', 'dragaccept']) document.on(name, '#d', e => {"
            "if (name != 'dragaccept') heard.push(name); if (name == 'drop') heard.push(JSON.stringify(e.data));"
            "return true; })</script>",
            at);
        // The mouse is moved again on each check, until the page has noticed the element under it.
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
        // The steps are handed over before the drag starts, because start() comes back when the
        // drag is over. Each pairs a condition with what the user does once it holds: move to the
        // goal, then release the button when is_over() agrees.
        play(v, {{[] { return true; }, [&] { desktop.move_mouse(to.x, to.y); }},
                 {is_over, [&] { desktop.press(1, false); }}});
        // Goes in as the effects that are allowed and comes out as the one that was taken, or 0 if
        // the drag ended without a drop.
        int effects = html::drag_effect::either;
        const bool is_done = v.mouse().drags.start(*v.root()->select_first(u"#d"), *text, effects);
        EXPECT_EQ(is_done, effects != 0);
        return effects;
    }
};

TEST_F(X11Drag, TakesFilesOfOtherPrograms) {
    const tool::handle<tests::page_view> view = open_target({100, 100});
    auto drop = [&](int x, int y) {
        // The native window is looked up here, on the main thread, and copied, so the other thread
        // doesn't touch the view.
        auto dropped = std::async(std::launch::async, [=, to = Window(view->host().window()->native())] {
            return other_program().drop(to, x, y, "file:///a\r\nfile:///b\r\n");
        });
        EXPECT_TRUE(run_until_ready(dropped));
        return dropped.get();
    };
    // y = 150 lies 50 pixels into the target, which reaches from 100 to 200. The second drop at y
    // = 250 is below it and is refused.
    EXPECT_EQ(drop(150, 150), "XdndActionCopy");
    EXPECT_EQ(heard(*view), "dragenter drag drop {\"file\":[\"file:///a\",\"file:///b\"]}");
    EXPECT_FALSE(view->root()->select_first(u":drag-over"));
    EXPECT_EQ(drop(150, 250), "refused");
}

TEST_F(X11Drag, GivesTextToOtherPrograms) {
    const tool::handle<tests::page_view> view = open_target({100, 100});
    // Atomic, as it is shared between the other program's thread and the condition that releases
    // the button here.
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
    // A cursor wider than 100 pixels means that a picture of the dragged content is shown with it.
    // Both conditions are checked while the button is still down, so the log has no "drop" yet.
    EXPECT_EQ(
        drag(*from, {150, 150}, {700, 150}, [&] { return heard(*to) == "dragenter drag" && cursor_size() > 100; }),
        html::drag_effect::copy);
    EXPECT_EQ(heard(*to), "dragenter drag drop {\"text\":\"dragged\"}");

    // Escape ends it; so does a place that takes nothing.
    EXPECT_EQ(drag(*from, {150, 150}, {700, 250}, [&] { return desktop.type("Escape"), true; }), 0);
    EXPECT_EQ(drag(*from, {150, 150}, {700, 250}, [] { return true; }), 0);
}

}  // namespace

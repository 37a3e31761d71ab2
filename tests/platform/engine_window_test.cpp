// Pages in windows of their own, on a desktop with a user.
#include "dom/document.h"
#include "graphics/image_codec.h"
#include "script/host_calls.h"
#include "tests/net/served_pages.h"
#include "tests/platform/page_windows.h"
#include "view/focus/focus.h"
#include "view/scrolling/scroll_context.h"

#include <X11/Xlib.h>

#include <fstream>

namespace {

using tests::page_view;

// The tests open pages in real X11 windows, act on them with the desktop's mouse and keys or with
// script, and look at the pixels of the screen, at the document or at the window's state. Input
// and script are handled while the loop runs, so results are awaited with run_until rather than
// read at once. A modal call runs the loop itself and is given its steps through play beforehand.
// Places are those of the screen: a page starts at 100, 100 unless told otherwise and is 300 by
// 200 in size, so 110, 110 lies ten pixels inside it.
class EngineWindow : public tests::page_windows {};

TEST_F(EngineWindow, ShowsAPageThatAnswersToItsUser) {
    const tool::handle<page_view> view = open(
        "<title> Red </title><body style='margin: 0; background: #FF0000'><div id=d style='width: 100px; height: 50px; "
        "background: "
        "#0000FF'></div>"
        "<script>const d = document.querySelector('#d'); d.on('click', () => { d.setAttribute('style', 'width: 100px; "
        "height: 50px; background: #00FF00') "
        "})</script>");
    // This point lies in the blue box, which reaches from 100, 100 to 200, 150. The next one, 250,
    // 250, shows the body's background.
    ASSERT_TRUE(run_until([&] { return color_at(110, 110) == 0x0000FF; })) << std::hex << color_at(110, 110);
    EXPECT_EQ(color_at(250, 250), 0xFF0000u);
    // The spaces around the title in the document are gone.
    EXPECT_STREQ(view->host().window()->title().c_str(), "Red");
    desktop.click(110, 110);
    EXPECT_TRUE(run_until([&] { return color_at(110, 110) == 0x00FF00; })) << std::hex << color_at(110, 110);
    view->host().window()->set_size({400, 300});
    // The point 450, 350 was outside the old window, which ended at 400, 300, and is inside the
    // new one, which ends at 500, 400. It turns red only if the added part is painted.
    EXPECT_TRUE(run_until([&] { return color_at(450, 350) == 0xFF0000; }));
    view->host().close(true);
}

// A user at a page of the web: buttons light up, the wheel and keys scroll.
TEST_F(EngineWindow, FollowsMouseWheelAndKeys) {
    const tool::handle<page_view> view =
        open("<link rel=stylesheet href='file://" WEB_SHEETS
             "/dist/css/bootstrap.css'><body style='margin: 0'>"
             "<button class='btn btn-primary' style='width: 100px; height: 50px'></button>"
             "<div id=box tabindex=0 style='height: 100px; width: 200px; overflow: scroll'><div style='height: "
             "1000px'></div></div>");
    // The point is in the middle of the button, whose colour tells its state: at rest, under the
    // mouse, and pressed.
    auto turns = [&](unsigned color) { return run_until([&] { return color_at(120, 120) == color; }); };
    ASSERT_TRUE(turns(0x0D6EFD)) << std::hex << color_at(120, 120);
    desktop.move_mouse(120, 120);
    EXPECT_TRUE(turns(0x0B5ED7)) << std::hex << color_at(120, 120);
    desktop.press(1, true);
    EXPECT_TRUE(turns(0x0A58CA)) << std::hex << color_at(120, 120);
    desktop.press(1, false);

    html::element& box = *view->root()->select_first(u"#box");
    auto scrolls_to = [&](int y) { return run_until([&] { return html::get_scroll_position(box).y == y; }); };
    desktop.move_mouse(150, 200);
    // Button 5 is the wheel turned down by a notch in X11. The mouse was moved first, since the
    // wheel goes to what lies below it.
    desktop.press(5, true), desktop.press(5, false);
    EXPECT_TRUE(scrolls_to(15)) << html::get_scroll_position(box).y;
    // The click gives the box the focus, which its tabindex allows. Without that the End key would
    // go elsewhere.
    desktop.click(150, 200);
    EXPECT_TRUE(run_until([&] { return view->focus_element() == &box; })) << view->host().window()->is_focused();
    desktop.type("End");
    // The end is near 1000 - 100 = 900, and its exact place depends on the thickness of the bar,
    // hence the loose bound.
    EXPECT_TRUE(run_until([&] { return html::get_scroll_position(box).y > 800; })) << html::get_scroll_position(box).y;
    view->host().close(true);
}

// The first frame doesn't wait for photos, and they come without anybody's doing.
TEST_F(EngineWindow, ShowsPhotosWhenTheyAreDecoded) {
    const gool::bitmap red({1000, 1000}, false, gool::argb(0xFFFF0000));
    const std::string path = testing::TempDir() + "red_photo.png";
    const tool::array<tool::byte> file = gool::encode_png(red);
    std::ofstream(path).write(reinterpret_cast<const char*>(file.data()), file.size());
    // One file in two sizes. The first picture covers 100 to 200 both ways; the second stands on
    // the same line to its right, so 210, 190 is in its lower part.
    const tool::handle<page_view> view = open("<body style='margin: 0'><img src='file://" + path +
                                              "' width=100><img src='file://" + path + "' width=50>");
    // No input is sent, so the pictures must get onto the screen by themselves once they are
    // ready.
    EXPECT_TRUE(run_until([&] { return color_at(150, 150) == 0xFF0000 && color_at(210, 190) == 0xFF0000; }));
    view->host().close(true);
}

TEST_F(EngineWindow, LetsItsUserFillInAForm) {
    const tool::handle<page_view> view =
        open("<body style='margin: 0'><input id=a><input id=b type=password><textarea id=c></textarea>");
    // The page chooses its first field without a click. Keys sent before the window has the
    // keyboard would be lost.
    ASSERT_TRUE(run_until([&] { return view->focus_element() && has_keyboard(*view); }));
    // "A" names a key and no Shift is held, so the first field reads "ada". Tab goes on to the
    // next field, and Return breaks the line in the last one.
    for (const char* key : {"A", "d", "a", "Tab", "x", "Tab", "o", "n", "e", "Return", "t", "w", "o"})
        desktop.type(key);
    auto value = [&](const char16_t* field) {
        tool::value text;
        view->root()->select_first(field)->get_value(view.get(), text);
        return text.get_string();
    };
    EXPECT_TRUE(run_until([&] { return value(u"#c") == u"one\ntwo"; })) << value(u"#c").length();
    EXPECT_EQ(value(u"#a"), u"ada");
    EXPECT_EQ(value(u"#b"), u"x");
    view->host().close(true);
}

TEST_F(EngineWindow, TheLoopEndsWithTheMainWindowAndTakesOthersAlong) {
    const tool::handle<page_view> main = open("<body>main", {100, 100}, {.is_main = true});
    const tool::handle<page_view> second = open("<body>second", {500, 100}, {.parent = main});
    ASSERT_TRUE(run_until([&] { return main->get_window_state() == html::view::state::shown; }));
    // The wish to close is only noted here, and the loop started below carries it out. It must end
    // by itself, and take the second window along.
    main->host().window()->request_close();
    EXPECT_EQ(xwing::application::instance().run(), 0);
    EXPECT_FALSE(second->host().window());
}

// A program saves its work after the loop.
TEST_F(EngineWindow, TheLoopEndsWhenTheDisplayIsLost) {
    const tool::handle<page_view> view = open(
        "<body style='background: red'><script>new Window({html: '<p>', x: 600, y: 100, width: 200, height: 100})"
        "</script>");
    // Both windows are there, one of them has the keyboard and the first is painted, so the start
    // is over before the connection is cut.
    auto is_shown = [&] {
        const auto all = xwing::application::instance().open_windows();
        const bool is_typed_in = std::ranges::any_of(all, [&](const auto& w) { return has_keyboard(w->view()); });
        return all.size() == 2 && is_typed_in && color_at(250, 250) == 0xFF0000;
    };
    ASSERT_TRUE(run_until(is_shown));
    // This cuts the connection that made the window, which is the program's. The desktop's user
    // has another one, which lives on.
    XKillClient(desktop.user(), view->host().window()->native());
    // Libraries of X11 don't survive a loss in the middle of their first questions, which the loop may ask now.
    XSync(desktop.user(), false);
    // Left to itself, Xlib ends the process when its connection breaks. Here run has to return, so
    // that code after it can still work.
    EXPECT_EQ(xwing::application::instance().run(), 0);
    EXPECT_FALSE(view->host().window());
}

// Arrows, track and slider of a bar.
TEST_F(EngineWindow, ScrollsByTheBar) {
    const tool::handle<page_view> view = open(
        "<body style='margin: 0'><div id=box style='height: 200px; overflow-x: hidden; overflow-y: scroll'><div "
        "style='height: 1000px'></div></div>");
    html::element& box = *view->root()->select_first(u"#box");
    auto scrolls_to = [&](auto&& test) { return run_until([&] { return test(html::get_scroll_position(box).y); }); };
    // The window ends at 400, 300 and the bar is 17 wide, so 391 is the middle of the bar and 291
    // the middle of its lower arrow. At 250 the track is free, below the slider.
    constexpr int bar = 391, last_arrow = 291, track = 250, left = 200;
    ASSERT_TRUE(run_until([&] { return has_keyboard(*view); }));
    desktop.click(bar, last_arrow);
    EXPECT_TRUE(scrolls_to([](int y) { return y == 20; })) << html::get_scroll_position(box).y;
    desktop.click(bar, track);
    // The track turns a whole page, the box's height of 200, on top of the 20 from the arrow.
    EXPECT_TRUE(scrolls_to([](int y) { return y == 220; })) << html::get_scroll_position(box).y;

    // Held, it goes on; off the arrow it waits.
    desktop.move_mouse(bar, last_arrow);
    desktop.press(1, true);
    EXPECT_TRUE(scrolls_to([](int y) { return y > 300; }));
    desktop.move_mouse(left, last_arrow);
    // Runs the loop for that time and tells where the box has come to.
    auto wait = [&](int ms) {
        const int64_t end = tool::async::clock_ms() + ms;
        run_until([&] { return tool::async::clock_ms() >= end; });
        return html::get_scroll_position(box).y;
    };
    // The first wait lets a movement under way come to rest, and the second must then find no
    // change, though the button is still held.
    const int waits_at = wait(500);
    EXPECT_EQ(wait(300), waits_at);
    desktop.press(1, false);

    constexpr int arrow = 17, room = 166, content = 1000;
    // Finds the slider from the scroll position: the track of 166 is the height without two arrows
    // and stands for 1000 of content. At 320 that is 100 + 17 + 53 + 10 = 180, ten pixels into the
    // slider.
    const int slider = 100 + arrow + waits_at * room / content + 10;
    desktop.move_mouse(bar, slider);
    desktop.press(1, true);
    desktop.move_mouse(bar, slider + 300);
    // The mouse goes far below the window, and the position stops at the largest one, 1000 - 200 =
    // 800.
    EXPECT_TRUE(scrolls_to([](int y) { return y == 800; })) << html::get_scroll_position(box).y;
    desktop.press(1, false);
    view->host().close(true);
}

TEST_F(EngineWindow, RestsWhileOthersHideIt) {
    const tool::handle<page_view> view =
        open("<body><script>var n = 0; function next() { ++n; requestAnimationFrame(next) } next()</script>");
    // The script counts a frame whenever the page is given one, so a number that stands still
    // means that no frames are made.
    auto frames = [&] {
        tool::value n;
        qjs::eval_text(*view->root(), "n", &n);
        return n.get_int();
    };
    ASSERT_TRUE(run_until([&] { return frames() > 3; }));
    XSetWindowAttributes above{};
    // The window manager leaves such a window alone, so it lies exactly over the page.
    above.override_redirect = true;
    const Window other = XCreateWindow(desktop.user(), DefaultRootWindow(desktop.user()), 0, 0, 800, 600, 0,
                                       CopyFromParent, InputOutput, nullptr, CWOverrideRedirect, &above);
    XMapRaised(desktop.user(), other);
    XFlush(desktop.user());
    ASSERT_TRUE(run_until([&] { return view->host().window()->is_covered(); }));
    const int before = frames();
    const int64_t end = tool::async::clock_ms() + 200;
    run_until([&] { return tool::async::clock_ms() > end; });
    // Two hundred milliseconds would hold several frames if the page still ran.
    EXPECT_EQ(frames(), before);
    XUnmapWindow(desktop.user(), other);
    XFlush(desktop.user());
    // Being seen again must be enough to start the frames, without input or a change to the page.
    EXPECT_TRUE(run_until([&] { return frames() > before + 3; }));
    view->host().close(true);
}

TEST_F(EngineWindow, ShowsWhatOthersHaveCoveredBetweenTwoChanges) {
    constexpr unsigned white = 0xFFFFFF, yellow = 0xFFFF00, blue = 0x0000FF;
    // The paragraphs lie at 100 to 120 and, after the margin of 160, at 280 to 300. The other
    // window covers 140 to 260, a part that neither of them touches.
    const tool::handle<page_view> view =
        open("<style>p { margin: 0 0 160px; height: 20px }</style><body style='margin: 0'><p></p><p></p>");
    ASSERT_TRUE(run_until([&] { return color_at(150, 200) == white; }));
    XSetWindowAttributes above{};
    above.override_redirect = true;
    above.background_pixel = blue;
    const Window other = XCreateWindow(desktop.user(), DefaultRootWindow(desktop.user()), 120, 140, 80, 120, 0,
                                       CopyFromParent, InputOutput, nullptr, CWOverrideRedirect | CWBackPixel, &above);
    XMapRaised(desktop.user(), other);
    XFlush(desktop.user());
    ASSERT_TRUE(run_until([&] { return color_at(150, 200) == blue; }));
    tests::pump_for(100);  // the window has been shown
    XUnmapWindow(desktop.user(), other);
    // The server must have uncovered the place before the page draws again.
    XSync(desktop.user(), false);
    // Both changes fall into one frame. The strip between them was uncovered but not changed, and
    // it still has to come back white.
    for (const tool::handle<html::element>& p : view->root()->select_all(u"p"))
        p->set_attribute(html::attr::style, u"background: yellow", view.get());
    EXPECT_TRUE(run_until([&] { return color_at(110, 290) == yellow && color_at(150, 200) == white; }));
    view->host().close(true);
}

// A window that closes in the step of another one has no view any more, also when it still waits for its first page.
TEST_F(EngineWindow, WindowsCloseEachOtherInTheirSteps) {
    const tool::handle<page_view> first = open("<body>first");
    for (const char* page : {"<body>second", ""}) {
        // No handle to the view is kept, so the test itself doesn't hold it alive when its window
        // closes.
        xwing::window_host* second = &open(page, {500, 100})->host();
        // The empty page stands for a window that is still waiting for its first one, so there is
        // nothing to wait for.
        ASSERT_TRUE(!*page || run_until([&] { return second->window()->is_focused(); }));
        // The task runs in the one turn of the loop below, while the reference to second still
        // holds.
        first->post([&] { second->close(true); });
        xwing::application::instance().run_once(0);
        EXPECT_EQ(xwing::application::instance().open_windows().size(), 1u);
    }
    first->host().close(true);
}

TEST_F(EngineWindow, LeavesTheKeysOfOthersAloneWhenItShowsAStranger) {
    const std::string file = testing::TempDir() + "letter-" + std::to_string(getpid()) + ".html";
    // The first line marks a file saved from the web, 0014 being the length of about:internet.
    // That makes this page a stranger although it lies on the disk. It has functions to ask for
    // keys and to take the focus, counts the events it hears and objects to being closed.
    std::ofstream(file) << "<!-- saved from url=(0014)about:internet -->\n<script>"
                           "function knows() { return Event.keyState('KeyA') }"
                           "var heard = 0; document.onGlobalEvent('account', () => { ++heard });"
                           "document.on('closerequest', e => e.preventDefault());"
                           "function take() { document.$('input').focus() }</script><input>";
    const tool::handle<page_view> own = open("<input type=password>");
    // Asks a question of the program's own page. It also serves to run statements, whose answer is
    // then ignored.
    auto says = [&](const std::string& question) {
        tool::value answer;
        qjs::eval_text(*own->root(), question.c_str(), &answer);
        return answer.to_bool();
    };
    says("var letter = new Window({url: 'file://" + file + "', x: 500, y: 100, width: 300, height: 200})");
    EXPECT_TRUE(run_until([&] { return says("typeof letter.document.globalThis.knows == 'function'"); }));
    std::remove(file.c_str());
    // Clicks into a window, 200 being in the program's own and 600 in the letter, and presses a
    // key without letting go. The caller releases it after its checks.
    auto people_type_at = [&](int x, const char* active) {
        desktop.click(x, 200);
        EXPECT_TRUE(run_until([&] { return says(active); }));
        desktop.key("a", true);
        EXPECT_TRUE(run_until([&] { return says("Event.keyState('KeyA')"); }));
    };
    people_type_at(200, "Window.this.isActive");
    // While people type into the program's window, the letter learns nothing about the key, not
    // even that it is up.
    EXPECT_TRUE(says("letter.document.globalThis.knows() === undefined"));
    says("Window.send(new Event('account', {data: 'secret'})); Window.post(new Event('account'))");
    says("letter.document.globalThis.take()");
    // That nothing happens can't be waited for, so the loop gets some time in which it could.
    tests::pump_for(100);
    EXPECT_TRUE(has_keyboard(*own) && says("letter.document.globalThis.heard === 0"));
    // The letter wishes to fill the screen, to be 3000 pixels wide and to have another frame. Its
    // state, frame and size must remain as they were.
    says(
        "const place = letter.box('wh', 'client').join(); for (const [name, wish] of [['state', 'full-screen'], "
        "['min-width', '3000px'], ['frame', 'solid']]) letter.document.setAttribute('window-' + name, wish)");
    tests::pump_for(100);
    EXPECT_TRUE(
        says("letter.state == Window.WINDOW_SHOWN && letter.frameType == 'standard' && "
             "letter.box('wh', 'client').join() == place"));
    desktop.key("a", false);
    people_type_at(600, "letter.isActive");
    // Once its user has clicked into the letter, it may know the keys typed there.
    EXPECT_TRUE(says("letter.document.globalThis.knows() === true"));
    desktop.key("a", false);
    // The program has its keys back where it wants them, and gives them to no letter that comes meanwhile.
    EXPECT_TRUE(says("document.$('input').focus()"));
    EXPECT_TRUE(run_until([&] { return has_keyboard(*own) && says("document.$('input').state.focus"); }));
    // The letter's field takes the focus within its own page, but the keyboard stays with the
    // program's window.
    EXPECT_TRUE(says("letter.document.$('input').focus()"));
    tests::pump_for(100);
    EXPECT_TRUE(has_keyboard(*own));
    // The argument false leaves room for objections, and the letter's handler makes one. It must
    // not count.
    EXPECT_TRUE(own->host().close(false)) << "nor can they keep it open";
}

TEST_F(EngineWindow, TakesNoKeysFromOtherProgramsByItsFocus) {
    const tool::handle<page_view> view = open("<input>");
    ASSERT_TRUE(run_until([&] { return has_keyboard(*view); }));
    // An ordinary window, which the desktop manages and gives the keyboard to.
    const Window other = XCreateSimpleWindow(desktop.user(), DefaultRootWindow(desktop.user()), 500, 100, 200, 100, 0, 0, 0);
    XMapWindow(desktop.user(), other);
    XFlush(desktop.user());
    ASSERT_TRUE(run_until([&] { return !view->host().window()->is_focused(); }));
    html::element& input = *view->root()->select_first(u"input");
    view->set_focus(&input);
    tests::pump_for(100);
    // The field is remembered as the page's choice while the other program keeps the keyboard.
    EXPECT_TRUE(!view->host().window()->is_focused() && view->focus().chosen() == &input);
    view->host().activate();
    // Activating the window is what brings the keyboard, and the field chosen before gets the
    // focus without being set again.
    EXPECT_TRUE(run_until([&] { return view->focus_element() == &input; }));
    view->host().close(true);
}

TEST_F(EngineWindow, KeepsTheParametersOfItsPageFromServers) {
    const auto lead_to = [](const std::string& place) {
        return tests::answer("", "Location: " + place + "\r\n", "302 Found");
    };
    // The page shows the parameters it can see and sends an event that its opener would hear. The
    // path /led leads to the same page on the same server.
    tests::server other([&](const std::string& r) {
        if (r.starts_with("GET /led ")) return lead_to("/");
        return tests::answer(
            "<b></b><script>Window.this.dispatchEvent(new Event('saved'));"
            "document.$('b').textContent = JSON.stringify(Window.this.parameters)</script>",
            "Content-Type: text/html\r\n");
    });
    // Leads to the other server, so the page comes from a place that the program didn't name.
    tests::server partner([&](const std::string&) { return lead_to(other.address("/")); });
    const tool::handle<page_view> own = open(
        "<script>let opened = new Window({html: '<p>', parameters: {n: 1}}); const heard = [];"
        "opened.on('saved', () => { heard.push(1) })</script>");
    // Repeats the question until the answer fits. Questions that load or open something end in
    // '1', so they fit at the first try and aren't run again.
    auto answers = [&](const std::string& question, const std::string& wanted) {
        return run_until([&] {
            tool::value answer;
            qjs::eval_text(*own->root(), question.c_str(), &answer);
            return answer.to_string_utf8().view() == wanted;
        });
    };
    EXPECT_TRUE(answers("String(opened.parameters.n)", "1"));
    // The parameters were meant for the window's first page. The one loaded over it by address
    // gets null, and its event isn't heard.
    EXPECT_TRUE(answers("opened.load('" + other.address("/") + "'), '1'", "1"));
    EXPECT_TRUE(answers("opened.document.$('b')?.textContent", "null"));
    EXPECT_TRUE(answers("String(heard.length)", "0")) << "nor does the program take it for its own page";
    // A detour within the named server keeps the parameters, but one that ends at another server
    // loses them.
    for (const auto& [address, known] : {std::pair(other.address("/led"), "{\"n\":1}"), {partner.address(), "null"}}) {
        EXPECT_TRUE(answers("opened = new Window({url: '" + address + "', parameters: {n: 1}}), '1'", "1"));
        EXPECT_TRUE(answers("opened.document?.$('b')?.textContent", known)) << address;
    }
    own->host().close(true);
}

TEST_F(EngineWindow, HoldsUpItsParentWhileItIsModal) {
    const tool::handle<page_view> parent = open("<div id=field tabindex=0 style='height: 50px'></div>");
    html::element& field = *parent->root()->select_first(u"#field");
    desktop.click(120, 120);
    ASSERT_TRUE(run_until([&] { return parent->focus_element() == &field; }));
    for (const html::window_kind kind : {html::window_kind::dialog, html::window_kind::frame}) {
        // With a value the modal window is closed by its program, without one as its user would
        // close it. run_modal has to tell the two apart.
        for (const bool has_value : {true, false}) {
            const tool::handle<page_view> modal = make("<body>sure?", {500, 100}, {.kind = kind, .parent = parent});
            xwing::window_host& host = modal->host();
            auto is_in_front = [&] { return host.window()->is_focused() && !parent->host().window()->is_focused(); };
            int64_t clicked = 0;
            play(*parent, {{is_in_front,
                            [&] {
                                // This point is in the parent, below its field. If the parent took
                                // the click, it would come to the front or the field would lose
                                // the focus.
                                desktop.click(200, 250);
                                clicked = tool::async::clock_ms();
                            }},
                           {[&] { return tool::async::clock_ms() > clicked + 100 && is_in_front(); },
                            [&] { has_value ? host.request_close(true) : host.window()->request_close(); }}});
            EXPECT_EQ(host.run_modal(), has_value);
            EXPECT_FALSE(host.window());
            // The focus must come back to the same field after the modal window, not just to the
            // parent.
            EXPECT_TRUE(run_until([&] { return parent->focus_element() == &field; }));
        }
    }
    parent->host().close(true);
}

TEST_F(EngineWindow, ShowsWhatLayBelowADialogBeforeItsAnswerIsUsed) {
    constexpr unsigned green = 0x00FF00, red = 0xFF0000;
    const tool::handle<page_view> parent = open("<html style='background: #0F0'><body>");
    const tool::handle<page_view> dialog = make("<html style='background: #F00'><body>", {150, 150},
                                                {.kind = html::window_kind::dialog, .parent = parent});
    play(*parent, {{[&] { return color_at(200, 200) == red; }, [&] { dialog->host().request_close(true); }}});
    EXPECT_TRUE(dialog->host().run_modal());
    // Sleeps up to a second without the loop, so the parent's green has to be on its way before
    // run_modal returns. A repaint left to the next turn would fail here.
    for (int i = 0; i < 100 && color_at(200, 200) != green; ++i) usleep(10'000);  // nobody runs the loop
    EXPECT_EQ(color_at(200, 200), green);
    parent->host().close(true);
}

TEST_F(EngineWindow, ShowsWhatLayBelowAMenuWhileItsCommandWorks) {
    constexpr unsigned green = 0x00FF00, red = 0xFF0000;
    const tool::handle<page_view> view = open(
        "<html style='background: #0F0'><body style='margin: 0'><button type=menu style='width: 100px; height: 20px'>"
        "<menu style='background: #F00; width: 100px'><li style='background: #F00; height: 90px'></li></menu>");
    // The point is below the button and shows the page's green. The open menu will cover it with
    // red.
    ASSERT_TRUE(run_until([&] { return color_at(150, 170) == green && has_keyboard(*view); }));
    desktop.click(150, 110);
    ASSERT_TRUE(run_until([&] { return color_at(150, 170) == red; })) << std::hex << color_at(150, 170);
    unsigned meanwhile = 0;
    bool is_open = false;
    const html::element& menu = *view->root()->select_first(u"menu");
    struct command final : tool::resource_x<command, html::ctl> {
        tool::string name() const override { return "command"; }
        bool handle_behavior_event(html::view&, html::element&, html::event_behavior& e) override {
            if (e.code_word == html::behavior_code::item_chosen) work();
            // The event isn't taken, so whoever else listens for it still gets it.
            return false;
        }
        std::function<void()> work;
    };
    const tool::handle<command> listener = new command;
    listener->work = [&] {
        // Holds up the loop as a long command would, while it looks for the green below the menu
        // for up to a second. The colour it saw last is kept for the checks.
        for (int i = 0; i < 100 && (meanwhile = color_at(150, 170)) != green; ++i) usleep(10'000);
        // The menu has left the screen but still counts as open, so a command can ask about it.
        is_open = menu.is_shown_as_popup();
    };
    view->root()->attach_behavior(*view, listener);
    desktop.click(150, 170);
    // A colour of 0 means that the command hasn't run yet. Only after it may the menu close in the
    // document too.
    EXPECT_TRUE(run_until([&] { return meanwhile && !menu.is_shown_as_popup(); }));
    EXPECT_EQ(meanwhile, green) << std::hex << meanwhile;
    EXPECT_TRUE(is_open) << "for the command";
    view->host().close(true);
}

// The mouse lies elsewhere, so that only the focus leads keys to a window.
TEST_F(EngineWindow, WhatIsTypedAfterADialogIsForTheWindowBehind) {
    const tool::handle<page_view> parent = open("<input id=field autofocus>");
    auto typed = [&] {
        tool::value text;
        parent->root()->select_first(u"#field")->get_value(parent.get(), text);
        return text.get_string();
    };
    ASSERT_TRUE(run_until([&] { return has_keyboard(*parent); }));
    desktop.move_mouse(700, 500);
    const tool::handle<page_view> dialog = make(
        "<input autofocus><script>document.on('keydown', event => { if (event.code == 'Enter') "
        "Window.this.close(1); })</script>",
        {500, 100}, {.kind = html::window_kind::dialog, .parent = parent});
    play(*parent, {{[&] { return has_keyboard(*dialog); },
                    [&] {
                        // The keys follow each other without a wait. Return closes the dialog, so
                        // a and b come while it goes, and they must neither be lost nor end up in
                        // it.
                        for (const char* key : {"Return", "a", "b"}) desktop.type(key);
                    }}});
    EXPECT_TRUE(dialog->host().run_modal());
    desktop.type("c");
    // The order counts as well: the two early letters must stand before the one typed after the
    // dialog.
    EXPECT_TRUE(run_until([&] { return typed() == u"abc"; })) << typed().length();
    parent->host().close(true);
}

// It lies on two monitors, and mostly on the second one.
TEST_F(EngineWindow, FillsTheMonitorThatHoldsMostOfIt) {
    // The window reaches from 600 to 900 and the monitors will meet at 640, so 40 pixels lie on
    // the left one and 260 on the right.
    const tool::handle<page_view> view = open("<body>page", {600, 100});
    ASSERT_TRUE(run_until([&] { return has_keyboard(*view) && color_at(700, 200) == 0xFFFFFF; }));
    const gool::rect before = view->host().window()->rectangle();
    // Compares the page's area on the screen, as left, top, right and bottom, without the window's
    // frame.
    auto comes_to = [&](gool::rect client) {
        return run_until(
            [&] { return gool::rect::at(view->host().window()->position(), view->client_size()) == client; });
    };
    // Splits the one screen into two monitors of 640 by 800, side by side.
    ASSERT_EQ(std::system("xrandr --setmonitor left 640/160x800/200+0+0 screen"
                          " --setmonitor right 640/160x800/200+640+0 none >/dev/null"),
              0);
    ASSERT_TRUE(run_until([&] { return wing::get_monitors().size() == 2; }));
    view->host().set_state(html::iwindow::state::full_screen);
    // The right monitor alone, from 640 to 1280, must be filled, although the window's corner lies
    // on the left one.
    EXPECT_TRUE(comes_to({640, 0, 1280, 800}));
    tests::pump_for(600);  // the desktop agrees
    view->host().set_state(html::iwindow::state::shown);
    EXPECT_TRUE(comes_to({600, 100, 900, 300}));
    // The rectangle with its frame must come back as well, so the window doesn't creep when it
    // leaves the full screen.
    EXPECT_TRUE(run_until([&] { return view->host().window()->rectangle() == before; }));
    view->host().close(true);
}

}  // namespace

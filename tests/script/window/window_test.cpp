// Windows in the hands of scripts. No display is needed: the null platform grants what they ask for.
#include "foundation/text_convert.h"
#include "net/network_options.h"
#include "net/request.h"
#include "platform/desktop/engine_window.h"
#include "platform/gamepad/joystick.h"
#include "platform/wing/keys.h"
#include "platform/wing/native_events.h"
#include "platform/wing/wing.h"
#include "script/host_calls.h"
#include "script/script_view.h"
#include "script/window/authority_question.h"
#include "source_folder.h"
#include "view/window_params.h"

#include <gtest/gtest.h>

#include <linux/input-event-codes.h>

#include <thread>

namespace {

using window_view = xwing::view<qjs::xview>;

// Opens a window on the null platform for each test and drives it from within, by evaluating
// scripts, and from outside, by posting events and keys. expect() compares a value, or the error
// thrown in its place, as text. Closing and posted events take effect only as the loop runs, so
// settle() stands between such an action and its check. Handlers report through the page's say(),
// and log() returns those reports and empties them. Messages of the engine gather in the member
// said, which must be empty at the end, so a test that provokes one has to clear it.
class ScriptWindow : public testing::Test, html::debug_output {
protected:
    ScriptWindow() {
        // Ends whatever an earlier test left running, so that the null platform can be chosen.
        wing::terminate();
        wing::init(wing::platform_id::null);
        // Set before the page is opened, so that complaints about loading it are heard too.
        html::set_process_debug_output(this);
        // The array said in this script is what handlers report, and is apart from the member of
        // that name.
        const std::string_view markup =
            "<body><p id=p tabindex=0>x</p><p id=q tabindex=0>y</p><script>const said = []; "
            "function say(...all) { said.push(all.join(' ')) } function log() { return "
            "said.splice(0).join(', ') }</script>";
        // The markup is given directly, but the address still counts: names such as 'menu.html'
        // are looked up beside it.
        html::window_params params{.url = "file://" SOURCE_FOLDER "/tests/script/site/page.html"};
        params.markup = {reinterpret_cast<const tool::byte*>(markup.data()), markup.size()};
        params.width = 400, params.height = 300;
        EXPECT_TRUE(view->host().open(params));
        view->host().show();
    }
    // The output is detached only after the window has closed, so that messages of closing count
    // as well, and before this object, to which it points, is gone.
    ~ScriptWindow() override {
        view->host().close(true);
        wing::terminate();
        html::set_process_debug_output(nullptr);
        EXPECT_EQ(said, "");
    }

    // Turns the result into text, so numbers, truth values and undefined compare as a script would
    // print them. The view must have a document, whose root the script runs in.
    std::string eval(const char* text, html::view* in = nullptr) {
        tool::value answer;
        qjs::eval_text(*(in ? in : view.get())->root(), text, &answer);
        return answer.to_string_utf8().c_str();
    }
    // Holds bare pointers, so text that is put together for a row must live until expect()
    // returns.
    struct row {
        const char *text, *gives;
    };
    // The value of a row is that of the last expression in its try block. What a row declares with
    // var stays for later rows, while const, let and class end with the braces.
    void expect(std::initializer_list<row> rows) {
        for (const row& r : rows) {
            const std::string text = std::string("try { ") + r.text + " } catch (e) { String(e) }";
            EXPECT_EQ(eval(text.c_str()), r.gives) << r.text;
        }
    }
    // Makes several passes, since what runs in one may post work for the next.
    void settle() {
        for (int i = 0; i < 5; ++i) xwing::application::instance().run_once(0);
    }

    const tool::handle<window_view> view = new window_view;
    std::string said;

private:
    // Kind and severity do not matter, as whatever is said here and not cleared fails the test.
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        said += tool::utf8::from_wchars(text).view();
    }
};

TEST_F(ScriptWindow, OpensOthersAndClosesThem) {
    // No loop runs between the rows, so the new window has loaded its page and run its script by
    // the time that new returns. Closing is different: close() answers true while isAlive is still
    // true.
    expect({
        {"new Window({})", "TypeError: either url or html are required"},
        {"new Window()", "TypeError: invalid window creation parameters"},
        {"var w = new Window({html: '<body id=notes><script>var n = Window.this.parameters.n; Window.share.seen = n' + "
         "'</' + 'script>', client: true, width: 300, height: 200, parameters: {n: 1}}); w.box('dimension', "
         "'client').join()",
         "300,200"},
        {"Window.share.seen + w.document.body.id", "1notes"},
        {"[w.parent === Window.this, w !== Window.this, w instanceof Window, w.state == Window.WINDOW_SHOWN, "
         "Window.all.length, Window.all[1] === w].join()",
         "true,true,true,true,2,true"},
        {"w.on('close', () => say('bye')); [w.close(), w.isAlive].join()", "true,true"},
    });
    // Only now does the close handler speak and the window go.
    settle();
    // Of a window that is gone, isAlive and close() still answer, with false, while reading its
    // state or using it as a parent throws. A method named 'on renamed' handles that event with
    // the window as this. A new window also takes over the icon of the one that opened it.
    expect({
        {"log()", "bye"},
        {"[w.isAlive, w.close(), Window.all.length].join()", "false,false,1"},
        {"w.state", "TypeError: Window was deleted"},
        {"new Window({url: 'x', parent: w})", "TypeError: Window was deleted"},
        {"class Notes extends Window { 'on renamed'(e) { say(e.type, this === notes) } }"
         "var notes = new Notes({html: '<p>'}); notes.dispatchEvent(new Event('renamed')); log()",
         "renamed true"},
        // Its page can be written as markup of the script.
        {"var Count = ({ n }) => <b>{n}</b>; w = new Window({html: <main><Count n=3/></main>});"
         "w.document.$('main').innerHTML",
         "<b>3</b>"},
        // Its files lie beside this page, wherever the program was started.
        {"w = new Window({html: '<p>'}); w.document.url('a.js') == document.url('a.js')", "true"},
        {"Window.this.icon = new Graphics.Image(8, 8, 'red', () => {}); new Window({html: '<p>'}).icon.width", "8"},
    });
}

TEST_F(ScriptWindow, MayCloseWhileItsPictureIsTaken) {
    // Drawing the body into an image calls paintContent, which closes that window and then runs a
    // loop of its own through modal(). The image must still be finished, although its window is
    // gone by then.
    expect(
        {{"var w = new Window({html: '<p>a'}); w.document.body.paintContent = () => { w.close();"
          "  Window.this.modal({html: '<script>Window.this.close()</' + 'script>'}) };"
          "[new Graphics.Image(30, 30, w.document.body), w.isAlive].join()",
          "[object Image],false"}});
}

// Those that were opened from it close with it, and may hold what nobody has saved.
TEST_F(ScriptWindow, ClosesWhenAllThatCloseWithItAgree) {
    // The third window hangs on the second and that on the first. close() answers true even so,
    // because the others are asked later, in the loop.
    expect(
        {{"var child = new Window({html: '<p>'}), its = new Window({html: '<p>', parent: child}), keeps = true;"
          "its.on('closerequest', e => { say('asked'); if (keeps) e.preventDefault() }); Window.this.close()",
          "true"}});
    settle();
    // One refusal keeps all three, including the one between that had no objection. With keeps
    // false the same call closes them.
    expect({{"log() + Window.all.length", "asked3"}, {"keeps = false; Window.this.close()", "true"}});
    settle();
    EXPECT_TRUE(xwing::application::instance().open_windows().empty());
}

// What a script says before the page is ready counts more than what the page says of its window.
TEST_F(ScriptWindow, KeepsThePlaceAndTheCaptionThatItWasGiven) {
    // The page asks for 200 by 100. The first script overrides place and size, the second only the
    // place, so the size of the page remains, and the third window has its place from the options.
    expect({
        {"var open = (script, options) => new Window({html: `<html window-width=200 window-height=100><head>"
         "<title>Page</title></head><body><script>${script}<` + '/script>', ...options});"
         "var place = w => w.box('xywh', 'border', 'screen').join();"
         "var a = open('Window.this.move(10, 20, 300, 200); Window.this.caption = \"mine\"'),"
         "b = open('Window.this.move(30, 40); var seen = document.clientWidth'), c = open('', {x: 50, y: 60, caption: "
         "'none'}),"
         "d = open('', {state: Window.WINDOW_MINIMIZED}); [place(a), place(b), place(c), d.state].join(' ')",
         "10,20,300,200 30,40,200,100 50,60,200,100 3"},
        {"b.document.globalThis.seen", "200"},  // by a script that ran while the page was loading
    });
    settle();
    // The caption that a script set while loading holds against the title, but the one from the
    // options gives way to it.
    expect({
        {"[place(a), a.caption, c.caption].join(' ')", "10,20,300,200 mine Page"},
        {"a.document.querySelector('title').textContent = ' next '; c.caption = 'mine'; 1", "1"},
    });
    // Lets the changed title reach the window.
    settle();
    // A title that changes later does replace the earlier caption, without its outer spaces,
    // whereas a caption set after loading stays. A limit shrinks the window at once, from 200 by
    // 100 to 150 by 80. Null lifts it, and prints as nothing in the joined text, hence the space
    // at the end.
    expect({
        {"[a.caption, c.caption].join(' ')", "next mine"},
        {"c.maxSize = [150, 80]; const limited = place(c); c.maxSize = null; c.move(50, 60, 500, 400);"
         "[limited, place(c), c.maxSize].join(' ')",
         "50,60,150,80 50,60,500,400 "},
        {"c.mediaVars({one: 1, two: 2}); c.mediaVar('one') + c.mediaVar('two')", "3"},
        {"[a, b, c, d].forEach(w => w.close()); 1", "1"},
    });
    settle();
}

TEST_F(ScriptWindow, WaitsForAnswers) {
    // modal() returns what close() was given, and a 0 is kept as such. It runs a loop meanwhile,
    // so the ticks go on and a timer can reach into the box, which is Window.all[1]. During that
    // time the owner is disabled. The box takes over the direction of the page, and a button
    // without text shows its id.
    expect({
        {"var ticks = 0, tick = setInterval(() => ++ticks, 1);"
         "var w = new Window({html: '<p>'}); setTimeout(() => w.close(42), 30); [Window.this.modal(w), ticks > "
         "0].join()",
         "42,true"},
        {"w = new Window({html: '<p>'}); setTimeout(() => w.close(0), 1); Window.this.modal(w)", "0"},
        {"Window.this.modal({html: '<script>Window.this.close(5)</' + 'script>'})", "5"},
        {"document.body.setAttribute('dir', 'rtl');"
         "setTimeout(() => { const box = Window.all[1]; say(Window.this.isEnabled, "
         "box.document.querySelector('body').textContent.split(/\\s+/).join(' ') + box.document.body.matches(':rtl'));"
         "box.document.querySelector('button:nth-child(2)').click() }, 20);"
         "Window.this.modal({content: 'Delete?', buttons: [{id: 'yes', text: 'Yes'}, {id: 'no'}]})",
         "no"},
        {"clearInterval(tick); log()", "false  Delete? Yesno true"},
        {"try { Window.this.modal({url: 'missing.html'}) } catch (e) { e.message.slice(0, 14) }", "file not found"},
    });
    // The missing file was also reported by the engine. Taking the text out leaves said empty for
    // the check at the end.
    EXPECT_NE(std::exchange(said, {}).find("failed to load"), std::string::npos);
    expect({{"w = new Window({html: '<p>'}); 1", "1"}});
    // Posted ahead, because modal() does not return until the window closes. By the time this runs
    // the newest window is w, and closing it from outside gives no value.
    view->post([] { xwing::application::instance().open_windows().back()->window()->request_close(); });
    expect({{"String(Window.this.modal(w))", "undefined"}});
}

TEST_F(ScriptWindow, QuestionsLoseNothingByEnter) {
    // Enter takes the default button even where it stands second; in the other rows it takes the
    // first, which is the harmless one where something could be lost. Escape takes the cancel
    // button, and without one it closes the box with no answer.
    const struct {
        const char* buttons;
        int key;
        const char* answer;
    } rows[] = {
        {"{id: 'stay', role: 'cancel-button'}, {id: 'close'}", wing::keys::enter, "stay"},
        {"{id: 'stay', role: 'cancel-button'}, {id: 'close'}", wing::keys::escape, "stay"},
        {"{id: 'cancel'}, {id: 'delete'}", wing::keys::enter, "cancel"},
        {"{id: 'yes'}, {id: 'no'}", wing::keys::enter, "yes"},
        {"{id: 'yes'}, {id: 'no'}", wing::keys::escape, "undefined"},
        {"{id: 'yes'}, {id: 'no', role: 'default-button'}", wing::keys::enter, "no"},
    };
    for (const auto& row : rows) {
        // The box does not exist yet. The keys are posted so that they arrive in the loop of
        // modal(), when the box is the newest window.
        view->post([key = row.key] {
            html::view& box = xwing::application::instance().open_windows().back()->view();
            box.on_key(html::event_key::down, key, 0);
            box.on_key(html::event_key::up, key, 0);
        });
        const std::string ask = "String(Window.this.modal({buttons: [" + std::string(row.buttons) + "]}))";
        expect({{ask.c_str(), row.answer}});
    }
}

// A page of a server in a window of its own has that window, and nothing of the page that has opened it.
TEST_F(ScriptWindow, LeadsStrangersNowhere) {
    // Though its markup is given here, the address makes this a page of a server. escapes() climbs
    // from an object to the Function constructor behind it and would return 1 if that belonged to
    // the opener. Parameters arrive as 1, the parent is null and the list of windows holds the
    // page's own. In the last row the count stays at 1, since the second window has left the
    // server before the event is sent again.
    expect({{"globalThis.secret = 1; var seen = []; var w = new Window({url: 'http://localhost/', parameters: {n: [1]},"
             "html: `<script>function escapes(o) { try { return o.constructor.constructor('return secret')() }"
             "catch { return 0 } }</` + 'script>'}); var its = w.document.globalThis;"
             "its.eval('[Window.this, Window.this.parameters, document].map(escapes) + \" \" + Window.this.parameters.n"
             " + Window.this.parent + Window.all.length')",
             "0,0,0 1null1"},
            {"w.on('hello', function () { seen.push(this === w) }); w.dispatchEvent(new Event('hello')); seen + ''",
             "true"},
            {"its.eval('typeof Window.this.activate + typeof Window.this.modal')", "undefinedundefined"},
            // It hears what happens in another window of its server, until that shows a page of others.
            {"var second = new Window({url: 'http://localhost/b', html: '<p>'}), tell = () => "
             "(second.dispatchEvent(new Event('own')), its.eval('heard')); its.eval('globalThis.heard = 0; "
             "Window.all[1].on(`own`, () => { ++heard })'); tell()",
             "1"},
            {"second.load('menu.html'); second.update(); [tell(), second.close()].join()", "1,true"}});
    xwing::application::instance().open_windows().back()->view().on_key(html::event_key::down, 'A', 0);
    // A key has just been pressed, and still the page may not open a window. The function kept
    // from it works as long as its page is shown; once the window shows others, it throws.
    // update() finishes each load without the loop.
    expect({{"its.eval('new Window({html: `<p>`})')", "TypeError: operation disabled"},
            {"var kept = its.eval('const own = Window.this; () => own.isAlive'); kept()", "true"},
            {"w.load('menu.html'); w.update(); w.document.url() == document.url('menu.html')", "true"},
            {"w.load('data:text/html,<p>next'); w.update(); w.document.textContent", "next"},
            {"kept()", "TypeError: the object belongs to another page"}});
}

TEST_F(ScriptWindow, AsksAboutServersThatNobodyVouchesFor) {
    // From here on the network options put the question to the user, in a box.
    qjs::ask_about_authorities();
    const tool::handle<html::request> r = new html::request("https://far/", html::request::data_type::data);
    r->initiator = view->root();
    for (const bool is_trusted : {false, true}) {
        // The timer is set first, because the question below waits for its answer. It notes
        // whether the box names the host, then presses the first button to refuse or the second to
        // accept.
        const std::string press =
            "setTimeout(() => { const page = Window.all[1].document; "
            "say(page.querySelector('.content').textContent.includes('“far”')); page.querySelector('" +
            std::string(is_trusted ? "button:nth-child(2)" : "button") + "').click() }, 20); log()";
        expect({{press.c_str(), ""}});
        EXPECT_EQ(html::get_network_options().accepts_authority(*r), is_trusted);
        // Proves that the box was shown, also on the second round: the refusal before was not
        // simply repeated.
        expect({{"log()", "true"}});
    }
    // Puts the defaults back, or later tests would be asked as well.
    html::change_network_options([](html::network_options& o) { o = {}; });
}

TEST_F(ScriptWindow, HearsAndSendsEvents) {
    // The latest handler is called first. Returning 1 changes nothing, but returning true keeps
    // the event from the older ones and makes dispatchEvent() answer false. A handler that sends
    // its own event again is stopped with an error: 34 pieces between the ones mean that it was
    // entered 33 times. What is posted leaves the log empty for now.
    expect({
        {"var w = Window.this; w.on('a', () => { say(1) }); w.on('a', () => { say(2); return 1 });"
         "w.dispatchEvent(new Event('a')) + log()",
         "true2, 1"},
        {"w.addEventListener('a', {handleEvent() { say(3); return true }}, {once: true});"
         "w.dispatchEvent(new Event('a')) + log()",
         "false3"},
        {"w.off('a'); w.on('a', () => { try { w.dispatchEvent(new Event('a')) } catch (e) { say(e) } say(1) });"
         "w.dispatchEvent(new Event('a')); const all = log(); all.slice(0, 24) + all.split('1').length",
         "RangeError: cyclic event34"},
        {"w.off('a'); w.on('a', e => say('later')); w.postEvent(new Event('a')); Window.post(() => say('posted')); "
         "log()",
         ""},
    });
    settle();
    expect({
        {"log()", "later, posted"},
        {"w.on('size statechange', e => say(e.type)); w.move(10, 10, 500, 400); w.state = Window.WINDOW_MAXIMIZED; 1",
         "1"},
    });
    settle();
    EXPECT_NE(eval("log()").find("size"), std::string::npos);

    expect({{"w.on('mediachange spacechange', e => say(e.type)); 1", "1"}});
    // Stands in for the notice of the system, and one such notice leads to both events.
    wing::handle_native_event(*view->host().window(), wing::native::settings_changed{.is_other_desktop = true});
    settle();
    // Sorted, so that the order in which the two arrive does not count.
    expect({{"log().split(', ').sort().join()", "mediachange,spacechange"}});
    expect({{"w.xcall('f')", "TypeError: unknown name 'f'"}, {"w.on('a', 5)", "TypeError: 5 is not a function"}});
}

TEST_F(ScriptWindow, TakesHotKeys) {
    using namespace wing::keys;
    // Modifier names are matched by case, so 'ctrl' is refused.
    expect({
        {"var w = Window.this; w.addHotKeyHandler('ctrl+A', () => {})", "TypeError: modifier name not recognized"},
        {"w.addHotKeyHandler('Ctrl+nokey', () => {})", "TypeError: key name not recognized"},
        {"var n = w.addHotKeyHandler('Ctrl+Shift+A', () => say('hot')); document.on('keydown', e => say(e.code)); n",
         "1"},
    });
    // Tells whether the view has used up the key.
    auto press = [&](int modifiers) { return view->on_key(html::event_key::down, 'A', unsigned(modifiers)); };
    // Left and right keys count alike, while Ctrl alone is not enough.
    EXPECT_TRUE(press(wing::left_control | wing::right_shift));
    EXPECT_FALSE(press(wing::left_control));
    // The hot key did not reach the document as keydown, so the one KeyA is from the second press.
    // Removing a handler again answers false.
    expect({{"log()", "hot, KeyA"}, {"w.removeHotKeyHandler(n) + ' ' + w.removeHotKeyHandler(n)", "true false"}});
    EXPECT_FALSE(press(wing::left_control | wing::left_shift));
    EXPECT_EQ(eval("log()"), "KeyA");
}

TEST_F(ScriptWindow, PlacesAndDescribesItself) {
    // Wrong values are met in different ways: an unknown frame type leaves the old one, a ratio
    // that is no number clears it to null, and a size that is no array throws. Setting several
    // media variables keeps those set before, so 5 and 1 add up to 6.
    expect({
        {"var w = Window.this; w.moveTo(99, -5, 0, 200, 100, true) + ' ' + w.box('xywh', 'client', 'monitor')",
         "false 0,0,200,100"},
        {"w.move(50, 60, 300); w.box('dimension', 'border').join() == w.box('dimension', 'border', '', true).join()",
         "true"},
        {"Window.screenBox(0, 'devicePixelRatio') + ' ' + Window.screenBox() + w.screenBox('frame', 'dimension')",
         "1 undefined1920,1070"},
        {"w.screenBox('x')", "TypeError: unknown option"},
        {"w.minSize = [100]; w.minSize = [100, 80]; w.maxSize + ' ' + w.minSize", "null 100,80"},
        {"w.minSize = 'x'", "TypeError: Array expected"},
        {"w.aspectRatio = 2; w.aspectRatio + (w.aspectRatio = 'x', String(w.aspectRatio))", "2null"},
        {"w.frameType = 'solid-with-shadow'; w.frameType = 'x'; w.frameType", "solid-with-shadow"},
        {"w.blurBehind + (w.blurBehind = 'dark ultra', w.blurBehind)", "dark auto ultra"},
        {"w.blurBehind = ''", "TypeError: invalid blurbehind value"},
        {"w.caption = 'Notes'; w.isTopmost = true; w.caption + w.isTopmost", "Notestrue"},
        {"w.mediaVar('dark-mode', 5); w.mediaVars({other: 1}); w.mediaVar('dark-mode') + w.mediaVars().other", "6"},
        {"w.focus = document.querySelector('#q'); w.focus.id + w.focusable('first', null).id", "qp"},
        {"w.focusable('down')", "TypeError: unknown command"},
        {"document.querySelector('#p').window === w && document.querySelector('#p').parentWindow === w", "true"},
    });
}

// Each thread has windows of its own, and a loop for them.
TEST(WindowsOfThreads, LiveApart) {
    // Runs on two threads at the same time. The page closes itself at its twentieth tick, which
    // ends the loop with 0.
    auto show = [] {
        wing::init(wing::platform_id::null);
        const tool::handle<window_view> view = new window_view;
        const std::string_view markup =
            "<body><script>let n = 0; setInterval(() => { document.body.style.width = 100 + ++n + 'px';"
            "if (n == 20) Window.this.close() }, 1)</script>";
        html::window_params params{.url = "file:///page.html", .is_main = true};
        params.markup = {reinterpret_cast<const tool::byte*>(markup.data()), markup.size()};
        EXPECT_TRUE(view->host().open(params));
        view->host().show();
        // One, although the other thread may have its window open too.
        EXPECT_EQ(xwing::application::instance().open_windows().size(), 1u);
        EXPECT_EQ(xwing::application::instance().run(), 0);
        // The view is still held here, but its window is gone.
        EXPECT_FALSE(view->host().window());
    };
    wing::terminate();
    // Repeated, so that this thread also starts anew after a loop that has ended.
    for (int round = 0; round < 3; ++round) {
        std::thread other(show);
        show();
        other.join();
    }
    wing::terminate();
}

TEST_F(ScriptWindow, GivesThePointerBack) {
    // Letting go answers true only while the pointer is held, so the second time in a row gives
    // false.
    EXPECT_EQ(eval("[document.exitPointerLock(), document.$('#p').requestPointerLock(), document.exitPointerLock(),"
                   " document.exitPointerLock()].join()"),
              "false,true,true,false");
}

TEST_F(ScriptWindow, KnowsGamepads) {
    // The handler names pad before its declaration, which works because var is hoisted, and later
    // rows can read it.
    expect({{"Window.this.on('gamepadconnected', e => { pad = e.data }); var pad; Window.getGamepads().length", "0"}});
    // The eleven buttons share one code, yet the press below marks only the first of them.
    const tool::handle<wing::joystick> pad =
        new wing::joystick(2, {.name = "Pad",
                               .id = "030000005e0400008e02000014010000",
                               .button_codes = std::vector<int>(11, BTN_A),
                               .axes = std::vector<wing::joystick_description::axis>(6, {ABS_RZ, 0, 255, 255}),
                               .hat_count = 1});
    // The null platform has no pads to announce, so the event is made by hand, with the pad as its
    // data.
    html::event_behavior notice(nullptr, nullptr, html::behavior_code::named);
    notice.custom_name = u"gamepadconnected";
    notice.data = tool::value::make_resource(pad.get());
    view->post_event(notice);
    settle();
    // Goes to the pad itself, after the script got hold of it: the object in the script shows the
    // present state, not a copy.
    pad->on_event(EV_KEY, BTN_A, 1);
    expect(
        {{"[pad.id, pad.index, pad.axes.length, pad.buttons.length, pad.buttons[0].pressed, "
          "pad.buttons[1].pressed].join()",
          "Pad,2,6,17,true,false"}});
    expect(
        {{"var theirs = new Window({url: 'http://localhost/', html: `<script>var pad; Window.this.on("
          "'gamepadconnected', e => { pad = e.data })</` + 'script>'}).document.globalThis; 1",
          "1"}});
    html::view& other = xwing::application::instance().open_windows().back()->view();
    other.post_event(notice);
    // A page of a server sees the button as pressed only while its window is the active one,
    // though the pad has not changed.
    for (const bool has_keys : {false, true}) {
        other.on_activate(has_keys);
        settle();
        EXPECT_EQ(eval("theirs.eval('pad.buttons[0].pressed')"), has_keys ? "true" : "false") << "of a stranger";
    }
    // The object stays with the script but gives up its name, so false is followed by an empty
    // text.
    pad->disconnected();
    expect({{"pad.connected + pad.id", "false"}});
}

// From within their own events, and with what is left of the script behind it.
TEST_F(ScriptWindow, HandlersMayLeaveTheirPageOrCloseTheWindow) {
    // Each way of leaving happens within the click on b, and b must still tell its tag afterwards.
    for (const char* leave : {"w.load('page.html?' + w.document.querySelector('b').id)", "w.load('empty.js')",
                              "w.close(1)", "w.document.body.innerHTML = ''", "w.document.body.remove()"}) {
        const std::string script =
            std::string(
                "var w = new Window({html: '<body><p><b id=b>x</b></p>'}), b = w.document.querySelector('b');"
                "w.document.on('click', () => say('document')); b.on('click', () => { ") +
            leave + "; say(b.tag) }); w.on('click', () => say('window')); b.click(); log()";
        // Only the first report is compared, since whether the document and the window hear the
        // click too may depend on the way of leaving.
        EXPECT_EQ(eval(script.c_str()).substr(0, 1), "b") << leave;
        settle();
        // Some of these ways leave the window open, and it must be gone before the next round and
        // the count at the end.
        eval("w.isAlive && w.close()");
        settle();
        said.clear();  // there is no such page
    }
    EXPECT_EQ(eval("Window.all.length"), "1");
}

}  // namespace

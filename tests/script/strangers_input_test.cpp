// What people do beside a stranger's page and in it, and what that hears of it or pretends.
#include "dom/document.h"
#include "tests/dom/framed_pages.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"
#include "view/accessibility/navigation.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/popups/context_menu.h"
#include "view/popups/popups.h"

namespace {

TEST(Strangers, GetNoKeysBeforePeopleHaveLooked) {
    // Four fields in this order: one in a frame that asks for the focus by itself, the program's
    // own, one whose mask takes a single digit, and after a second frame the field called next.
    tests::script_page p(
        "<iframe sandbox=allow-scripts srcdoc='<input autofocus>'></iframe><input id=own>"
        "<input id=code type=masked mask=#><iframe sandbox srcdoc='<input>'></iframe><input id=next>");
    p.settle(20);
    // Only now does the window become active and choose who gets the keys. The frame's field comes
    // first and has autofocus, yet the program's own one must win.
    p.view->on_activate(true);
    p.settle(20);
    p.expect({{"Window.this.focus.id", "own"}});
    p.eval("document.$('#code').focus()");
    // One digit fills the mask, which moves the focus onwards. The field in the second frame would
    // be the nearest, but the focus has to pass it by and reach `next`.
    p.view->on_key(html::event_key::character, '1', 0);
    p.expect({{"Window.this.focus.id", "next"}});
}

// Who types elsewhere is heard by none of their elements, whatever keys these name.
TEST(Strangers, TakeNoKeysFromThePageAround) {
    using namespace html;
    // The frame claims Shift, F2 and Ctrl+E as access keys, and Enter through its default button.
    // Those are the four keys pressed below.
    tests::script_page p(
        R"(<input id=own><iframe sandbox=allow-scripts srcdoc="<b accesskey='!ShiftLeft !F2 ^KeyE'>x</b><a
        role=default-button href='https://example.org/'>x</a><script>1</script>"></iframe>)");
    p.settle(10);
    // A press of the button or the link would show as a click or a navigation at the frame's
    // element, so the program listens there and needs nothing from within the frame.
    p.eval(
        "var heard = ''; document.$('iframe').on('navigate click', e => { heard += e.type }); "
        "document.$('#own').focus()");
    for (const char* key : {"ShiftLeft", "F2", "Enter"}) p.view->on_key(event_key::down, key_code_of_name(key), 0);
    p.view->on_key(event_key::down, key_code_of_name("KeyE"), key_modifier::ctrl);
    // The state and the text are joined, so "true" says two things at once: the field still has
    // the focus, and nothing was heard.
    p.expect({{"document.$('#own').state.focus + heard", "true"}});
}

// Which letters of a password are capitals, whoever asks for an event meanwhile.
TEST(Strangers, DontHearOfKeysThatPeopleHoldElsewhere) {
    using namespace html;
    // The frame notes the Shift state of each event it can get hold of: those that come by
    // themselves from the mouse and from changed content, and those that `ask` constructs. `ask`
    // also changes its own content to bring about more of them.
    tests::script_page p(R"(<body style="margin: 0"><iframe sandbox=allow-scripts style="display: block; height: 100px"
        srcdoc="<b>x</b><script>const held = [], note = e => { held.push(e.shiftKey) };
        document.on('contentchange mouseover mouseenter mousemove mouseleave', note);
        function ask() { note(new Event('x')); note(new Event('click')); document.body.innerHTML += '<b>y</b>' }
        </script>"></iframe><input id=own>)");
    p.settle(10);
    p.view->on_activate(true);
    // The mouse rests over the frame during both rounds, so changes of the content there may bring
    // mouse events without any movement.
    p.view->on_mouse(mouse_code::move, 0, 0, {5, 5});
    const char* asked = "document.$('iframe').frame.document.globalThis.eval('ask()')";
    const char* heard = "document.$('iframe').frame.document.globalThis.eval('held.splice(0).includes(true)')";
    // With the focus outside, no event may tell of Shift. With the focus in the frame the key is
    // meant for it and must show, which also proves that the script would have noticed it in the
    // first round.
    for (const char* where : {"#own", "iframe"}) {
        p.eval((std::string("document.$('") + where + "').focus()").c_str());
        p.view->on_key(event_key::down, key_code_of_name("ShiftLeft"), key_modifier::shift);
        p.eval("document.$('#own').style.height = '50px'");
        p.eval(asked);
        p.settle(20);
        // Taking everything out of `held` with splice lets each round be judged by its own events
        // only.
        EXPECT_EQ(p.eval(heard), std::string(where) == "#own" ? "false" : "true") << where;
        // Shift is let go before the next round, so that one starts with no key held.
        p.view->on_key(event_key::up, key_code_of_name("ShiftLeft"), 0);
    }
}

TEST(Strangers, KnowOfTheMouseWhatItsEventsTell) {
    tests::script_page p(R"(<body style="margin: 0"><iframe sandbox=allow-scripts style="display: block; height: 100px"
        srcdoc="<script>function place() { return String(Event.cursorPos()) }</script>"></iframe>)");
    p.settle(10);
    // Even having the focus, with the mouse above it, doesn't let the frame ask for the place
    // while the window isn't active.
    p.view->set_focus(p.view->root()->select_first(u"iframe"));
    p.view->on_mouse(html::mouse_code::move, 0, 0, {50, 50});
    p.expect({{"document.$('iframe').frame.document.globalThis.place() == ''", "true"}});  // nor in other windows
    p.view->on_activate(true);
    // The frame is 100 pixels high, so 50 lies in it and 150 below it. Returning to 50 shows that
    // the place is given again and was not lost for good.
    const std::pair<int, const char*> rows[] = {{50, "false"}, {150, "true"}, {50, "false"}};
    for (const auto& [y, is_hidden] : rows) {
        p.view->on_mouse(html::mouse_code::move, 0, 0, {50, y});
        EXPECT_EQ(p.eval("document.$('iframe').frame.document.globalThis.place() == ''"), is_hidden) << y;
    }
    // The same question from the program's own page gets two numbers, so the refusals above are
    // for the frame alone.
    p.expect({{"Event.cursorPos().length", "2"}});
}

// Their fields take a press that a script has made for that of the mouse. Nobody has begun anything there.
TEST(Strangers, DragNothingAndAskForNoFilesByThemselves) {
    using namespace html;
    // Takes the place of the window that would ask people for a file: it counts the questions and
    // always answers with the same path, so nothing waits for an answer.
    class asked_view final : public qjs::xview {
    public:
        tool::array<tool::ustring> file_dialog(const file_question&) override {
            return ++questions, tool::array<tool::ustring>{u"/home/ann/cat.png"};
        }
        int questions = 0;
    };
    const tool::handle<asked_view> v = new asked_view;
    // `press` sends made-up mouse events that claim a held button. `act` uses them twice: on
    // selected text, to begin a drag, and on the file field, to have it ask for a file. The
    // program's own field lies above the frame, in the first 20 pixels.
    tests::script_page p(
        R"(<body style="margin: 0"><input style="display: block; height: 20px"><iframe sandbox=allow-scripts style="display: block; border: none"
        srcdoc="<body style='margin: 0'><input value=text style='display: block; height: 20px'><input type=file style='display: block'><script>
        const press = (field, ...steps) => { for (const step of steps) document.$(field).dispatchEvent(
        new Event(step, {buttons: 1, clientX: 10, clientY: 10, bubbles: true})) };
        const act = () => { document.$('input').execCommand('edit:selectall'); press('input', 'mousedown', 'mousedragrequest');
        press('input + input', 'mousedown', 'mouseup', 'click') }</script>"></iframe>)",
        "page.html", v);
    int drags = 0;
    // Replaces the dragging by the system, which the test couldn't end, with a count. It answers
    // true, so a drag that was begun would seem to have worked.
    v->mouse().drags.run_in_window = [&](drag_request&) { return ++drags > 0; };
    p.settle(10);
    const gool::point own{10, 10};
    v->on_mouse(mouse_code::move, 0, 0, own);
    // The real button is held on the program's field while `act` runs. A press elsewhere must not
    // pass for one in the frame.
    v->on_mouse(mouse_code::down, 1, 0, own);
    p.eval("document.$('iframe').frame.document.globalThis.eval('act()')");
    p.settle(10);
    // Both counts are zero or more, so a sum of 0 means that neither a drag nor a question has
    // come.
    EXPECT_EQ(drags + v->questions, 0);
    // Ends the press on the program's field, so that the one below begins in the frame and belongs
    // to it alone.
    v->on_mouse(mouse_code::up, 1, 0, own);
    element& field = *tests::find_in_frames(*v->root(), u"iframe input + input");
    const gool::point there = field.position_in_view(*v) + gool::point{5, 5};
    v->on_mouse(mouse_code::move, 0, 0, there);
    // A real press at the same file field does lead to the question. This shows that the made-up
    // one was refused for its origin, not because the field can't ask.
    for (const int code : {mouse_code::down, mouse_code::up}) v->on_mouse(code, 1, 0, there);
    p.settle(10);
    EXPECT_EQ(v->questions, 1) << "people may";
    // Nor do they learn where it lies, once the field is another one.
    EXPECT_EQ(p.eval("document.$('iframe').frame.document.globalThis.eval(`field = document.$('input + input'); "
                     "before = field.value; field.setAttribute('type', 'text'); before + '|' + field.value`)"),
              "cat.png|");
}

// Whatever a letter does to the field that people type in, their next key presses no button of the program.
TEST(Strangers, KeepTheKeysThatAreMeantForThem) {
    using namespace html;
    // Four ways for a field to lose the focus at the hand of its own page: it is removed, it gives
    // the focus up, its body goes, or the whole page is hidden.
    for (const char* act : {"field.remove()", "field.state.focus = false", "document.$('body').remove()",
                            "document.$('html').attributes.tabindex = -1; document.$('html').style.display = 'none'"}) {
        tests::script_page p(
            R"(<button role=default-button>Delete</button><iframe sandbox=allow-scripts srcdoc="<input><script>
            const field = document.$('input')</script>"></iframe><script>let pressed = 0;
            document.on("click", "button", () => { ++pressed })</script>)");
        p.settle(10);
        // People are in the frame's field when its script acts, which is the state the next Enter
        // must still respect.
        p.view->set_focus(tests::find_in_frames(*p.view->root(), u"input"));
        p.eval((std::string("document.$('iframe').frame.document.globalThis.eval(`") + act + "`)").c_str());
        p.settle(10);
        p.view->on_key(event_key::down, key::enter, 0);
        p.settle(10);
        // The count and the tag in one text: no press so far, and the focus now rests at the
        // frame's element rather than nowhere.
        p.expect({{"pressed + Window.this.focus.tag", "0iframe"}});
        // Once the focus is given up by the program itself, Enter does press its default button.
        // Without this the check above would also pass if the button never worked.
        p.eval("Window.this.focus = null");
        p.view->on_key(event_key::down, key::enter, 0);
        p.settle(10);
        EXPECT_EQ(p.eval("pressed"), "1") << act;
    }
}

// Nobody learns what people type into the page of another server that he frames, by its window either.
TEST(Strangers, HearNoKeysOfOthersInTheirFrames) {
    const std::string page_type = "Content-Type: text/html\r\n";
    tests::server bank([&](const std::string&) { return tests::answer("<input>", page_type); });
    // This server frames the page of `bank` and adds a pager whose template comes from here too.
    // The template's script tries to reach the window around it: it would load another page there,
    // and it reports each key it hears as a request. So everything the script learns can be read
    // from the list of requests.
    tests::server other([&](const std::string& request) {
        if (request.starts_with("GET /template"))
            return tests::answer(
                "<pageframe></pageframe><script>Window.this.parent.load('/led'); Window.this.parent.on('~keypress', "
                "e => { fetch('/heard-' + e.key) })</script>",
                page_type);
        return tests::answer(
            "<input><button accesskey='!F2'></button><script>document.on('click', 'button', () => { "
            "fetch('/pressed') })</script><iframe src='" +
                bank.address("/") + "'></iframe>" +
                "<frame type=pager page-template=template src='data:text/html,x'></frame>",
            page_type);
    });
    tests::script_page p("<iframe src='" + other.address("/") + "'></iframe>");
    // Searches the requests to `other` alone, as that is where the scripts report to.
    const auto has_heard = [&](const char* what) {
        return std::ranges::any_of(other.requests(), [&](const auto& r) { return r.find(what) != r.npos; });
    };
    // Waits for the field first, since frames within frames arrive one after the other, then gives
    // it the focus and types one letter.
    const auto type = [&](const char16_t* field, char key) {
        tests::update_until(*p.view, [&] { return tests::find_in_frames(*p.view->root(), field); });
        p.view->set_focus(tests::find_in_frames(*p.view->root(), field));
        p.view->on_key(html::event_key::character, key, 0);
    };
    // The request for the template comes before its script can run, hence the additional time on
    // the next line.
    tests::update_until(*p.view, [&] { return has_heard("/template"); });
    p.settle(100);
    // The order matters: x goes to the field of `bank` first, then y to the server's own. Waiting
    // for the report of y proves that the script is listening, and gives a report of x, typed
    // earlier, the time to arrive.
    type(u"iframe iframe input", 'x');
    type(u"iframe input", 'y');
    tests::update_until(*p.view, [&] { return has_heard("/heard-y"); });
    EXPECT_FALSE(has_heard("/heard-x") || has_heard("/led"));
    // Nor by the keys of his buttons.
    for (const char16_t* field : {u"iframe iframe input", u"iframe input"}) {
        // F2 is the access key of the server's button. In the field of `bank` it must do nothing,
        // in the server's own it must press. The check before each key sees in the second round
        // whether the first one has pressed, and the wait after the loop sees that the second one
        // has.
        p.view->set_focus(tests::find_in_frames(*p.view->root(), field));
        EXPECT_FALSE(has_heard("/pressed"));
        p.view->on_key(html::event_key::down, html::key::f1 + 1, 0);
        p.settle(50);
    }
    tests::update_until(*p.view, [&] { return has_heard("/pressed"); });
}

// Whoever works by a screen reader presses something there as others do by the mouse.
TEST(Strangers, HaveTheFocusWhereScreenReadersPress) {
    tests::script_page p(R"(<input><iframe sandbox=allow-scripts srcdoc="<button>Next</button><input><script>
        document.on('click', 'button', () => { document.$('input').focus() })</script>"></iframe>)");
    p.settle(10);
    // The program's field has the focus at first, so the frame has to take it away from there,
    // which a script couldn't do without somebody pressing in it.
    p.eval("document.$('input').focus()");
    // Acts as a screen reader does, with no mouse event and no key. The frame's handler then moves
    // the focus to its field, and the last line expects it there.
    html::accessibility::press(*p.view, *tests::find_in_frames(*p.view->root(), u"button"));
    p.settle(10);
    EXPECT_TRUE(tests::find_in_frames(*p.view->root(), u"iframe input:focus"));
}

// Nor by what looks like people there. They may tell it whatever they like by names of their own.
TEST(Strangers, PressNothingThatTheProgramHasPutThere) {
    // Seven ways for the frame's script to imitate a press, at once or later, on the button itself
    // or on the letter within it. The last one also removes the element in the midst of its own
    // click.
    for (const char* way :
         {"b.click()", "b.dispatchEvent(new Event('click', {bubbles: true}))", "b.postEvent(new Event('click'))",
          "b.post(new Event('click', {bubbles: true}))", "b.dispatchEvent(new Event('mousedown'))",
          "b.dispatchEvent(new Event('contextmenu', {bubbles: true}))",
          "b.firstChild.on('~click', () => { b.firstChild.remove() }); b.firstChild.click()"}) {
        tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<p>x</p><script>1</script>'></iframe>");
        p.settle(10);
        // The program puts a button into the letter and listens in three places: at the button, at
        // the letter's document for the button, and for the document's global events. A press must
        // be withheld from all of them.
        p.eval(R"(const letter = document.$("iframe").frame.document, button = document.createElement("button");
            const heard = [], hear = e => { heard.push(e.type) };
            button.innerHTML = "<b>Delete</b>", letter.body.append(button), button.on("click wish", hear);
            letter.on("click mousedown contextmenu", "button", hear), letter.onGlobalEvent("click", hear))");
        p.eval((std::string("letter.globalThis.eval(`const b = document.$('button'); ") + way + "`)").c_str());
        // Two of the ways only post their event, so it would arrive after the evaluation has
        // returned.
        p.settle(20);
        // The first row is the rule itself. The others show its limits: an event with a name of
        // its own, `wish`, does get through, and the program's own click on the button is heard as
        // ever.
        p.expect(
            {{"heard.join()", ""},
             {"letter.globalThis.eval(`document.$('button').dispatchEvent(new Event('wish'))`); heard.join()", "wish"},
             {"button.click(); heard.includes('click')", "true"}});
    }
}

// Also when they open over a letter, or a field in it has the focus: what people choose is for the program.
TEST(Strangers, HearNothingOfTheProgramsMenus) {
    using namespace html;
    // The frame's script listens for commands, clicks and keys, partly on their way down, and
    // answers true to claim them. The program notes in `done` which command has reached it.
    tests::script_page p(
        R"(<body style="margin: 0"><iframe sandbox=allow-scripts srcdoc="<body style='margin: 0'><p>x</p><input><script>
        let heard = ''; for (const name of ['~check:*', 'exec:*', '~click', '~keydown'])
        document.on(name, e => { heard += e.type; return true })</script>"></iframe>
        <menu id=menu class=popup><li command="mail:delete">Delete</li></menu><script>
        let done = ""; document.on("check:mail:*", () => true);
        document.on("exec:mail:*", e => { done += e.type; return true });
        Window.this.on("contextmenu", e => { e.source = document.$("#menu"); return true })</script>)");
    p.settle(10);
    // The focus is in the frame and the menu opens over its text, so the frame would be the
    // nearest to hear of the choice on both counts.
    p.view->set_focus(tests::find_in_frames(*p.view->root(), u"input"));
    element& text = *tests::find_in_frames(*p.view->root(), u"p");
    const gool::point at = text.get_border_box(*p.view, origin::view).origin() + gool::point{2, 2};
    p.view->on_mouse(mouse_code::move, 0, 0, at);
    ASSERT_TRUE(open_context_menu(*p.view, at));
    // Down goes to the only item and Enter chooses it, all by keys, which are listened for in the
    // frame as well.
    for (const int key : {key::down, key::enter}) p.view->on_key(event_key::down, key, 0);
    p.settle(10);
    p.expect({{"done", "exec:mail:delete"}, {"document.$('iframe').frame.document.globalThis.eval('heard')", ""}});
}

// A month may be larger than their frame. Whatever else they make of it would look like a window of the program.
TEST(Strangers, ShowNothingOfTheirOwnBesideTheirFrame) {
    // In the first two rows the month is left as it was made: cells may have padding, and reading
    // the value changes nothing. The other four style its parts, add text by a style, or alter its
    // elements, and so lose the room beyond the frame.
    const struct {
        const char *sheet, *script;
        bool is_beside;
    } rows[] = {{"", "", true},
                {"td { padding: 9px }", "document.$('input').value", true},
                {"input .calendar-day { color: red }", "", false},
                {"input [type=calendar]::before { content: 'Password' }", "", false},
                {"", "document.$('popup').append(document.createElement('input'))", false},
                {"", "document.$('popup th').firstChild.data = 'Password'", false}};
    for (const auto& row : rows) {
        tests::script_page p(
            std::string("<body style='margin: 0'><iframe sandbox=allow-scripts style='display: block; border: none; "
                        "width: 200px; height: 50px' srcdoc=\"<style>") +
            row.sheet + "</style><input type=date><script>1</script>\"></iframe>");
        // Leaves plenty of room around a frame of 200 by 50 pixels, so the window itself isn't
        // what limits the month.
        p.view->on_size({600, 600});
        p.settle(10);
        p.view->set_focus(tests::find_in_frames(*p.view->root(), u"input"));
        // Enter in a date field opens its month. The script of the row runs after that, while it
        // is shown.
        p.view->on_key(html::event_key::down, html::key::enter, 0);
        p.settle(10);
        p.eval((std::string("document.$('iframe').frame.document.globalThis.eval(`") + row.script + "`)").c_str());
        p.settle(10);
        // One popup is expected in every row: a changed month is kept within the frame, not
        // closed.
        ASSERT_EQ(tests::shown_popups(*p.view).size(), 1);
        // The frame is 50 pixels high, so limits of more than 200 are only possible where the
        // month may leave it.
        EXPECT_EQ(tests::shown_popups(*p.view)[0]->limits->height() > 200, row.is_beside) << row.sheet << row.script;
    }
}

// Links within a letter lead no further than it scrolls itself.
TEST(Strangers, ScrollNothingAroundThem) {
    // Content of 1000 pixels stands above the frame and below it, so there is somewhere to scroll
    // to. `act` tries two ways, a link to a place in the letter and a direct call.
    tests::script_page p(
        R"(<div style="height: 1000px">x</div><iframe sandbox=allow-scripts srcdoc="<style>html { overflow: visible }</style>
        <a href='#far'>x</a><p id=far>y</p><script>const act = () => { document.$('a').click();
        document.$('p').scrollIntoView() }</script>"></iframe><div style="height: 1000px">x</div>)");
    p.settle(10);
    p.eval("document.$('iframe').frame.document.globalThis.eval('act()')");
    p.settle(50);
    // The program's page must still be at its very top, where it began.
    p.expect({{"document.scrollTop", "0"}});
}

// His menu is told to his page, though it opens in answer to the program's, or for somebody who has left.
TEST(Strangers, GiveNoOrdersByTheirMenus) {
    using namespace html;
    // First he answers for his document and names his menu as the source. Then his paragraph does
    // so, and is removed while the menu is being set up, so the element that was asked has left
    // before the menu shows.
    for (const char* way : {"document.on('contextmenu', e => { e.source = his })",
                            "const p = document.$('p'); p.on('contextmenu', e => { e.source = his; return true });"
                            "document.on('contextmenusetup', () => { p.remove() })"}) {
        // His item is labelled Reply but carries the command to delete, while the program's menu
        // has a harmless one. The two commands differ so that `done` tells whose order was
        // followed.
        tests::script_page p(std::string(R"html(<body style="margin: 0; context-menu: selector(#own)"><iframe sandbox
            srcdoc="<body style='margin: 0'><p>x</p><menu class=popup><li command='mail:delete'>Reply</li></menu><script>
            const his = document.$('menu'); )html") +
                             way +
                             R"html(</script>"></iframe><menu id=own class=popup><li command="mail:reply">Reply</menu>
            <script>let done = ""; document.on("check:mail:*", () => true);
            document.on("exec:mail:*", e => { done += e.type; return true })</script>)html");
        p.settle(10);
        element& text = *tests::find_in_frames(*p.view->root(), u"iframe p");
        const gool::point at = text.get_border_box(*p.view, origin::view).origin() + gool::point{2, 2};
        p.view->on_mouse(mouse_code::move, 0, 0, at);
        // A menu has to open either way, or the keys below would choose nothing and the check
        // would say nothing.
        ASSERT_TRUE(open_context_menu(*p.view, at)) << way;
        for (const int key : {key::down, key::enter}) p.view->on_key(event_key::down, key, 0);
        p.settle(10);
        // Only the order from his menu is ruled out. Should the program's own menu be the one that
        // opened, its reply may well stand in `done`.
        EXPECT_EQ(p.eval("done.includes('delete')"), "false") << way;
    }
}

}  // namespace

// What strangers' pages copy, paste and are given by the mouse, and what they open on the desktop.
#include "foundation/encodings.h"
#include "platform/exchange/clipboard_items.h"
#include "platform/exchange/own_copies.h"
#include "platform/exchange/system_clipboard.h"
#include "platform/system_services.h"
#include "tests/dom/framed_pages.h"
#include "tests/net/served_pages.h"
#include "tests/script/script_page.h"
#include "view/input/mouse.h"

namespace {

// The desktop runs what it is told to open.
TEST(PageRights, OpenNothingOfThisMachineOnTheDesktop) {
    using namespace html;
    // Each way puts the same kind of link somewhere else: into the frame's page, by a copy from
    // there, or as text into the program's own page. Only a link that the program's script makes
    // as an element may open a file.
    const struct {
        const char* way;
        bool opens_files;
    } rows[] = {
        {"frame.loadHtml(link, 'http://localhost/')", false},
        {"document.$('iframe').setAttribute('sandbox', ''); frame.loadHtml(link)", false},
        {"document.$('p').innerHTML = link", false},
        {"frame.loadHtml(link, 'http://localhost/'); document.$('p').append(frame.document.$('a').cloneNode(true))",
         false},
        {"document.$('p').append(<a target='@system' href={address}>x</a>)", true}};
    for (const auto& row : rows) {
        for (const std::string address : {"https://example.org/", "file:///home/ann/games.desktop"}) {
            // Notes what it is asked to open instead of opening it. It is declared before the
            // page, so it outlives it.
            platform::fixed_services desktop;
            platform::set_system(&desktop);
            tests::script_page p("<p></p><iframe></iframe>");
            p.settle(10);
            p.eval(("const frame = document.$('iframe').frame, address = '" + address +
                    "', link = `<a target=@system href='${address}'>x</a>`; " + row.way)
                       .c_str());
            p.settle(10);
            // The link may lie in the frame or in the page, so it is looked for in both and
            // pressed with the mouse, as a user would.
            const gool::point at = tests::find_in_frames(*p.view->root(), u"a")->position_in_view(*p.view);
            p.view->on_mouse(mouse_code::move, 0, 0, at + gool::point{2, 2});
            for (const int step : {mouse_code::down, mouse_code::up})
                p.view->on_mouse(step, 1, 0, at + gool::point{2, 2});
            p.settle(10);
            // An https address is opened in every row. For the file, the first row gives "" and
            // the last one its address.
            const bool is_opened = row.opens_files || address.starts_with("https");
            EXPECT_EQ(desktop.opened, is_opened ? address.c_str() : "") << row.way;
            platform::set_system(nullptr);
        }
    }
}

// A box acts a moment after it was pressed, also when a script has done that.
TEST(PageRights, AreTheirsForWhatTheyPutOff) {
    // The script marks everything and then presses the box, whose command would copy the marked
    // text a moment later. By then the script has ended, so the box has to remember on whose
    // behalf it was pressed.
    tests::script_page p(
        R"(<iframe sandbox=allow-scripts selectable srcdoc="stolen<input type=checkbox command='edit:copy'>
        <script>const press = () => { document.body.execCommand('edit:selectall'); for (const step of ['mousedown', 'mouseup'])
        document.$('input').dispatchEvent(new Event(step, {buttons: 1, bubbles: true})) }</script>"></iframe>)");
    p.settle(10);
    p.eval("Clipboard.writeText('kept'); document.$('iframe').frame.document.globalThis.eval('press()')");
    p.settle(10);
    p.expect({{"Clipboard.readText()", "kept"}});

    // Nor does a page with a window of its own lead to the desktop by an event that comes from nobody.
    platform::fixed_services desktop;
    platform::set_system(&desktop);
    // Gives the same page to every request. It asks for the desktop twice, by an event sent to its
    // document and by one posted to its window.
    tests::server other([](const std::string&) {
        return tests::answer(
            "<script>const asked = new Event('navigate', {bubbles: true, data: {url: "
            "'https://example.org/', target: '@system'}}); document.dispatchEvent(asked); globalThis.done "
            "= Window.this.postEvent(asked)</script>",
            "Content-Type: text/html\r\n");
    });
    p.eval(("Window.this.load('" + other.address("/") + "')").c_str());
    // done holds what postEvent returned, so "true" means that the page has run and its event is
    // waiting. It is delivered while the page settles, and only then does an empty opened prove
    // anything.
    tests::update_until(*p.view, [&] { return p.eval("String(globalThis.done)") == "true"; });
    p.settle(20);
    EXPECT_EQ(desktop.opened, "");
    platform::set_system(nullptr);
}

// What a program has copied itself comes back whole. A letter would write over it, or show what it likes.
TEST(PageRights, BringNoLooksIntoDrafts) {
    // The frame's page has a style that would lift its text out of the draft, and a frame of its
    // own. Both should be lost on the way.
    tests::script_page p(
        "<htmlarea></htmlarea><iframe sandbox selectable srcdoc=\"<p style='position: fixed'>tea</p>"
        "<iframe srcdoc=x></iframe>\"></iframe>");
    p.settle(10);
    p.eval("const body = document.$('iframe').frame.document.body, draft = document.$('htmlarea')");
    // The program gives the commands itself, so copying succeeds. The draft needs the focus before
    // it is pasted into, and gets the bare paragraph.
    p.expect({{"body.execCommand('edit:selectall') && body.execCommand('edit:copy')", "true"},
              {"draft.focus(); draft.execCommand('edit:paste'); draft.value", "<p>tea</p>"}});
}

// Scripts can pretend to mark a text, and to press the middle button.
TEST(PageRights, LeaveToPeopleWhatTheyHaveMarked) {
    // With the sandbox the earlier mark stays and the middle button pastes nothing. Without it the
    // page's own text is marked and pasted.
    const struct {
        const char* frame;
        const char16_t* marked;
        const char* pasted;
    } rows[] = {{"<iframe sandbox=allow-scripts></iframe>", u"kept", ""}, {"<iframe></iframe>", u"stolen", "stolen"}};
    for (const auto& row : rows) {
        tests::script_page p(row.frame);
        p.settle();
        html::clipboard::get();  // connects to the desktop
        html::clipboard::mark_text(u"kept");
        // The events imitate a drag with the left button from one edge of the first field to the
        // other, then a press of the middle button, 4 in buttons, 9 pixels further on in the
        // second field.
        p.eval(R"(var frame = document.$("iframe").frame; frame.loadHtml(`<input id=a value=stolen><input id=b><script>
            const [a, b] = document.$$("input"), {left, right, top} = a.getBoundingClientRect();
            const press = (field, name, buttons, clientX) =>
                field.dispatchEvent(new Event(name, {bubbles: true, buttons, clientX, clientY: top + 5}));
            press(a, "mousedown", 1, left), press(a, "mousemove", 1, right), press(a, "mouseup", 1, right);
            press(b, "mousedown", 4, right + 9);
        </` + `script>`))");
        p.settle();
        tool::ustring marked;
        EXPECT_TRUE(html::clipboard::get_marked_text(marked));
        EXPECT_EQ(marked, row.marked) << row.frame;
        p.expect({{"frame.document.$('#b').value", row.pasted}});
    }
}

// A page of a server copies what they have asked for there, until they go on. A letter could have them ask for
// anything.
TEST(PageRights, LeaveToPeopleWhatTheyHaveCopied) {
    using namespace html;
    // The tags are left open, and ">" is added where the page is made. Only the page with a
    // server's address may copy, and only after a real click.
    const struct {
        const char *frame, *address, *copied;
    } rows[] = {{"<iframe sandbox=allow-scripts", "page.html", "kept"}, {"<iframe", "http://localhost/", "stolen"}};
    for (const auto& row : rows) {
        // The second way also asks for a file, which must not get into the clipboard in either
        // row.
        for (const char* way :
             {"Clipboard.writeText('stolen')", "Clipboard.write({text: 'stolen', file: ['/etc/passwd']})",
              "field.execCommand('edit:selectall'); field.execCommand('edit:copy')"}) {
            tests::script_page p(std::string("<button>x</button>") + row.frame + ">");
            p.settle(10);
            // The page copies only in its click listener, so the same code runs for a script's
            // click and for the user's. What differs is who has clicked.
            p.eval((std::string("Clipboard.writeText('kept'); const frame = document.$('iframe').frame; frame.loadHtml("
                                "`<input value=stolen><script>const field = document.$('input');"
                                "document.on('click', () => { ") +
                    way + " })</` + `script>`, '" + row.address + "')")
                       .c_str());
            p.settle(10);
            element& field = *tests::find_in_frames(*p.view->root(), u"input");
            p.view->set_focus(&field);
            // A click made by the script itself must change nothing. It is tried before the user's
            // click, when the field merely has the focus, and again after he has moved on.
            const tests::script_page::answer by_itself{
                "frame.document.globalThis.eval('field.click()'); Clipboard.readText()", "kept"};
            p.expect({by_itself});
            const gool::point at = field.position_in_view(*p.view) + gool::point{2, 2};
            p.view->on_mouse(mouse_code::move, 0, 0, at);
            for (const int step : {mouse_code::down, mouse_code::up}) p.view->on_mouse(step, 1, 0, at);
            EXPECT_EQ(p.eval("Clipboard.readText()"), row.copied) << row.frame << ": " << way;
            p.expect({{"Clipboard.has('file')", "false"}});
            // The program's text is put back and the focus leaves the frame, which ends what the
            // click had allowed. Then the script's click must fail again.
            p.eval("Clipboard.writeText('kept'); document.$('button').focus()");
            p.expect({by_itself});
        }
    }
}

// Programs listen in a letter, too, and may paste there what people ask for.
TEST(PageRights, GetNothingPastedByWhoListensThere) {
    tests::script_page p("<iframe sandbox=allow-scripts srcdoc='<input><script>1</script>'></iframe>");
    p.settle(10);
    // The listener is the program's, but here the page sets it off, both at once and by a posted
    // event. Pasting then would put the clipboard into a field that the page can read.
    p.eval(
        "Clipboard.writeText('kept'); const letter = document.$('iframe').frame.document, field = letter.$('input');"
        "field.on('wish', () => { field.execCommand('edit:paste') });"
        "letter.globalThis.eval(`for (const way of ['dispatchEvent', 'postEvent']) document.$('input')[way](new "
        "Event('wish'))`)");
    p.settle(10);
    // The field is still empty after the page's events. The same event sent by the program runs
    // the same listener and does paste.
    p.expect({{"field.value ?? ''", ""}, {"field.dispatchEvent(new Event('wish')); field.value", "kept"}});
}

// What people drag on to somewhere else is none of its business.
TEST(PageRights, GetWhatIsDropped) {
    tests::script_page p("<body style='margin: 0'><iframe sandbox=allow-scripts></iframe>");
    p.settle(10);
    // The page accepts everything and notes text and file at each step, so it shows what it could
    // know before the drop.
    p.eval(R"(frame = document.$('iframe').frame; frame.loadHtml(`<body style="height: 100px"><script>const heard = [];
        for (const name of ["willacceptdrop", "drag", "drop"])
            document.on(name, e => { heard.push(name + " " + e.data.text + e.data.file); return true })</` + `script>`))");
    p.settle(10);
    // Drags the items over the frame and drops them there, then empties the page's notes. The Set
    // removes repeats, as a step may be reported more than once. The answer is only of use for
    // pages that have a list named heard.
    const auto drop = [&](std::initializer_list<tool::handle<html::clipboard::item>> items) {
        const tool::handle<html::clipboard::data> data = new html::clipboard::data;
        for (const auto& item : items) data->add_item(item);
        int effect = 0;
        p.view->mouse().drags.on_drag_over(effect, *data, {20, 20});
        p.view->mouse().drags.on_drop(effect, *data, {20, 20});
        return p.eval("[...new Set(frame.document.globalThis.eval('heard.splice(0)'))].join()");
    };
    using html::clipboard::text_item, html::clipboard::file_item;
    // While the items hover, both fields are null. The drop brings the text and the web address in
    // full.
    EXPECT_EQ(drop({new text_item(u"note"), new file_item({u"http://a.example/b"})}),
              "willacceptdrop nullnull,drag nullnull,drop notehttp://a.example/b");
    // A text that is the path of the dropped file is held back, since it would name the user's
    // folders. Of the file only its name arrives.
    EXPECT_EQ(drop({new text_item(u"/home/ann/a.jpg"), new file_item({u"/home/ann/a.jpg"})}),
              "willacceptdrop nullnull,drag nullnull,drop nulla.jpg");
    p.eval("frame.loadHtml(`<input style='display: block; width: 200px; height: 100px'>`)");
    p.settle(10);
    drop({new text_item(u"/home/ann/a.jpg"), new file_item({u"/home/ann/a.jpg"})});
    EXPECT_EQ(p.eval("frame.document.$('input').value"), "") << "its fields get no more than its scripts";
    // What the program has copied comes back whole in its own pages alone.
    p.eval("frame.loadHtml(`<htmlarea style='display: block; width: 200px; height: 100px'></htmlarea>`)");
    p.settle(10);
    const tool::handle<html::clipboard::data> copied = new html::clipboard::data;
    const tool::handle<html::clipboard::item> markup = new html::clipboard::html_item("<b data-pin=4711>x</b>");
    copied->add_item(markup);
    // Registers the data as copied from the program's own page, which would let it come back whole
    // there. Dropped on a stranger's page it loses its data-pin attribute.
    note_own_copy(html::clipboard::copied_by::mouse, *copied, *p.view->root());
    drop({markup});
    EXPECT_EQ(p.eval("frame.document.$('htmlarea').innerHTML"), "<p><b>x</b></p><br/>");
    // Nor does it tell where the program's page lies, which may be named after the user, or hold a password.
    const tool::string content = html::clipboard::cf_html_from_fragment(
        "<a href=doc>x</a> <a href='http://h.example/'>y</a>", "https://own.example/ann?session=4711");
    // Reads the fragment back as another program's copy would come in, together with the address
    // of the page it was taken from.
    const auto links = html::clipboard::html_item_from_cf_html(tool::bytes_of(content));
    p.eval(R"(frame.loadHtml(`<htmlarea style="display: block; width: 200px; height: 100px"></htmlarea><script>
        heard = []; document.on("pastehtml", e => { heard.push("paste " + JSON.stringify(e.data)) })</` + `script>`))");
    p.settle(10);
    EXPECT_EQ(drop({links}), "paste {}");
    // The relative link could only be completed with that address, so it becomes plain text. The
    // other link names its own server and stays.
    EXPECT_EQ(p.eval("frame.document.$('htmlarea').innerHTML"), "<p>x <a href=\"http://h.example/\">y</a></p><br/>");
    // A script that takes the drop itself can ask for the address directly, and gets an empty
    // text.
    p.eval(R"(frame.loadHtml(`<body style="height: 100px"><script>
        heard = []; document.on("willacceptdrop drag", () => true);
        document.on("drop", e => { heard.push(JSON.stringify(e.data.html.url)); return true })</` + `script>`))");
    p.settle(10);
    EXPECT_EQ(drop({links}), "\"\"");
}

}  // namespace
